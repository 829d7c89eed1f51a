#pragma once

#include "base/Owner.h"
#include "events/GameEvent.h"

#include <optional>
#include <string>

class Board;

/// Shows tiles that match, one group after another, for so many matches.
class MagnifyingGlass : public Owner {
public:
    static constexpr const char* NAME = "magnifyingGlass";

    explicit MagnifyingGlass(Board& board);

    void start(int steps);
    /// Ends it, or puts it away for later.
    void stop(bool isKept = false);
    /// Something shows.
    bool isActive() const { return _isActive; }
    /// Goes on where it was put away.
    void resume();

private:
    Board& _board;
    int _steps = 0;
    bool _isActive = false, _isKept = false;
    std::optional<std::string> _symbol; // of the group that shows

    void onMakePair(const GameEvent::Pair& event);
    void showGroup();
    void tellUsing() const;
};
