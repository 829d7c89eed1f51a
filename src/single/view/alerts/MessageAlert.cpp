/*
 * Shows the text whose language key comes in `initObj`, with one button that closes the alert.
 */
#include "view/alerts/MessageAlert.h"

#include "managers/LangManager.h"
#include "services/EventsMap.h"

static const EventsMap::Route<MessageAlert> route{OpenAlertEvent::MESSAGE_ALERT, {{"", {"alert_offline_body"}}}};

void MessageAlert::createChildren()
{
    const LangManager& texts = LangManager::current();
    // Only the message is looked up; the title is passed on unchanged.
    createFrame("ads", texts.getLang(initObj.as<MessageInit>().message));
    createButton("okButton", texts.getLang("button_ok"), [this] { close(); });
    PictureAlert::createChildren();
}
