#pragma once

#include "base/Owner.h"
#include "events/GameEvent.h"

#include <optional>
#include <string>

class Board;

/// The magnifying glass booster. Highlights matching tiles, and new ones after each match, for a number of matches. If
/// a shuffle or an undo changes the board, other tiles are highlighted, so that the player always sees a possible
/// match.
class MagnifyingGlass : public Owner {
public:
    static constexpr const char* NAME = "magnifyingGlass";

    explicit MagnifyingGlass(Board& board);

    /// Adds `steps` to the number of matches that will still be highlighted.
    void addMatchesToShow(int steps);

private:
    Board& _board;
    int _matchesLeftToShow = 0;
    std::optional<std::string> _symbol; // the symbol of the highlighted tiles

    void onMakePair(const GameEvent::Pair& event);
    void onBoardStable();
    bool areHintedTilesFree() const;
    void showMatchingTiles();
    void updateInUseState();
};
