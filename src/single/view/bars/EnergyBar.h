#pragma once

#include "display/Image.h"
#include "text/TextField.h"
#include "ui/Button.h"
#include "ui/Group.h"

/// The player's energy in the open live event, with one light for each energy slot. When all lights are out, a tap
/// offers more energy.
class EnergyBar : public Container {
public:
    EnergyBar();

    void updateButtons();
    /// Creates the lights again, for the current number of slots.
    void update();

private:
    Ref<Image> _infinityIcon;
    Ref<Group> _energyUnitIcons;
    Ref<Button> _addButton;
    Ref<TextField> _txtTime;

    void onEnergyChange();
    void showTimeLeft();
};
