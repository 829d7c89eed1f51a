#include "PriceMonitor.h"

#include "display/Stage.h"
#include "events/OpenAlertEvent.h"
#include "events/PendingAction.h"
#include "events/UserEvent.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "text/TextField.h"
#include "time/Clock.h"
#include "touch/Touch.h"
#include "ui/Button.h"
#include "utils/StringUtil.h"

#include <algorithm>

namespace {

void collectTexts(const DisplayObject& view, std::vector<std::string>& texts)
{
    constexpr double MIN_ALPHA = 0.2; // more transparent texts are fading in or out
    if (!view.isVisible() || view.alpha() < MIN_ALPHA)
        return;
    if (const auto* text = dynamic_cast<const TextField*>(&view))
        texts.push_back(text->text());
    if (const auto* group = dynamic_cast<const Container*>(&view))
        for (const Ref<DisplayObject>& child : group->children())
            collectTexts(*child, texts);
}

} // namespace

PriceMonitor::PriceMonitor() : _coins(UserModel::current().coins())
{
    listen(Context::dispatcher(), UserEvent::USER_DATA_CHANGE, &PriceMonitor::onCoinsChanged);
    Context::dispatcher().addListener<OpenAlert<NoCurrencyInit>>(
        OpenAlertEvent::NO_CURRENCY_ALERT, *this, [this](const OpenAlert<NoCurrencyInit>& event) {
            if (event.initObj.pendingAction)
                recordPurchase(event.initObj.pendingAction->purchase.price);
        });
    listen(Context::stage(), TouchEvent::TOUCH, &PriceMonitor::onTouch);
}

void PriceMonitor::onCoinsChanged()
{
    const int coins = UserModel::current().coins(), before = std::exchange(_coins, coins);
    if (coins < before)
        recordPurchase(before - coins);
}

void PriceMonitor::recordPurchase(int coins)
{
    _price = coins;
    _purchaseTime = Clock::current().seconds();
}

/// The stage receives a touch after the button has handled it, and before timers and responses of the frame. So a
/// purchase at the same time was caused by this touch. If two fingers are lifted together, either may have caused it.
void PriceMonitor::onTouch(const TouchEvent& event)
{
    const bool isAsked = std::exchange(_purchaseTime, -1) == Clock::current().seconds();
    bool isSeen = false;
    std::string tapped;
    for (const Touch& touch : event.touches)
        if (touch.phase == Touch::Phase::BEGAN)
            _touchedButtons[touch.id] = readTouchedButton(touch.target());
        else if (touch.phase == Touch::Phase::ENDED && isAsked) {
            const auto& [button, texts] = _touchedButtons[touch.id];
            tapped = button;
            isSeen |= std::ranges::count(texts, StringUtil::addDigitSeparators(int64_t{_price})) > 0;
        }
    if (!tapped.empty() && !isSeen && _fault.empty())
        _fault = tapped + " takes " + std::to_string(_price) + " coins, and shows no such price";
}

/// Reads all texts on the button and beside it, since the price can be at both places.
PriceMonitor::TouchedButton PriceMonitor::readTouchedButton(const DisplayObject* touched)
{
    while (touched && !dynamic_cast<const Button*>(touched))
        touched = touched->parent();
    if (!touched || !touched->parent())
        return {"What is no button"};
    const DisplayObject& around = *touched->parent();
    TouchedButton seen{touched->name.empty() ? typeid(around).name() : touched->name};
    collectTexts(around, seen.texts);
    return seen;
}
