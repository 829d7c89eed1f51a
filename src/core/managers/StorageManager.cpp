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
    if (std::exchange(_isChanged, false))
        writeData();
}

Value StorageManager::ask(std::string_view key, const Value& otherwise)
{
    if (!_data[key])
        _data.set(key, otherwise);
    return _data[key];
}

Value StorageManager::getUserData()
{
    return getUserData(activeUser());
}

Value StorageManager::getUserData(const std::string& userId)
{
    const Value users = ask("users", Value::record());
    if (!users[userId].isRecord()) {
        users.set(userId, Value::record());
        flushData();
    }
    return users[userId];
}

std::string StorageManager::activeUser()
{
    if (!_data["activeUser"]) {
        _data.set("activeUser", *UNIDENTIFIED_ACCOUNT);
        flushData();
    }
    return _data["activeUser"].text();
}

void StorageManager::setActiveUser(const std::string& userId)
{
    if (_data["activeUser"] == userId)
        return;
    _data.set("activeUser", userId);
    flushData();
}

Value StorageManager::getOpenedChests(int level)
{
    const Value chests = ask("chests", Value::record());
    const std::string key = std::to_string(level);
    if (!chests[key])
        chests.set(key, Value::list({0, 0, 0}));
    return chests[key];
}

void StorageManager::setOpenedChests(int level, const Value& chests)
{
    ask("chests", Value::record()).set(std::to_string(level), chests);
    flushData();
}

void StorageManager::clearOpenedChests()
{
    _data.set("chests", Value::record());
    flushData();
}

Value StorageManager::getCustomData()
{
    if (!_data["customData"])
        setCustomData(Value::record());
    return _data["customData"];
}

void StorageManager::setCustomData(const Value& customData)
{
    _data.set("customData", customData);
    flushData();
}

Value StorageManager::appleSignIn()
{
    return ask("appleSignIn", Value::record());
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
