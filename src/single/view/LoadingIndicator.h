#pragma once

#include "clip/Clip.h"
#include "display/Container.h"
#include "display/Image.h"
#include "display/Quad.h"
#include "tween/Tween.h"

#include <functional>

/// Covers the game while a screen loads: a curtain closes, shows a tip, and opens again when all who asked for it are
/// done. Before the curtain itself is loaded, a plain picture serves. On the bus it tells when it has gone.
class LoadingIndicator : public Container {
public:
    /// Each call is to be followed by one of `hide`.
    void show();
    void hide();
    /// Or on its way: not all below it is seen.
    bool isUp() const { return _state != State::DOWN; }

private:
    enum class State { DOWN, CLOSING, CLOSED, OPENING };

    State _state = State::DOWN;
    int _counter = 0;      // who still wants it
    bool _isGhost = false; // without a curtain, until it is down
    bool _areTipsShown = false;
    int _tipNo = 1;   // loaded as long as it is up
    Ref<Quad> _cover; // takes all touches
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
