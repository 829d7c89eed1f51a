#pragma once

#include "display/Container.h"
#include "text/TextField.h"
#include "ui/LinearProgress.h"

/// The part of `CoinsBar` that shows how long the player still has to play to get the next free coins. Grey while this
/// countdown is paused.
class FreeCoinMeter : public Container {
public:
    FreeCoinMeter();

private:
    Ref<LinearProgress> _meter;
    Ref<TextField> _txtTimer;

    void update();
    void animateFreeCoinToBar();
};
