#include "managers/StorageManager.h"

#include "native/DeviceInfo.h"
#include "time/Timer.h"
#include "utils/ObjectUtil.h"

#include <utility>

void StorageManager::flushData()
{
    if (!std::exchange(_isChanged, true))
        timer(0ms, &StorageManager::flushNow);
}

void StorageManager::flushNow()
{
    constexpr auto NEXT_TRY = 3s;
    if (!std::exchange(_isChanged, false) || writeData())
        return;
    timer(NEXT_TRY, &StorageManager::flushData);
    send(Event::NO_ROOM);
}

Value StorageManager::ask(const Value& record, std::string_view key, const Value& otherwise)
{
    if (!record[key])
        record.set(key, otherwise);
    return record[key];
}

/// Before version 1 all players of a device shared these.
void StorageManager::update()
{
    if (_data["version"].whole() < 1)
        for (const char* key : {"chests", "customData", "featuresProfile"})
            if (_data.has(key)) {
                getUserData().set(key, _data[key]);
                _data.remove(key);
            }
    _data.set("version", VERSION);
}

Value StorageManager::getUserData()
{
    return getUserData(activeUser());
}

Value StorageManager::getUserData(const std::string& userId)
{
    const Value users = ask(_data, "users", Value::record());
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
    send(Player::BEGINS, {answer});
}

Value StorageManager::getOpenedChests(int level)
{
    const Value chests = ask(getUserData(), "chests", Value::record());
    const std::string key = std::to_string(level);
    if (!chests[key])
        chests.set(key, Value::list({0, 0, 0}));
    return chests[key];
}

void StorageManager::setOpenedChests(int level, const Value& chests)
{
    ask(getUserData(), "chests", Value::record()).set(std::to_string(level), chests);
    flushData();
}

void StorageManager::clearOpenedChests()
{
    getUserData().set("chests", Value::record());
    flushData();
}

Value StorageManager::getCustomData()
{
    return ask(getUserData(), "customData", Value::record());
}

void StorageManager::setCustomData(const Value& customData)
{
    getUserData().set("customData", customData);
    flushData();
}

Value StorageManager::appleSignIn()
{
    return ask(_data, "appleSignIn", Value::record());
}

void StorageManager::setAppleSignIn(const Value& record)
{
    _data.set("appleSignIn", record);
    flushData();
}

std::string StorageManager::deviceId()
{
    if (!_data["deviceId"]) {
        const std::string own = DeviceInfo::current().read().uniqueId;
        _data.set("deviceId", own.empty() ? "GUDID" + ObjectUtil::getGUID() : own);
        flushData();
    }
    return _data["deviceId"].text();
}

void StorageManager::cacheGameData(const Value& remoteData, int rev, const std::string& version,
                                   const Value& additionalData)
{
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
