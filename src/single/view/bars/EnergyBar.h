#pragma once

#include "display/Image.h"
#include "text/TextField.h"
#include "ui/Button.h"
#include "ui/Group.h"

/// The energy of the live event that is open: a light for each slot. Once all are out, a tap leads to more.
class EnergyBar : public Container {
public:
    EnergyBar();

    void updateButtons();
    /// Sets up the lights anew.
    void update();

private:
    Ref<Image> _infinityIcon;
    Ref<Group> _lights;
    Ref<Button> _addButton;
    Ref<TextField> _txtTime;

    void onEnergyChange();
    void showTime();
};
