/*
 * Keeps a purchase waiting until the balance covers its price. The alert event carries the wish,
 * lieWith ties it to a panel, and each change of the user data checks the balance again.
 */
#include "model/CoinWish.h"

#include "controller/Context.h"
#include "events/OpenAlertEvent.h"
#include "events/PanelEvent.h"
#include "events/UserEvent.h"
#include "model/UserModel.h"
#include "ui/Panel.h"

void CoinWish::charge(const Good& good, std::function<void()> sell)
{
    Context::dispatcher().send(OpenAlertEvent::NO_CURRENCY_ALERT,
                               {.initObj = {.currency = good.currency, .wish = make<CoinWish>(good, std::move(sell))}});
}

CoinWish::CoinWish(Good wanted, std::function<void()> sell) : good(std::move(wanted)), _sell(std::move(sell))
{
    listen(Context::dispatcher(), UserEvent::USER_DATA_CHANGE, &CoinWish::onBalance);
}

void CoinWish::lieWith(Panel& panel)
{
    // When the wish moves on to another panel, the closing of the old one must no longer make it
    // forget the sale.
    if (_panel)
        unlisten(*_panel.get(), PanelEvent::ON_CLOSE_TRANSITION_START, &CoinWish::forget);
    _panel = &panel;
    listen(panel, PanelEvent::ON_CLOSE_TRANSITION_START, &CoinWish::forget);
}

void CoinWish::onBalance()
{
    if (!_panel || !_sell || UserModel::current().balance(good.currency) < good.price)
        return;
    // Emptying _sell first keeps a further balance change from selling twice, and the local copy
    // survives forget, which the closing panel calls.
    const std::function<void()> sell = std::exchange(_sell, {}); // which may be the end of this wish
    _hasComeTrue = true;
    _panel->close();
    sell();
}
