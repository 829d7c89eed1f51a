#include "view/panels/map/PoiStartPanel.h"

#include "controller/AssetsMap.h"
#include "controller/AutoPopController.h"
#include "controller/Context.h"
#include "controller/EventsMap.h"
#include "controller/FunnelController.h"
#include "controller/ScreensMap.h"
#include "controller/StatsController.h"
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
#include "model/ItemsModel.h"
#include "model/LivesModel.h"
#include "model/TutorialsModel.h"
#include "systems/attempt/TimeLimits.h"
#include "systems/attempt/VoiceLines.h"
#include "ui/Parts.h"
#include "utils/DisplayUtil.h"
#include "utils/StringUtil.h"
#include "view/panels/map/PoiExamples.h"
#include "view/screens/GameScreen.h"

#include <algorithm>

namespace {

constexpr const char* LAYOUT = "PoiStartPanel";
constexpr int LAST_FUNNEL_POI = 3;

void prepare(int poi, bool isOwned, bool isOffered)
{
    PoiExamples::gather(poi);
    PoiExamples::ownTime(isOwned);
    PoiExamples::offerFilm(isOffered);
}

const EventsMap::Route<PoiStartPanel> route{
    OpenPanelEvent::POI_START_PANEL,
    {{"locked", {PoiExamples::FIRST}, [] { prepare(PoiExamples::FIRST, false, false); }},
     {"free", {PoiExamples::SECOND}, [] { prepare(PoiExamples::SECOND, false, true); }},
     {"forSale", {PoiExamples::THIRD}, [] { prepare(PoiExamples::THIRD, false, false); }},
     {"forFilm", {PoiExamples::THIRD}, [] { prepare(PoiExamples::THIRD, false, true); }},
     {"owned", {PoiExamples::SECOND}, [] { prepare(PoiExamples::SECOND, true, false); }}}};

} // namespace

void PoiStartPanel::createChildren()
{
    if (!build({.layout = LAYOUT, .subtitle = "panel_start_poi_subtitle", .onClose = [this] { onClose(); }}))
        return;
    const Parts parts(*this, LAYOUT);
    _txtInfo = parts.text("txtInfo", "");
    parts.image("poiTimeIcon", "panels/poiTimeIcon");
    _txtTime = parts.text("txtTime", StringUtil::formatTime(TimeLimits::getPoiTime(poi())));
    _infinityIcon = parts.image("poiInfinityIcon", "panels/poiInfinityIcon");
    createPlayButton(parts);
    createBuyTimeButton(parts);
    createAdsButton(parts);
    update();
    listen(*dispatcher, ItemsEvent::ITEMS_DATA_CHANGE, &PoiStartPanel::onItemsChange);
    listen(*dispatcher, UserEvent::USER_LOADED, &PoiStartPanel::onItemsChange);
    listen(*dispatcher, AdsEvent::UPDATE_ADS_READY, &PoiStartPanel::update);
    listen(*this, PanelEvent::ON_OPEN_TRANSITION_COMPLETE, &PoiStartPanel::onOpened);
    announceContentReady();
}

void PoiStartPanel::createPlayButton(const Parts& parts)
{
    _playButton = parts.button("playButton", "panels/poiButton", LangManager::current().getLang("button_play"),
                               [this] { onPlay(); });
    _playButton->addShadow();
    _timeMark = parts.image("timeMark", "panels/poiInfinityIcon");
    _playButton->container().adopt(*_timeMark);
}

void PoiStartPanel::createBuyTimeButton(const Parts& parts)
{
    _buyTimeButton = parts.button("buyTimeButton", "panels/buyTime", "", [this] { onBuyTime(); });
    _coinIcon = parts.image("coinIcon", "bars/coin");
    _buyTimeButton->container().adopt(*_coinIcon);
    _ownedMark = parts.image("ownedMark", "panels/itemFoundMark");
    _toolTip = make<InfinityTimeToolTip>();
    ToolTipManager::current().assignCustomToolTip(_toolTip, *_buyTimeButton,
                                                  {.align = std::string(AlignUtil::ALIGN_CENTER_TOP)});
}

void PoiStartPanel::createAdsButton(const Parts& parts)
{
    _adsButton =
        parts.button("adsButton", "ads4Button", LangManager::current().getLang("button_free"), [this] { onFilm(); });
    _adsButton->setPrice(Button::FILM);
    _adsButton->setVisible(false);
    Parts(_adsButton->container(), LAYOUT).image("adsInfinityIcon", "panels/poiInfinityIcon")->setTouchable(false);
}

PoiStartPanel::EndlessTime PoiStartPanel::endlessTime() const
{
    const int number = poi().level;
    const auto first = static_cast<int>(Context::config()["MIN_INFINITY_TIME_LEVEL"].whole());
    if (number < first)
        return EndlessTime::LOCKED;
    if (ItemsModel::current().hasGotForLevel(ItemsModel::INFINITY_TIME, number))
        return EndlessTime::OWNED;
    if (number == first)
        return EndlessTime::FREE;
    return AdMediationModel::current().isReady(AdMediationModel::AD_UNLIM_TIME) ? EndlessTime::FOR_FILM
                                                                                : EndlessTime::FOR_COINS;
}

