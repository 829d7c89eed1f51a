#include "controller/AutoPopController.h"

#include "controller/Context.h"
#include "controller/FunnelController.h"
#include "controller/LoadController.h"
#include "controller/ScreensMap.h"
#include "controller/Wiring.h"
#include "events/AdEvent.h"
#include "events/DialogueEvent.h"
#include "events/MapCharacterInit.h"
#include "events/MapEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ProductEvent.h"
#include "events/ScreenEvent.h"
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
#include "time/Clock.h"
#include "time/Random.h"
#include "touch/Touches.h"
#include "tween/Tween.h"

#include <algorithm>
#include <ctime>

static const Wiring::Player player{
    Wiring::OFFERS, [](const Value& answer) { AutoPopController::current().setRules(answer["autoPop"]); }};

namespace {

/// A guest is asked to sign in after this many won levels.
constexpr int FIRST_WELCOME = 3;
/// Friends appear after this many won levels.
constexpr int FIRST_FRIENDS = 3;
/// The number of a house's stage. Steps of the funnel are sent only for the stages before it, which belong to the first
/// two houses.
constexpr int FIRST_UNREPORTED_POI = 30007;
/// These rules ignore the levels that the server sets for them.
constexpr std::string_view OF_NO_LEVEL[] = {"coinsPanel", "dailyBonus", "crossPromotion"};
/// In the player record: the highest level that was won, and the rules that were checked since.
constexpr const char* LAST_VICTORY = "lastVictory";

bool isNewcomer()
{
    return UserModel::current().maxCompletedLevel() == 0;
}

bool isWon(const GameEndVO& game)
{
    return game.ending == GameModel::END_SUCCESS;
}

/// The player has won a parcel from the merchant, who is still on the map, and has not opened it.
bool isParcelWaiting()
{
    const MapMerchantModel& merchant = MapMerchantModel::current();
    return merchant.isLevelHasReward(merchant.unopenedLevel()) > 0;
}

/// The chest of a live event's level that the player has won and not opened; none while its pictures are not loaded.
std::optional<LiveOpRewardInit> waitingChest()
{
    const auto chest = LiveOpsModel::unopenedChest();
    return chest && AssetsManager::current().hasBundleAnimation(chest->clip, chest->bundle) ? chest : std::nullopt;
}

/// Compares dates in the player's time zone. Times that are 18 or more hours apart count as different days, so that a
/// player who plays after midnight gets the offer again in the evening.
bool isSameDay(int64_t unixTime, int64_t other)
{
    constexpr int64_t MAX_INTERVAL_MS = 18 * 3'600'000;
    if (unixTime - other >= MAX_INTERVAL_MS)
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

void AutoPopController::registerGameEndData(const GameEndVO& game)
{
    _game = game;
    if (!isWon(game) || game.mode != GameModel::NORMAL_MODE || GameModel::current().lastEnd.wasLevelPassed)
        return;
    StorageManager& storage = StorageManager::current();
    storage.getUserData().set(LAST_VICTORY, Value::record({{"levelNo", game.levelNo}}));
    storage.flushData();
    if (!FriendsModel::current().getLevelFriends(game.levelNo).empty())
        _dispatcher.send(UserEvent::OUT_OF_DATE); // the friends at this level may have moved on since
}

// ---- queue

AutoPopController::Turn AutoPopController::takeTurn()
{
    Turn pause = _turn.lock();
    if (!pause)
        _turn = pause = std::make_shared<bool>();
    _step.stop();
    _step = timer(std::chrono::milliseconds(STEP), &AutoPopController::step);
    _dispatcher.send(MapEvent::CHECK_MAP_AVAILABLE);
    return pause;
}

void AutoPopController::holdLast(double seconds)
{
    _heldUntil = std::max(_heldUntil, Clock::current().seconds() + seconds);
}

/// Shows all due entries within one frame, until one of them opens a panel, changes the screen or pauses the queue. So
/// the next panel opens as soon as the last one closes, and the modal background stays visible between them.
void AutoPopController::step()
{
    _step.stop();
    if (hasEvents()) {
        while (!_events.empty() && !isTurnTaken() && PopUpManager::current().panelsNo() == 0 &&
               !ScreensManager::current().isChanging()) {
            const Entry next = std::move(_events.front());
            _events.pop_front();
            if (next.isDue())
                next.show();
        }
        _step.stop();
        _step = timer(std::chrono::milliseconds(STEP), &AutoPopController::step);
    }
    _dispatcher.send(MapEvent::CHECK_MAP_AVAILABLE);
}

void AutoPopController::showAfter(double seconds, std::function<void()> show)
{
    _events.push_front({[] { return true; }, std::move(show)});
    later(seconds, [pause = takeTurn()] {});
}

void AutoPopController::showLast(std::function<void()> show)
{
    addLast({{}, std::move(show)});
}

void AutoPopController::showPanelLast(std::function<bool()> isDue, std::function<void()> show)
{
    addLast({std::move(isDue), std::move(show)});
}

void AutoPopController::addLast(Entry entry)
{
    _last.push_back(std::move(entry));
    if (!_lastStep.isRunning())
        _lastStep = timer(std::chrono::milliseconds(STEP), &AutoPopController::stepLast);
}

void AutoPopController::stepLast()
{
    if (!_last.empty() && isQuiet())
        showNextOfLast();
    _lastStep.stop(); // the entry that was just shown may have started this timer again
    if (!_last.empty())
        _lastStep = timer(std::chrono::milliseconds(STEP), &AutoPopController::stepLast);
}

/// Waits while a panel is still closing, since it may open another panel or start a level.
void AutoPopController::showNextOfLast()
{
    const Entry next = _last.front();
    const bool isPanel{next.isDue}, isDue = !isPanel || next.isDue();
    if (isDue && PopUpManager::current().isAnyPanelSeen()) {
        if (isPanel)
            PopUpManager::current().keepBackgroundScreen();
        return;
    }
    _last.pop_front();
    if (isDue)
        next.show();
}

/// Nothing opens while the player touches the screen, for instance to drag the map.
bool AutoPopController::isQuiet() const
{
    const auto isFinger = [](const Touch& touch) { return touch.phase != Touch::Phase::HOVER; };
    return !hasEvents() && Clock::current().seconds() >= _heldUntil &&
           std::ranges::none_of(Touches::current().present(), isFinger) && PopUpManager::current().panelsNo() == 0 &&
           !ScreensManager::current().isChanging() && !TutorialsModel::isTutorialDisplayed() &&
           !LoadController::current().isNewsDue();
}

void AutoPopController::greet()
{
    showLast([this] {
        clearGameEndData();
        _isLaunch = true;
        _launched.clear();
        addOffers();
        addIf([] { return !TreasuresModel::current().waitingZones().empty(); }, MapEvent::CHECK_AWARD_CHEST);
        step();
    });
}

void AutoPopController::clearPendingEvents(bool checkMapAvailable)
{
    _events.clear();
    _turn.reset();
    _step.stop();
    if (checkMapAvailable)
        _dispatcher.send(MapEvent::CHECK_MAP_AVAILABLE);
}

// ---- contents of the queue

void AutoPopController::showAutoPopElementsForce()
{
    if (!_game && !isParcelWaiting() && !waitingChest())
        // the game was closed before the player's time with unlimited lives had flown to the bar of lives
        LivesModel::current().openTime();
    if (_game && !LevelsModel::isPoi(_game->levelNo) && _game->levelNo == LevelsModel::current().maxLevel())
        _dispatcher.send(MapEvent::CHECK_NEW_STORY, {_game->levelNo});
}

void AutoPopController::showAutoPopElements()
{
    _events.clear();
    const bool isEventsMap = ScreensManager::current().currentScreenName() == ScreensMap::LIVE_OP_MAP_SCREEN;
    // the live event has ended in the meantime
    if (_game && (_game->mode == GameModel::LIVE_OP_MODE) != isEventsMap) {
        clearGameEndData();
        Awards::landAll();
    }
    const std::optional<GameEndVO> game = _game;
    if (isFirstVictory()) {
        addFirstLevel();
    } else if (isEventsMap) {
        if (game)
            addLiveOpLevel(*game);
    } else if (game && game->mode == GameModel::EGL_MODE) {
        addSetLevel(*game);
    } else {
        if (game)
            addGameEnd(*game);
        addUntold();
        addOffers();
        if (game)
            addFlight(*game);
        else
            addMissedLessons();
        if (!game && GameModel::current().lastEnd.gateUnlockedNo == -1)
            add(DialogueEvent::CHARGE, {.dialogue = "DIALOGUE_IDLE_LEVEL"});
        add(MapEvent::CHECK_AWARD_CHEST);
    }
    // otherwise the map needs the data until the items have flown
    if (game && !game->showFlyingItemsPanel)
        clearGameEndData();
    step();
}

bool AutoPopController::isFirstVictory() const
{
    return _game && _game->levelNo == 1 && _game->mode == GameModel::NORMAL_MODE && isWon(*_game) &&
           !GameModel::current().lastEnd.wasLevelPassed;
}

void AutoPopController::addFirstLevel()
{
    StorageManager::current().clearOpenedChests();
    FunnelController::funnelLevelNo = 1;
    add(MapEvent::CHECK_TUTORIAL, {.levelNo = 1, .isCompleted = true});
    add(MapEvent::MAP_CHARACTER, {1, true, MapCharacterInit::FLY, MapCharacterInit::WHEN_DONE});
    add(MapEvent::MAP_STABLE, {.levelNo = 1, .isCompleted = true});
}

/// After an endless level, the guide moves on and the next level starts by itself. The last level of a set and a lost
/// one leave the player on the map.
void AutoPopController::addSetLevel(const GameEndVO& game)
{
    const int levelNo = UserModel::current().maxCompletedLevel();
    const bool staysHere = !game.completed || game.isLastLevel;
    if (staysHere)
        add(DialogueEvent::CHARGE, {.levelNo = levelNo, .isEgl = true, .isCompleted = game.completed});
    add(MapEvent::MAP_CHARACTER,
        {levelNo, game.completed, staysHere ? MapCharacterInit::EMOTION : MapCharacterInit::EGL,
         MapCharacterInit::AT_ONCE});
    addNews();
    add(MapEvent::MAP_STABLE, {.levelNo = levelNo, .isCompleted = game.completed});
}

void AutoPopController::addLiveOpLevel(const GameEndVO& game)
{
    add(DialogueEvent::CHARGE, {.levelNo = game.levelNo, .isLiveOps = true, .isCompleted = game.completed});
    add(MapEvent::LIVE_OPS_MAP_CHARACTER,
        {game.levelNo, game.completed, MapCharacterInit::EMOTION, MapCharacterInit::WHEN_DONE});
    add(MapEvent::LIVE_OPS_MAP_STABLE, {.isCompleted = game.completed});
}

void AutoPopController::addGameEnd(const GameEndVO& game)
{
    const LevelsModel& levels = LevelsModel::current();
    const std::string mode = levels.getMode(game.levelNo);
    const bool isNormal = mode == LevelVO::NORMAL;
    const Value config = Context::config();
    add(MapEvent::MAP_CHARACTER,
        {DialoguesModel::current().currentLevel, isWon(game), MapCharacterInit::STOP, MapCharacterInit::AT_ONCE});
    if (game.showChestPanel)
        add(isNormal ? OpenPanelEvent::CHESTS_PANEL : OpenPanelEvent::CHESTS_POI_PANEL, {.initObj = game});
    else if (isNormal && UserModel::current().maxCompletedLevel() > config["NO_END_LEVEL_PANEL_UP_TO_LEVEL"].whole())
        add(OpenPanelEvent::LEVEL_END_PANEL, {.initObj = game});
    else if (!isNormal && !config["NO_SUCCES_POI_PANEL"])
        _dispatcher.send(OpenPanelEvent::POI_END_PANEL, {.initObj = game}); // opens at once, outside the queue
    FunnelController::funnelLevelNo = isWon(game) && isNormal ? game.levelNo : 0;
    FunnelController::funnelPoiNo =
        isWon(game) && !isNormal && game.levelNo < FIRST_UNREPORTED_POI ? levels.getPoiLevel(game.levelNo) : 0;
    if (!isWon(game) || GameModel::current().lastEnd.wasLevelPassed)
        add(DialogueEvent::CHARGE, {.levelNo = game.levelNo, .isPoi = !isNormal, .isCompleted = isWon(game)});
    add(MapEvent::MAP_CHARACTER, {game.levelNo, isWon(game), MapCharacterInit::EMOTION, MapCharacterInit::AT_ONCE});
    if (game.showFlyingItemsPanel)
        add(MapEvent::SHOW_COLLECTED_ITEM);
}

/// Tutorials that are shown after a level, if the game was closed before the player saw them.
void AutoPopController::addMissedLessons()
{
    const int levelNo = UserModel::current().maxCompletedLevel();
    add(MapEvent::CHECK_TUTORIAL, {.levelNo = levelNo, .isCompleted = true});
    constexpr const char* HOUSE = "flewToPoi";
    constexpr int FIRST_LEVEL = 2; // the first level after which a house can be opened
    _events.push_back({[levelNo] { return levelNo == FIRST_LEVEL && TutorialsModel::lessonAt(HOUSE); },
                       [this] { TutorialsModel::teachAt({.trigger = HOUSE, .callBack = [pause = takeTurn()] {}}); }});
}

/// Opens the merchant's last unopened parcel and the story pages that the player has not seen yet, also if they were
/// won before the game was restarted.
void AutoPopController::addUntold()
{
    _events.push_back({isParcelWaiting, [this] {
                           _dispatcher.send(OpenPanelEvent::MAP_MERCHANT_REWARD_PANEL,
                                            {.initObj = {MapMerchantModel::unopenedLevel()}});
                       }});
    add(MapEvent::CHECK_NEW_STORY);
}

/// Each offer has a rule from the server that limits how often it is shown.
void AutoPopController::addOffers()
{
    const UserModel& user = UserModel::current();
    addIf(
        [this, &user] {
            return Context::isRegisteredGuest() && user.maxCompletedLevel() >= FIRST_WELCOME &&
                   isTimeFor("welcomePanel");
        },
        OpenPanelEvent::WELCOME_PANEL);
    for (const char* rule : {"specialOffer", "subscription"})
        addIf([this, rule, game = _game] { return isTimeForSubscription(rule, game); },
              OpenPanelEvent::DEAL_SUBSCRIPTION_PANEL);
    addIf(
        [this] {
            return !isNewcomer() && isTimeFor("coinsPanel") &&
                   ProductsModel::current().hasActiveProducts(ProductsModel::COINS_PANEL_TYPE);
        },
        OpenPanelEvent::PURCHASE_PANEL, {.initObj = {.tab = UserModel::COINS_CURRENCY}});
    addIf(
        [this, &user, hasPlayed = _game && _game->levelNo > 1] {
            const int won = user.maxCompletedLevel();
            // the level may have been won before a restart
            const bool isForLevel = _rules["rateGame"].isForLevel(won);
            return won > 1 && (hasPlayed || isForLevel) && !user.hasRated() && isTimeFor("rateGame");
        },
        OpenPanelEvent::RATE_PANEL);
    if (_game)
        addPassedFriend(*_game);
    addIf(
        [this, &user] {
            return user.maxCompletedLevel() >= FIRST_FRIENDS && FriendsModel::current().areFriendsForLives() &&
                   isTimeFor("sendLives", true);
        },
        OpenPanelEvent::SEND_LIVES_PANEL);
    addIf([this] { return isLaunchOf("progressiveSale") && !isNewcomer() && Context::isOnline(); },
          ProductEvent::PROGRESSIVE_SALE_ENABLE);
    addNews();
}

/// Panels that depend on the date: the subscription's daily gift, the daily bonus, the merchant's farewell and live
/// events.
void AutoPopController::addNews()
{
    addIf([] { return SubscriptionModel::current().showAwarding; }, MapEvent::CHECK_SUBSCRIPTION_AWARD);
    addIf(
        [this] {
            return !isNewcomer() && !Context::isUnidentified() && DailyBonusModel::current().freeSpin() &&
                   !TutorialsModel::isTutorialDisplayed() && isTimeFor("dailyBonus");
        },
        OpenPanelEvent::DAILY_BONUS_PANEL);
    addIf([] { return !isNewcomer() && MapMerchantModel::current().isMerchantFinishedButNotRemoved(); },
          // not due if the merchant's last parcel has already led to this panel
          OpenPanelEvent::MAP_MERCHANT_WIN);
    _events.push_back({[] { return !isNewcomer(); }, [this] { addLiveOps(); }});
}

/// Adds unopened chests and starting live events at the front of the queue.
void AutoPopController::addLiveOps()
{
    std::deque<Entry> events;
    const auto chest = waitingChest();
    if (chest)
        events.push_back(
            {[] { return true; },
             [this, chest] { _dispatcher.send(OpenPanelEvent::LIVE_OPS_REWARD_PANEL, {.initObj = *chest}); }});
    for (const auto& open : LiveOpsModel::current().getStartEvents(chest.has_value()))
        events.push_back({[] { return true; }, open});
    _events.insert(_events.begin(), events.begin(), events.end());
}

/// `canShowOffer` is asked first because it has to record the check even if the subscription is not offered.
bool AutoPopController::isTimeForSubscription(const std::string& rule, const std::optional<GameEndVO>& game)
{
    ProductsModel& products = ProductsModel::current();
    const bool isRunning = SubscriptionModel::current().isActive();
    return (!isNewcomer() && isTimeFor(rule) && !isRunning &&
            products.hasActiveProducts(ProductsModel::SUBSCRIPTION_TYPE)) ||
           (!isRunning && products.shouldShowSubscription(game));
}

/// Offers our other games when the player has no lives left, and otherwise as often as the server's rule allows.
void AutoPopController::addCrossPromotion()
{
    if (!CrossPromotionModel::ENABLE_CROSS_PROMOTION)
        return;
    const auto isWaiting = [] {
        return !isNewcomer() && LivesModel::current().fullLives() == 0 &&
               CrossPromotionModel::current().hasPromoGames(CrossPromotionModel::OUT_OF_LIVES_SLOT);
    };
    addIf(isWaiting, OpenPanelEvent::CROSS_PROMOTION_PANEL,
          {.initObj = {.slot = CrossPromotionModel::OUT_OF_LIVES_SLOT}});
    addIf(
        [this, isWaiting] {
            return !isNewcomer() && !isWaiting() &&
                   CrossPromotionModel::current().hasPromoGames(CrossPromotionModel::MORE_GAMES_SLOT) &&
                   isTimeFor("crossPromotion");
        },
        OpenPanelEvent::CROSS_PROMOTION_PANEL, {.initObj = {.slot = CrossPromotionModel::MORE_GAMES_SLOT}});
}

/// The player has passed a friend by winning a new level. The panel is shown only if the server has sent current data
/// about friends since the victory.
void AutoPopController::addPassedFriend(const GameEndVO& game)
{
    const int levelNo = game.levelNo;
    if (!isWon(game) || GameModel::current().lastEnd.wasLevelPassed || levelNo < FIRST_FRIENDS ||
        levelNo >= LevelsModel::current().maxLevel() || levelNo != UserModel::current().maxCompletedLevel() ||
        !Context::isOnline() || !Context::config()["FRIEND_SURPASS_PANEL_ENABLED"])
        return;
    const auto passed = [levelNo] { return FriendsModel::current().getLevelFriends(levelNo); };
    _events.push_back({[passed] { return LoadController::IS_ENDPOINT_INITED && !passed().empty(); },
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

void AutoPopController::addFlight(const GameEndVO& game)
{
    addCrossPromotion();
    const GameModel& model = GameModel::current();
    if (!isNewcomer() && model.gameSessionsCounter > 0)
        add(AdEvent::TRIGGER_AD, {.trigger = "LevelAttempt", .param = model.gameSessionsCounter});
    if (isWon(game) && !model.lastEnd.wasLevelPassed) {
        const bool isPoi = LevelsModel::current().getMode(game.levelNo) == LevelVO::POI;
        add(DialogueEvent::CHARGE, {.levelNo = game.levelNo, .isPoi = isPoi, .isCompleted = true});
        add(MapEvent::MAP_CHARACTER, {game.levelNo, true, MapCharacterInit::FLY, MapCharacterInit::AT_ONCE});
    }
    add(MapEvent::CHECK_TUTORIAL, {.levelNo = game.levelNo, .isCompleted = isWon(game)});
    add(MapEvent::MAP_STABLE, {.levelNo = game.levelNo, .isCompleted = isWon(game)});
}

// ---- rules for offers

/// `showAfterLevels` overrides `showEveryLevels`. With `showAtLaunch`, only `showAfterLevels` counts.
bool AutoPopController::Rule::isForLevel(int levelNo) const
{
    if (!showAfterLevels.empty())
        return std::ranges::count(showAfterLevels, levelNo) > 0;
    return !showAtLaunch && levelNo > 0 && showEveryLevels != 0 && levelNo % showEveryLevels == 0;
}

bool AutoPopController::isLaunchOf(const std::string& name)
{
    return _isLaunch && _launched.insert(name).second;
}

bool AutoPopController::isTimeFor(const std::string& name, bool needsLogin)
{
    const auto rule = _rules.find(name);
    if (rule == _rules.end() || !Context::isOnline() || (needsLogin && !Context::isFBConnected()))
        return false;
    return isDue(name, rule->second) && (!rule->second.showOncePerDay || isFirstToday(name));
}

bool AutoPopController::isDue(const std::string& name, const Rule& rule)
{
    const int completed = UserModel::current().maxCompletedLevel(), games = GameModel::current().gameSessionsCounter;
    const auto isLucky = [&rule] { return Random::current().next() <= rule.showChance; };
    const bool isNewLevel =
        !std::ranges::count(OF_NO_LEVEL, name) && rule.isForLevel(completed) && isFirstSinceVictory(name);
    if (rule.showAtLaunch) {
        const bool isLaunch = isLaunchOf(name) && isLucky();
        return isNewLevel ? isLucky() : isLaunch;
    }
    if (rule.showAfterGames != 0)
        return rule.showAfterMaxLevel <= completed && games > 0 &&
               (games - rule.showFirstAfter) % rule.showAfterGames == 0 && isLucky();
    if (!rule.showAfterLevels.empty() || rule.showEveryLevels != 0)
        return isNewLevel && isLucky();
    return rule.showAfterMaxLevel != 0 && isLucky();
}

/// Returns true once for each rule after the player has won a new highest level on this device.
bool AutoPopController::isFirstSinceVictory(const std::string& name)
{
    StorageManager& storage = StorageManager::current();
    const Value victory = storage.getUserData()[LAST_VICTORY];
    if (victory["levelNo"].whole() != UserModel::current().maxCompletedLevel() || victory[name])
        return false;
    victory.set(name, true);
    storage.flushData();
    return true;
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
