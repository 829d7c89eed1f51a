/*
 * Offers a login and lets the player decline it with the close button. A tap on the login button
 * closes the alert first, then either starts the login or, without a network, sends the event for
 * the error alert. The inherited `createChildren` comes last, when the texts and parts are ready.
 */
#include "view/alerts/ConnectAlert.h"

#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"

static const EventsMap::Route<ConnectAlert> route{OpenAlertEvent::CONNECT_ALERT};

void ConnectAlert::createChildren()
{
    const LangManager& texts = LangManager::current();
    const LayoutParts parts(*this, "ConnectAlert");
    parts.image("winnerSymbol", "panels/winnerSymbol");
    createFrame(texts.getLang("alert_connect_title"), texts.getLang("alert_connect_body"));
    parts.image("kel", "panels/levelStartPicture1");
    closeButton = parts.button("closeButton", "panels/closeButton", "", [this] { close(); });
    const Ref<Button> facebook = parts.button("facebookButton", "facebookButton", texts.getLang("button_facebook"),
                                              [this] { onFacebookClick(); });
    AssetsManager::current().addFBLogo(*facebook, {77, 77}, {32, 27});
    facebook->addShadow();
    PictureAlert::createChildren();
}

void ConnectAlert::onFacebookClick()
{
    close();
    // The network is checked at the tap, not when the alert opens, so a connection lost in between
    // leads to the error alert.
    if (Context::isOnline())
        CallsMap::current().loginUser();
    else
        dispatcher->send(OpenAlertEvent::SERVER_ERROR_ALERT, {.initObj = {.error = "alert_serverError_offline"}});
}
