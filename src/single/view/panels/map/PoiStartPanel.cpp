/*
 * Lets the player start a house and offers unlimited time for it as a gift, for an ad or for
 * coins. createChildren builds the parts once; then update() derives a state from the
 * configuration, the player's items and the readiness of an ad, stores it in _unlimitedTimeState
 * and sets the parts to match. Changed items, a loaded user and changed ad readiness lead back to
 * update(). The click handlers act on the stored state and mostly send events, so they rely on
 * update() having run.
 */
#include "view/panels/map/PoiStartPanel.h"

#include "controller/AutoPopController.h"
#include "controller/VoiceLines.h"
#include "events/AdsEvent.h"
#include "events/GameInit.h"
#include "events/ItemsEvent.h"
#include "events/MapEvent.h"
#include "events/PanelEvent.h"
#include "events/ScreenEvent.h"
#include "events/TutorialEvent.h"
#include "events/UserEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/ToolTipManager.h"
#include "model/AdMediationModel.h"
#include "model/AssetsMap.h"
#include "model/ItemsModel.h"
#include "model/LivesModel.h"
#include "model/TutorialsModel.h"
#include "model/attempt/TimeLimits.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "services/FunnelController.h"
#include "services/ScreensMap.h"
#include "services/StatsController.h"
#include "ui/LayoutParts.h"
#include "utils/DisplayUtil.h"
#include "utils/StringUtil.h"
#include "view/panels/map/PoiExamples.h"
#include "view/screens/GameScreen.h"

#include <algorithm>

namespace {

constexpr const char* LAYOUT = "PoiStartPanel";
// Compared with the house's own number, poi().level, and not with the level number that
// poiLevelNo() returns.
constexpr int LAST_HOUSE_WITH_REPORTED_START_PANEL = 3;

void prepareExampleHouse(int poi, bool isOwned, bool isOffered)
{
    PoiExamples::giveRequiredItems(poi);
    PoiExamples::setUnlimitedTimeOwned(isOwned);
    PoiExamples::setUnlimitedTimeAdOffered(isOffered);
}

// The two examples with the third house differ only in whether an ad is offered, which decides
// between the price in coins and the film.
const EventsMap::Route<PoiStartPanel> route{
    OpenPanelEvent::POI_START_PANEL,
    {{"locked", {PoiExamples::FIRST_HOUSE}, [] { prepareExampleHouse(PoiExamples::FIRST_HOUSE, false, false); }},
     {"free", {PoiExamples::SECOND_HOUSE}, [] { prepareExampleHouse(PoiExamples::SECOND_HOUSE, false, true); }},
     {"forSale", {PoiExamples::THIRD_HOUSE}, [] { prepareExampleHouse(PoiExamples::THIRD_HOUSE, false, false); }},
     {"forFilm", {PoiExamples::THIRD_HOUSE}, [] { prepareExampleHouse(PoiExamples::THIRD_HOUSE, false, true); }},
     {"owned", {PoiExamples::SECOND_HOUSE}, [] { prepareExampleHouse(PoiExamples::SECOND_HOUSE, true, false); }}}};

} // namespace

void PoiStartPanel::createChildren()
{
    if (!createViews(
            {.layout = LAYOUT, .subtitle = "panel_start_poi_subtitle", .onClose = [this] { onCloseButton(); }}))
        return;
    const LayoutParts parts(*this, LAYOUT);
    _txtInfo = parts.text("txtInfo", "");
    parts.image("poiTimeIcon", "panels/poiTimeIcon");
    _txtTime = parts.text("txtTime", StringUtil::formatTime(TimeLimits::getPoiTime(poi())));
    _infinityIcon = parts.image("poiInfinityIcon", "panels/poiInfinityIcon");
    createPlayButton(parts);
    createBuyTimeButton(parts);
    createAdsButton(parts);
    // Runs after the three create methods, since it dereferences the buttons, icons and marks that
    // they store.
    update();
    listen(*dispatcher, ItemsEvent::ITEMS_DATA_CHANGE, &PoiStartPanel::onItemsChange);
    listen(*dispatcher, UserEvent::USER_LOADED, &PoiStartPanel::onItemsChange);
    listen(*dispatcher, AdsEvent::UPDATE_ADS_READY, &PoiStartPanel::update);
    listen(*this, PanelEvent::ON_OPEN_TRANSITION_COMPLETE, &PoiStartPanel::onPanelOpened);
    announceContentReady();
}

void PoiStartPanel::createPlayButton(const LayoutParts& parts)
{
    _playButton = parts.button("playButton", "panels/poiButton", LangManager::current().getLang("button_play"),
                               [this] { onPlay(); });
    _playButton->addShadow();
    _unlimitedTimeMark = parts.image("timeMark", "panels/poiInfinityIcon");
    // As a child of the button's container, the mark moves and disappears together with the
    // button.
    _playButton->container().addChildKeepingPosition(*_unlimitedTimeMark);
}

