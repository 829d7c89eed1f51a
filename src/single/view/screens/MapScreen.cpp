#include "view/screens/MapScreen.h"

#include "controller/AutoPopController.h"
#include "controller/SetupMap.h"
#include "controller/SoundsMap.h"
#include "display/Stage.h"
#include "events/AdEvent.h"
#include "events/CrossPromoEvent.h"
#include "events/MapEvent.h"
#include "events/MapInit.h"
#include "events/OpenAlertEvent.h"
#include "events/ScreenEvent.h"
#include "events/StoryEvent.h"
#include "events/TutorialEvent.h"
#include "events/UserEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/ScreensManager.h"
#include "managers/ToolTipManager.h"
#include "model/AdMediationModel.h"
#include "model/AdsModel.h"
#include "model/AssetsMap.h"
#include "model/CrossPromotionModel.h"
#include "model/EndGameLoopModel.h"
#include "model/GameModel.h"
#include "model/HitAreasModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/ProfileModel.h"
#include "model/SubscriptionModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "model/WorldPlan.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "services/FunnelController.h"
#include "services/ScreensMap.h"
#include "time/Timer.h"
#include "touch/HitArea.h"
#include "tween/Tweens.h"
#include "ui/TouchSheet.h"
#include "utils/AlignUtil.h"
#include "utils/DeviceUtil.h"
#include "utils/LayoutManager.h"
#include "utils/MathUtil.h"
#include "view/bars/CoinsBar.h"
#include "view/bars/DailyBonusButton.h"
#include "view/bars/EglButton.h"
#include "view/bars/LiveOpsMapBar.h"
#include "view/bars/LivesBar.h"
#include "view/bars/SettingsBar.h"
#include "view/components/GiftsNotification.h"
#include "view/map/Map.h"
#include "view/map/MapCamera.h"
#include "view/map/MapFlow.h"
#include "view/map/MapLock.h"
#include "view/map/MapNextStep.h"
#include "view/map/MapOffers.h"
#include "view/map/SubscriptionDrop.h"

#include <algorithm>
#include <set>

static const ScreensMap::Route<MapScreen> route{ScreensMap::MAP_SCREEN};

namespace {

constexpr double VISIBLE_MAP_WIDTH = 700; // this width of the map fits on the screen until the player zooms
constexpr double MAX_ZOOM_BEYOND_MAP_SIZE = 0.5;
constexpr double CURRENCY_BARS_WIDTH = 768; // the width in which coins and lives are centred
// The y coordinates in the pictures of the bars at which the map begins and ends.
constexpr double MAP_TOP_Y_IN_TOP_BAR = 150, MAP_BOTTOM_Y_IN_BOTTOM_BAR = 64;

/// Compared with a screen that is held upright.
struct Scales {
    double map, buttons;
};

/// On a screen that is held wide, the buttons are smaller, because its height is scarce. A tablet also shows the map
/// smaller, so that the player sees as much of the way as on a phone. On a nearly square screen, the buttons are even
/// smaller, because coins and lives stand between them.
Scales mapAndButtonScales()
{
    constexpr double MAX_TABLET_WIDTH = 1300; // of the stage, when it is wide
    constexpr double TOP_ROW_WIDTH = 1240;    // of all buttons, coins and lives side by side
    const double width = AlignUtil::STAGE_WIDTH;
    if (!AlignUtil::isLandscape())
        return {.map = 1, .buttons = 1};
    return width < MAX_TABLET_WIDTH ? Scales{.map = 0.75, .buttons = std::min(0.7, width / TOP_ROW_WIDTH)}
                                    : Scales{.map = 1, .buttons = 0.82};
}

/// The position of a view in the layout of the bars and buttons for the present orientation.
Point layoutPosition(const std::string& name)
{
    return LayoutManager::askPoint(LayoutManager::keyForOrientation("MapBars") + "." + name);
}

// Seconds after which the screen checks whether it can take touches, even if no `CHECK_MAP_AVAILABLE` has arrived.
constexpr double MAP_TOUCH_CHECK_DELAY = 8;

constexpr double AD_BUTTON_DELAY = 1.5, AD_BUTTON_SLIDE_TIME = 0.5, AD_BUTTON_SLIDE_DISTANCE = 200;
constexpr double MAP_UPDATE_DELAY_AFTER_STORY = 1.5, NEXT_FRAME_DELAY = 0.001;

/// The world that the player has chosen. Otherwise the world of his last victory, if the game was closed before he
/// could open its chests; otherwise the highest one.
int chooseWorld(const MapInit& init)
{
    if (init.mapNo > 0)
        return init.mapNo;
    const auto& end = AutoPopController::current().gameEndData();
    const int played = end ? LevelsModel::current().getMap(end->levelNo) : 0;
    return played > 0 ? played : UserModel::current().maxMap();
}

void initAdKit()
{
    if (!Context::config()["ADS_FLOW_GDPR_ON"])
        AdMediationModel::current().init();
}

} // namespace

