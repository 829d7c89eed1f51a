#pragma once

#include "base/Owner.h"
#include "tween/Tween.h"

class Board;
struct LevelVO;

/// Helps players who do not find a match. After a while, the button of the magnifying glass flashes. In the first
/// levels, where the player has no magnifying glass yet, a matching pair is highlighted instead. For tests, the
/// configuration can show each next match of a winning order.
class BoardHints : public Owner {
public:
    BoardHints(Board& board, const LevelVO& level);

    /// Restarts the waiting times. Called whenever the player has made progress.
    void restartHintTimers();
    void restartNextMatchTimer();
    void cancelNextMatchTimer() { cancelLater(&BoardHints::showNextMatch); }
    void pause();
    void resume();

    /// Counts taps on blocked tiles. After some of them, the magnifying glass flashes at once.
    void countTapOnBlockedTile();
    /// Hides all hints, because the player has done something.
    void hideHints();

    void pauseHelperHint() { _magnifyingGlassTimer.pause(); }
    void restoreHelperHint();
    /// Highlights a pair at once if the player is in one of the first levels. Called after the tutorial about blocked
    /// tiles.
    void showPairHintToNewPlayer();

private:
    Board& _board;
    /// Seconds until the next match of the winning order is shown; negative for never.
    const double _nextMatchHintInterval;
    int _badClicks = 0; // taps on blocked tiles since a hint was last shown or hidden
    bool _isPaused = false, _isPairShown = false;
    DelayedCall _magnifyingGlassTimer;

    void showNextMatch();
    void startMagnifyingGlassTimer();
    void startPairHintTimer();
    static bool isNewPlayer();
    void showPairHint();
    void hidePairHint();
    void flashMagnifyingGlass();
};
