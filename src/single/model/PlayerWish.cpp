#include "model/PlayerWish.h"

#include "controller/Context.h"
#include "events/GainEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/PanelEvent.h"
#include "events/ScreenEvent.h"
#include "events/UserEvent.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/AdMediationModel.h"
#include "model/UserModel.h"
#include "time/Timer.h"
#include "ui/Panel.h"

void PlayerWish::forCoins(const Good& purchase, std::function<void()> sell, const std::function<bool()>& isNeeded)
{
    const auto isPossible = [purchase, isNeeded] {
        return !isNeeded() || UserModel::current().balance(purchase.currency) >= purchase.price;
    };
    const auto action = make<PlayerWish>(isPossible, std::move(sell));
    action->good = purchase;
    action->listen(Context::dispatcher(), UserEvent::USER_DATA_CHANGE, &PlayerWish::onBalance);
    Context::dispatcher().send(OpenAlertEvent::NO_CURRENCY_ALERT, {.initObj = {purchase.currency, action}});
}

PlayerWish::PlayerWish(std::function<bool()> isPossible, std::function<void()> action)
    : _isPossible(std::move(isPossible)), _comeTrue(std::move(action))
{
    // The action belongs to the current screen.
    listen(Context::dispatcher(), ScreenEvent::ON_HIDE, &PlayerWish::forget);
}

void PlayerWish::lieWith(Panel& panel)
{
    if (_panel)
        unlisten(*_panel.get(), PanelEvent::ON_CLOSE_TRANSITION_START, &PlayerWish::onClosing);
    _panel = &panel;
    listen(panel, PanelEvent::ON_CLOSE_TRANSITION_START, &PlayerWish::onClosing);
}

/// Closes the panel when there are enough coins. Not during an ad: its coins land afterwards, and then this is called
/// again.
void PlayerWish::onBalance()
{
    const bool isAffordable = UserModel::current().balance(good.currency) >= good.price;
    if (_panel && _comeTrue && isAffordable && !AdMediationModel::current().isFilmRunning())
        _panel->close();
}

/// Runs the action when the panel that shows the received coins ("+500") has closed, so that the purse does not change
/// before. `self` keeps this object alive, because the closing panel releases it.
void PlayerWish::onClosing()
{
    if (!isPossible() || ScreensManager::current().isChanging())
        return forget();
    timer(0ms, [this, self = Ref(this)] {
        Panel* gain = PopUpManager::current().getPanel(OpenPanelEvent::GAIN_PANEL.name);
        if (!gain)
            return fulfil();
        gain->addListener<PanelEvent>(PanelEvent::ON_CLOSE, *this,
                                      [this, self](const PanelEvent&) { timer(0ms, [this, self] { fulfil(); }); });
    });
}

void PlayerWish::fulfil()
{
    const std::function<void()> action = std::exchange(_comeTrue, {});
    if (action && isPossible())
        action();
}
