/*
 * Offers a guest two ways on: signing in with Facebook, or closing the panel to play without it.
 * The text names the bonus from the configuration, and for a registered guest the sign-in button
 * also carries the icon of the bonus currency.
 */
#include "view/panels/account/WelcomePanel.h"

#include "managers/LangManager.h"
#include "model/UserModel.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/LayoutManager.h"

static const EventsMap::Route<WelcomePanel> route{OpenPanelEvent::WELCOME_PANEL};

void WelcomePanel::createChildren()
{
    const LangManager& texts = LangManager::current();
    createCommonChildren("WelcomePanel", texts.getLang("panel_welcome_title"), {.decorations = {{"mascot1"}}});
    const LayoutParts parts(*this, "WelcomePanel");
    parts.frame("imagesSupport");
    parts.text("txtBody", texts.getLang("panel_welcome_body", Context::config()["MERGE_GUEST_BONUS"]));
    const Ref<Button> facebook = parts.button("facebookButton", "panels/facebookSmallButton",
                                              texts.getLang("button_facebook"), [this] { onFacebookButton(); });
    if (Context::isRegisteredGuest())
        addCurrencyIcon(*facebook);
    parts.button("missOutButton", "panels/startGameButton", texts.getLang("button_missOut"), [this] { close(); });
    announceContentReady();
}

void WelcomePanel::addCurrencyIcon(Button& button) const
{
    const bool isCash = UserModel::MERGE_GUEST_CURRENCY == UserModel::CASH_CURRENCY;
    const Ref<Image> symbol = LayoutParts(button, "WelcomePanel")
                                  .image(isCash ? "cashSymbol" : "coinSymbol", isCash ? "bars/cash" : "bars/coin");
    // The layout gives the position within the panel, but the symbol is a child of the button.
    // With the button at (100, 300), a symbol laid out at (120, 310) has to stand at (20, 10).
    symbol->setPosition(symbol->position() - button.position());
}

void WelcomePanel::onFacebookButton()
{
    // Without a connection only the alert opens. This panel stays, so the player can try again.
    if (!Context::isOnline())
        return dispatcher->send(OpenAlertEvent::SERVER_ERROR_ALERT,
                                {.initObj = {.error = "alert_serverError_offline"}});
    CallsMap::current().loginUser();
    close();
}
