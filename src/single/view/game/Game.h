#pragma once

#include "base/Static.h"
#include "events/GameEvent.h"
#include "events/ScoreEvent.h"
#include "view/game/Board.h"

#include <string>
#include <vector>

/// Holds the board of the attempt: makes it, keeps it as large as there is room, and looks at it whenever it has come
/// to rest. A point of interest has a board for each of its stages.
class Game : public Container {
public:
    /// Seconds in which a board takes up new room.
    inline static Static<double> LEVEL_AUTO_ZOOM_TIME{0.5};

    Game(EventSender& dispatcher, IGameScreen& screen);
    void dispose() override;

    /// None between two attempts or stages.
    Board* board() const { return _board.get(); }
    bool isFlowersTime = false;

    /// The board has come to rest: goes on when it is cleared or the aim is reached, and when there is nothing left to
    /// match.
    void onBoardStable();
    /// The board has changed. After an undo, and when the screen has turned, it is fitted anew in any case.
    void scaleBoard(bool isUndo = false);
    void stopScale();

    /// For developers: what the board does, and what it waits for.
    std::string traceInfo() const;

    /// Told when a stage is cleared and another one follows; that comes when the screen is ready for it.
    std::function<void(const LevelVO& next)> onStageEnd;

private:
    EventSender& _dispatcher;
    IGameScreen& _screen;
    Ref<Board> _board;
    Rect _lastArea;
    int _popUps = 0; // points that are still rising

    void onStartGame(const GameEvent::Start& event);
    void startBoard(const LevelVO& level);
    void removeBoard();
    void goOn();
    bool hasNextStage();
    void waitForStage(const LevelVO& level);
    void openStage(const LevelVO& level);
    void reportStage(const LevelVO& level) const;
    void reportStart(int levelNo);
    bool isMoving() const;
    void checkEndingAndReshuffle();

    Rect boardSpace() const;
    void onResize();
    void fit(double seconds);

    void onScoreUpdate(const ScoreEvent::Score& event);
    void showPoints(int points, Point place);
    void onPointsGone();

    void onEndGameCalled();
    void onEndGame();
    void onPauseGame();
    void onResumeGame();
    void onHelperUsed();
    void tellStable();
};
