#pragma once

#include "display/Container.h"
#include "text/TextField.h"
#include "ui/Button.h"

/// The player's lives and when the next one comes; a tap leads to more. While there is no end of them the bar only
/// tells for how long.
class LivesBar : public Container {
public:
    LivesBar();

    /// Whether there is a way to more lives depends on the network, too.
    void updateButtons();

private:
    Ref<Container> _infinite;
    Ref<Button> _addButton;
    Ref<TextField> _txtLives, _txtTimeLeft, _txtInfiniteLivesTimeLeft;

    void onLivesChange();
    void showTime();
    void onAdd();
};
