#include "controller/AutoPopController.h"

#include "controller/Context.h"
#include "controller/LoadController.h"
#include "controller/ScreensMap.h"
#include "controller/SetupMap.h"
#include "controller/Wiring.h"
#include "events/AdEvent.h"
#include "events/DialogueEvent.h"
#include "events/MapCharacterInit.h"
#include "events/MapEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ProductEvent.h"
#include "events/ScreenEvent.h"
#include "managers/AssetsManager.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "managers/StorageManager.h"
#include "model/CrossPromotionModel.h"
#include "model/DailyBonusModel.h"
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
#include "time/Clock.h"
#include "time/Random.h"

#include <algorithm>
#include <ctime>

static const Wiring::Player player{
    Wiring::OFFERS, [](const Value& answer) { AutoPopController::current().setRules(answer["autoPop"]); }};

namespace {

constexpr int FIRST_WELCOME = 3; // levels that a guest has won before we ask who it is
constexpr int FIRST_FRIENDS = 3; // levels that are won before friends come in

bool isWon(const GameEndVO& game)
{
    return game.ending == GameModel::END_SUCCESS;
}

/// By the player's own calendar.
bool isSameDay(int64_t unixTime, int64_t other)
{
    tzset(); // he may have travelled
    const auto dayOf = [](int64_t milliseconds) {
        const auto seconds = static_cast<std::time_t>(milliseconds / 1000);
        std::tm day{};
        localtime_r(&seconds, &day);
        return std::pair(day.tm_year, day.tm_yday);
    };
    return dayOf(unixTime) == dayOf(other);
}

} // namespace

AutoPopController::AutoPopController(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, ScreenEvent::ON_HIDE, &AutoPopController::dropLast);
}

void AutoPopController::setRules(const Value& rules)
{
    _rules.clear();
    for (const auto [name, rule] : rules.members()) {
        const auto whole = [&rule = rule](const char* key) { return static_cast<int>(rule[key].whole()); };
        _rules[std::string(name)] = {.showAtLaunch = static_cast<bool>(rule["showAtLaunch"]),
                                     .showAfterGames = whole("showAfterGames"),
                                     .showFirstAfter = whole("showFirstAfter"),
                                     .showAfterLevels = fromValue<std::vector<int>>(rule["showAfterLevels"]),
                                     .showAfterMaxLevel = whole("showAfterMaxLevel"),
                                     .showEveryLevels = whole("showEveryLevels"),
                                     .showChance = rule["showChance"] ? rule["showChance"].number() : 1,
                                     .showOncePerDay = static_cast<bool>(rule["showOncePerDay"])};
    }
}

// ---- the queue

void AutoPopController::step()
{
    if (hasEvents()) {
        if (PopUpManager::current().panelsNo() == 0 && !ScreensManager::current().isChanging()) {
            const auto next = std::move(_events.front());
            _events.pop_front();
            next();
        }
        _step.stop();
        _step = timer(std::chrono::milliseconds(STEP), &AutoPopController::step);
    }
    _dispatcher.send(MapEvent::CHECK_MAP_AVAILABLE);
}

void AutoPopController::showLast(std::function<void()> show)
{
    _last.push_back(std::move(show));
    if (!_lastStep.isRunning())
        _lastStep = timer(std::chrono::milliseconds(STEP), &AutoPopController::stepLast);
}

/// A panel that goes may lead to another one, or to a level.
void AutoPopController::stepLast()
{
    const PopUpManager& popUps = PopUpManager::current();
    if (!_last.empty() && !hasEvents() && popUps.panelsNo() == 0 && !popUps.isAnyPanelSeen() &&
        !ScreensManager::current().isChanging() && !TutorialsModel::isTutorialDisplayed() &&
        !LoadController::current().isNewsDue()) {
        const auto next = std::move(_last.front());
        _last.pop_front();
        next();
    }
    _lastStep.stop(); // what was shown may have handed over more
    if (!_last.empty())
        _lastStep = timer(std::chrono::milliseconds(STEP), &AutoPopController::stepLast);
}

void AutoPopController::greet()
{
    showLast([this] {
        clearGameEndData();
        _isLaunch = true;
        _launched.clear();
        addOffers(0);
        if (SubscriptionModel::current().showAwarding)
            add(MapEvent::CHECK_SUBSCRIPTION_AWARD);
        if (!TreasuresModel::current().waitingZones().empty())
            add(MapEvent::CHECK_AWARD_CHEST);
        step();
    });
}

void AutoPopController::forceExecutePendingEvents()
{
    _step.stop();
    if (hasEvents())
        step();
}