std::vector<std::string> MapScreen::getRequiredAssets(const InitObject& init)
{
    const int map = chooseWorld(init.as<MapInit>());
    SoundsMap::current().loadMusicByMap(map);
    AssetsMap::Paths paths = AssetsMap::getStandardCommon();
    const auto add = [&paths](const AssetsMap::Paths& more) { paths.insert(paths.end(), more.begin(), more.end()); };
    add(AssetsMap::getRewardAssets()); // the store and offers can be opened here before the first victory
    add(AssetsMap::getMinimalMapAtlases(map));
    if (EndGameLoopModel::current().isAvailable())
        add(AssetsMap::getEglAssets());
    add(AssetsMap::getMerchantAssets()); // the merchant can appear while the map is shown
    if (const auto chest = LiveOpsModel::unopenedChest())
        add(LiveOpsPictures::chestFiles(chest->bundle));
    return paths;
}

void MapScreen::show(const InitObject& init)
{
    Screen::show(init);
    const auto map = init.as<MapInit>();
    LevelsModel::SELECTED_MAP = chooseWorld(map);
    unloadPreviousWorld();
    createTouchSheet();
    createBars();
    createButtons();
    _liveOpsBar = addChild(make<LiveOpsMapBar>());
    _settingsBar = addChild(make<SettingsBar>());
    updateLayout();
    setTouchable(false);
    // The map takes no taps at first, because panels may open as soon as the loading curtain has opened.
    later(MAP_TOUCH_CHECK_DELAY, &MapScreen::onCheckAvailable);

    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, ScreenEvent::RESIZE, &MapScreen::updateLayout);
    listen(dispatcher, ScreenEvent::LOADING_HIDED, &MapScreen::onLoadingHidden);
    listen(dispatcher, ScreenEvent::NETWORK_STATUS_CHANGED, &MapScreen::updateButtons);
    listen(dispatcher, UserEvent::USER_LOADED, &MapScreen::onPlayerLoaded);
    listen(dispatcher, UserEvent::USER_LOGOUT, &MapScreen::updateButtons);
    listen(dispatcher, UserEvent::FRIENDS_CHANGE, &MapScreen::updateButtons); // sent after a sign-in
    listen(dispatcher, UserEvent::LOCALE_CHANGE, &MapScreen::showTexts);
    listen(dispatcher, CrossPromoEvent::CROSS_PROMO_DATA_LOADED, &MapScreen::updateButtons);
    listen(dispatcher, MapEvent::CHECK_NEW_STORY, &MapScreen::onNewStory);
    listen(dispatcher, StoryEvent::END_STORY, &MapScreen::updateButtons);
    listen(dispatcher, MapEvent::CHECK_SUBSCRIPTION_AWARD, &MapScreen::onSubscriptionAward);

    initAdKit();
    GameModel::current().setMapStarted(true);
    _map->start(*_touchSheet);
    EndGameLoopModel::current().setMapActive(true);
    if (map.isChanged)
        dispatcher.send(MapEvent::MAP_STABLE);
    AutoPopController::current().showAutoPopElementsForce();
    updateButtons();
    dispatcher.send(UserEvent::SYNCHRONIZE_WITH_SERVER);
}

/// Called when the server has sent the player record while the map is shown. The map is updated in the next frame,
/// because reading the record has already taken the time of this one.
void MapScreen::onPlayerLoaded()
{
    initAdKit();
    later(NEXT_FRAME_DELAY, [this] { _map->update(false); });
    updateButtons();
}

