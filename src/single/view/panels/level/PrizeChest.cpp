/*
 * Runs one chest from its price to the item that rises out of it. Taps and watched ads don't open
 * it: they call back to the owner with the chest's index, and the owner answers with open or
 * showAsOpened. Until then setCost and the ad events decide which button is visible, and the
 * chest's picture follows that button. _isOpened is set once and never reset, and it stops later
 * price and ad updates. The found item is kept until the owner fetches it with item.
 */
#include "view/panels/level/PrizeChest.h"

#include "events/AdsEvent.h"
#include "events/OpenPanelEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "model/AdMediationModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/MathUtil.h"
#include "utils/StringUtil.h"
#include "view/panels/level/ChestTiming.h"

namespace {

constexpr int CHEST_CLOSING_FRAME = 247;   // the clip's frame at which the chest closes after the item has left
constexpr double NEXT_AD_TIMEOUT = 4;      // seconds to wait for the next ad after one was watched
constexpr double ITEM_RISE_DURATION = 0.5; // seconds in which an item rises out of the chest
constexpr double ITEM_ICON_SCALE = 1.275;  // in relation to the icons in the panel's row of items
// The icon rises straight up by 110, from y 45 to -65.
constexpr Point ITEM_ICON_START_POSITION{90, 45}, ITEM_ICON_END_POSITION{90, -65};

void playSound(const char* sound)
{
    SoundsManager::current().playSound(sound);
}

} // namespace

PrizeChest::PrizeChest(int index, OnUnlock onUnlock, OnEarned onEarned)
    : _index(index), _onUnlock(std::move(onUnlock)), _onAdRewardEarned(std::move(onEarned))
{
    const LayoutParts parts(*this, "PrizeChest");
    parts.image("support", "panels/itemsSupport");
    _clip = addChild(AssetsManager::current().createClipOrEmpty("Chest", "Common"));
    LayoutManager::apply(_clip.get(), "PrizeChest.chest");
    _clip->setLooping(false);
    // The clip stays hidden behind the still picture in _chest until the chest opens; the two are
    // then swapped.
    _clip->setVisible(false);
    _chest = parts.button("chest", "panels/panelChest", "", [this] { simulateTap(); });
    createPriceButton();
    _unlockFreeButton =
        parts.button("unlockFreeButton", "panels/unlockChestButton", LangManager::current().getLang("button_unlock"),
                     [this] { _onUnlock(_index, false); });
    // Comes after both buttons and the cost text, as setCost uses all three. The chest counts as
    // free until the owner sets a price.
    setCost(0);
    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, AdsEvent::UPDATE_ADS_READY, &PrizeChest::updateAdButton);
    listen(dispatcher, AdsEvent::UPDATE_CHEST_BUTTON, &PrizeChest::updateAdButton);
}

void PrizeChest::createPriceButton()
{
    _unlockButton = LayoutParts(*this, "PrizeChest").button("unlockButton", "panels/unlockChestButton", "", [this] {
        _onUnlock(_index, false);
    });
    // The symbol and the cost are put into the button's own container, so they move, fade and hide
    // with it.
    const LayoutParts parts(_unlockButton->container(), "PrizeChest");
    if (Context::config()["UNLOCK_CHEST_CURRENCY"] == UserModel::CASH_CURRENCY)
        parts.image("cashSymbol", "bars/cash");
    else
        parts.image("coinSymbol", "bars/coin");
    _txtCost = parts.text("txtCost", "");
}

void PrizeChest::setCost(int cost)
{
    // A price that arrives after the opening must not bring the buttons back.
    if (_isOpened)
        return hideButtons();
    _cost = cost;
    _txtCost->setText(StringUtil::addDigitSeparators(int64_t{cost}));
    _unlockButton->setVisible(cost > 0);
    _unlockFreeButton->setVisible(cost == 0);
    showPrice();
}

void PrizeChest::hideButtons()
{
    for (const Ref<Button>& button : {_unlockButton, _unlockFreeButton})
        DisplayUtil::fade(*button, 0.3, false);
}

