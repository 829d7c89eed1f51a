#pragma once

#include "base/Static.h"
#include "display/Container.h"
#include "display/Image.h"
#include "text/TextField.h"
#include "ui/Button.h"

/// The player's lives and when the next one comes; a tap leads to more. While there is no end of them the bar only
/// tells for how long.
class LivesBar : public Container {
public:
    LivesBar();

    /// Whether there is a way to more lives depends on the network, too.
    void updateButtons();

    /// There is one on the screen.
    static bool isShown() { return static_cast<bool>(*_heart); }
    /// The middle of its heart on the stage, to which others fly.
    static Point place();

private:
    inline static Static<Weak<Image>> _heart; // of the one that is shown
    Ref<Container> _infinite;
    Ref<Button> _addButton;
    Ref<TextField> _txtLives, _txtTimeLeft, _txtInfiniteLivesTimeLeft;

    void onLivesChange();
    void onAdd();
};
