#pragma once

#include "base/Current.h"

#include <string>

class Board;

/// Decides, whenever a board has come to rest, whether the attempt is at its end: when the aim is reached, the tiles
/// that are left over are cleared, then flowers may fall, then the level is won.
class EndingSystem : public Current<EndingSystem> {
public:
    explicit EndingSystem(Board& board) : _board(board) {}

    /// True when the end has begun.
    bool checkGameEnding();
    /// The aim is reached; the player has nothing more to do.
    bool isEndingInitiated() const { return _isEndingInitiated; }
    /// The same, also where there is no board.
    static bool isEnding() { return exists() && current()._isEndingInitiated; }

    std::string traceInfo() const;

private:
    Board& _board;
    bool _isEndingInitiated = false;
    bool _hadFlowers = false;

    bool checkLevel();
    bool shouldHaveFlowers() const;
};
