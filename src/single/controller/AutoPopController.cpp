#include "controller/AutoPopController.h"

#include "controller/LoadController.h"
#include "events/AdEvent.h"
#include "events/AttemptEvent.h"
#include "events/DialogueEvent.h"
#include "events/MapCharacterInit.h"
#include "events/MapEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ProductEvent.h"
#include "events/UserEvent.h"
#include "managers/AssetsManager.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "managers/StorageManager.h"
#include "model/Awards.h"
#include "model/CrossPromotionModel.h"
#include "model/DailyBonusModel.h"
#include "model/DialoguesModel.h"
#include "model/FriendsModel.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/MapMerchantModel.h"
#include "model/ProductsModel.h"
#include "model/SubscriptionModel.h"
#include "model/TreasuresModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/DataReaders.h"
#include "services/FunnelController.h"
#include "services/ScreensMap.h"
#include "time/Clock.h"
#include "time/Random.h"

#include <algorithm>
#include <ctime>

static const DataReaders::PlayerReader playerReader{
    DataReaders::OFFERS, [](const Value& answer) { AutoPopController::current().setOfferRules(answer["autoPop"]); }};

namespace {

/// A guest is asked to sign in after this many won levels.
constexpr int WELCOME_PANEL_MIN_LEVEL = 3;
/// Panels about friends open by themselves only after this many won levels.
constexpr int FRIENDS_PANELS_MIN_LEVEL = 3;
/// The number of a house's stage. Statistics about new players (`FunnelController`) only include the stages before it,
/// which belong to the first two houses.
constexpr int FIRST_HOUSE_STAGE_WITHOUT_REPORTED_MAP_EVENTS = 30007;
/// The server may name levels after which an offer is shown. For these offers, such levels are ignored.
constexpr std::string_view OFFERS_IGNORING_LEVELS[] = {"coinsPanel", "dailyBonus", "crossPromotion"};
/// Key in the player record for the highest level that was won, and the rules that were checked since that victory.
constexpr const char* OFFER_CHECKS_SINCE_VICTORY_KEY = "lastVictory";

bool hasWonNoLevel()
{
    return UserModel::current().maxCompletedLevel() == 0;
}

bool isWon(const GameEndVO& game)
{
    return game.ending == GameModel::END_SUCCESS;
}

/// The player has won a parcel from the merchant, who is still on the map, and has not opened it.
bool hasUnopenedParcel()
{
    const MapMerchantModel& merchant = MapMerchantModel::current();
    return merchant.isLevelHasReward(merchant.unopenedParcelLevel()) > 0;
}

/// The chest of a live event's level that the player has won and not opened; none while its pictures are not loaded.
std::optional<LiveOpRewardInit> findUnopenedLiveOpChest()
{
    const auto chest = LiveOpsModel::unopenedChest();
    return chest && AssetsManager::current().hasBundleAnimation(chest->clip, chest->bundle) ? chest : std::nullopt;
}

/// Compares dates in the player's time zone. Times that are 18 or more hours apart count as different days, so that a
/// player who plays after midnight gets the offer again in the evening.
bool isSameDay(int64_t unixTime, int64_t other)
{
    constexpr int64_t MAX_SAME_DAY_INTERVAL_MS = 18 * 3'600'000;
    if (unixTime - other >= MAX_SAME_DAY_INTERVAL_MS)
        return false;
    tzset(); // the player may have travelled to another time zone
    const auto dayOf = [](int64_t milliseconds) {
        const auto seconds = static_cast<std::time_t>(milliseconds / 1000);
        std::tm day{};
        localtime_r(&seconds, &day);
        return std::pair(day.tm_year, day.tm_yday);
    };
    return dayOf(unixTime) == dayOf(other);
}

} // namespace

AutoPopController::AutoPopController(EventSender& dispatcher)
    : MapQueue(dispatcher,
               [] { return TutorialsModel::isTutorialDisplayed() || LoadController::current().isWaitingForServer(); })
{
    listen(dispatcher, AttemptEvent::RECORDED, &AutoPopController::onAttemptRecorded);
}

/// A live event may have disappeared during the attempt. Then its map can't be shown.
void AutoPopController::onAttemptRecorded(const GameEndVO& game)
{
    if (game.mode != GameModel::LIVE_OP_MODE || LiveOpsModel::current().currentLevelData())
        registerGameEndData(game);
}

