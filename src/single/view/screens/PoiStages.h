#pragma once

#include "clip/Clip.h"
#include "events/GameEvent.h"
#include "model/vos/LevelVO.h"

#include <functional>
#include <optional>

class Board;

/// Runs the stages of a house one after the other, without leaving the level's screen. Before each stage, the door of
/// the house opens.
class PoiStages : public Owner {
public:
    struct Screen {
        std::function<Board*()> board;
        std::function<void(DisplayObject& clip)> positionClip; // gives the clip the position and size of the background
        std::function<void()> onFirstStageOpened;              // called when the door has opened before the first stage
        std::function<void(double seconds)> hideBars;
        std::function<void()> restoreBars;
    };
    PoiStages(EventSender& dispatcher, int poi, Screen screen);
    ~PoiStages() override;

    /// Opens the door before the first stage. Until then the closed door covers the screen.
    void openFirstStage();
    /// Called when the player has cleared a stage. Hides the bars; the door opens again as soon as the board of stage
    /// `next` is dealt.
    void endStage(const LevelVO& next);
    bool isDoorShown() const { return _door && _door->parent(); }
    /// Gives the door the position and size of the background. Has to be called whenever these have changed.
    void positionDoor();

private:
    EventSender& _dispatcher;
    const int _poiNo;
    const Screen _screenCallbacks;
    Ref<Clip> _door;               // null if the game has no clip of the door
    std::optional<int> _nextStage; // the stage whose board is being created

    void onBoardInited(const GameEvent::BoardInited& event);
    void openNextStage();
    void showDoor();
    void playDoorOpening(int stage, double delay, const std::function<void()>& then);
    void reportFunnelStep(const char* step, int stage) const;
};
