#include "events/PendingAction.h"

#include "events/GainEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/PanelEvent.h"
#include "events/ScreenEvent.h"
#include "events/UserEvent.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/AdMediationModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "time/Timer.h"
#include "ui/Panel.h"

void PendingAction::waitForCoins(const Purchase& purchase, std::function<void()> sell,
                                 const std::function<bool()>& isNeeded)
{
    const auto isPossible = [purchase, isNeeded] {
        return !isNeeded() || UserModel::current().balance(purchase.currency) >= purchase.price;
    };
    const auto action = make<PendingAction>(isPossible, std::move(sell));
    action->purchase = purchase;
    action->listen(Context::dispatcher(), UserEvent::USER_DATA_CHANGE, &PendingAction::onBalanceChanged);
    Context::dispatcher().send(OpenAlertEvent::NO_CURRENCY_ALERT, {.initObj = {purchase.currency, action}});
}

PendingAction::PendingAction(std::function<bool()> isPossible, std::function<void()> action)
    : _canRun(std::move(isPossible)), _action(std::move(action))
{
    // The action belongs to the current screen.
    listen(Context::dispatcher(), ScreenEvent::ON_HIDE, &PendingAction::cancel);
}

void PendingAction::attachTo(Panel& panel)
{
    if (_panel)
        unlisten(*_panel.get(), PanelEvent::ON_CLOSE_TRANSITION_START, &PendingAction::onPanelClosing);
    _panel = &panel;
    listen(panel, PanelEvent::ON_CLOSE_TRANSITION_START, &PendingAction::onPanelClosing);
}

/// Closes the panel when there are enough coins. Not during an ad: its coins land afterwards, and then this is called
/// again.
void PendingAction::onBalanceChanged()
{
    const bool isAffordable = UserModel::current().balance(purchase.currency) >= purchase.price;
    if (_panel && _action && isAffordable && !AdMediationModel::current().isAdOpen())
        _panel->close();
}

/// Runs the action when the panel that shows the received coins ("+500") has closed, so that the purse does not change
/// before. `self` keeps this object alive, because the closing panel releases it.
void PendingAction::onPanelClosing()
{
    if (!canRun() || ScreensManager::current().isChanging())
        return cancel();
    timer(0ms, [this, self = Ref(this)] {
        Panel* gain = PopUpManager::current().getPanel(OpenPanelEvent::GAIN_PANEL.name);
        if (!gain)
            return run();
        gain->addListener<PanelEvent>(PanelEvent::ON_CLOSE, *this,
                                      [this, self](const PanelEvent&) { timer(0ms, [this, self] { run(); }); });
    });
}

void PendingAction::run()
{
    const std::function<void()> action = std::exchange(_action, {});
    if (action && canRun())
        action();
}