void AutoPopController::setOfferRules(const Value& rules)
{
    _offerRules.clear();
    for (const auto [name, rule] : rules.members()) {
        const auto whole = [&rule = rule](const char* key) { return static_cast<int>(rule[key].integer()); };
        _offerRules[std::string(name)] = {.showAtLaunch = static_cast<bool>(rule["showAtLaunch"]),
                                          .showAfterGames = whole("showAfterGames"),
                                          .showFirstAfter = whole("showFirstAfter"),
                                          .showAfterLevels = fromValue<std::vector<int>>(rule["showAfterLevels"]),
                                          .showAfterMaxLevel = whole("showAfterMaxLevel"),
                                          .showEveryLevels = whole("showEveryLevels"),
                                          .showChance = rule["showChance"] ? rule["showChance"].number() : 1,
                                          .showOncePerDay = static_cast<bool>(rule["showOncePerDay"])};
    }
}

void AutoPopController::registerGameEndData(const GameEndVO& game)
{
    _gameEnd = game;
    if (!isWon(game) || game.mode != GameModel::NORMAL_MODE || GameModel::current().lastResult.wasLevelPassed)
        return;
    StorageManager& storage = StorageManager::current();
    storage.getUserData().set(OFFER_CHECKS_SINCE_VICTORY_KEY, Value::record({{"levelNo", game.levelNo}}));
    storage.flushData();
    if (!FriendsModel::current().getLevelFriends(game.levelNo).empty())
        _dispatcher.send(
            UserEvent::PLAYER_RECORD_OUTDATED); // loads the friends' progress again, which may have changed
}

void AutoPopController::repeatLaunchOffers()
{
    showWhenIdle([this] {
        clearGameEndData();
        _hasJustLaunched = true;
        _rulesCheckedAtLaunch.clear();
        queueOffers();
        queueEventIf([] { return !TreasuresModel::current().zonesWithFullTreasure().empty(); },
                     MapEvent::CHECK_AWARD_CHEST);
        runEventQueue();
    });
}

void AutoPopController::showAutoPopElementsForce()
{
    if (!_gameEnd && !hasUnopenedParcel() && !findUnopenedLiveOpChest())
        // the game was closed before the player's time with unlimited lives had flown to the bar of lives
        LivesModel::current().startEarnedUnlimitedLives();
    if (_gameEnd && !LevelsModel::isPoi(_gameEnd->levelNo) && _gameEnd->levelNo == LevelsModel::current().maxLevel())
        _dispatcher.send(MapEvent::CHECK_NEW_STORY, {_gameEnd->levelNo});
}

void AutoPopController::showAutoPopElements()
{
    _eventQueue.clear();
    const bool isEventsMap = ScreensManager::current().currentScreenName() == ScreensMap::LIVE_OP_MAP_SCREEN;
    // the attempt belongs to the map of a live event that has ended in the meantime, so another map is shown
    if (_gameEnd && (_gameEnd->mode == GameModel::LIVE_OP_MODE) != isEventsMap) {
        clearGameEndData();
        Awards::landAllCoinsAndLives();
    }
    const std::optional<GameEndVO> game = _gameEnd;
    if (isFirstVictoryEver()) {
        queueFirstVictoryEvents();
    } else if (isEventsMap) {
        if (game)
            queueLiveOpLevelEndEvents(*game);
    } else if (game && game->mode == GameModel::EGL_MODE) {
        queueEndlessLevelEndEvents(*game);
    } else {
        if (game)
            queueLevelEndEvents(*game);
        queueUnseenRewards();
        queueOffers();
        if (game)
            queueNextLevelEvents(*game);
        else
            queueMissedTutorials();
        if (!game && GameModel::current().lastResult.gateUnlockedNo == -1)
            queueEvent(DialogueEvent::CHARGE, {.dialogue = "DIALOGUE_IDLE_LEVEL"});
        queueEvent(MapEvent::CHECK_AWARD_CHEST);
    }
    // if items still have to fly, the map needs the data until they have landed
    if (game && !game->showFlyingItemsPanel)
        clearGameEndData();
    runEventQueue();
}