/// Unloads the pictures of the world that was shown before, because small phones lack the memory for two worlds.
void MapScreen::unloadPreviousWorld()
{
    static Static<int> loaded{0};
    const int before = std::exchange(loaded.change(), *LevelsModel::SELECTED_MAP);
    if (before == 0 || before == *LevelsModel::SELECTED_MAP)
        return;
    AssetsMap::Paths gone = AssetsMap::getMinimalMapAtlases(before);
    const AssetsMap::Paths needed = AssetsMap::getMinimalMapAtlases(LevelsModel::SELECTED_MAP);
    std::erase_if(gone, [&needed](const std::string& path) { return std::ranges::find(needed, path) != needed.end(); });
    AssetsManager::current().removeAssets(gone);
}

void MapScreen::hide()
{
    if (!isShow())
        return;
    SettingsBar::clearPanel();
    AutoPopController& autoPop = AutoPopController::current();
    autoPop.clearGameEndData();
    autoPop.clearJustLaunched();
    autoPop.clearPendingEvents();
    ItemsModel::current().cleanLastCollectedItems();
    EndGameLoopModel::current().setMapActive(false);
    _map->hide();
    Screen::hide();
    _map = nullptr;
    _touchSheet = nullptr;
}

/// Called when the loading curtain has opened. Panels that opened before would be hidden behind it.
void MapScreen::onLoadingHidden()
{
    unlisten(Context::dispatcher(), ScreenEvent::LOADING_HIDED, &MapScreen::onLoadingHidden);
    listen(Context::dispatcher(), MapEvent::CHECK_MAP_AVAILABLE, &MapScreen::onCheckAvailable);
    AutoPopController::current().showAutoPopElements();
    if (SetupMap::FIRST_RUN)
        SetupMap::FIRST_RUN = false;
    else if (FunnelController::hasSentFunnel(FunnelController::FUNNEL_MERGED_GUEST_TO_FB))
        FunnelController::funnel(FunnelController::FUNNEL_CHANGED_TO_MAP_SCREEN);
}

void MapScreen::onCheckAvailable()
{
    setTouchable(!AutoPopController::current().isQueuePaused());
}

void MapScreen::createTouchSheet()
{
    _map = make<Map>(LevelsModel::SELECTED_MAP);
    _touchSheet = addChild(make<TouchSheet>(_map, AlignUtil::stageRect(), -2, MAX_ZOOM_BEYOND_MAP_SIZE, true));
}

void MapScreen::createBars()
{
    _topBar = addChild(make<Image>(AssetsManager::current().getTexture("bars/topBarSupport")));
    _topBar->setTouchable(false);
    _bottomBar = addChild(make<Container>());
    const Ref<Image> picture =
        _bottomBar->addChild(make<Image>(AssetsManager::current().getTexture("bars/bottomBarSupport")));
    picture->name = "bottomBarSupport";
    picture->setTouchable(false);
    if (const auto shape = HitAreasModel::current().getHitArea("mapBottomBar"))
        _bottomBar->addChild(make<HitArea>(shape)); // takes the touches that would reach the map behind the bar
    _currencyBars = addChild(make<Container>());
    LayoutManager::apply(_currencyBars->addChild(make<CoinsBar>()).get(), "MapScreen.coinsBar");
    _livesBar = _currencyBars->addChild(make<LivesBar>());
    LayoutManager::apply(_livesBar.get(), "MapScreen.livesBar");
}