// Locks a chest that stays closed: _isOpened remains false and the closed picture stays.
void PrizeChest::disableOpening()
{
    if (_isOpened)
        return;
    setTouchable(false);
    hideButtons();
}

// Gives the chest the price of the button that is in force: the ad while its button is visible,
// else the cost, or an empty text if it is free.
void PrizeChest::showPrice()
{
    const std::string price = _cost > 0 ? std::to_string(_cost) : "";
    _unlockButton->setPrice(price);
    _chest->setPrice(_adsButton && _adsButton->isVisible() ? Button::AD_PRICE : price);
}

/// A tap on the chest does the same as a tap on the button below it.
void PrizeChest::simulateTap()
{
    // While the ad button is visible but waiting for the next ad, a tap does nothing. It does not
    // fall back to the normal unlocking.
    if (!_adsButton || !_adsButton->isVisible())
        _onUnlock(_index, false);
    else if (_adsButton->isTouchable())
        onAdsOpenChest();
}

void PrizeChest::checkAds()
{
    if (_isOpened)
        return;
    // The button is made on the first call; until then updateAdButton returns at once, so ad
    // events have no effect on this chest. It starts hidden, because updateAdButton would keep a
    // visible one on show while an ad is merely on its way.
    if (!_adsButton) {
        _adsButton = LayoutParts(*this, "PrizeChest")
                         .button("adsChest", "ads3Button", LangManager::current().getLang("button_unlock"),
                                 [this] { onAdsOpenChest(); });
        _adsButton->setPrice(Button::AD_PRICE);
        _adsButton->setVisible(false);
    }
    updateAdButton();
}

/// Shows the ad button while an ad is ready. After one was watched, loading the next one takes a moment: the button
/// stays visible, but can't be pressed. Free chests and players without a network get no ads.
void PrizeChest::updateAdButton()
{
    if (!_adsButton || _isOpened)
        return;
    const AdMediationModel& ads = AdMediationModel::current();
    const bool isReady = _cost > 0 && ads.isReady(AdMediationModel::AD_OPEN_CHEST);
    const bool isComing = _cost > 0 && Context::isOnline() && ads.getItem(AdMediationModel::AD_OPEN_CHEST);
    // The wait starts only if none is running, so repeated events can't prolong it beyond four
    // seconds. A ready ad ends it.
    if (isReady)
        cancelLater(&PrizeChest::hideAdButton);
    else if (_adsButton->isVisible() && !isCallScheduled(&PrizeChest::hideAdButton))
        later(NEXT_AD_TIMEOUT, &PrizeChest::hideAdButton);
    // An ad on its way keeps a visible button but never brings back a hidden one; only a ready ad
    // does that.
    _adsButton->setVisible(isReady || (isComing && _adsButton->isVisible()));
    _adsButton->setTouchable(isReady);
    _unlockButton->setVisible(_cost > 0 && !_adsButton->isVisible());
    // Has to follow the changes above, since showPrice reads the ad button's visibility.
    showPrice();
    _chest->setTouchable(true);
}

/// Called if no ad was loaded in time. The chest then shows its price again.
void PrizeChest::hideAdButton()
{
    // Hidden first, because updateAdButton would otherwise keep the button while an ad is still
    // coming and start another wait.
    _adsButton->setVisible(false);
    updateAdButton();
}

/// The player may have opened the chest in another way before the ad ends. The ad then has no effect.
void PrizeChest::onAdsOpenChest()
{
    // The callbacks hold the chest weakly, as it may be gone when the ad ends. The first reports
    // the earned reward; the second, on closing, asks for the unlocking.
    const auto onEarned = [own = Weak(this)] {
        if (own && !own->isOpened())
            own->_onAdRewardEarned();
    };
    const auto onSeen = [own = Weak(this)] {
        if (own && !own->isOpened())
            own->onAdWatched();
    };
    Context::dispatcher().send(
        OpenPanelEvent::REWARDED_AD_PANEL,
        {.initObj = {.placement = AdMediationModel::AD_OPEN_CHEST, .onRewardEarned = onEarned, .onAdClosed = onSeen}});
}

