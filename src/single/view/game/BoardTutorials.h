#pragma once

#include "base/Owner.h"
#include "events/TutorialEvent.h"
#include "tween/Tween.h"
#include "view/game/elements/Tile.h"

#include <set>
#include <string>
#include <vector>

class Board;

/// Finds out during a level when a tutorial is due, and tells tutorials which tiles to highlight.
class BoardTutorials : public Owner {
public:
    explicit BoardTutorials(Board& board);

    /// True from the moment a tutorial becomes due until it is shown. Meanwhile, taps on tiles are ignored.
    bool isTutorialPending() const;
    /// Starts the tutorials that have become due. Called when the board has come to rest.
    void startTasksTutorial();

    void checkTutorialsAfterMove();
    /// Checks tutorials about the lamp, about flowers and seasons, and about tiles that contain a bomb, a magnifying
    /// glass or a clock. With `runEvent`, a tutorial starts at once.
    void checkMatchTutorial(bool runEvent = false);
    void checkIncidentalHelperTutorial();
    /// The first time that no match is left, a tutorial explains the shuffle booster and then offers a free one.
    /// Returns true in this case.
    bool checkReshuffleTutorials(bool mustBeDivided);

    // ---- shuffle tutorial, shown when the player has not found a match for a while
    void checkReshuffleButtonTutorials();
    void cancelReshuffleTimer() { _reshuffleDelay.cancel(); }
    void pauseReshuffleTimer() { _reshuffleDelay.pause(); }
    void resumeReshuffleTimer();

    // ---- highlighted areas; all positions are on the display stage

    using TilePair = std::vector<Tile*>;
    /// Pairs that can be matched now. "collectGold" returns only golden pairs, "collectGems" each free tile with a gem.
    std::vector<TilePair> getTilesForTutorial(const std::string& task) const;
    /// The tiles that the current tutorial is about: "b" for bombs, "h" for magnifying glasses, "t" for clocks, or a
    /// group of symbols.
    std::vector<Tile*> getSpecialTilesForTutorial(const std::string& type) const;
    /// Marks tiles for the tutorial about blocked tiles. Step 1 highlights the blocked tile that was tapped and its
    /// neighbours, step 2 all free tiles. Returns the positions of all visible tiles.
    std::vector<Rect> getTutorialBubblesForUnselectableTiles(int stepNo);
    bool hasUnexplainedBlockedTile() const;
    std::vector<Rect> getTutorialBubblesForTiles(const std::vector<Tile*>& tiles) const;
    /// Positions above the tiles; with `sameY`, all have the height of the first one.
    std::vector<Point> getTutorialArrowsForTiles(const std::vector<Tile*>& tiles, bool sameY) const;

private:
    Board& _board;
    std::vector<TutorialEvent> _dueTutorials;
    /// Trigger values of tutorials that start after a number of matches, if the player has already made that number.
    std::set<std::string> _reachedTriggerValues;
    /// The free tiles with a booster or a clock for which a tutorial was last found.
    std::vector<Weak<Tile>> _incidentalHelpers;
    /// The tapped tile that the tutorial about blocked tiles uses as its example.
    Weak<Tile> _explainedTile;
    bool _isTutorialPending = false;
    bool _isShuffleOfferPending = false; // a free shuffle is about to be offered
    DelayedCall _reshuffleDelay;

    void setDueTutorial(const std::string& trigger, const Value& value, std::function<void()> then = {});
    std::function<void()> whenBoardVisible(void (BoardTutorials::*method)());
    void checkBombTutorial();
    bool hasJustReachedMatchCount(const std::string& value, std::initializer_list<int> before);
    void checkUndoTutorial();
    void checkTasksTutorial();
    void checkLampTutorial(bool showImmediately = false);
    void checkTileGroupTutorials();
    void showSecondLampTutorial() { checkLampTutorial(true); }
    void openNoMovesAlert();
    void showReshuffleTutorial();
    std::vector<Tile*> tappedBlockedTiles() const;
};
