/*
 * Explains why a permission is wanted and lets the player start the request for it. Which
 * permission it is comes from whoever opens the panel, through its init object, so the same texts
 * are shown for each of them.
 */
#include "view/panels/account/PermissionsPanel.h"

#include "managers/LangManager.h"
#include "model/UserModel.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"

static const EventsMap::Route<PermissionsPanel> route{OpenPanelEvent::PERMISSIONS_PANEL};

void PermissionsPanel::createChildren()
{
    const LangManager& texts = LangManager::current();
    const int map = UserModel::current().maxMap();
    createCommonChildren("PermissionsPanel", texts.getLang("panel_permissions_title"));
    const LayoutParts parts(*this, "PermissionsPanel");
    parts.frame("imagesSupport");
    parts.mascot("mascot", "panels/levelCompletedPicture", map);
    parts.text("txtBody", texts.getLang("panel_permissions_body"));
    parts
        .button("requestButton", "panels/playButton", texts.getLang("button_request"),
                [this] {
                    // The permission is read when the button is pressed, not when the panel is
                    // built, and before the panel closes.
                    CallsMap::current().requestPublishPermissions(initObj.as<PermissionsInit>().permission);
                    close();
                })
        ->addShadow();
    announceContentReady();
}