void AutoPopController::clearPendingEvents(bool checkMapAvailable)
{
    _events.clear();
    _step.stop();
    if (checkMapAvailable)
        _dispatcher.send(MapEvent::CHECK_MAP_AVAILABLE);
}

// ---- what comes, and in which order

void AutoPopController::showAutoPopElementsForce()
{
    if (_game && !LevelsModel::isPoi(_game->levelNo) && _game->levelNo == LevelsModel::current().maxLevel())
        _dispatcher.send(MapEvent::CHECK_NEW_STORY, {_game->levelNo});
}

void AutoPopController::showAutoPopElements()
{
    _events.clear();
    if (isFirstVictory()) {
        addFirstLevel();
        return step();
    }
    const bool isEventsMap = ScreensManager::current().currentScreenName() == ScreensMap::LIVE_OP_MAP_SCREEN;
    if (_game && (_game->mode == GameModel::LIVE_OP_MODE) != isEventsMap) // the event has gone meanwhile
        clearGameEndData();
    const std::optional<GameEndVO> game = _game;
    if (game && game->mode == GameModel::EGL_MODE)
        addSetLevel(*game);
    else if (game && isEventsMap)
        addLiveOpLevel(*game);
    else {
        if (game)
            addGameEnd(*game);
        if (!isEventsMap)
            addOffers(game ? game->levelNo : 0);
        if (game)
            addFlight(*game);
        else if (GameModel::current().lastEnd.gateUnlockedNo == -1)
            add(DialogueEvent::CHARGE, {.dialogue = "DIALOGUE_IDLE_LEVEL"});
        if (!game || SubscriptionModel::current().showAwarding) // a gift can come in a level
            add(MapEvent::CHECK_SUBSCRIPTION_AWARD);
        add(MapEvent::CHECK_AWARD_CHEST);
    }
    if (game && !game->showFlyingItemsPanel) // else the map needs it until the items have flown
        clearGameEndData();
    step();
}

/// Level 1 was won just now, and never before.
bool AutoPopController::isFirstVictory() const
{
    return _game && _game->levelNo == 1 && _game->mode == GameModel::NORMAL_MODE && isWon(*_game) &&
           !GameModel::current().lastEnd.wasLevelPassed;
}

void AutoPopController::addFirstLevel()
{
    StorageManager::current().clearOpenedChests();
    add(MapEvent::CHECK_TUTORIAL, {.levelNo = 1, .isCompleted = true});
    add(OpenPanelEvent::MAP_CHARACTER_PANEL,
        {.initObj = {1, true, MapCharacterInit::FLY, MapCharacterInit::WHEN_DONE}});
    add(MapEvent::MAP_STABLE, {.levelNo = 1, .isCompleted = true});
}

void AutoPopController::addSetLevel(const GameEndVO& game)
{
    const int levelNo = UserModel::current().maxCompletedLevel();
    const bool staysHere = !game.completed || game.isLastLevel;
    if (staysHere)
        add(DialogueEvent::CHARGE, {.levelNo = levelNo, .isEgl = true, .isCompleted = game.completed});
    add(MapEvent::MAP_CHARACTER,
        {levelNo, game.completed, staysHere ? MapCharacterInit::EMOTION : MapCharacterInit::EGL,
         MapCharacterInit::AT_ONCE});
    add(MapEvent::MAP_STABLE, {.levelNo = levelNo, .isCompleted = game.completed});
}

void AutoPopController::addLiveOpLevel(const GameEndVO& game)
{
    add(DialogueEvent::CHARGE, {.levelNo = game.levelNo, .isLiveOps = true, .isCompleted = game.completed});
    add(OpenPanelEvent::MAP_CHARACTER_PANEL,
        {.initObj = {game.levelNo, game.completed, MapCharacterInit::EMOTION, MapCharacterInit::WHEN_DONE, true}});
    add(MapEvent::LIVE_OPS_MAP_STABLE, {.isCompleted = game.completed});
}

