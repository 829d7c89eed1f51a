#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"
#include "event/EventSender.h"

#include <string>

/// Stores data on the device: a record for each player who has played here, and some data of the device itself. The
/// functions return the stored records, not copies: change them and then call `flushData`. This base class keeps
/// everything in memory only; `MobileStorageManager` writes files.
///
/// All changes within one frame are written together. So if the game is killed, related changes, such as a price that
/// was paid and what was bought for it, are stored either both or not at all.
class StorageManager : public Owner, public EventSender, public Current<StorageManager> {
public:
    struct Event {
        static constexpr EventType<Event> WRITE_FAILED{"noRoom"}; // writing has failed; the device may be full
    };

    /// Sent when a player starts to play, also when another one has signed in. Listeners have to read the new player's
    /// record and discard everything that belongs to the last player.
    struct PlayerEvent {
        static constexpr EventType<PlayerEvent> PLAYER_ACTIVATED{"playerBegins"};
        Value serverRecord = {}; // the record that the server has just sent; if empty, use the one on the device
    };

    /// The version of the stored data's format; the oldest format has no version. When you change the format,
    /// `upgradeDataFormat` has to convert all earlier ones, since players don't install every version of the game.
    static constexpr int VERSION = 2;

    /// The id of a player before the server has given him one.
    static constexpr const char* UNIDENTIFIED_ACCOUNT = "unidentified";

    StorageManager() = default;
    virtual ~StorageManager() = default;

    const Value& data() const { return _data; }
    /// Writes all data at the end of this frame. If that fails, it is tried again after some seconds.
    void flushData();
    /// Writes all data immediately. For the moment when the game goes into the background and may be killed.
    void flushNow();

    /// The active player's record.
    Value getUserData();
    /// The record of any player, which is created if it is missing.
    Value getUserData(const std::string& userId);
    std::string activeUser();
    /// Changes the active player and sends `PlayerEvent::PLAYER_ACTIVATED`. `answer` is the player's record if the
    /// server has sent it.
    void setActiveUser(const std::string& userId, const Value& answer = {});

    // ---- more data of the active player

    /// A list with an entry for each of a level's three chests: the name of the item that it contained, or 0 if the
    /// chest was not opened.
    Value getOpenedChests(int level);
    void setOpenedChests(int level, const Value& chests);
    void clearOpenedChests();

    /// Times that `CustomDataModel` reports to the server, for example how long the player took for each house.
    Value getCustomData();
    void setCustomData(const Value& customData);

    // ---- data of the device

    Value appleSignIn();
    void setAppleSignIn(const Value& record);
    /// The device's id, which is created once and then stored.
    std::string deviceId();
    /// Whether the data was restored from the backup of another device. The server may have newer data then.
    bool isRestoredFromBackup() const;
    /// Stores an id for this device if there is none, or only that of another device from a backup. After that,
    /// `isRestoredFromBackup` is false.
    void ensureDeviceId();

    /// Stores the game data that the server has sent, so that the game can start without a network. `remoteData` is not
    /// stored again if its revision and version are the same.
    void cacheGameData(const Value& remoteData, int rev, const std::string& version, const Value& additionalData);
    int gameDataRev() const { return static_cast<int>(_gameData["rev"].integer()); }
    std::string gameDataVersion() const { return _gameData["version"].text(); }
    Value gameData() const { return _gameData["data"]; }
    Value additionalData() const { return _gameData["additionalData"]; }
    int graphicsRev() const { return static_cast<int>(additionalData()["graphicsRev"].integer()); }
    int experimentRev() const { return static_cast<int>(additionalData()["experimentRev"].integer()); }
    std::string experimentId() const { return additionalData()["experimentId"].text(); }
    std::string externalPath() const;
    bool isBuyer() const { return static_cast<bool>(additionalData()["isBuyer"]); }

protected:
    /// Converts the data of earlier versions to the current format.
    void upgradeDataFormat();

    Value _data = Value::record();
    Value _gameData = Value::record();

    /// Returns false if writing has failed.
    virtual bool writePlayerData() { return true; }
    virtual void writeGameData() {}

private:
    bool _isWritePending = false; // data was changed since the last write

    /// Returns a member of the record, and first sets it to `otherwise` if it is missing or empty.
    static Value getOrCreateMember(const Value& record, std::string_view key, const Value& otherwise);
};
