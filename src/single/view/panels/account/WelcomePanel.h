#pragma once

#include "ui/Panel.h"

/// Invites a guest to sign in, so that he can play on all his devices. Signing in also earns him coins.
class WelcomePanel : public Panel {
public:
    void createChildren() override;

private:
    void addCurrencyIcon(Button& button) const;
    void onFacebookButton();
};
