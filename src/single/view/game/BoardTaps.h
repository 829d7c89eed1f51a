#pragma once

#include "base/Owner.h"
#include "base/Static.h"
#include "view/game/elements/Tile.h"

#include <vector>

class Board;
struct LevelVO;
struct Touch;
struct TouchEvent;

/// Handles touches on the board: finds the tapped tile, selects it, and removes matching tiles.
class BoardTaps : public Owner {
public:
    BoardTaps(Board& board, const LevelVO& level);

    void tileClicked(Tile& tile);
    void deselect();

    /// The number of pairs that were matched on this board.
    int matchesNo() const { return _matchCount; }
    /// Blocked tiles that the player has tapped since the last match, in the order of the taps. A tutorial explains
    /// them.
    std::vector<Weak<Tile>> clickedUnselectableTiles;

private:
    // In houses, the sounds of matches play a scale up and down, which continues on the next stage.
    inline static Static<int> _matchSoundPitch{1}, _matchSoundPitchDirection{1};

    Board& _board;
    Weak<Tile> _selectedTile;
    int _matchCount = 0;
    Point _lastTapPosition;   // in the coordinates of the board
    double _lastTapTime = -1; // as in `Touch::time`, in seconds

    void onTouchTile(const TouchEvent& event);
    bool isRepeatedTap(const Touch& touch);
    void onTap(Point place);

    void rejectTap(Tile& tile);
    static void shakeTile(Tile& tile);
    void finishShownTutorial();
    void removeSingleTile(Tile& tile);
    void makeMatch(Tile& one, Tile& other);
    void onTilesRemoved(const std::vector<Tile*>& tiles);
    void addExtraTime(Tile& tile);
    void updateTaskProgress(const std::vector<Tile*>& tiles);
    void closeTutorial(const std::string& tutorial);

    void playMatchSound();
    void reportMatch() const;
    void suggestUndo(const Tile& one, const Tile& other);
    void showBetterMatch(const Weak<Tile>& better);
};
