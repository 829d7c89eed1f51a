#pragma once

#include "base/Owner.h"
#include "events/TutorialEvent.h"
#include "tween/Tween.h"
#include "view/game/elements/Tile.h"

#include <set>
#include <string>
#include <vector>

class Board;

/// Sees on the board when the player is ready to learn something, and tells tutorials what to point at.
class BoardTutorials : public Owner {
public:
    explicit BoardTutorials(Board& board);

    /// An occasion was found. The board takes no taps until it has come to rest and the tutorial shows.
    bool isWaiting() const;
    /// Tells the occasions that were found.
    void startTasksTutorial();

    void checkAfterMove();
    /// Flowers, seasons, boosters and clocks that the player meets for the first time; at the start they are told at
    /// once.
    void checkMatchTutorial(bool runEvent = false);
    void checkIncidentalHelperTutorial();
    /// True when nothing can be matched for the first time: a tutorial shows how to go on, if it has not before, and
    /// then comes a shuffle for nothing.
    bool checkReshuffleTutorials(bool mustBeDivided);

    // After a while without a match, the shuffle is taught.
    void checkReshuffleButtonTutorials();
    void cancelReshuffleButton() { _reshuffleDelay.cancel(); }
    void pauseReshuffleButton() { _reshuffleDelay.pause(); }
    void resumeReshuffleButton();

    // What tutorials point at. Places are on the stage.

    using Pair = std::vector<Tile*>;
    /// Free pairs, with "collectGold" golden ones alone; with "collectGems" each free tile that has a gem.
    std::vector<Pair> getTilesForTutorial(const std::string& task) const;
    /// What was met last: "b" bombs, "h" magnifying glasses, "t" clocks; or the free tiles of a group of symbols.
    std::vector<Tile*> getSpecialTilesForTutorial(const std::string& type) const;
    /// Shows on the board why a tile can't be taken: step 1 lights up the one that was tapped and its neighbours, step
    /// 2 all that can be taken. Answers with the places of all tiles that are seen.
    std::vector<Rect> getTutorialBubblesForUnselectableTiles(int stepNo);
    /// The player has just tapped one that can't be taken.
    bool hasTileToExplain() const;
    std::vector<Rect> getTutorialBubblesForTiles(const std::vector<Tile*>& tiles) const;
    /// Over each tile; at the first one's height if wanted.
    std::vector<Point> getTutorialArrowsForTiles(const std::vector<Tile*>& tiles, bool sameY) const;

private:
    Board& _board;
    std::vector<TutorialEvent> _found;
    std::set<std::string> _reached;             // values of occasions that wait for a number of matches
    std::vector<Weak<Tile>> _incidentalHelpers; // that were met last
    Weak<Tile> _explained;                      // was tapped and can't be taken
    bool _isWaiting = false;
    bool _isOfferComing = false; // of a free shuffle
    DelayedCall _reshuffleDelay;

    void find(const std::string& trigger, const Value& value, std::function<void()> then = {});
    std::function<void()> onceSeen(void (BoardTutorials::*method)());
    void checkBombTutorial();
    bool isReached(const std::string& value, std::initializer_list<int> before);
    void checkUndoTutorial();
    void checkTasksTutorial();
    void checkLampTutorial(bool showImmediately = false);
    void checkGroupsTutorial();
    void goOnWithLamp() { checkLampTutorial(true); }
    void openNoMovesAlert();
    void teachReshuffle();
    std::vector<Tile*> blockedTilesClicked() const;
};