bool AutoPopController::isFirstVictoryEver() const
{
    return _gameEnd && _gameEnd->levelNo == 1 && _gameEnd->mode == GameModel::NORMAL_MODE && isWon(*_gameEnd) &&
           !GameModel::current().lastResult.wasLevelPassed;
}

void AutoPopController::queueFirstVictoryEvents()
{
    StorageManager::current().clearOpenedChests();
    FunnelController::funnelLevelNo = 1;
    queueEvent(MapEvent::CHECK_TUTORIAL, {.levelNo = 1, .isCompleted = true});
    queueEvent(MapEvent::MAP_CHARACTER, {1, true, MapCharacterInit::FLY, MapCharacterInit::CALLBACK_AT_ANIMATION_END});
    queueEvent(MapEvent::MAP_STABLE, {.levelNo = 1, .isCompleted = true});
}

/// After an endless level, the guide moves on and the next level starts by itself. After a lost level, or the last
/// level of a set, the player stays on the map.
void AutoPopController::queueEndlessLevelEndEvents(const GameEndVO& game)
{
    const int levelNo = UserModel::current().maxCompletedLevel();
    const bool staysHere = !game.completed || game.isLastLevel;
    if (staysHere)
        queueEvent(DialogueEvent::CHARGE, {.levelNo = levelNo, .isEgl = true, .isCompleted = game.completed});
    queueEvent(MapEvent::MAP_CHARACTER,
               {levelNo, game.completed, staysHere ? MapCharacterInit::EMOTION : MapCharacterInit::EGL,
                MapCharacterInit::CALLBACK_AT_ANIMATION_START});
    queueDailyPanels();
    queueEvent(MapEvent::MAP_STABLE, {.levelNo = levelNo, .isCompleted = game.completed});
}

void AutoPopController::queueLiveOpLevelEndEvents(const GameEndVO& game)
{
    queueEvent(DialogueEvent::CHARGE, {.levelNo = game.levelNo, .isLiveOps = true, .isCompleted = game.completed});
    queueEvent(MapEvent::LIVE_OPS_MAP_CHARACTER,
               {game.levelNo, game.completed, MapCharacterInit::EMOTION, MapCharacterInit::CALLBACK_AT_ANIMATION_END});
    queueEvent(MapEvent::LIVE_OPS_MAP_STABLE, {.isCompleted = game.completed});
}

void AutoPopController::queueLevelEndEvents(const GameEndVO& game)
{
    const LevelsModel& levels = LevelsModel::current();
    const std::string mode = levels.getMode(game.levelNo);
    const bool isNormal = mode == LevelVO::NORMAL_LEVEL;
    const Value config = Context::config();
    queueEvent(MapEvent::MAP_CHARACTER, {DialoguesModel::current().currentLevel, isWon(game), MapCharacterInit::STOP,
                                         MapCharacterInit::CALLBACK_AT_ANIMATION_START});
    if (game.showChestPanel)
        queueEvent(isNormal ? OpenPanelEvent::CHESTS_PANEL : OpenPanelEvent::CHESTS_POI_PANEL, {.initObj = game});
    else if (isNormal && UserModel::current().maxCompletedLevel() > config["NO_END_LEVEL_PANEL_UP_TO_LEVEL"].integer())
        queueEvent(OpenPanelEvent::LEVEL_END_PANEL, {.initObj = game});
    else if (!isNormal && !config["NO_SUCCES_POI_PANEL"])
        _dispatcher.send(OpenPanelEvent::POI_END_PANEL, {.initObj = game}); // opens at once, outside the queue
    FunnelController::funnelLevelNo = isWon(game) && isNormal ? game.levelNo : 0;
    FunnelController::funnelPoiNo =
        isWon(game) && !isNormal && game.levelNo < FIRST_HOUSE_STAGE_WITHOUT_REPORTED_MAP_EVENTS
            ? levels.getPoiLevel(game.levelNo)
            : 0;
    if (!isWon(game) || GameModel::current().lastResult.wasLevelPassed)
        queueEvent(DialogueEvent::CHARGE, {.levelNo = game.levelNo, .isPoi = !isNormal, .isCompleted = isWon(game)});
    queueEvent(MapEvent::MAP_CHARACTER,
               {game.levelNo, isWon(game), MapCharacterInit::EMOTION, MapCharacterInit::CALLBACK_AT_ANIMATION_START});
    if (game.showFlyingItemsPanel)
        queueEvent(MapEvent::SHOW_COLLECTED_ITEM);
}

