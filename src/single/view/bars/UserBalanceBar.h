#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "text/TextField.h"

/// The player's coins, to be looked at.
class UserBalanceBar : public Container {
public:
    explicit UserBalanceBar(EventSender& dispatcher);

    /// Coins that the player wins may fly here.
    Image& coinIcon() const { return *_coinIcon; }

private:
    Ref<Image> _coinIcon;
    Ref<TextField> _txtBalance;

    void update();
};
