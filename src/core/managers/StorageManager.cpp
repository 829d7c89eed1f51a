/*
 * Keeps the player records and the device's data in the tree `_data`, and the cached server data
 * in `_gameData`. Setters change these trees in place and call `flushData`, which gathers all
 * changes of a frame into one call of `writePlayerData`; `cacheGameData` instead calls
 * `writeGameData` directly. A player's opened chests are one text, which is searched and edited
 * line by line. Data in an older format has to pass through `upgradeDataFormat` before chests are
 * read or set, since those methods understand only the text format.
 */
#include "managers/StorageManager.h"

#include "native/DeviceInfo.h"
#include "time/Timer.h"
#include "utils/ObjectUtil.h"

#include <algorithm>
#include <utility>

namespace {

/// A field of the player's record: the contents of the chests that were opened. It has a line for each level, such as
/// "12:item1,0,undo": in level 12, the second chest is still closed.
constexpr const char* CHESTS_FIELD = "chests";

constexpr const char* GENERATED_ID_PREFIX = "GUDID"; // for devices without an id of their own

// The line break at the end is part of the format: `findChestsLine` uses it to find both the end
// of this line and the start of the next.
std::string formatChestsLine(std::string_view level, const Value& names)
{
    std::string line(level);
    for (size_t place = 0; place < names.size(); ++place)
        line += (place == 0 ? ':' : ',') + names[place].text();
    return line + '\n';
}

/// Returns a level's line of `CHESTS_FIELD`, with its line break, or "" if there is none.
std::string_view findChestsLine(std::string_view lines, int level)
{
    // Level 2 is searched as "2:" at the start of the text or directly after a line break;
    // otherwise it would also be found within "12:".
    const std::string begin = std::to_string(level) + ":";
    size_t place = lines.starts_with(begin) ? 0 : lines.find('\n' + begin);
    if (place == lines.npos)
        return {};
    // A match further down begins at the line break of the previous line, which is skipped here.
    place += lines[place] == '\n' ? 1 : 0;
    return lines.substr(place, lines.find('\n', place) + 1 - place);
}

} // namespace

void StorageManager::flushData()
{
    // Only the first change starts the timer. Later ones find the flag set and are written by the
    // same call of `flushNow`.
    if (!std::exchange(_isWritePending, true))
        timer(0ms, &StorageManager::flushNow);
}

void StorageManager::flushNow()
{
    constexpr auto WRITE_RETRY_DELAY = 3s;
    // The flag is cleared before writing. So after a direct call, the timer of `flushData` finds
    // nothing left to do, and after a failure, the next change can start a new attempt without
    // waiting for the retry.
    if (!std::exchange(_isWritePending, false) || writePlayerData())
        return;
    timer(WRITE_RETRY_DELAY, &StorageManager::flushData);
    send(Event::WRITE_FAILED);
}

Value StorageManager::getOrCreateMember(const Value& record, std::string_view key, const Value& otherwise)
{
    // A created member is not flushed here; it is stored with the next write.
    if (!record[key])
        record.set(key, otherwise);
    return record[key];
}

/// Before version 1, all players of a device shared some fields, which are now in each player's record. Before version
/// 2, the chests of each level were a list, which took long to write.
void StorageManager::upgradeDataFormat()
{
    // This step has to come first: it moves the shared chests, still as lists, into the active
    // player's record, where the next step converts them with those of all other players.
    if (_data["version"].integer() < 1)
        for (const char* key : {CHESTS_FIELD, "customData", "featuresProfile"})
            if (_data.has(key)) {
                getUserData().set(key, _data[key]);
                _data.remove(key);
            }
    if (_data["version"].integer() < 2) {
        const Value players = _data["users"];
        for (const auto [id, player] : players.members()) {
            std::string lines;
            const Value chests = player[CHESTS_FIELD];
            for (const auto [level, names] : chests.members())
                lines += formatChestsLine(level, names);
            player.set(CHESTS_FIELD, lines);
        }
    }
    _data.set("version", VERSION);
}

Value StorageManager::getUserData()
{
    return getUserData(activeUser());
}

Value StorageManager::getUserData(const std::string& userId)
{
    const Value users = getOrCreateMember(_data, "users", Value::record());
    // Anything other than a record is replaced too, so callers can always set members on the
    // result.
    if (!users[userId].isRecord()) {
        users.set(userId, Value::record());
        flushData();
    }
    return users[userId];
}

