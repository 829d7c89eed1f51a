#pragma once

#include "clip/Clip.h"
#include "display/Container.h"
#include "display/Image.h"
#include "display/Quad.h"
#include "tween/Tween.h"

#include <functional>

/// The loading curtain. It closes when a screen starts to load, shows a tip, and opens when each caller of `show` has
/// called `hide`. Before its own animation is loaded, a simple picture replaces it. When it has opened, it sends
/// `LOADING_HIDED`.
class LoadingIndicator : public Container {
public:
    void show();
    void hide();
    /// True also while the curtain is closing or opening.
    bool isCoveringScreen() const { return _state != State::HIDDEN; }

private:
    enum class State { HIDDEN, CLOSING, CLOSED, OPENING };

    State _state = State::HIDDEN;
    int _showCallsWithoutHide = 0;    // how often `show` was called without a `hide`
    bool _usesGhostIndicator = false; // the simple picture replaces the curtain until the next `show`
    bool _areTipsShown = false;
    int _tipNo = 1; // the tip that is shown, from 1
    Ref<Quad> _touchBlocker;
    Ref<Clip> _loadingCurtain, _loadingText;
    Ref<Image> _logo, _tip;
    Ref<Container> _ghostIndicator;
    DelayedCall _delayedAnimationStep;

    static bool isCurtainLoaded();
    std::string tipName() const { return "tip" + std::to_string(_tipNo); }
    void startCoveringScreen();
    void blockTouches();
    void unblockTouches();
    void playCurtain(int frame, const char* event, void (LoadingIndicator::*then)());
    void showTips();
    void updateLayout();
    void onTipsShown();
    void openCurtain();
    void playCurtainOpening();
    void onEnd();
    void removeAnimation();

    void createGhostIndicator();
    void fadeGhostIndicator();
    void stopCoveringScreen();
};