void PoiStartPanel::createBuyTimeButton(const LayoutParts& parts)
{
    _buyTimeButton = parts.button("buyTimeButton", "panels/buyTime", "", [this] { onBuyUnlimitedTime(); });
    _coinIcon = parts.image("coinIcon", "bars/coin");
    _buyTimeButton->container().addChildKeepingPosition(*_coinIcon);
    _ownedMark = parts.image("ownedMark", "panels/itemFoundMark");
    _toolTip = make<InfinityTimeToolTip>();
    ToolTipManager::current().assignCustomToolTip(_toolTip, *_buyTimeButton,
                                                  {.align = std::string(AlignUtil::ALIGN_CENTER_TOP)});
}

void PoiStartPanel::createAdsButton(const LayoutParts& parts)
{
    _adsButton =
        parts.button("adsButton", "ads4Button", LangManager::current().getLang("button_free"), [this] { onWatchAd(); });
    _adsButton->setPrice(Button::AD_PRICE);
    // Starts hidden because update() resizes the background only when this visibility changes.
    // Without an ad, the first update() leaves the background as the layout made it.
    _adsButton->setVisible(false);
    LayoutParts(_adsButton->container(), LAYOUT)
        .image("adsInfinityIcon", "panels/poiInfinityIcon")
        ->setTouchable(false);
}

// The order of the checks matters. If the configured first house were 2, house 1 would be LOCKED
// whatever the player owns, house 2 FREE until he has got the item and OWNED from then on, and
// house 3 FOR_AD or FOR_COINS until it is OWNED. With the check for FREE before the one for OWNED,
// house 2 would go on offering its gift.
PoiStartPanel::UnlimitedTimeState PoiStartPanel::unlimitedTimeState() const
{
    const int number = poi().level;
    const auto first = static_cast<int>(Context::config()["MIN_INFINITY_TIME_LEVEL"].integer());
    if (number < first)
        return UnlimitedTimeState::LOCKED;
    if (ItemsModel::current().hasGotForLevel(ItemsModel::INFINITY_TIME, number))
        return UnlimitedTimeState::OWNED;
    if (number == first)
        return UnlimitedTimeState::FREE;
    return AdMediationModel::current().isReady(AdMediationModel::AD_UNLIM_TIME) ? UnlimitedTimeState::FOR_AD
                                                                                : UnlimitedTimeState::FOR_COINS;
}

void PoiStartPanel::update()
{
    for (const Ref<UnlockPoiItem>& item : items())
        item->update();
    _unlimitedTimeState = unlimitedTimeState();
    const bool isLocked = _unlimitedTimeState == UnlimitedTimeState::LOCKED,
               isOwned = _unlimitedTimeState == UnlimitedTimeState::OWNED,
               isForAd = _unlimitedTimeState == UnlimitedTimeState::FOR_AD;
    if (isForAd != _adsButton->isVisible()) { // the background has to be long enough for the visible buttons
        _adsButton->setVisible(isForAd);
        resizeBackground(isForAd ? "PoiStartPanel.supportWithFilm" : "PoiStartPanel.support");
    }
    _buyTimeButton->setPrice(isForAd ? Button::AD_PRICE : "");
    // A locked button is disabled, while an owned one stays enabled and merely ignores touches.
    // Both are greyed out below.
    _buyTimeButton->setEnabled(!isLocked);
    _buyTimeButton->setTouchable(!isOwned);
    if (isLocked || isOwned)
        DisplayUtil::greyOut(*_buyTimeButton);
    else
        DisplayUtil::clearFilter(*_buyTimeButton);
    _ownedMark->setVisible(isOwned);
    // While locked, unlimited time looks as if it cost coins.
    const bool isForCoins = isLocked || _unlimitedTimeState == UnlimitedTimeState::FOR_COINS;
    _coinIcon->setVisible(isForCoins);
    _buyTimeButton->setSkin(Button::UP_STATE,
                            AssetsManager::current().getTexture(isForCoins ? "panels/buyTime" : "panels/buyTimeFree"));
    _toolTip->setLabel(isLocked ? "tooltip_unlockHelperPoi" : "button_buy_infinityTime");

    _txtTime->setVisible(!isOwned);
    _infinityIcon->setVisible(isOwned);
    _unlimitedTimeMark->setVisible(isOwned);
    _txtInfo->setText(
        LangManager::current().getLang(isOwned ? "panel_start_poi_info_infinityTime" : "panel_start_poi_info"));
    if (!isLocked && !isOwned && poi().level == 2)
        FunnelController::funnel(FunnelController::FUNNEL_BOOSTER_INFINITY_TIME_TUTORIAL);
}

