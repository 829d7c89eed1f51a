#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "text/TextField.h"

/// The player's coins on the level screen. Ignores touches.
class UserBalanceBar : public Container {
public:
    explicit UserBalanceBar(EventSender& dispatcher);

    /// The target for coins that the player wins.
    Image& coinIcon() const { return *_coinIcon; }

private:
    Ref<Image> _coinIcon;
    Ref<TextField> _txtBalance;

    void update();
};
