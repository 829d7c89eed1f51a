#pragma once

#include "base/Current.h"

#include <string>

class Board;

/// Decides whether the attempt has ended whenever the board has come to rest. After the level's tasks are done, the
/// remaining tiles are removed, then flowers may fall as a bonus (`FlowersTime`), then the level is won.
class EndingSystem : public Current<EndingSystem> {
public:
    explicit EndingSystem(Board& board) : _board(board) {}

    /// Returns true if the end of the attempt has begun.
    bool checkGameEnding();
    /// True as soon as the level's tasks are done.
    bool isEndingInitiated() const { return _isEndingInitiated; }
    /// Like `isEndingInitiated`, but can also be called when there is no board.
    static bool isLevelEnding() { return exists() && current()._isEndingInitiated; }

    std::string traceInfo() const;

private:
    Board& _board;
    bool _isEndingInitiated = false;
    bool _wasFlowersTimeStarted = false;

    bool endLevelIfFinished();
    bool shouldStartFlowersTime() const;
};