void PoiStartPanel::update()
{
    for (const Ref<UnlockPoiItem>& item : items())
        item->update();
    _endlessTime = endlessTime();
    const bool isLocked = _endlessTime == EndlessTime::LOCKED, isOwned = _endlessTime == EndlessTime::OWNED,
               isForFilm = _endlessTime == EndlessTime::FOR_FILM;
    if (isForFilm != _adsButton->isVisible()) { // the plate is long enough for the buttons that are visible
        _adsButton->setVisible(isForFilm);
        resizePlate(isForFilm ? "PoiStartPanel.supportWithFilm" : "PoiStartPanel.support");
    }
    _buyTimeButton->setPrice(isForFilm ? Button::FILM : "");
    _buyTimeButton->setEnabled(!isLocked);
    _buyTimeButton->setTouchable(!isOwned);
    if (isLocked || isOwned)
        DisplayUtil::greyOut(*_buyTimeButton);
    else
        DisplayUtil::clearFilter(*_buyTimeButton);
    _ownedMark->setVisible(isOwned);
    const bool isForCoins = isLocked || _endlessTime == EndlessTime::FOR_COINS; // once it has come
    _coinIcon->setVisible(isForCoins);
    _buyTimeButton->setSkin(Button::UP_STATE,
                            AssetsManager::current().getTexture(isForCoins ? "panels/buyTime" : "panels/buyTimeFree"));
    _toolTip->setLabel(isLocked ? "tooltip_unlockHelperPoi" : "button_buy_infinityTime");

    _txtTime->setVisible(!isOwned);
    _infinityIcon->setVisible(isOwned);
    _timeMark->setVisible(isOwned);
    _txtInfo->setText(
        LangManager::current().getLang(isOwned ? "panel_start_poi_info_infinityTime" : "panel_start_poi_info"));
    if (!isLocked && !isOwned && poi().level == 2)
        FunnelController::funnel(FunnelController::FUNNEL_BOOSTER_INFINITY_TIME_TUTORIAL);
}

void PoiStartPanel::onItemsChange()
{
    const EndlessTime before = _endlessTime;
    update();
    if (before != _endlessTime && _endlessTime == EndlessTime::OWNED)
        AssetsManager::current().loadAssets(*this, AssetsMap::getHelperClips(),
                                            [] { GameScreen::announceHelper(ItemsModel::INFINITY_TIME); });
}

// ---- open

void PoiStartPanel::onOpened()
{
    VoiceLines::playStartCurrentSound();
    TutorialsModel::teachAt({.trigger = "poiStartPanel", .callBack = [panel = Weak(this)] {
                                 if (panel)
                                     panel->showArrow();
                             }});
    showArrow();
}

// ---- time without end

void PoiStartPanel::onBuyTime()
{
    ItemsModel& items = ItemsModel::current();
    const std::string number = std::to_string(poi().level);
    StatsController::current().setStatsData("levelNo", poiLevelNo());
    if (isTimeFree()) {
        FunnelController::funnel(FunnelController::FUNNEL_BOOSTER_INFINITY_TIME_TUTORIAL_CLICK);
        items.addItem(ItemsModel::INFINITY_TIME, 1, number);
        return dispatcher->send(TutorialEvent::CLOSE_TUTORIAL);
    }
    if (_endlessTime == EndlessTime::FOR_FILM)
        return onFilm();
    if (const ItemVO* item = items.getItem(ItemsModel::INFINITY_TIME))
        dispatcher->send(
            OpenPanelEvent::CONFIRM_BUY_ITEM_PANEL,
            {.initObj = {.name = item->name, .cost = item->cost, .currency = item->currency, .callback = [number] {
                             return ItemsModel::current().buyItem(ItemsModel::INFINITY_TIME, number);
                         }}});
}

/// The reward is the player's, whether he is still here or not.
void PoiStartPanel::onFilm()
{
    dispatcher->send(
        OpenPanelEvent::FILM_PANEL,
        {.initObj = {.placement = AdMediationModel::AD_UNLIM_TIME, .onEarned = [number = std::to_string(poi().level)] {
                         ItemsModel::current().addItem(ItemsModel::INFINITY_TIME, 1, number);
                     }}});
}

// ---- on the way

void PoiStartPanel::onPlay()
{
    dispatcher->send(TutorialEvent::CLOSE_TUTORIAL);
    if (poi().level <= LAST_FUNNEL_POI)
        FunnelController::funnel(
            LangManager::current().setKeywords(FunnelController::FUNNEL_POI_X_PLAY_CLICK, poi().level));
    if (LivesModel::current().fullLives() <= 0) {
        dispatcher->send(OpenAlertEvent::NO_LIVES_ALERT);
        return close();
    }
    PopUpManager::current().closeAllPanels();
    AutoPopController::current().clearPendingEvents();
    dispatcher->send(ScreenEvent::CHANGE_SCREEN,
                     {ScreensMap::GAME_SCREEN, GameInit{.level = poiLevelNo(), .mode = LevelVO::POI}});
}

/// Back to the map, which looks for what comes next.
void PoiStartPanel::onClose()
{
    close();
    dispatcher->send(MapEvent::MAP_STABLE);
}
