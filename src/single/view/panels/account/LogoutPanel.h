#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

namespace OpenPanelEvent {
inline constexpr EventType<OpenPanel<NoInit>> LOGOUT_PANEL{"logoutPanel"};
}

/// Asks the player to confirm that he wants to sign out.
class LogoutPanel : public Panel {
public:
    void createChildren() override;

private:
    void onLogout();
};
