#pragma once

#include "clip/Clip.h"
#include "events/GameEvent.h"
#include "model/vos/LevelVO.h"

#include <functional>
#include <optional>

class Board;

/// The stages of a point of interest, which follow each other on one visit of the level screen: each opens with
/// the gate of the house.
class PoiStages : public Owner {
public:
    struct Screen {
        std::function<Board*()> board;
        std::function<void(DisplayObject& clip)> placeClip; // as the landscape behind the board
        std::function<void()> onFirstOpened;                // the first stage begins
        std::function<void(double seconds)> slideBarsOut;
        std::function<void()> restoreBars;
    };
    PoiStages(EventSender& dispatcher, int poi, Screen screen);
    ~PoiStages() override;

    /// Its closed gate covers the screen until then.
    void openFirst();
    /// A stage is cleared, and this is the next one.
    void endStage(const LevelVO& next);
    bool isGateShown() const { return _gate && _gate->parent(); }
    /// The landscape has another place or size.
    void placeGate();

private:
    EventSender& _dispatcher;
    const int _poi;
    const Screen _screen;
    Ref<Clip> _gate;          // none when there is no such clip
    std::optional<int> _next; // the stage that is being made

    void onBoardInited(const GameEvent::BoardInited& event);
    void openNext();
    void showGate();
    void playGate(int stage, double delay, const std::function<void()>& then);
    void funnel(const char* step, int stage) const;
};
