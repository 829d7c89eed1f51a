#pragma once

#include "base/Static.h"
#include "events/GameEvent.h"
#include "events/ScoreEvent.h"
#include "view/game/Board.h"

#include <string>
#include <vector>

/// Plays an attempt: creates its board, scales the board to the available area, and decides what follows whenever the
/// board has come to rest. A house has one board for each of its stages.
class Game : public Container {
public:
    /// How long a board takes to grow when tiles have been removed, in seconds.
    inline static Static<double> LEVEL_AUTO_ZOOM_TIME{0.5};

    Game(EventSender& dispatcher, IGameScreen& screen);
    void dispose() override;

    /// Null between two attempts or stages.
    Board* board() const { return _board.get(); }
    bool isFlowersTime = false;

    /// Called when all animations on the board may have ended. Ends the attempt, opens the next stage of a house, or
    /// helps the player if no match is left.
    void onBoardStable();
    /// Scales the board to the area that its tiles need now.
    void scaleBoard(bool isUndo = false);
    void stopScale();

    /// What the board is doing and waits for, as a text for developers.
    std::string traceInfo() const;

    /// Called when a stage of a house is cleared. The board of the next stage is created a moment later.
    std::function<void(const LevelVO& next)> onNextStage;

private:
    EventSender& _dispatcher;
    IGameScreen& _screen;
    Ref<Board> _board;
    Rect _lastTilesBounds;
    int _visiblePointsTextCount = 0; // the board is checked for its end once these have vanished

    void onStartGame(const GameEvent::AttemptStart& event);
    void startBoard(const LevelVO& level);
    void removeBoard();
    void continueAttemptAfterAnimations();
    bool tryToStartNextStage();
    void startHouseStageWhenUnpaused(const LevelVO& level);
    void startHouseStage(const LevelVO& level);
    void reportStageEnd(const LevelVO& level) const;
    void reportLevelStart(int levelNo);
    bool isAnimationRunning() const;
    void checkEndingAndReshuffle();

    Rect availableBoardArea() const;
    void onResize();
    void fit(double seconds);

    void onScoreUpdate(const ScoreEvent::Score& event);
    void showPoints(int points, Point place);
    void onPointsHidden();

    void onEndGameCalled();
    void onEndGame();
    void onPauseGame();
    void onResumeGame();
    void onHelperUsed();
    void sendBoardStable();
};