/// Adds tutorials that belong to the end of a level but were not shown there, because the game was closed first.
void AutoPopController::queueMissedTutorials()
{
    const int levelNo = UserModel::current().maxCompletedLevel();
    queueEvent(MapEvent::CHECK_TUTORIAL, {.levelNo = levelNo, .isCompleted = true});
    constexpr const char* HOUSE_TRIGGER = "flewToPoi";
    constexpr int LEVEL_BEFORE_FIRST_HOUSE = 2; // the first level after which a house can be opened
    _eventQueue.push_back(
        {[levelNo] {
             return levelNo == LEVEL_BEFORE_FIRST_HOUSE && TutorialsModel::findTutorialByTrigger(HOUSE_TRIGGER);
         },
         [this] {
             TutorialsModel::showTutorialForEvent({.trigger = HOUSE_TRIGGER, .callBack = [pause = pauseQueue()] {}});
         }});
}

/// Opens the merchant's last unopened parcel and the story pages that the player has not seen yet, also if they were
/// won before the game was restarted.
void AutoPopController::queueUnseenRewards()
{
    _eventQueue.push_back({hasUnopenedParcel, [this] {
                               _dispatcher.send(OpenPanelEvent::MAP_MERCHANT_REWARD_PANEL,
                                                {.initObj = {MapMerchantModel::unopenedParcelLevel()}});
                           }});
    queueEvent(MapEvent::CHECK_NEW_STORY);
}

/// Each offer has a rule from the server that limits how often it is shown.
void AutoPopController::queueOffers()
{
    const UserModel& user = UserModel::current();
    queueEventIf(
        [this, &user] {
            return Context::isRegisteredGuest() && user.maxCompletedLevel() >= WELCOME_PANEL_MIN_LEVEL &&
                   canShowOffer("welcomePanel");
        },
        OpenPanelEvent::WELCOME_PANEL);
    for (const char* rule : {"specialOffer", "subscription"})
        queueEventIf([this, rule, game = _gameEnd] { return canOfferSubscription(rule, game); },
                     OpenPanelEvent::DEAL_SUBSCRIPTION_PANEL);
    queueEventIf(
        [this] {
            return !hasWonNoLevel() && canShowOffer("coinsPanel") &&
                   ProductsModel::current().hasActiveProducts(ProductsModel::COINS_PANEL_TYPE);
        },
        OpenPanelEvent::PURCHASE_PANEL, {.initObj = {.tab = UserModel::COINS_CURRENCY}});
    queueEventIf(
        [this, &user, hasPlayed = _gameEnd && _gameEnd->levelNo > 1] {
            const int won = user.maxCompletedLevel();
            // the level may have been won before a restart
            const bool isForLevel = _offerRules["rateGame"].isDueAfterLevel(won);
            return won > 1 && (hasPlayed || isForLevel) && !user.hasRated() && canShowOffer("rateGame");
        },
        OpenPanelEvent::RATE_PANEL);
    if (_gameEnd)
        queuePassedFriendPanel(*_gameEnd);
    queueEventIf(
        [this, &user] {
            return user.maxCompletedLevel() >= FRIENDS_PANELS_MIN_LEVEL &&
                   FriendsModel::current().areFriendsForLives() && canShowOffer("sendLives", true);
        },
        OpenPanelEvent::SEND_LIVES_PANEL);
    queueEventIf(
        [this] { return isFirstOfferCheckAtLaunch("progressiveSale") && !hasWonNoLevel() && Context::isOnline(); },
        ProductEvent::PROGRESSIVE_SALE_ENABLE);
    queueDailyPanels();
}