void MapScreen::createButtons()
{
    _buttons = addChild(make<Container>());
    const LayoutParts parts(*_buttons, "MapBars");
    _storyButton = createButton("storyButton", [this] { openStory(0); });
    _worldsButton = createButton("worldsButton", [this] { openWorldsScreen(); });
    _dailyBonusButton = parts.add("dailyBonus", make<DailyBonusButton>());
    _giftsButton = createButton("giftsButton", onGiftsButton);
    const Ref<GiftsNotification> gifts = _giftsButton->container().addChild(make<GiftsNotification>());
    gifts->moveToButtonCorner(_giftsButton->width());
    _moreGamesButton = createButton("moreGamesButton", [] {
        Context::dispatcher().send(OpenPanelEvent::CROSS_PROMOTION_PANEL,
                                   {.initObj = {CrossPromotionModel::MORE_GAMES_SLOT}});
    });
    _endlessLevelsButton = parts.add("endlessLevels", make<EglButton>([this] { onEndlessLevelsExpired(); }));
    _adButton = LayoutParts(*_buttons, "MapScreen")
                    .button("mapAdButton", "mapAdButton", LangManager::current().getLang("button_mapAd"),
                            [this] { onAdButton(); });
    _adButton->setVisible(false);
    _loginButton = createButton("fbButton", onLoginButton);
    _earnButton = createButton("fbEarnButton", onLoginButton);
    _offlineIcon = createButton("offlineIcon", [] { Context::dispatcher().send(OpenAlertEvent::OFFLINE_ALERT); });
    _offers = parts.add("offers", make<MapOffers>());
}

Ref<Button> MapScreen::createButton(const std::string& name, Button::Action action)
{
    return LayoutParts(*_buttons, "MapBars").button(name, name, "", std::move(action));
}

void MapScreen::updateLayout()
{
    const double width = AlignUtil::STAGE_WIDTH, height = AlignUtil::STAGE_HEIGHT;
    const Scales scale = mapAndButtonScales();
    _topBar->setPosition((width - _topBar->width()) / 2, topBarsBottom() - MAP_TOP_Y_IN_TOP_BAR);
    _bottomBar->setPosition((width - _bottomBar->width()) / 2, height + layoutPosition("bottomBarSupport").y);
    _touchSheet->setViewport(
        {0, topBarsBottom(), width, _bottomBar->y() + MAP_BOTTOM_Y_IN_BOTTOM_BAR - topBarsBottom()},
        scale.map * std::min(width, height) / VISIBLE_MAP_WIDTH);
    _currencyBars->setScale(scale.buttons);
    _currencyBars->setPosition((width - CURRENCY_BARS_WIDTH * scale.buttons) / 2, DeviceUtil::notchOffset());
    positionButtons(scale.buttons);
    stackRightButtons();
    _settingsBar->placeInLowerLeftCorner(scale.buttons);
    _map->onResize();
}

/// The layout measures positions from the left and upper edge of the screen or, if they are negative, from the right
/// and lower edge.
void MapScreen::positionButtons(double scale)
{
    Tweens::current().stop(*_adButton); // the button may be sliding to a position that is no longer right
    _buttons->setScale(scale);
    for (const Ref<DisplayObject>& button : _buttons->children()) {
        const Point place = layoutPosition(button->name);
        button->setPosition(place.x + (place.x < 0 ? AlignUtil::STAGE_WIDTH / scale : 0),
                            place.y + (place.y < 0 ? AlignUtil::STAGE_HEIGHT / scale : DeviceUtil::notchOffset()));
    }
    constexpr double SETTINGS_BUTTON_HEIGHT = 144; // with the gaps above and below it
    _offers->arrangeButtons(AlignUtil::STAGE_HEIGHT / scale - SETTINGS_BUTTON_HEIGHT - _offers->y());
}

/// Stacks the buttons at the right edge, from below: other games, endless levels, an ad. The live events have the rest
/// of the edge. On a wide screen, the button for other games is at the left edge.
void MapScreen::stackRightButtons()
{
    const bool isWide = AlignUtil::isLandscape(); // the shadows of the buttons overlap then
    const double spacing = isWide ? 134 : 144, gap = isWide ? -12 : 8;
    const double scale = _buttons->scaleX();
    double y = AlignUtil::STAGE_HEIGHT / scale + layoutPosition("endlessLevels").y;
    for (DisplayObject* button :
         std::initializer_list<DisplayObject*>{_moreGamesButton.get(), _endlessLevelsButton.get(), _adButton.get()})
        if (button->isVisible() && (button != _moreGamesButton.get() || !isWide)) {
            button->setY(y);
            y -= spacing;
        }
    const Point events = layoutPosition("liveOps") * scale;
    const double top = DeviceUtil::notchOffset() + events.y;
    _liveOpsBar->update({0, top, AlignUtil::STAGE_WIDTH + events.x, (y + spacing - gap) * scale - top}, scale);
}

