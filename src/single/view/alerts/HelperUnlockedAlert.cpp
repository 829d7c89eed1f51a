/*
 * Announces one helper, whose name in `initObj` selects both the text and the picture. The two
 * buttons do the same: they close the alert and start nothing else.
 */
#include "view/alerts/HelperUnlockedAlert.h"

#include "managers/LangManager.h"
#include "model/HelpersModel.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"

static const EventsMap::Route<HelperUnlockedAlert> route{OpenAlertEvent::HELPER_UNLOCKED_ALERT,
                                                         {{"", {HelpersModel::BOMB}}}};

void HelperUnlockedAlert::createChildren()
{
    const LangManager& texts = LangManager::current();
    const std::string helper = initObj.as<HelperUnlockedInit>().helper;
    // The helper's name is translated first and then put into the message. A helper `x` needs the
    // language key `helper_x` and the picture `helpers/xIcon`.
    createFrame(texts.getLang("alert_helperUnlocked_title"),
                texts.getLang("alert_helperUnlocked_body", texts.getLang("helper_" + helper)));
    const LayoutParts parts(*this, "HelperUnlocked");
    parts.image("rays", "panels/rays");
    parts.image("mascot", "panels/levelCompletedPicture1");
    parts.image("itemsSupport", "panels/itemsSupport");
    parts.fittedImage("helper", "helpers/" + helper + "Icon");
    parts.button("continueButton", "panels/playButton", texts.getLang("button_continue"), [this] { close(); })
        ->addShadow();
    closeButton = parts.button("closeButton", "panels/closeButton", "", [this] { close(); });
    PictureAlert::createChildren();
}
