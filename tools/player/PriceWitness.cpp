#include "PriceWitness.h"

#include "controller/Context.h"
#include "display/Stage.h"
#include "events/OpenAlertEvent.h"
#include "events/UserEvent.h"
#include "model/PlayerWish.h"
#include "model/UserModel.h"
#include "text/TextField.h"
#include "time/Clock.h"
#include "touch/Touch.h"
#include "ui/Button.h"
#include "utils/StringUtil.h"

#include <algorithm>

namespace {

void collectTexts(const DisplayObject& view, std::vector<std::string>& texts)
{
    constexpr double FAINT = 0.2; // it goes, or has only just begun to come
    if (!view.isVisible() || view.alpha() < FAINT)
        return;
    if (const auto* text = dynamic_cast<const TextField*>(&view))
        texts.push_back(text->text());
    if (const auto* group = dynamic_cast<const Container*>(&view))
        for (const Ref<DisplayObject>& child : group->children())
            collectTexts(*child, texts);
}

} // namespace

PriceWitness::PriceWitness() : _coins(UserModel::current().coins())
{
    listen(Context::dispatcher(), UserEvent::USER_DATA_CHANGE, &PriceWitness::onCoins);
    Context::dispatcher().addListener<OpenAlert<NoCurrencyInit>>(OpenAlertEvent::NO_CURRENCY_ALERT, *this,
                                                                 [this](const OpenAlert<NoCurrencyInit>& event) {
                                                                     if (event.initObj.wish)
                                                                         ask(event.initObj.wish->good.price);
                                                                 });
    listen(Context::stage(), TouchEvent::TOUCH, &PriceWitness::onTouch);
}

void PriceWitness::onCoins()
{
    const int coins = UserModel::current().coins(), before = std::exchange(_coins, coins);
    if (coins < before)
        ask(before - coins);
}

void PriceWitness::ask(int coins)
{
    _asked = coins;
    _askedAt = Clock::current().seconds();
}

/// The stage hears of a touch last, when the button has done its work. What costs coins by then was asked for by it:
/// timers and answers come later in a turn. Of two fingers that leave together, one has done it.
void PriceWitness::onTouch(const TouchEvent& event)
{
    const bool isAsked = std::exchange(_askedAt, -1) == Clock::current().seconds();
    bool isSeen = false;
    std::string tapped;
    for (const Touch& touch : event.touches)
        if (touch.phase == Touch::Phase::BEGAN)
            _seen[touch.id] = read(touch.target());
        else if (touch.phase == Touch::Phase::ENDED && isAsked) {
            const auto& [button, texts] = _seen[touch.id];
            tapped = button;
            isSeen |= std::ranges::count(texts, StringUtil::addDigitSeparators(int64_t{_asked})) > 0;
        }
    if (!tapped.empty() && !isSeen && _fault.empty())
        _fault = tapped + " takes " + std::to_string(_asked) + " coins, and shows no such price";
}

/// It stands on the button or beside it.
PriceWitness::Seen PriceWitness::read(const DisplayObject* touched)
{
    while (touched && !dynamic_cast<const Button*>(touched))
        touched = touched->parent();
    if (!touched || !touched->parent())
        return {"What is no button"};
    const DisplayObject& around = *touched->parent();
    Seen seen{touched->name.empty() ? typeid(around).name() : touched->name};
    collectTexts(around, seen.texts);
    return seen;
}
