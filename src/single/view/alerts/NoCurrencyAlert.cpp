/*
 * Leads to the store for the currency in `initObj` and keeps track of what the player wanted to
 * buy. The wish is handed to the purchase panel, cancelled when the player declines, or found to
 * be possible, which closes the alert. It may be null, so it is checked before its methods are
 * called.
 */
#include "view/alerts/NoCurrencyAlert.h"

#include "events/OpenPanelEvent.h"
#include "managers/LangManager.h"
#include "model/UserModel.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"

static const EventsMap::Route<NoCurrencyAlert> route{OpenAlertEvent::NO_CURRENCY_ALERT,
                                                     {{"", {UserModel::COINS_CURRENCY}}}};

void NoCurrencyAlert::createChildren()
{
    const auto [currency, wish] = initObj.as<NoCurrencyInit>();
    if (wish)
        wish->attachTo(*this);
    const LangManager& texts = LangManager::current();
    createFrame(texts.getLang("alert_noCoins_title"), texts.getLang("alert_noCoins_body"));
    const LayoutParts parts(*this, "NoCurrencyAlert");
    parts.image("itemsSupport", "panels/itemsSupport");
    parts.image("coin", "icons/coinIcon");
    createButton("addCurrencyButton",
                 texts.getLang(currency == UserModel::CASH_CURRENCY ? "button_addCash" : "button_addCoins"),
                 [this] { openStore(); });
    closeButton = parts.button("cancelButton", "panels/cancelButton", texts.getLang("button_cancel"),
                               [this] { closeByBackKey(); });
    closeButton->addShadow();
    PictureAlert::createChildren();
    // Without a wish there is nothing to wait for. The condition captures its own reference, since
    // the local one ends with this method.
    if (wish)
        closeWhen([wish] { return wish->canRun(); });
}

void NoCurrencyAlert::openStore()
{
    const auto [currency, wish] = initObj.as<NoCurrencyInit>();
    dispatcher->send(OpenPanelEvent::PURCHASE_PANEL, {.initObj = {.tab = currency, .pendingAction = wish}});
    // This is not `closeByBackKey`, which would cancel the wish that the store has just received.
    close();
}

/// The player declines, so what he wanted to buy is forgotten. Called for the back key and for the "Cancel" button.
void NoCurrencyAlert::closeByBackKey()
{
    if (const Ref<PendingAction> wish = initObj.as<NoCurrencyInit>().pendingAction)
        wish->cancel();
    close();
}