std::string StorageManager::activeUser()
{
    if (!_data["activeUser"]) {
        _data.set("activeUser", UNIDENTIFIED_ACCOUNT);
        flushData();
    }
    return _data["activeUser"].text();
}

void StorageManager::setActiveUser(const std::string& userId, const Value& answer)
{
    if (_data["activeUser"] != userId) {
        _data.set("activeUser", userId);
        flushData();
    }
    // Sent even if the player stays the same, since `answer` may hold a newer record from the
    // server.
    send(PlayerEvent::PLAYER_ACTIVATED, {answer});
}

Value StorageManager::getOpenedChests(int level)
{
    // `lines` must outlive `left`, which only points into its text. `names` is a new list, so
    // changes to it are stored only by `setOpenedChests`.
    const Value lines = getUserData()[CHESTS_FIELD], names = Value::list({0, 0, 0});
    std::string_view left = findChestsLine(lines.view(), level);
    // Without a line for this level, `find` returns `npos`, and adding 1 gives 0. Nothing is
    // removed then, and the loop is skipped.
    left.remove_prefix(std::min(left.size(), left.find(':') + 1));
    for (size_t place = 0; place < names.size() && !left.empty(); ++place) {
        // From "item1,0,undo" the loop takes "item1", "0" and "undo". For "0" the entry keeps the
        // number 0 instead of becoming text.
        const std::string_view name = left.substr(0, left.find_first_of(",\n"));
        left.remove_prefix(std::min(left.size(), name.size() + 1));
        if (name != "0")
            names.set(place, name);
    }
    return names;
}

void StorageManager::setOpenedChests(int level, const Value& chests)
{
    const Value record = getUserData();
    std::string lines = record[CHESTS_FIELD].text();
    // `old` points into `lines`, so the distance between both is the place of the old line. The
    // new one is added at the end; the order of levels doesn't matter.
    if (const std::string_view old = findChestsLine(lines, level); !old.empty())
        lines.erase(static_cast<size_t>(old.data() - lines.data()), old.size());
    record.set(CHESTS_FIELD, lines + formatChestsLine(std::to_string(level), chests));
    flushData();
}

void StorageManager::clearOpenedChests()
{
    getUserData().remove(CHESTS_FIELD);
    flushData();
}

Value StorageManager::getCustomData()
{
    return getOrCreateMember(getUserData(), "customData", Value::record());
}

void StorageManager::setCustomData(const Value& customData)
{
    getUserData().set("customData", customData);
    flushData();
}

Value StorageManager::appleSignIn()
{
    return getOrCreateMember(_data, "appleSignIn", Value::record());
}

void StorageManager::setAppleSignIn(const Value& record)
{
    _data.set("appleSignIn", record);
    flushData();
}

std::string StorageManager::deviceId()
{
    // An id from another device's backup is returned unchanged until `ensureDeviceId` replaces it.
    if (!_data["deviceId"])
        ensureDeviceId();
    return _data["deviceId"].text();
}

bool StorageManager::isRestoredFromBackup() const
{
    const std::string own = DeviceInfo::current().read().uniqueId, kept = _data["deviceId"].text();
    // Devices can be compared only if both ids come from the system. A generated id always differs
    // from the system's and would wrongly look like a backup.
    return !own.empty() && !kept.empty() && !kept.starts_with(GENERATED_ID_PREFIX) && kept != own;
}

void StorageManager::ensureDeviceId()
{
    if (_data["deviceId"] && !isRestoredFromBackup())
        return;
    const std::string own = DeviceInfo::current().read().uniqueId;
    _data.set("deviceId", own.empty() ? GENERATED_ID_PREFIX + ObjectUtil::getGUID() : own);
    flushData();
}

void StorageManager::cacheGameData(const Value& remoteData, int rev, const std::string& version,
                                   const Value& additionalData)
{
    // A change of either value replaces the large part of the data. `additionalData` has no
    // revision of its own and is replaced each time.
    if (gameDataVersion() != version || gameDataRev() != rev) {
        _gameData.set("rev", rev);
        _gameData.set("version", version);
        _gameData.set("data", remoteData);
    }
    _gameData.set("additionalData", additionalData);
    writeGameData();
}

std::string StorageManager::externalPath() const
{
    return additionalData().isNone() ? "." : additionalData()["externalPath"].text();
}
