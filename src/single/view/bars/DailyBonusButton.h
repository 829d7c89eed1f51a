#pragma once

#include "ui/Button.h"
#include "view/components/GiftsNotification.h"
#include "view/components/TimeLabel.h"

/// The map's button for the slot machine. A badge tells that a free spin is available. While the player can't spin, the
/// button is grey and shows the time until the next free spin.
class DailyBonusButton : public Container {
public:
    DailyBonusButton();

    void update();

private:
    Ref<Button> _button;
    Ref<GiftsNotification> _freeSpinBadge;
    Ref<TimeLabel> _freeSpinCountdown;

    static std::string toolTip();
    static void open();
};