/// Panels that depend on the date: the subscription's daily gift, the daily bonus, the merchant's farewell and live
/// events.
void AutoPopController::queueDailyPanels()
{
    queueEventIf([] { return SubscriptionModel::current().showAwarding; }, MapEvent::CHECK_SUBSCRIPTION_AWARD);
    queueEventIf(
        [this] {
            return !hasWonNoLevel() && !Context::isUnidentified() && DailyBonusModel::current().freeSpin() &&
                   !TutorialsModel::isTutorialDisplayed() && canShowOffer("dailyBonus");
        },
        OpenPanelEvent::DAILY_BONUS_PANEL);
    queueEventIf([] { return !hasWonNoLevel() && MapMerchantModel::current().isMerchantFinishedButNotRemoved(); },
                 // not due if the merchant's last parcel has already led to this panel
                 OpenPanelEvent::MAP_MERCHANT_WIN);
    _eventQueue.push_back({[] { return !hasWonNoLevel(); }, [this] { queueLiveOpPanels(); }});
}

/// Adds unopened chests and starting live events at the front of the queue.
void AutoPopController::queueLiveOpPanels()
{
    std::deque<Entry> events;
    const auto chest = findUnopenedLiveOpChest();
    if (chest)
        events.push_back(
            {[] { return true; },
             [this, chest] { _dispatcher.send(OpenPanelEvent::LIVE_OPS_REWARD_PANEL, {.initObj = *chest}); }});
    for (const auto& open : LiveOpsModel::current().getStartEvents(chest.has_value()))
        events.push_back({[] { return true; }, open});
    _eventQueue.insert(_eventQueue.begin(), events.begin(), events.end());
}

/// `canShowOffer` is asked first because it has to record the check even if the subscription is not offered.
bool AutoPopController::canOfferSubscription(const std::string& rule, const std::optional<GameEndVO>& game)
{
    ProductsModel& products = ProductsModel::current();
    const bool isRunning = SubscriptionModel::current().isActive();
    return (!hasWonNoLevel() && canShowOffer(rule) && !isRunning &&
            products.hasActiveProducts(ProductsModel::SUBSCRIPTION_TYPE)) ||
           (!isRunning && products.shouldShowSubscription(game));
}

/// Offers our other games when the player has no lives left, and otherwise as often as the server's rule allows.
void AutoPopController::queueCrossPromotionPanel()
{
    if (!CrossPromotionModel::ENABLE_CROSS_PROMOTION)
        return;
    const auto isWaiting = [] {
        return !hasWonNoLevel() && LivesModel::current().fullLives() == 0 &&
               CrossPromotionModel::current().hasPromoGames(CrossPromotionModel::OUT_OF_LIVES_SLOT);
    };
    queueEventIf(isWaiting, OpenPanelEvent::CROSS_PROMOTION_PANEL,
                 {.initObj = {.slot = CrossPromotionModel::OUT_OF_LIVES_SLOT}});
    queueEventIf(
        [this, isWaiting] {
            return !hasWonNoLevel() && !isWaiting() &&
                   CrossPromotionModel::current().hasPromoGames(CrossPromotionModel::MORE_GAMES_SLOT) &&
                   canShowOffer("crossPromotion");
        },
        OpenPanelEvent::CROSS_PROMOTION_PANEL, {.initObj = {.slot = CrossPromotionModel::MORE_GAMES_SLOT}});
}

/// Adds the panel that tells which friend the player has passed by winning a new level. It is shown only if the server
/// has sent current data about friends since the victory.
void AutoPopController::queuePassedFriendPanel(const GameEndVO& game)
{
    const int levelNo = game.levelNo;
    if (!isWon(game) || GameModel::current().lastResult.wasLevelPassed || levelNo < FRIENDS_PANELS_MIN_LEVEL ||
        levelNo >= LevelsModel::current().maxLevel() || levelNo != UserModel::current().maxCompletedLevel() ||
        !Context::isOnline() || !Context::config()["FRIEND_SURPASS_PANEL_ENABLED"])
        return;
    const auto passed = [levelNo] { return FriendsModel::current().getLevelFriends(levelNo); };
    _eventQueue.push_back({[passed] { return LoadController::IS_ENDPOINT_INITED && !passed().empty(); },
                           [this, passed, levelNo] {
                               const FriendVO& first = *passed().front();
                               _dispatcher.send(OpenPanelEvent::PASSED_FRIEND_PANEL,
                                                {.initObj = {.friendName = first.username,
                                                             .friendId = first.userId,
                                                             .level = levelNo,
                                                             .myPicturePath = UserModel::current().photoPath(),
                                                             .opponentPicturePath = first.photoPath}});
                           }});
}

