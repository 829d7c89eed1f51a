#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"
#include "event/EventSender.h"

#include <string>

/// Keeps what the game remembers on the device: a record for each player who has played here, and a few things that all
/// share. The records are living ones: whoever asks for one gets the stored record itself, changes it, and calls
/// `flushData`. This class alone keeps them for the length of a run.
///
/// All that changes in one turn of the main loop is one write. So what belongs together (a price and what was bought,
/// a change and the call that reports it) is on the device together or not at all, whenever the game is killed.
class StorageManager : public Owner, public EventSender, public Current<StorageManager> {
public:
    struct Event {
        static constexpr EventType<Event> NO_ROOM{"noRoom"}; // the device could not take it; sent with each try
    };

    /// Somebody begins to play. Whoever has a part of the last player's record, or awaits something for him, takes this
    /// player's record now and forgets the rest.
    struct Player {
        static constexpr EventType<Player> BEGINS{"playerBegins"};
        Value answer = {}; // what the server has just told of him; without it the device's own record counts
    };

    /// Of the form in which all this is stored, which the store tells (`version`). Before the first there was none.
    /// Players skip versions: whoever changes the form reads every earlier one.
    static constexpr int VERSION = 2;

    /// A player whom nobody knows yet.
    static constexpr const char* UNIDENTIFIED_ACCOUNT = "unidentified";

    StorageManager() = default;
    virtual ~StorageManager() = default;

    const Value& data() const { return _data; }
    /// Puts everything on the device at the end of this turn. What does not work is tried again soon.
    void flushData();
    /// The same at once, when nobody knows whether there will be another turn.
    void flushNow();

    /// The active player's record.
    Value getUserData();
    /// Any player's record, made when it is missing.
    Value getUserData(const std::string& userId);
    std::string activeUser();
    /// The only way to change who plays: with the name comes the record.
    void setActiveUser(const std::string& userId, const Value& answer = {});

    // Of the active player, too.

    /// For each of a level's three chests 0, or the name of the item that it gave.
    Value getOpenedChests(int level);
    void setOpenedChests(int level, const Value& chests);
    void clearOpenedChests();

    Value getCustomData();
    void setCustomData(const Value& customData);

    // Of the device.

    Value appleSignIn();
    void setAppleSignIn(const Value& record);
    /// Made once; the same in every later run.
    std::string deviceId();
    /// A new device was set up from a backup, which may be old. What the other one did since, the server knows.
    bool isFromBackup() const;
    /// If it has none, or still that of the device in the backup. What is stored counts as its own from then on.
    void makeDeviceId();

    /// Game data that came from the server, for starts without it. Data of the same revision and version stays.
    void cacheGameData(const Value& remoteData, int rev, const std::string& version, const Value& additionalData);
    int gameDataRev() const { return static_cast<int>(_gameData["rev"].whole()); }
    std::string gameDataVersion() const { return _gameData["version"].text(); }
    Value gameData() const { return _gameData["data"]; }
    Value additionalData() const { return _gameData["additionalData"]; }
    int graphicsRev() const { return static_cast<int>(additionalData()["graphicsRev"].whole()); }
    int experimentRev() const { return static_cast<int>(additionalData()["experimentRev"].whole()); }
    std::string experimentId() const { return additionalData()["experimentId"].text(); }
    std::string externalPath() const;
    bool isBuyer() const { return static_cast<bool>(additionalData()["isBuyer"]); }

protected:
    /// Puts what an earlier version has stored into today's form.
    void update();

    Value _data = Value::record();
    Value _gameData = Value::record();

    /// False when the device could not take it.
    virtual bool writeData() { return true; }
    virtual void writeGameData() {}

private:
    bool _isChanged = false; // since the last write

    /// The member, made when it is missing or empty.
    static Value ask(const Value& record, std::string_view key, const Value& otherwise);
};