void MapScreen::updateButtons()
{
    const int map = LevelsModel::SELECTED_MAP;
    const bool hasStories =
        map <= WorldPlan::WORLD_COUNT && ProfileModel::current().storyNo() > WorldPlan::storyPagesBefore(map);
    _storyButton->setEnabledOrGreyedOut(hasStories);
    const bool isOnline = Context::isOnline(), isStranger = isOnline && !Context::isFBConnected();
    _offlineIcon->setVisible(!isOnline);
    _loginButton->setVisible(isStranger && !Context::isRegisteredGuest());
    _earnButton->setVisible(isStranger && Context::isRegisteredGuest());
    _moreGamesButton->setVisible(isOnline &&
                                 CrossPromotionModel::current().hasPromoGames(CrossPromotionModel::MORE_GAMES_SLOT));
    const bool hasAd = AdsModel::current().isTriggerActive(AdsModel::MAP_AD_TRIGGER);
    if (hasAd && !_adButton->isVisible())
        tweenFrom(*_adButton, AD_BUTTON_SLIDE_TIME, {.x = _adButton->x() + AD_BUTTON_SLIDE_DISTANCE})
            .after(AD_BUTTON_DELAY);
    _adButton->setVisible(hasAd);
    _livesBar->updateButtons();
    _offers->update();
    _dailyBonusButton->update();
    _endlessLevelsButton->update();
    stackRightButtons();
    showTexts();
}

void MapScreen::showTexts()
{
    _adButton->setLabel(LangManager::current().getLang("button_mapAd"));
    const auto assign = [](Button& button, const char* key) {
        ToolTipManager::current().assignToolTip(LangManager::current().getLang(key), button, {},
                                                {std::string(AlignUtil::ALIGN_CENTER_TOP), Point{0, 80}});
    };
    assign(*_storyButton, ProfileModel::current().storyNo() != 0 ? "tooltip_story" : "tooltip_no_story");
    assign(*_worldsButton, "tooltip_worlds");
    assign(*_giftsButton, "tooltip_gifts");
    assign(*_moreGamesButton, "tooltip_moreGames");
}

void MapScreen::onAdButton()
{
    Context::dispatcher().send(AdEvent::TRIGGER_AD, {.trigger = AdsModel::MAP_AD_TRIGGER});
    updateButtons();
}

void MapScreen::onLoginButton()
{
    if (Context::isOnline())
        CallsMap::current().loginUser();
    else
        Context::dispatcher().send(OpenAlertEvent::SERVER_ERROR_ALERT,
                                   {.initObj = {.error = "alert_serverError_offline"}});
}

/// Opens the panel of gifts. Also asks the server for news, since a friend may have just sent a gift.
void MapScreen::onGiftsButton()
{
    if (!Context::isOnline())
        return Context::dispatcher().send(OpenAlertEvent::SERVER_ERROR_ALERT,
                                          {.initObj = {.error = "alert_serverError_offline"}});
    Context::dispatcher().send(OpenPanelEvent::GIFTS_PANEL);
    if (Context::isFBConnected())
        Context::dispatcher().send(UserEvent::PLAYER_RECORD_OUTDATED);
}

void MapScreen::openWorldsScreen()
{
    Map::forgetLastPlayedLevel();
    Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::WORLDS_SCREEN});
}

void MapScreen::onEndlessLevelsExpired()
{
    updateButtons();
    _map->flow().hideEglArrow();
}

void MapScreen::openStory(int newPage)
{
    _map->camera().skipNextFocus();
    std::function<void()> then;
    if (newPage != 0)
        then = [map = Weak(_map.get())] {
            if (map)
                map->flow().checkMoveToNextMap();
        };
    Context::dispatcher().send(OpenPanelEvent::STORY_PANEL,
                               {.initObj = {.callBack = then, .fromButton = newPage == 0, .newPage = newPage}});
}

/// Shows the next page of the story after a gate was opened.
void MapScreen::onNewStory()
{
    const int page = ProfileModel::current().unseenStoryPage(LevelsModel::SELECTED_MAP);
    if (page == 0)
        return;
    openStory(page);
    later(MAP_UPDATE_DELAY_AFTER_STORY, [this] { _map->update(false); });
}

