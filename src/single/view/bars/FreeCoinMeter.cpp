/*
 * Draws the countdown of ActiveTimeBonus as a bar and a text, and flies a coin to the coin symbol
 * when the bonus is awarded. It keeps no time itself: each tick makes update() read the model
 * again.
 */
#include "view/bars/FreeCoinMeter.h"

#include "events/UserEvent.h"
#include "managers/AssetsManager.h"
#include "managers/SoundsManager.h"
#include "model/ActiveTimeBonus.h"
#include "services/Context.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/StringUtil.h"

FreeCoinMeter::FreeCoinMeter()
{
    const AssetsManager& assets = AssetsManager::current();
    _meter =
        addChild(make<LinearProgress>(assets.getTexture("bars/freeCoinBar"), assets.getTexture("bars/freeCoinMeter")));
    LayoutManager::apply(_meter.get(), "CoinsBar.freeCoinBar");
    _txtTimer = LayoutParts(*this, "CoinsBar").text("txtFreeCoinTimer", "");
    setTouchable(false);
    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, UserEvent::ACTIVE_TIME_TICK, &FreeCoinMeter::update);
    listen(dispatcher, UserEvent::ACTIVE_TIME_AWARD, &FreeCoinMeter::animateFreeCoinToBar);
    update();
}

void FreeCoinMeter::update()
{
    const ActiveTimeBonus& bonus = ActiveTimeBonus::current();
    const double duration = Context::config()["ACTIVE_TIME_DURATION"].number();
    const bool isRunning = bonus.activeTimeRunning();
    _txtTimer->setText(StringUtil::formatTime(bonus.activeTimeLeft()));
    _txtTimer->setAlpha(isRunning ? 1 : 0.5);
    // The bar shows the part that has passed: with a duration of 300 and 75 left it is 0.75 full.
    // A duration of 0 gives an empty bar and avoids a division by zero.
    _meter->setInitialValue(duration > 0 ? 1 - bonus.activeTimeLeft() / duration : 0);
    if (isRunning)
        DisplayUtil::clearFilter(_meter->meter());
    else
        DisplayUtil::greyOut(_meter->meter());
}

void FreeCoinMeter::animateFreeCoinToBar()
{
    const Ref<Image> coin = addChild(make<Image>(AssetsManager::current().getTexture("bars/coin")));
    coin->setPosition(LayoutManager::askPoint("CoinsBar.freeCoin"));
    // The callback holds the coin weakly, because the coin may be gone before its flight of one
    // second ends.
    AlignUtil::flyPath(*this, *coin, LayoutManager::askPoint("CoinsBar.coinsSymbol"), {.duration = 1})
        .then([coin = Weak(coin.get())] {
            if (coin)
                coin->dispose();
        });
    // Starts together with the flight, not when the coin arrives.
    SoundsManager::current().playSound("freeCoin");
}
