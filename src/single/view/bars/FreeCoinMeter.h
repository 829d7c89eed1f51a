#pragma once

#include "display/Container.h"
#include "text/TextField.h"
#include "ui/LinearProgress.h"

/// How long the player still has to play for the next free coins; grey while the time stands still. It lies in the bar
/// of the coins.
class FreeCoinMeter : public Container {
public:
    FreeCoinMeter();

private:
    Ref<LinearProgress> _meter;
    Ref<TextField> _txtTimer;

    void update();
    void showAward();
};
