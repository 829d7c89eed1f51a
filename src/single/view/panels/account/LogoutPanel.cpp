/*
 * Asks for confirmation before the player is signed out. One button makes the logout call and then
 * closes the panel, the other only closes it.
 */
#include "view/panels/account/LogoutPanel.h"

#include "managers/LangManager.h"
#include "model/LevelsModel.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"

static const EventsMap::Route<LogoutPanel> route{OpenPanelEvent::LOGOUT_PANEL};

void LogoutPanel::createChildren()
{
    const LangManager& texts = LangManager::current();
    createCommonChildren("LogoutPanel", texts.getLang("panel_logout_title"));
    const LayoutParts parts(*this, "LogoutPanel");
    parts.frame("imagesSupport");
    parts.mascot("mascot", "panels/levelFailedPicture", LevelsModel::SELECTED_MAP);
    parts.text("txtBody", texts.getLang("panel_logout_body"));
    parts.button("logoutButton", "panels/cancelButton", texts.getLang("button_logout"), [this] { onLogout(); });
    parts.button("returnButton", "panels/okButton", texts.getLang("button_return"), [this] { close(); });
    announceContentReady();
}

void LogoutPanel::onLogout()
{
    // The panel closes straight after the call and doesn't use a result, so a failed logout would
    // have to be reported elsewhere.
    CallsMap::current().logoutUser();
    close();
}
