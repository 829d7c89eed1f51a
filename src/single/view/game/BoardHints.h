#pragma once

#include "base/Owner.h"
#include "tween/Tween.h"

class Board;
struct LevelVO;

/// Help that comes by itself: the next pair of the way lights up, where the configuration wants that; and when the
/// player seems to be stuck, the magnifying glass beckons. Who plays his first levels has no glass yet: he sees a pair.
class BoardHints : public Owner {
public:
    BoardHints(Board& board, const LevelVO& level);

    /// Waits anew for both; after each sign that the player gets on.
    void restart();
    void restartWay();
    void cancelWay() { cancelLater(&BoardHints::showNextStep); }
    void pause();
    void resume();

    /// A tap on a tile that can't be taken; after a few of them the glass beckons.
    void countBadClick();
    /// The player does something, so that nothing needs to beckon.
    void stopFlash();

    // While a tutorial shows.
    void pauseHelperHint() { _flash.pause(); }
    void restoreHelperHint();
    /// Shows a pair at once to somebody who has just learnt what he can take.
    void helpNewcomer();

private:
    Board& _board;
    const double _interval; // seconds between steps of the way; below 0 when none is shown
    int _badClicks = 0;
    bool _isPaused = false, _isPairShown = false;
    DelayedCall _flash;

    void showNextStep();
    void startFlash();
    void awaitPair();
    static bool isForNewcomer();
    void showPair();
    void hidePair();
    void flash();
};