void AutoPopController::addGameEnd(const GameEndVO& game)
{
    const LevelsModel& levels = LevelsModel::current();
    const std::string mode = levels.getMode(game.levelNo);
    const bool isNormal = mode == LevelVO::NORMAL;
    const Value config = Context::config();
    if (game.showChestPanel)
        add(isNormal ? OpenPanelEvent::CHESTS_PANEL : OpenPanelEvent::CHESTS_POI_PANEL, {.initObj = game});
    else if (isNormal && UserModel::current().maxCompletedLevel() > config["NO_END_LEVEL_PANEL_UP_TO_LEVEL"].whole())
        add(OpenPanelEvent::LEVEL_END_PANEL, {.initObj = game});
    else if (!isNormal && !config["NO_SUCCES_POI_PANEL"])
        _dispatcher.send(OpenPanelEvent::POI_END_PANEL, {.initObj = game}); // does not wait
    if (!isWon(game) || GameModel::current().lastEnd.wasLevelPassed)
        add(DialogueEvent::CHARGE, {.levelNo = game.levelNo, .isPoi = !isNormal, .isCompleted = isWon(game)});
    add(MapEvent::MAP_CHARACTER, {game.levelNo, isWon(game), MapCharacterInit::EMOTION, MapCharacterInit::AT_ONCE});
    if (!game.showFlyingItemsPanel)
        return;
    add(OpenPanelEvent::FLYING_ITEMS_PANEL);
    if (MapMerchantModel::current().canShowRewardPanel(game.levelNo, isWon(game)))
        add(OpenPanelEvent::MAP_MERCHANT_REWARD_PANEL, {.initObj = {game.levelNo}});
    add(MapEvent::CHECK_NEW_STORY, {game.levelNo});
}

void AutoPopController::addOffers(int levelNo)
{
    UserModel& user = UserModel::current();
    if (Context::isRegisteredGuest() && user.maxCompletedLevel() >= FIRST_WELCOME && isTimeFor("welcomePanel", levelNo))
        add(OpenPanelEvent::WELCOME_PANEL);
    for (const char* rule : {"specialOffer", "subscription"})
        if (isTimeForSubscription(rule, levelNo))
            add(OpenPanelEvent::DEAL_SUBSCRIPTION_PANEL);
    if (!SetupMap::FIRST_RUN && isTimeFor("coinsPanel") &&
        ProductsModel::current().hasActiveProducts(ProductsModel::COINS_PANEL_TYPE))
        add(OpenPanelEvent::PURCHASE_PANEL, {.initObj = {.tab = UserModel::COINS_CURRENCY}});
    if (levelNo > 1 && !user.hasRated() && isTimeFor("rateGame", levelNo))
        add(OpenPanelEvent::RATE_PANEL);
    addPassedFriend(levelNo);
    if (user.maxCompletedLevel() >= FIRST_FRIENDS && FriendsModel::current().areFriendsForLives() &&
        isTimeFor("sendLives", levelNo, true))
        add(OpenPanelEvent::SEND_LIVES_PANEL);
    if (isLaunchOf("progressiveSale") && !SetupMap::FIRST_RUN && Context::isOnline())
        add(ProductEvent::PROGRESSIVE_SALE_ENABLE);
    if (!SetupMap::FIRST_RUN && !Context::isUnidentified() && DailyBonusModel::current().freeSpin() &&
        !TutorialsModel::isTutorialDisplayed())
        _events.push_back([this] {
            if (isTimeFor("dailyBonus")) // it may be tomorrow by then
                _dispatcher.send(OpenPanelEvent::DAILY_BONUS_PANEL);
        });
    if (!SetupMap::FIRST_RUN && MapMerchantModel::current().isMerchantFinishedButNotRemoved)
        _events.push_back([this] {
            if (MapMerchantModel::current().isMerchantFinishedButNotRemoved) // or else his last parcel has led there
                _dispatcher.send(OpenPanelEvent::MAP_MERCHANT_WIN);
        });
    if (SetupMap::FIRST_RUN || ScreensManager::current().currentScreenName() != ScreensMap::MAP_SCREEN)
        return;
    if (const auto chest = LiveOpsModel::unopenedChest();
        chest && AssetsManager::current().hasBundleAnimation(chest->clip, chest->bundle))
        add(OpenPanelEvent::LIVE_OPS_REWARD_PANEL, {.initObj = *chest});
    std::ranges::copy(LiveOpsModel::current().getStartEvents(), std::back_inserter(_events));
}

/// The rule comes first: it may remember that it was asked.
bool AutoPopController::isTimeForSubscription(const std::string& rule, int levelNo)
{
    ProductsModel& products = ProductsModel::current();
    const bool isRunning = SubscriptionModel::current().isActive();
    return (!SetupMap::FIRST_RUN && isTimeFor(rule, levelNo) && !isRunning &&
            products.hasActiveProducts(ProductsModel::SUBSCRIPTION_TYPE)) ||
           (!isRunning && products.shouldShowSubscription(_game));
}

