/*
 * Keeps player data and game data as two records in memory, each with its own file in the writable
 * folder. The constructor reads both, with an empty record in place of an unusable file; the write
 * methods encode a whole record and replace its file's content.
 */
#include "managers/MobileStorageManager.h"

#include "codec/Amf3.h"
#include "files/Files.h"
#include "utils/LogUtil.h"

namespace {

/// Returns an empty record if the file is missing or damaged, and sets `error` only if it is damaged.
Value readObject(const std::string& name, std::string& error)
{
    const auto bytes = Files::current().writableFolder.read(name);
    const auto value = bytes ? Amf3::read(*bytes, &error) : std::nullopt;
    return value && value->isRecord() ? *value : Value::record();
}

} // namespace

// The second name is built from the member, since the parameter has been moved from;
// `_playersStorageName` must therefore be declared first.
MobileStorageManager::MobileStorageManager(std::string storageName)
    : _playersStorageName(std::move(storageName)), _gameDataStorageName(_playersStorageName + "GameData")
{
    Files::current().writableFolder.removeTemporaryFiles();
    std::string error;
    _data = readObject(_playersStorageName, error);
    upgradeDataFormat();
    error.clear();
    _gameData = readObject(_gameDataStorageName, error);
    if (!error.empty())
        LogUtil::log("Cannot read game data from file: " + error);
}

bool MobileStorageManager::writePlayerData()
{
    constexpr size_t EXTRA_BUFFER_BYTES = 10'000; // avoids a second allocation if the data has grown
    // The last size serves as an estimate: after 50,000 bytes, 60,000 are requested.
    const std::string bytes = Amf3::write(_data, _lastWrittenSize + EXTRA_BUFFER_BYTES);
    _lastWrittenSize = bytes.size();
    // An empty encoding counts as a failure and is not written, so it can't replace the stored
    // file.
    const bool isWritten = !bytes.empty() && Files::current().writableFolder.write(_playersStorageName, bytes);
    if (!isWritten)
        LogUtil::log("Cannot write users data to file: " + _playersStorageName);
    return isWritten;
}

void MobileStorageManager::writeGameData()
{
    const std::string bytes = Amf3::write(_gameData);
    if (bytes.empty() || !Files::current().writableFolder.write(_gameDataStorageName, bytes))
        LogUtil::log("Cannot write game data to file: " + _gameDataStorageName);
}