void AutoPopController::queueNextLevelEvents(const GameEndVO& game)
{
    queueCrossPromotionPanel();
    const GameModel& model = GameModel::current();
    if (!hasWonNoLevel() && model.gameSessionsCounter > 0)
        queueEvent(AdEvent::TRIGGER_AD, {.trigger = "LevelAttempt", .param = model.gameSessionsCounter});
    if (isWon(game) && !model.lastResult.wasLevelPassed) {
        const bool isPoi = LevelsModel::current().getMode(game.levelNo) == LevelVO::POI_LEVEL;
        queueEvent(DialogueEvent::CHARGE, {.levelNo = game.levelNo, .isPoi = isPoi, .isCompleted = true});
        queueEvent(MapEvent::MAP_CHARACTER,
                   {game.levelNo, true, MapCharacterInit::FLY, MapCharacterInit::CALLBACK_AT_ANIMATION_START});
    }
    queueEvent(MapEvent::CHECK_TUTORIAL, {.levelNo = game.levelNo, .isCompleted = isWon(game)});
    queueEvent(MapEvent::MAP_STABLE, {.levelNo = game.levelNo, .isCompleted = isWon(game)});
}

/// `showAfterLevels` overrides `showEveryLevels`. With `showAtLaunch`, only `showAfterLevels` counts.
bool AutoPopController::OfferRule::isDueAfterLevel(int levelNo) const
{
    if (!showAfterLevels.empty())
        return std::ranges::count(showAfterLevels, levelNo) > 0;
    return !showAtLaunch && levelNo > 0 && showEveryLevels != 0 && levelNo % showEveryLevels == 0;
}

bool AutoPopController::isFirstOfferCheckAtLaunch(const std::string& name)
{
    return _hasJustLaunched && _rulesCheckedAtLaunch.insert(name).second;
}

bool AutoPopController::canShowOffer(const std::string& name, bool needsLogin)
{
    const auto rule = _offerRules.find(name);
    if (rule == _offerRules.end() || !Context::isOnline() || (needsLogin && !Context::isFBConnected()))
        return false;
    return isOfferDue(name, rule->second) && (!rule->second.showOncePerDay || isFirstOfferCheckToday(name));
}

bool AutoPopController::isOfferDue(const std::string& name, const OfferRule& rule)
{
    const int completed = UserModel::current().maxCompletedLevel(), games = GameModel::current().gameSessionsCounter;
    const auto isLucky = [&rule] { return Random::current().next() <= rule.showChance; };
    const bool isNewLevel = !std::ranges::count(OFFERS_IGNORING_LEVELS, name) && rule.isDueAfterLevel(completed) &&
                            isFirstOfferCheckSinceVictory(name);
    if (rule.showAtLaunch) {
        const bool isLaunch = isFirstOfferCheckAtLaunch(name) && isLucky();
        return isNewLevel ? isLucky() : isLaunch;
    }
    if (rule.showAfterGames != 0)
        return rule.showAfterMaxLevel <= completed && games > 0 &&
               (games - rule.showFirstAfter) % rule.showAfterGames == 0 && isLucky();
    if (!rule.showAfterLevels.empty() || rule.showEveryLevels != 0)
        return isNewLevel && isLucky();
    return rule.showAfterMaxLevel != 0 && isLucky();
}

/// Returns true only for the first check of each rule after the player has won a new highest level on this device.
bool AutoPopController::isFirstOfferCheckSinceVictory(const std::string& name)
{
    StorageManager& storage = StorageManager::current();
    const Value victory = storage.getUserData()[OFFER_CHECKS_SINCE_VICTORY_KEY];
    if (victory["levelNo"].integer() != UserModel::current().maxCompletedLevel() || victory[name])
        return false;
    victory.set(name, true);
    storage.flushData();
    return true;
}

bool AutoPopController::isFirstOfferCheckToday(const std::string& name)
{
    StorageManager& storage = StorageManager::current();
    const Value record = storage.getUserData();
    if (!record["autoPopTimeStamps"].isRecord())
        record.set("autoPopTimeStamps", Value::record());
    const Value stamps = record["autoPopTimeStamps"];
    const int64_t now = Clock::current().unixTime();
    if (isSameDay(now, stamps[name].integer()))
        return false;
    stamps.set(name, now);
    storage.flushData();
    return true;
}
