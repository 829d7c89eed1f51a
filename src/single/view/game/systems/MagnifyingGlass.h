#pragma once

#include "base/Owner.h"
#include "events/GameEvent.h"

#include <optional>
#include <string>

class Board;

/// Shows tiles that match, one group after another, for so many matches. Whatever happens to the board in between: as
/// soon as it has come to rest, the player sees something that he can take.
class MagnifyingGlass : public Owner {
public:
    static constexpr const char* NAME = "magnifyingGlass";

    explicit MagnifyingGlass(Board& board);

    /// For so many matches more.
    void use(int steps);

private:
    Board& _board;
    int _steps = 0;
    std::optional<std::string> _symbol; // of the group that shows

    void onMakePair(const GameEvent::Pair& event);
    void onBoardStable();
    bool canTakeWhatShows() const;
    void showGroup();
    void tellUsing();
};
