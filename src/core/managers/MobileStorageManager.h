#pragma once

#include "managers/StorageManager.h"

/// Keeps the store in two files of the game's own folder: what players have done, and the game data beside it. They are
/// read once, at the start; a damaged one counts as missing. A write that is cut off leaves the old file.
class MobileStorageManager final : public StorageManager {
public:
    explicit MobileStorageManager(std::string storageName);
    ~MobileStorageManager() override { flushNow(); }

protected:
    bool writeData() override;
    void writeGameData() override;

private:
    const std::string _storageName;
    const std::string _gameDataName;
    size_t _length = 0; // of what was written last
};