/// Other games of ours, while there is no life left or now and then.
void AutoPopController::addCrossPromotion()
{
    if (!CrossPromotionModel::ENABLE_CROSS_PROMOTION || SetupMap::FIRST_RUN)
        return;
    const char *waiting = CrossPromotionModel::OUT_OF_LIVES_SLOT, *usual = CrossPromotionModel::MORE_GAMES_SLOT;
    if (LivesModel::current().fullLives() == 0 && CrossPromotionModel::current().hasPromoGames(waiting))
        add(OpenPanelEvent::CROSS_PROMOTION_PANEL, {.initObj = {.slot = waiting}});
    else if (isTimeFor("crossPromotion"))
        add(OpenPanelEvent::CROSS_PROMOTION_PANEL, {.initObj = {.slot = usual}});
}

/// A friend stands where the player has just won for the first time, and is told of then only.
void AutoPopController::addPassedFriend(int levelNo)
{
    if (!_game || !isWon(*_game) || GameModel::current().lastEnd.wasLevelPassed || levelNo < FIRST_FRIENDS ||
        levelNo >= LevelsModel::current().maxLevel() || levelNo != UserModel::current().maxCompletedLevel() ||
        !Context::isOnline() || !Context::config()["FRIEND_SURPASS_PANEL_ENABLED"])
        return;
    if (const auto friends = FriendsModel::current().getLevelFriends(levelNo); !friends.empty())
        add(OpenPanelEvent::PASSED_FRIEND_PANEL, {.initObj = {.friendName = friends.front()->username,
                                                              .friendId = friends.front()->userId,
                                                              .level = levelNo,
                                                              .myPicturePath = UserModel::current().photoPath(),
                                                              .opponentPicturePath = friends.front()->photoPath}});
}

void AutoPopController::addFlight(const GameEndVO& game)
{
    addCrossPromotion();
    const GameModel& model = GameModel::current();
    if (!SetupMap::FIRST_RUN && model.gameSessionsCounter > 0)
        add(AdEvent::TRIGGER_AD, {.trigger = "LevelAttempt", .param = model.gameSessionsCounter});
    if (isWon(game) && !model.lastEnd.wasLevelPassed) {
        const bool isPoi = LevelsModel::current().getMode(game.levelNo) == LevelVO::POI;
        add(DialogueEvent::CHARGE, {.levelNo = game.levelNo, .isPoi = isPoi, .isCompleted = true});
        add(OpenPanelEvent::MAP_CHARACTER_PANEL,
            {.initObj = {game.levelNo, true, MapCharacterInit::FLY, MapCharacterInit::AT_ONCE}});
    }
    add(MapEvent::CHECK_TUTORIAL, {.levelNo = game.levelNo, .isCompleted = isWon(game)});
    add(MapEvent::MAP_STABLE, {.levelNo = game.levelNo, .isCompleted = isWon(game)});
}

// ---- how often

bool AutoPopController::isLaunchOf(const std::string& name)
{
    return _isLaunch && _launched.insert(name).second;
}

bool AutoPopController::isTimeFor(const std::string& name, int levelNo, bool needsLogin)
{
    const auto rule = _rules.find(name);
    if (rule == _rules.end() || !Context::isOnline() || (needsLogin && !Context::isFBConnected()))
        return false;
    return isDue(name, rule->second, levelNo) && (!rule->second.showOncePerDay || isFirstToday(name));
}

bool AutoPopController::isDue(const std::string& name, const Rule& rule, int levelNo)
{
    const int completed = UserModel::current().maxCompletedLevel(), games = GameModel::current().gameSessionsCounter;
    const auto isLucky = [&rule] { return Random::current().next() <= rule.showChance; };
    const bool isNewestOfList = completed == levelNo && std::ranges::count(rule.showAfterLevels, levelNo) > 0;
    if (rule.showAtLaunch) {
        const bool isLaunch = isLaunchOf(name) && isLucky();
        return isNewestOfList ? isLucky() : isLaunch;
    }
    if (rule.showAfterGames != 0)
        return rule.showAfterMaxLevel <= completed && games > 0 &&
               (games - rule.showFirstAfter) % rule.showAfterGames == 0 && isLucky();
    if (!rule.showAfterLevels.empty())
        return isNewestOfList && isLucky();
    if (rule.showEveryLevels != 0)
        return completed == levelNo && levelNo % rule.showEveryLevels == 0 && isLucky();
    return rule.showAfterMaxLevel != 0 && isLucky();
}

bool AutoPopController::isFirstToday(const std::string& name)
{
    StorageManager& storage = StorageManager::current();
    const Value record = storage.getUserData();
    if (!record["autoPopTimeStamps"].isRecord())
        record.set("autoPopTimeStamps", Value::record());
    const Value stamps = record["autoPopTimeStamps"];
    const int64_t now = Clock::current().unixTime();
    if (isSameDay(now, stamps[name].whole()))
        return false;
    stamps.set(name, now);
    storage.flushData();
    return true;
}
