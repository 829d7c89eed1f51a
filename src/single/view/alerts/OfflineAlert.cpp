/*
 * Shows the offline message with an OK button and the guide, and sets no closing condition of its
 * own.
 */
#include "view/alerts/OfflineAlert.h"

#include "managers/LangManager.h"
#include "model/UserModel.h"
#include "services/EventsMap.h"

static const EventsMap::Route<OfflineAlert> route{OpenAlertEvent::OFFLINE_ALERT};

void OfflineAlert::createChildren()
{
    const LangManager& texts = LangManager::current();
    createFrame(texts.getLang("alert_offline_title"), texts.getLang("alert_offline_body"));
    createButton("okButton", texts.getLang("button_ok"), [this] { close(); });
    // The guide depends on `maxMap`, not on the selected map.
    createMascot(UserModel::current().maxMap());
    PictureAlert::createChildren();
}
