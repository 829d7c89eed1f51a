#pragma once

#include "ui/Panel.h"

/// Asks before the player signs out.
class LogoutPanel : public Panel {
public:
    void createChildren() override;

private:
    void onLogout();
};
