#pragma once

#include "base/Owner.h"
#include "codec/Value.h"

#include <functional>
#include <string>

/// Finds the game data. Uses the server's if it is newer, otherwise the copy on the device, otherwise the package's.
class GameDataSource : public Owner {
public:
    /// `onEnd` is called when the data was found and also when there is none.
    explicit GameDataSource(std::function<void()> onEnd) : _onEnd(std::move(onEnd)) {}

    /// Newer data on the server is used if it has been downloaded already or if the player waits for it (`isAwaited`).
    /// Otherwise it is downloaded for the next start of the game.
    void find(bool hasServer, bool isAwaited);
    /// Reads the copy on the device or in the package, without the server.
    void readStoredData();
    /// Makes the next `find` search again. `data` keeps the old data until then.
    void invalidate() { _isFound = false; }

    const Value& data() const { return _gameData; }
    bool isFound() const { return _isFound; }
    /// The data could neither be downloaded nor read from the device.
    bool isMissing() const { return _isMissing; }
    /// True if the server has not announced newer data.
    bool isUpToDate() const;

private:
    const std::function<void()> _onEnd;
    Value _gameData;
    int _dataRevision = 0;      // of `_gameData`; 0 if it came with the package
    int _requestedRevision = 0; // the last revision whose download was started
    bool _isFound = false, _isMissing = false;

    static bool needsDownload();
    void downloadGameData();
    void readPackagedData();
    void decodeGameData(std::string file, std::function<void(const Value&)> onData, std::function<void()> onError);
    void setGameData(const Value& data);
};
