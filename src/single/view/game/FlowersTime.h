#pragma once

#include "base/Static.h"
#include "codec/Value.h"
#include "display/Container.h"

#include <array>
#include <vector>

class Clip;
class Quad;
struct TouchEvent;

/// The bonus after a victory: flowers fall and fly in waves, and the player gets points for each flower that he
/// touches.
class FlowersTime : public Container {
public:
    using Range = std::array<double, 2>;                  // minimum and maximum, both included
    inline static Static<Range> FLOWERS_DURATION{{5, 7}}; // the number of waves; one starts each second
    inline static Static<Range> FLOWERS_AMOUNT{{3, 5}};   // the number of flowers in each wave
    inline static Static<Range> FLOWERS_SCORES{{5, 50}};  // for each flower
    static void readTuning(const Value& data);

    FlowersTime(int levelNo, EventSender& dispatcher);
    ~FlowersTime() override;
    void dispose() override;

    /// The area of the flower that the player has to touch in the tutorial, on the display stage.
    Rect getFlowerAsTutorialBubble() const;

private:
    class FlowersView;

    const int _levelNo;
    EventSender& _dispatcher;
    const bool _isTutorial;
    Ref<Quad> _modalBackground;
    Ref<Clip> _splashClip;
    std::vector<Ref<FlowersView>> _flowers;
    int _remainingWaves = 0; // waves that have not started yet
    bool _isFlowersTimeOver = false;

    void showSplashAnimation(const char* name);
    void positionSplashAnimation();
    void onSplashEnd();
    bool isWaitingForTutorialTap() const;
    void onCloseTutorial();
    void onTutorialEnd();
    void startWaves();
    void startNextWave();
    void onFlowerRemoved(FlowersView& flower);
    void endIfNoFlowersLeft();
    void onTouch(const TouchEvent& event);
    void onFrame();
    void onResize();
    void funnel(const char* step) const;
};