/// Drops a subscriber's daily coins and lives onto the map. No panel opens until they have landed, because each
/// function that counts them holds an `AutoPopController::QueuePause`.
void MapScreen::onSubscriptionAward()
{
    SubscriptionModel& subscription = SubscriptionModel::current();
    const auto& benefits = subscription.getAvailableSubscription();
    const auto coins = benefits.find(SubscriptionAwardVO::COINS), lives = benefits.find(SubscriptionAwardVO::LIVES);
    if (!std::exchange(subscription.showAwarding, false) || (coins == benefits.end() && lives == benefits.end()))
        return;
    const Point from = _offers->subscriptionButton().bounds(*this).center();
    const AutoPopController::QueuePause queuePause = AutoPopController::current().pauseQueue();
    if (coins != benefits.end()) {
        const int count = std::max(1, subscription.coinsDropNo()), all = coins->second.quantity;
        addChild(make<SubscriptionDrop>("bars/coin", count, from, &CoinsBar::iconPosition,
                                        [=, queuePause = queuePause](int no) {
                                            UserModel::current().landCoins(MathUtil::evenSplitPart(all, count, no - 1));
                                        }));
    }
    if (lives != benefits.end()) {
        const int count = std::max(1, subscription.livesDropNo()), all = lives->second.quantity;
        addChild(make<SubscriptionDrop>(
            "bars/life", count, from, &LivesBar::iconPosition, [=, queuePause = queuePause](int no) {
                LivesModel::current().landLives(MathUtil::evenSplitPart(all, count, no - 1));
            }));
    }
}

double MapScreen::topBarsBottom()
{
    return DeviceUtil::notchOffset() + layoutPosition("topBarSupport").y + MAP_TOP_Y_IN_TOP_BAR;
}

Rect MapScreen::areaBetweenBars()
{
    constexpr double WAVE_HEIGHT = 16;
    const Rect map = shown() ? shown()->_touchSheet->viewport() : Rect();
    return {map.x, map.y + WAVE_HEIGHT, map.width, map.height - 2 * WAVE_HEIGHT};
}

MapScreen* MapScreen::shown()
{
    auto* screen = dynamic_cast<MapScreen*>(ScreensManager::current().getScreen(ScreensMap::MAP_SCREEN));
    return screen && screen->isShow() ? screen : nullptr;
}

Map* MapScreen::shownMap()
{
    return shown() ? shown()->_map.get() : nullptr;
}

TouchSheet* MapScreen::mapTouchSheet()
{
    return shown() ? shown()->_touchSheet.get() : nullptr;
}

std::vector<BubbleVO> MapScreen::getLevelAsTutorialBubble(int levelNo)
{
    IMapControl* node = shownMap() ? shownMap()->node(levelNo) : nullptr;
    return node ? node->asTutorialBubble() : std::vector<BubbleVO>();
}

std::vector<BubbleVO> MapScreen::getGateAsTutorialBubble(int lockNo)
{
    MapLock* lock = shownMap() ? shownMap()->lock(lockNo) : nullptr;
    return lock ? lock->asTutorialBubble() : std::vector<BubbleVO>();
}

std::vector<BubbleVO> MapScreen::getWorldsButtonAsTutorialBubble()
{
    return shown() ? std::vector{BubbleVO::withShapeOf(*shown()->_worldsButton)} : std::vector<BubbleVO>();
}

std::vector<BubbleVO> MapScreen::getEglButtonAsTutorialBubble()
{
    return shown() ? shown()->_endlessLevelsButton->asTutorialBubble() : std::vector<BubbleVO>();
}

std::vector<Rect> MapScreen::buttonAreas()
{
    const MapScreen* screen = shown();
    if (!screen)
        return {};
    std::vector<Rect> areas{screen->_settingsBar->buttonArea(), screen->_liveOpsBar->occupiedArea()};
    for (const Ref<DisplayObject>& button : screen->_buttons->children())
        if (button->isVisible())
            areas.push_back(button->bounds(Context::stage()));
    std::erase_if(areas, [](const Rect& area) { return area.isEmpty(); });
    return areas;
}

int MapScreen::getLowestUnpassedPoi()
{
    return MapNextStep::firstUnfinishedHouse(1);
}
