#pragma once

#include "ui/Panel.h"

/// Asks the player to confirm that he wants to sign out.
class LogoutPanel : public Panel {
public:
    void createChildren() override;

private:
    void onLogout();
};
