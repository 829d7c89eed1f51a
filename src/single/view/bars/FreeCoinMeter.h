#pragma once

#include "display/Container.h"
#include "text/TextField.h"
#include "ui/LinearProgress.h"

/// The time that the player still has to play for the next free coins, as a part of `CoinsBar`. Grey while that time is
/// paused.
class FreeCoinMeter : public Container {
public:
    FreeCoinMeter();

private:
    Ref<LinearProgress> _meter;
    Ref<TextField> _txtTimer;

    void update();
    void showAward();
};
