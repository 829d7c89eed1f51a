#pragma once

#include "ui/Button.h"
#include "view/components/GiftsNotification.h"
#include "view/components/TimePlate.h"

/// The map's way to the slot machine. A bubble tells of a free turn; while none can be had, the button is grey and
/// counts down to the next one.
class DailyBonusButton : public Container {
public:
    DailyBonusButton();

    void update();

private:
    Ref<Button> _button;
    Ref<GiftsNotification> _freeTurn;
    Ref<TimePlate> _countdown;

    static std::string toolTip();
    static void open();
};
