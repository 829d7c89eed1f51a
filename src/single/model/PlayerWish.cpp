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

void PlayerWish::forCoins(const Good& good, std::function<void()> sell, const std::function<bool()>& isNeeded)
{
    const auto isPossible = [good, isNeeded] {
        return !isNeeded() || UserModel::current().balance(good.currency) >= good.price;
    };
    const auto wish = make<PlayerWish>(isPossible, std::move(sell));
    wish->good = good;
    wish->listen(Context::dispatcher(), UserEvent::USER_DATA_CHANGE, &PlayerWish::onBalance);
    Context::dispatcher().send(OpenAlertEvent::NO_CURRENCY_ALERT, {.initObj = {good.currency, wish}});
}

PlayerWish::PlayerWish(std::function<bool()> isPossible, std::function<void()> comeTrue)
    : _isPossible(std::move(isPossible)), _comeTrue(std::move(comeTrue))
{
    listen(Context::dispatcher(), ScreenEvent::ON_HIDE, &PlayerWish::forget); // another screen knows nothing of it
}

void PlayerWish::lieWith(Panel& panel)
{
    if (_panel)
        unlisten(*_panel.get(), PanelEvent::ON_CLOSE_TRANSITION_START, &PlayerWish::onClosing);
    _panel = &panel;
    listen(panel, PanelEvent::ON_CLOSE_TRANSITION_START, &PlayerWish::onClosing);
}

/// What a film has brought is seen when that is over.
void PlayerWish::onBalance()
{
    const bool isAffordable = UserModel::current().balance(good.currency) >= good.price;
    if (_panel && _comeTrue && isAffordable && !AdMediationModel::current().isFilmRunning())
        _panel->close();
}

/// It keeps itself until then: the panel may be gone. "+500" is never seen beside a purse that has paid already.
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
    const std::function<void()> comeTrue = std::exchange(_comeTrue, {});
    if (comeTrue && isPossible())
        comeTrue();
}