void PrizeChest::onAdWatched()
{
    // The pending call would use _adsButton, which is null from here on. With it gone, this chest
    // ignores the event sent below, while other chests with an ad button update theirs.
    cancelLater(&PrizeChest::hideAdButton);
    _adsButton->dispose();
    _adsButton = nullptr;
    Context::dispatcher().send(AdsEvent::UPDATE_CHEST_BUTTON);
    _onUnlock(_index, true);
}

// Jumps to the clip's last frame without animation or sound. No item is stored, so item has
// nothing to hand out.
void PrizeChest::showAsOpened()
{
    if (std::exchange(_isOpened, true))
        return;
    setTouchable(false);
    _chest->setVisible(false);
    _clip->setVisible(true);
    _clip->jumpAndStop(_clip->frameCount());
    hideButtons();
}

// Raises the icons one after another. If the lid takes 1 second and the display time is 0.5, two
// icons start at 1 and 2, the callback runs at 3.05 and the closing starts at 4.1 plus the flight
// delay. With an amount of 0 the callback still runs, after the lid.
void PrizeChest::open(const std::string& itemName, int amount, double iconScale,
                      std::function<void(PrizeChest&)> callBack)
{
    if (!tryToOpenLid())
        return;
    _foundItem = {.name = itemName, .amount = amount};
    playSound("useBombHelper");

    double delay = LID_OPENING_DURATION;
    for (int i = 0; i < amount; ++i) {
        const Ref<Image> icon = make<Image>(AssetsManager::current().getTexture("items/" + itemName));
        // The first icon rises to the middle and later ones spread around it: the second by up to
        // 30 sideways, the third by up to 35, both by up to 25 in height.
        const Point shift =
            i == 0 ? Point() : Point(MathUtil::randomInt(-5, 5) * (i + 5), MathUtil::randomInt(-5, 5) * 5);
        _foundItem->icons.push_back(icon);
        raiseIcon(icon, ITEM_ICON_SCALE * iconScale, shift, delay);
        delay += ITEM_RISE_DURATION + chestTiming->itemDisplayTime;
    }
    later(delay + 0.05, [this, callBack] { callBack(*this); });
    later(delay + 1.1 + chestTiming->itemFlightDelay, [this] { _clip->playFrom(CHEST_CLOSING_FRAME); });
}

bool PrizeChest::tryToOpenLid()
{
    // Tests and sets the flag in one step, so a second call to open plays nothing and never runs
    // its callback.
    if (std::exchange(_isOpened, true))
        return false;
    setTouchable(false);
    _chest->setVisible(false);
    _clip->setVisible(true);
    _clip->playFrom(1);
    hideButtons();
    later(1.2, [] { playSound("panelChest"); });
    return true;
}

void PrizeChest::raiseIcon(const Ref<Image>& icon, double scale, Point shift, double delay)
{
    addChild(icon);
    AlignUtil::pivotCenter(icon.get());
    icon->setPosition(ITEM_ICON_START_POSITION);
    icon->setScale(0.01);
    // Hidden until its own turn, or the tiny icon would be seen waiting in the chest while earlier
    // ones rise.
    icon->setVisible(false);
    tween(*icon, ITEM_RISE_DURATION,
          {.x = ITEM_ICON_END_POSITION.x + shift.x, .y = ITEM_ICON_END_POSITION.y + shift.y, .scale = scale},
          Ease::cubicInOut)
        .after(delay)
        .atStart([icon = icon.get()] { icon->setVisible(true); });
    later(delay + 0.36, [] { playSound("collectFlower1"); });
}

// Hands the item over once: the next call returns nothing.
std::optional<PossibleItem::FoundItem> PrizeChest::item()
{
    return std::exchange(_foundItem, std::nullopt);
}
