#pragma once

#include "base/Owner.h"
#include "codec/Value.h"

#include <functional>
#include <string>

/// Finds the game data: the server's if that is newer, or else what the device has kept of it, or the package's.
class GameDataSource : public Owner {
public:
    /// Hears that it was found, or that there is none.
    explicit GameDataSource(std::function<void()> onEnd) : _onEnd(std::move(onEnd)) {}

    /// Newer data than the game has is taken if it is here already, or if whoever waits for what is new gets it in
    /// time. Else it is for the next time.
    void find(bool hasServer, bool isAwaited);
    /// Without the server.
    void readKept();
    /// It is found anew. Until then the game goes on with the last one.
    void forget() { _isFound = false; }

    const Value& data() const { return _data; }
    bool isFound() const { return _isFound; }
    /// Neither downloaded nor on the device.
    bool isMissing() const { return _isMissing; }
    /// There is none newer, as far as the server has told.
    bool isNewest() const;

private:
    const std::function<void()> _onEnd;
    Value _data;
    int _revision = 0;      // as far as it came from the server
    int _askedRevision = 0; // of data that is on its way, or was
    bool _isFound = false, _isMissing = false;

    static bool mustDownload();
    void download();
    void readPackaged();
    void decode(std::string file, std::function<void(const Value&)> onData, std::function<void()> onError);
    void take(const Value& data);
};
