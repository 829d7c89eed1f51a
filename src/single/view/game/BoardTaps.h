#pragma once

#include "base/Owner.h"
#include "base/Static.h"
#include "view/game/elements/Tile.h"

#include <vector>

class Board;
struct LevelVO;
struct Touch;
struct TouchEvent;

/// The player's hand on the board: which tile a touch means, which one is selected, and what a match sets off.
class BoardTaps : public Owner {
public:
    BoardTaps(Board& board, const LevelVO& level);

    void tileClicked(Tile& tile);
    void deselect();

    /// Pairs that were matched on this board.
    int matchesNo() const { return _matchesNo; }
    /// Tiles that were tapped since the last match though others hold them from both sides, the last one last.
    std::vector<Weak<Tile>> clickedUnselectableTiles;

private:
    // In points of interest matches sound up and down a scale, through all stages.
    inline static Static<int> _note{1}, _noteStep{1};

    Board& _board;
    Weak<Tile> _selectedTile;
    int _matchesNo = 0;
    Point _lastTap;           // on the board
    double _lastTapTime = -1; // seconds

    void onTouchTile(const TouchEvent& event);
    bool isDoubleTap(const Touch& touch);
    void onTap(Point place);

    void refuse(Tile& tile);
    static void shakeHead(Tile& tile);
    void tellLearnt();
    void takeAlone(Tile& tile);
    void makeMatch(Tile& one, Tile& other);
    void finishMove(const std::vector<Tile*>& tiles);
    void takeTime(Tile& tile);
    void countTasks(const std::vector<Tile*>& tiles);
    void closeTutorial(const std::string& lesson);

    void playMatchSound();
    void funnelMatch() const;
    void adviseUndo(const Tile& one, const Tile& other);
    void showBetter(const Weak<Tile>& better);
};
