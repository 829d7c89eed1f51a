/*
 * Builds a picture panel with one button, which makes the like call and closes the panel.
 */
#include "view/panels/friends/LikePanel.h"

#include "managers/LangManager.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"

static const EventsMap::Route<LikePanel> route{OpenPanelEvent::LIKE_PANEL};

void LikePanel::createChildren()
{
    const LangManager& texts = LangManager::current();
    createCommonChildren("LikePanel", texts.getLang("panel_info_like_title"));
    const LayoutParts parts(*this, "LikePanel");
    createPicture(parts);
    parts
        .button("likeButton", "panels/shareButtonFb", texts.getLang("button_like"),
                [this] {
                    // No result of the call is looked at, so the panel closes the same way
                    // whatever comes of it.
                    CallsMap::current().likeMe();
                    close();
                })
        ->addShadow();
    announceContentReady();
}
