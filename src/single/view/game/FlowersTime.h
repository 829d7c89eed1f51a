#pragma once

#include "base/Static.h"
#include "codec/Value.h"
#include "display/Container.h"

#include <array>
#include <vector>

class Clip;
class Quad;
struct TouchEvent;

/// The bonus after a level: flowers fall and fly in waves, and each one that is touched brings its points.
class FlowersTime : public Container {
public:
    using Range = std::array<double, 2>;                  // both ends count
    inline static Static<Range> FLOWERS_DURATION{{5, 7}}; // waves, one each second
    inline static Static<Range> FLOWERS_AMOUNT{{3, 5}};   // flowers of a wave
    inline static Static<Range> FLOWERS_SCORES{{5, 50}};  // points of a flower
    static void readTuning(const Value& data);

    FlowersTime(int levelNo, EventSender& dispatcher);
    ~FlowersTime() override;
    void dispose() override;

    /// The flower that waits for its first touch, on the stage.
    Rect getFlowerAsTutorialBubble() const;

private:
    class FlowersView;

    const int _levelNo;
    EventSender& _dispatcher;
    const bool _isTutorial;
    Ref<Quad> _dim;
    Ref<Clip> _splash;
    std::vector<Ref<FlowersView>> _flowers; // that are not gone yet
    int _waves = 0;                         // still to come
    bool _isOver = false;

    void showSplash(const char* name);
    void placeSplash();
    void onSplashEnd();
    bool isTutorialWaiting() const;
    void onCloseTutorial();
    void onTutorialEnd();
    void startWaves();
    void makeWave();
    void onFlowerGone(FlowersView& flower);
    void endIfEmpty();
    void onTouch(const TouchEvent& event);
    void onFrame();
    void onResize();
    void funnel(const char* step) const;
};
