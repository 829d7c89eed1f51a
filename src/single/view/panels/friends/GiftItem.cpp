/*
 * Fills the "GiftItem" layout for one gift, whose name only chooses the title: "life" gives the
 * text "helper_life".
 */
#include "view/panels/friends/GiftItem.h"

#include "events/OpenPanelEvent.h"
#include "managers/LangManager.h"
#include "services/Context.h"
#include "ui/LayoutParts.h"

GiftItem::GiftItem(const std::string& gift)
{
    const LangManager& texts = LangManager::current();
    const LayoutParts parts(*this, "GiftItem");
    parts.frame("imagesSupport");
    parts.image("itemsSupport", "panels/itemsSupport");
    parts.fittedImage("helperIcon", "icons/livesIconBig");
    parts.text("txtName", texts.getLang("helper_" + gift));
    // The lambda captures nothing, so it doesn't depend on this entry still existing.
    parts.button("sendButton", "panels/playButton", texts.getLang("button_sendGift"),
                 [] { Context::dispatcher().send(OpenPanelEvent::SEND_LIVES_PANEL); });
}
