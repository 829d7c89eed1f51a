/*
 * Shows either a notification with its own texts and link, or a prompt to update the app. The
 * choice depends on the type and on whether the notification is complete. Each kind has its own
 * button handler: `onUpdate` opens the store, while `onAction` opens the notification's link.
 */
#include "view/alerts/UpdateAppAlert.h"

#include "managers/LangManager.h"
#include "model/LevelsModel.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/DeviceUtil.h"

static const EventsMap::Route<UpdateAppAlert> route{OpenAlertEvent::UPDATE_APP_ALERT,
                                                    {{"", {UpdateAppInit::RECOMMENDED_UPDATE_TYPE}}}};

void UpdateAppAlert::createChildren()
{
    _init = initObj.as<UpdateAppInit>();
    const Value& notice = _init.notification;
    // A notification that lacks its title, message or button falls through to the prompt, which
    // uses the `soft` texts since the type isn't forced.
    if (_init.type == UpdateAppInit::NOTIFICATION_TYPE && notice["title"] && notice["message"] && notice["button"])
        createNotificationContent();
    else
        createUpdatePrompt(_init.type == UpdateAppInit::FORCED_UPDATE_TYPE ? "forced" : "soft");
    createMascot(LevelsModel::SELECTED_MAP);
    PictureAlert::createChildren();
}

void UpdateAppAlert::createNotificationContent()
{
    const LangManager& texts = LangManager::current();
    // The notification holds language keys, not finished texts.
    const auto text = [&](const char* part) { return texts.getLang(_init.notification[part].view()); };
    createFrame(text("title"), text("message"));
    createButton("updateButton", text("button"), [this] { onAction(); });
}

void UpdateAppAlert::createUpdatePrompt(const std::string& kind)
{
    const LangManager& texts = LangManager::current();
    // The kind `forced` gives the keys `alert_updateApp_forced_title` and
    // `alert_updateApp_forced_body`.
    createFrame(texts.getLang("alert_updateApp_" + kind + "_title"),
                texts.getLang("alert_updateApp_" + kind + "_body"));
    createButton("updateButton", texts.getLang("button_update"), [this] { onUpdate(); });
    // A forced update gets no close button here.
    if (_init.type != UpdateAppInit::FORCED_UPDATE_TYPE)
        closeButton =
            LayoutParts(*this, "UpdateAppAlert").button("closeButton", "panels/closeButton", "", [this] { close(); });
}

void UpdateAppAlert::onUpdate()
{
    const bool isApple = DeviceUtil::getPlatform() == DeviceUtil::IOS_SYSTEM;
    const std::string store = Context::config()[isApple ? "APPLE_STORE_URL" : "GOOGLE_STORE_URL"].text();
    if (!store.empty())
        CallsMap::gotoURL(store);
    // A forced prompt stays open, so it is still there when the player returns from the store.
    if (_init.type == UpdateAppInit::RECOMMENDED_UPDATE_TYPE)
        close();
}

void UpdateAppAlert::onAction()
{
    // The link is optional; without one the button just closes the alert.
    if (const std::string url = _init.notification["url"].text(); !url.empty())
        CallsMap::gotoURL(url);
    close();
}
