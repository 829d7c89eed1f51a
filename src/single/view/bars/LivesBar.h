#pragma once

#include "base/Static.h"
#include "display/Container.h"
#include "display/Image.h"
#include "text/TextField.h"
#include "ui/Button.h"

/// The player's lives and the time until the next one. A tap offers more lives. During unlimited lives the bar only
/// shows how long they last.
class LivesBar : public Container {
public:
    LivesBar();

    /// Enables the plus button if the player can get more lives now, which also depends on the network.
    void updateButtons();

    static bool isShown() { return static_cast<bool>(*_visibleHeartIcon); }
    /// The center of the bar's heart on the stage, to which won lives fly. (0, 0) while no lives bar is on the screen.
    static Point iconPosition();
    /// The scale of the bar's heart on the stage; 1 while no such bar is on the screen.
    static double iconScale();

private:
    inline static Static<Weak<Image>> _visibleHeartIcon;
    Ref<Container> _unlimitedLivesView;
    Ref<Button> _addButton;
    Ref<TextField> _txtLives, _txtTimeLeft, _txtUnlimitedLivesTimeLeft;

    void onLivesChange();
    void onAddLivesButton();
};