void PoiStartPanel::onItemsChange()
{
    // The old state has to be read before update() overwrites it. The animation plays only on the
    // change to OWNED while the panel is open; createChildren calls update() directly, so a house
    // that is owned from the start shows none.
    const UnlimitedTimeState before = _unlimitedTimeState;
    update();
    if (before != _unlimitedTimeState && _unlimitedTimeState == UnlimitedTimeState::OWNED)
        AssetsManager::current().loadAssets(*this, AssetsMap::getHelperClips(),
                                            [] { GameScreen::playHelperAnimation(ItemsModel::INFINITY_TIME); });
}

void PoiStartPanel::onPanelOpened()
{
    VoiceLines::playStartCurrentSound();
    // The callback holds the panel weakly, since it may run after the panel is gone. The direct
    // call below does nothing while a tutorial is displayed, so the callback gives the arrow
    // another chance, and the base class keeps it from appearing twice.
    TutorialsModel::showTutorialForEvent({.trigger = "poiStartPanel", .callBack = [panel = Weak(this)] {
                                              if (panel)
                                                  panel->pointAtPlayButton();
                                          }});
    pointAtPlayButton();
}

void PoiStartPanel::onBuyUnlimitedTime()
{
    ItemsModel& items = ItemsModel::current();
    // Unlimited time is recorded under the house's number, the same one that unlimitedTimeState()
    // asks for. The statistics get the level number instead.
    const std::string number = std::to_string(poi().level);
    StatsController::current().setStatsData("levelNo", poiLevelNo());
    // The gift is added directly, without the confirmation that a purchase needs. The views are
    // not touched here, because update() follows when the items change.
    if (isUnlimitedTimeFree()) {
        FunnelController::funnel(FunnelController::FUNNEL_BOOSTER_INFINITY_TIME_TUTORIAL_CLICK);
        items.addItem(ItemsModel::INFINITY_TIME, 1, number);
        return dispatcher->send(TutorialEvent::CLOSE_TUTORIAL);
    }
    if (_unlimitedTimeState == UnlimitedTimeState::FOR_AD)
        return onWatchAd();
    // If the item is unknown, nothing opens. The callback captures the number by value and not the
    // panel, so a purchase can be confirmed after this panel has gone.
    if (const ItemVO* item = items.getItem(ItemsModel::INFINITY_TIME))
        dispatcher->send(
            OpenPanelEvent::CONFIRM_BUY_ITEM_PANEL,
            {.initObj = {.name = item->name, .cost = item->cost, .currency = item->currency, .callback = [number] {
                             return ItemsModel::current().buyItem(ItemsModel::INFINITY_TIME, number);
                         }}});
}

/// The player gets unlimited time even if he closes the panel during the ad.
void PoiStartPanel::onWatchAd()
{
    // The house's number is turned into text now, so the reward goes to the house for which the ad
    // was requested.
    dispatcher->send(OpenPanelEvent::REWARDED_AD_PANEL,
                     {.initObj = {.placement = AdMediationModel::AD_UNLIM_TIME,
                                  .onRewardEarned = [number = std::to_string(poi().level)] {
                                      ItemsModel::current().addItem(ItemsModel::INFINITY_TIME, 1, number);
                                  }}});
}

void PoiStartPanel::onPlay()
{
    dispatcher->send(TutorialEvent::CLOSE_TUTORIAL);
    if (poi().level <= LAST_HOUSE_WITH_REPORTED_START_PANEL)
        FunnelController::funnel(
            LangManager::current().setKeywords(FunnelController::FUNNEL_POI_X_PLAY_CLICK, poi().level));
    // Without a full life the game doesn't start: the alert is requested and this panel closes. It
    // closes through close() and not onCloseButton(), so MAP_STABLE is not sent from here.
    if (LivesModel::current().fullLives() <= 0) {
        dispatcher->send(OpenAlertEvent::NO_LIVES_ALERT);
        return close();
    }
    // Panels and pending pop-ups are cleared before the change of screen, so that nothing queued
    // on the map is left over when the game starts.
    PopUpManager::current().closeAllPanels();
    AutoPopController::current().clearPendingEvents();
    dispatcher->send(ScreenEvent::CHANGE_SCREEN,
                     {ScreensMap::GAME_SCREEN, GameInit{.level = poiLevelNo(), .mode = LevelVO::POI_LEVEL}});
}

/// Called when the player returns to the map without playing. The map then shows what comes next.
void PoiStartPanel::onCloseButton()
{
    close();
    dispatcher->send(MapEvent::MAP_STABLE);
}
