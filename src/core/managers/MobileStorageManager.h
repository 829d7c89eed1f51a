#pragma once

#include "managers/StorageManager.h"

/// Stores the players' records and the downloaded game data in two files on the device. Both are read once, when the
/// game starts; a damaged file counts as missing. If the game is killed while it writes a file, the old file stays.
class MobileStorageManager final : public StorageManager {
public:
    explicit MobileStorageManager(std::string storageName);
    ~MobileStorageManager() override { flushNow(); }

protected:
    bool writePlayerData() override;
    void writeGameData() override;

private:
    const std::string _playersStorageName;
    const std::string _gameDataStorageName;
    size_t _lastWrittenSize = 0; // bytes of the player data, to reserve enough memory for the next time
};
