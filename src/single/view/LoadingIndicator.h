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
    /// Each call of `show` has to be followed by one of `hide`.
    void show();
    void hide();
    /// True also while the curtain is closing or opening.
    bool isUp() const { return _state != State::DOWN; }

private:
    enum class State { DOWN, CLOSING, CLOSED, OPENING };

    State _state = State::DOWN;
    int _counter = 0;      // calls of `show` without a `hide`
    bool _isGhost = false; // the simple picture replaces the curtain until the next `show`
    bool _areTipsShown = false;
    int _tipNo = 1;   // the number of the tip that is shown
    Ref<Quad> _cover; // blocks touches on everything below the curtain
    Ref<Clip> _loadingCurtain, _loadingText;
    Ref<Image> _logo, _tip;
    Ref<Container> _ghostIndicator;
    DelayedCall _next;

    static bool hasCurtain();
    std::string tipName() const { return "tip" + std::to_string(_tipNo); }
    void goUp();
    void cover();
    void uncover();
    void playCurtain(int frame, const char* event, void (LoadingIndicator::*then)());
    void showTips();
    void layOut();
    void onTipsShown();
    void open();
    void playOpening();
    void onEnd();
    void removeAnimation();

    void createGhostIndicator();
    void fadeGhostIndicator();
    void goDown();
};
