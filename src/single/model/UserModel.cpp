/*
 * Holds the player's record in memory and applies what changes it: loaded data, money, attempts
 * and level results. `loadUserData` has to come first, because methods such as `changeMoney` and
 * `saveUserScore` use the record without a check, while the progress getters cope with its
 * absence. A change of money edits `_userRecord`, sends `USER_DATA_CHANGE`, stores the record
 * through `updateSO` and, where needed, tells the server through `CallsMap`. New coins count at
 * once, but `_coinsToLand` and `_unannouncedCoins` keep them out of the shown amount for a while.
 * Progress is derived from the stars of each level, and from there to zones, locks and maps.
 */
#include "model/UserModel.h"

#include "events/OpenAlertEvent.h"
#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "managers/StorageManager.h"
#include "model/CustomDataModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "records/GameEndVO.h"
#include "service/ServerClock.h"
#include "service/ServiceCaller.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/DataReaders.h"
#include "services/StatsController.h"
#include "utils/DeviceUtil.h"
#include "utils/MathUtil.h"

#include <algorithm>
#include <cmath>
#include <ranges>

static const DataReaders::TuningReader tuningReader{
    [](const Value& data) { UserModel::EXPERIENCE_LEVELS = data["EXPERIENCE_LEVELS"]; }};
// The server's answer and the device's store take the same path, so a missing record in either of
// them begins a new player.
static const DataReaders::PlayerReader playerReader{
    DataReaders::ACCOUNT, [](const Value& answer) { UserModel::current().loadUserData(answer["userData"]); },
    [](const Value& stored) { UserModel::current().loadUserData(stored["userData"]); }};

namespace {

// `xpLevel` begins at 1 like the count in `addExperience`. With 0, the first score would already
// bring the reward for a new level.
Value newPlayerRecord()
{
    return Value::record({{"userId", StorageManager::UNIDENTIFIED_ACCOUNT},
                          {"username", "Anonymous"},
                          {"photoPath", "anonymous"},
                          {"locale", UserModel::DEFAULT_LOCALE},
                          {"xpLevel", 1}});
}

constexpr const char* LOCALE_CHOSEN_KEY = "localeChosen";

/// The coins for new stars, without the benefits of a subscription.
int baseStarsPrize(int stars)
{
    const Value prizes = Context::config()["STARS_PRIZE"];
    // The list begins with the prize for one star, so 3 stars read index 2. Without the check, 0
    // stars would ask for index -1.
    return stars > 0 ? static_cast<int>(prizes[static_cast<size_t>(stars - 1)].integer()) : 0;
}

} // namespace

void UserModel::loadUserData(const Value& source)
{
    const Value players = StorageManager::current().data()["users"];
    for (const auto [id, record] : players.members()) // all records are written together, so each must be small
        UserVO::packLevelsInRecord(record["userData"]);
    // Levels that were decoded beforehand are used only if they belong to this very record. They
    // are moved out, so `_decodedLevels` is reset below; otherwise a second load of the same
    // record would find an emptied map.
    UserVO next = decodedLevels(source) ? UserVO(source, std::move(_decodedLevels.levels))
                                        : UserVO(source.isRecord() ? source : newPlayerRecord());
    _decodedLevels = {};
    const bool isSame = _userRecord && _userRecord->userId == next.userId;
    // The previous state has to be taken before `_userRecord` is replaced and before `updateSO`
    // overwrites the stored record. For another player, the state in memory is of no use, so the
    // stored one is read.
    const UserVO known = isSame ? std::move(*_userRecord) : UserVO(StorageManager::current().getUserData()["userData"]);
    _userRecord = std::move(next);
    // The new record may hold fewer coins than are still to land. With 50 to land and 30 in the
    // record, 30 remain to land.
    _coinsToLand = std::min(_coinsToLand, coins());
    LangManager::current().setLocale(_userRecord->locale);
    for (const auto& [number, level] : known.levels) // the server does not know these times
        if (level.firstStartTime != 0 || level.lastStartTime != 0) {
            // The index creates an entry if the new record lacks this level, so the times survive
            // in that case, too.
            _userRecord->levels[number].firstStartTime = level.firstStartTime;
            _userRecord->levels[number].lastStartTime = level.lastStartTime;
            _userRecord->levels[number].sessionFails = level.sessionFails;
        }
    updateSO();
    notifyUserDataChange();
}

// Replaces the whole stored "userData" of the active player. Other entries of the stored record,
// such as the mark for a chosen locale, stay.
void UserModel::updateSO()
{
    StorageManager::current().getUserData().set("userData", _userRecord->toObject());
    StorageManager::current().flushData();
}

void UserModel::notifyUserDataChange()
{
    _dispatcher.send(UserEvent::USER_DATA_CHANGE, {&*_userRecord});
}

std::string UserModel::userId()
{
    return Context::userId();
}

void UserModel::setToken(const std::string& token)
{
    ServiceCaller::current().setToken(token);
}

std::string UserModel::token()
{
    return Context::token();
}

bool UserModel::hasChosenLocale() const
{
    return static_cast<bool>(StorageManager::current().getUserData()[LOCALE_CHOSEN_KEY]);
}

void UserModel::setLocale(const std::string& locale)
{
    // The choice is marked before the early return, so confirming the language that is already set
    // counts as a choice, and so does a choice before a record is loaded.
    StorageManager::current().getUserData().set(LOCALE_CHOSEN_KEY, true);
    StorageManager::current().flushData();
    if (!_userRecord || _userRecord->locale == locale)
        return;
    _userRecord->locale = locale;
    // The language is switched before `LOCALE_CHANGE` is sent, so that listeners already find the
    // new one.
    LangManager::current().setLocale(locale);
    updateSO();
    CallsMap::current().changeLocale(locale);
    _dispatcher.send(UserEvent::LOCALE_CHANGE);
}

bool UserModel::hasRated() const
{
    // Without a record the answer is true, so `rateGame` stops at its first check and never
    // touches a missing record.
    return !_userRecord || static_cast<bool>(_userRecord->ratings[DeviceUtil::getPlatform()]);
}

bool UserModel::rateGame()
{
    if (hasRated())
        return false;
    const std::string platform = DeviceUtil::getPlatform();
    if (!_userRecord->ratings.isRecord())
        _userRecord->ratings = Value::record();
    _userRecord->ratings.set(platform, true);
    const auto bonus = static_cast<int>(Context::config()["RATE_PANEL_BONUS"].integer());
    // The bonus is added locally only, because the call `rateGame` below tells the server of the
    // rating.
    earnCoins(bonus, true);
    // Needed even after `earnCoins`, which stores nothing if the configured bonus is 0. The rating
    // would then be lost.
    updateSO();
    CallsMap::current().rateGame(platform);
    StatsController::current().queueAwardStat(RATE_GAME_CURRENCY, bonus, "rate_game_bonus");
    StatsController::current().ratingStat(true);
    return true;
}

int UserModel::balance(std::string_view currency) const
{
    // Every currency other than cash is treated as coins.
    return currency == CASH_CURRENCY ? cash() : coins();
}

// Only edits the numbers; a price comes in as a negative amount. Callers have to notify and store,
// which lets `saveUserScore` combine several changes in one update.
void UserModel::changeMoney(const MoneyVO& money)
{
    _userRecord->coins = MathUtil::addWithoutOverflow(_userRecord->coins, money.coins);
    _userRecord->cash = MathUtil::addWithoutOverflow(_userRecord->cash, money.cash);
}

bool UserModel::pay(int price, std::string_view currency, bool localOnly)
{
    // A free item succeeds without an event, a write, a call to the server or a sound.
    if (price <= 0)
        return true;
    if (balance(currency) < price)
        return false;
    changeMoney(MoneyVO::of(-price, currency));
    // With 100 coins, 80 of them not landed, a price of 50 leaves 50 coins and lowers
    // `_coinsToLand` to 50. Without this, coins added later would stay hidden behind the old 80.
    _coinsToLand = std::min(_coinsToLand, coins()); // coins that have not landed can be spent, too
    notifyUserDataChange();
    updateSO();
    const bool isCash = currency == CASH_CURRENCY;
    if (!localOnly && isCash)
        CallsMap::current().removeCash(price);
    else if (!localOnly)
        CallsMap::current().removeCoins(price);
    if (!isCash)
        SoundsManager::current().playSound("coinsGeneral");
    return true;
}

void UserModel::waitForCoins(const PendingAction::Purchase& purchase, std::function<void()> sell,
                             const std::function<bool()>& isNeeded)
{
    // Captures the purchase by value and asks `current()` anew each time, because the check runs
    // long after this method has returned.
    const auto isAffordable = [purchase] { return current().balance(purchase.currency) >= purchase.price; };
    EventSender& dispatcher = current()._dispatcher;
    const auto action = make<PendingAction>(
        dispatcher, [isAffordable, isNeeded] { return !isNeeded() || isAffordable(); }, std::move(sell));
    action->purchase = purchase;
    // The listener is tied to the action and holds only a plain pointer to it, so it does not keep
    // the action alive by itself. It looks only at the balance; `isNeeded` is part of the action's
    // own condition.
    dispatcher.addListener<UserEvent>(UserEvent::USER_DATA_CHANGE, *action,
                                      [isAffordable, action = action.get()](const UserEvent&) {
                                          if (isAffordable())
                                              action->closePanel();
                                      });
    dispatcher.send(OpenAlertEvent::NO_CURRENCY_ALERT, {.initObj = {purchase.currency, action}});
}

void UserModel::applyServerCharge(int price, std::string_view currency)
{
    // With a price of 100 and a balance of 30, 30 are taken here and the record is reported as
    // outdated. If nothing is left, `pay` gets 0 and does nothing.
    const int left = std::min(price, balance(currency));
    pay(left, currency, true);
    if (left < price)
        _dispatcher.send(UserEvent::PLAYER_RECORD_OUTDATED);
}

void UserModel::credit(const MoneyVO& award, bool localOnly)
{
    creditSilently(award, localOnly);
    if (award.coins > 0)
        SoundsManager::current().playSound("coinsGeneral");
}

void UserModel::earnCoins(int coins, bool localOnly)
{
    // Raised before the coins are added, because `creditSilently` notifies at once. With 100 coins
    // and 20 earned, the listeners still see 100 shown coins; in the other order they would see
    // 120 too early.
    _coinsToLand = MathUtil::addWithoutOverflow(_coinsToLand, coins);
    creditSilently({.coins = coins}, localOnly);
}

void UserModel::hideCoinsUntilLanded(int coins)
{
    // These coins are in the record already, unlike in `earnCoins`, so the sum is limited to what
    // the player has now.
    _coinsToLand = std::min(MathUtil::addWithoutOverflow(_coinsToLand, coins), this->coins());
    notifyUserDataChange();
}

void UserModel::hideCoinsUntilAnnounced(CoinAnnouncement news, int coins)
{
    // A second call for the same occasion replaces the amount and does not add to it.
    _unannouncedCoins[news] = coins;
    notifyUserDataChange();
}

/// Cash is not reported, because only the server gives it.
void UserModel::creditSilently(const MoneyVO& award, bool localOnly)
{
    // An empty award causes no event and no write.
    if (award.coins == 0 && award.cash == 0)
        return;
    changeMoney(award);
    notifyUserDataChange();
    updateSO();
    if (!localOnly && award.coins > 0)
        CallsMap::current().addCoins(award.coins);
}

void UserModel::landCoins(int coins)
{
    // Fewer coins may be left to land than arrive, for example after `pay` has lowered the number.
    // If 10 arrive and 4 are left, 4 land; if none are left, there is no event or sound.
    const int landed = std::min(coins, _coinsToLand);
    if (landed == 0)
        return;
    _coinsToLand -= landed;
    notifyUserDataChange();
    SoundsManager::current().playSound("coinFly");
}

void UserModel::recordBoardStartTime(int levelNo)
{
    // The index creates an entry for a level that was never played, so an entry alone does not
    // mean that there is a result.
    _userRecord->levels[levelNo].lastStartTime = ServerClock::current().now();
    updateSO();
}

void UserModel::startAttempt(bool isEasyModeCandidate, int levelNo, int stage)
{
    AttemptVO& attempt = _userRecord->attempt(levelNo, stage);
    // 0 means that no attempt was recorded, so the first times are set once and stay until
    // `endAttempt` resets them. This method does not store the record; the next `updateSO` does.
    for (int64_t* first : {&attempt.firstAttemptTime, &_userRecord->firstAttempt})
        if (*first == 0)
            *first = ServerClock::current().now();
    if (!isEasyModeCandidate)
        attempt.lastAttemptTime = _userRecord->lastAttempt = ServerClock::current().now();
}

void UserModel::endAttempt(const std::string& ending, int levelNo, int stage)
{
    // Has to run before `saveUserScore`. If level 5 is the next level, saving its victory can
    // raise `nextLevel` to 6, and this check would then skip the reset.
    if (levelNo < nextLevel() || ending != GameEndVO::END_SUCCESS)
        return;
    AttemptVO& attempt = _userRecord->attempt(levelNo, stage);
    attempt.firstAttemptTime = attempt.lastAttemptTime = _userRecord->firstAttempt = _userRecord->lastAttempt = 0;
}

void UserModel::saveUserScore(const std::string& ending, const LevelResult& result, double coinsMultiplier)
{
    const LevelVO* level = LevelsModel::current().getLevel(result.levelNo);
    if (ending == GameEndVO::END_EXIT || !level)
        return;
    const bool isWon = ending == GameEndVO::END_SUCCESS;
    // Stars and zone state must be read before the new result is entered. Afterwards the victory
    // would seem to bring no new stars, and the zone would seem to have been passed before.
    const int starsWon = getStarsWon(result.levelNo, result.stars);
    const bool wasZonePassed = isZonePassedByLevel(result.levelNo);
    ItemsModel& items = ItemsModel::current();
    // A house gives its key once; the level number stored with the item prevents a second one when
    // the house is won again.
    if (isWon && level->mode == LevelVO::POI_LEVEL && !items.hasGotForLevel(ItemsModel::KEY, level->level))
        items.addItem(ItemsModel::KEY, 1, std::to_string(level->level));

    AttemptVO& attempt = _userRecord->attempt(result.levelNo, result.difficulty);
    attempt.rigMode = result.rigMode;
    attempt.timeToFinish = result.ttf;
    LevelResultVO& best = _userRecord->levels[result.levelNo];
    best.hasResult = true;
    // Best values only rise, so a weaker repeat takes nothing away. The stars are entered for a
    // defeat as well, and `isLevelFinished` takes any star for a victory, so a defeat must come
    // with 0 stars.
    best.highScore = std::max(best.highScore, result.score);
    best.stars = std::max(best.stars, result.stars);
    if (!isWon) {
        ++attempt.fails;
        ++best.fails;
        ++best.sessionFails;
    }
    if (isWon) {
        ++best.wins;
        // Follows the update of `best.stars`, because it asks whether all levels of the zone are
        // finished now.
        updateZoneTimes(*level, wasZonePassed);
    }
    const int prize = getStarsPrize(starsWon, coinsMultiplier);
    // Uses `changeMoney` and not `credit`, so that money and experience share the one event and
    // the one write below.
    changeMoney(MoneyVO::of(prize, STARS_CURRECY));
    addExperience(result.score);
    notifyUserDataChange();
    updateSO();
    CallsMap::current().saveUserData(result);
    // Only the part above the base prize is reported as coins. With a base prize of 20 and a
    // multiplier of 1.5, the player gets 30 and `addCoins` reports 10.
    if (const int ofSubscription = prize - baseStarsPrize(starsWon); ofSubscription > 0)
        CallsMap::current().addCoins(ofSubscription);
}

/// Adds experience for a score. Each new experience level gives money and refills all lives.
void UserModel::addExperience(int score)
{
    const Value& levels = EXPERIENCE_LEVELS;
    if (!levels.isList())
        return;
    // Ten points of score give one point of experience, rounded down: a score of 1234 adds 123.
    _userRecord->points = MathUtil::addWithoutOverflow(_userRecord->points, score / 10);
    // Counts levels from 1, while rows count from 0, so the row at index `level` holds the points
    // that lead beyond that level. If index 1 asks for 100 and index 2 for 300, 150 points give
    // level 2.
    size_t level = 1;
    while (level < levels.size() && _userRecord->points >= levels[level][size_t{0}].integer())
        ++level;
    // A level that was reached before is neither lowered nor rewarded again, even if a new table
    // asks for more points.
    if (static_cast<int>(level) <= _userRecord->xpLevel)
        return;
    _userRecord->xpLevel = static_cast<int>(level);
    changeMoney(
        {.coins = static_cast<int>(levels[level][2].integer()), .cash = static_cast<int>(levels[level][1].integer())});
    _dispatcher.send(UserEvent::XP_LEVEL_REACHED);
}

int UserModel::getStarsPrize(int starsWon, double coinsMultiplier)
{
    // Fractions are cut off: 15 coins with a multiplier of 1.5 give 22.
    return static_cast<int>(baseStarsPrize(starsWon) * coinsMultiplier);
}

/// Stores the time at which all levels of a zone were won, until all of its houses are won, too.
void UserModel::updateZoneTimes(const LevelVO& level, bool wasPassed) const
{
    CustomDataModel& times = CustomDataModel::current();
    // Goes on only while the zone was incomplete before this victory and all its normal levels are
    // won now.
    if (wasPassed || !areZoneLevelsPassed(level.zone, LevelVO::NORMAL_LEVEL))
        return;
    const bool isLastLevel =
        level.number == LevelsModel::current().getMaxLevelForZone(level.zone, LevelVO::NORMAL_LEVEL);
    if (areZoneLevelsPassed(level.zone, LevelVO::POI_LEVEL)) {
        times.setFinishedZoneTimestamp(0);
        // 0 means that no finished zone is waiting for its houses.
        times.setLastOpenedChestTimestamp(0);
    } else if (isLastLevel && times.finishedZoneTimestamp() == 0) {
        // Both times start together, when the zone's last normal level is won while houses are
        // still open. Repeating that level does not restart them, because the time is no longer 0.
        times.setFinishedZoneTimestamp(ServerClock::current().now());
        times.setLastOpenedChestTimestamp(ServerClock::current().now());
    }
}

int UserModel::getStarsWon(int levelNo, int stars) const
{
    // A repeat with fewer stars than before gives 0 and not a negative number.
    return std::max(0, stars - getLevelStars(levelNo));
}

int UserModel::getBestScore(int levelNo) const
{
    const LevelResultVO* level = _userRecord ? _userRecord->level(levelNo) : nullptr;
    return level ? level->highScore : 0;
}

int UserModel::getLevelStars(int levelNo) const
{
    const LevelResultVO* level = _userRecord ? _userRecord->level(levelNo) : nullptr;
    return level ? level->stars : 0;
}

int UserModel::getLevelWins(int levelNo) const
{
    const LevelResultVO* level = _userRecord ? _userRecord->level(levelNo) : nullptr;
    return level ? level->wins : 0;
}

bool UserModel::isLevelFinished(int levelNo) const
{
    // Level 0 stands for the state before the first victory, which `maxCompletedLevel` also
    // reports as 0. It counts as finished once a record is loaded.
    return _userRecord && (levelNo == 0 || getLevelStars(levelNo) != 0);
}

int UserModel::getOverallScore() const
{
    int sum = 0;
    if (_userRecord)
        for (const auto& [number, level] : _userRecord->levels)
            sum = MathUtil::addWithoutOverflow(sum, level.highScore);
    return sum;
}

int UserModel::countStars(const std::function<bool(int levelNo)>& isCounted) const
{
    int sum = 0;
    if (_userRecord)
        for (const auto& [number, level] : _userRecord->levels)
            if (isCounted(number))
                sum = MathUtil::addWithoutOverflow(sum, level.stars);
    return sum;
}

int UserModel::getTotalStars() const
{
    return countStars([](int) { return true; });
}

int UserModel::getTotalStarsByMap(int map) const
{
    return countStars([map](int level) { return LevelsModel::current().getMap(level) == map; });
}

int UserModel::getTotalStarsByZone(int zone) const
{
    // Houses are left out here but not in `getTotalStarsByMap`, so the zones of a map can add up
    // to less than the map's total.
    return countStars(
        [zone](int level) { return !LevelsModel::isPoi(level) && LevelsModel::current().getZone(level) == zone; });
}

int UserModel::lastReleasedLevel()
{
    return static_cast<int>(Context::config()["LEVELS_BATCHING"]["maxLevel"].integer());
}

int UserModel::maxCompletedLevel() const
{
    if (!_userRecord)
        return 0;
    const auto& levels = _userRecord->levels;
    // Levels are sorted by number and houses begin at `MIN_POI_NO`, so cutting there leaves the
    // normal levels.
    const std::ranges::subrange beforePois(levels.begin(), levels.lower_bound(LevelsModel::MIN_POI_NO));
    const auto fromLast = beforePois | std::views::reverse;
    // The search runs from the highest number down, so gaps do not matter: stars in levels 1, 2
    // and 4 give 4. The result is then limited to the last released level.
    const auto highest = std::ranges::find_if(fromLast, [](const auto& level) { return level.second.stars != 0; });
    return highest == fromLast.end() ? 0 : std::min(highest->first, lastReleasedLevel());
}

int UserModel::nextLevel() const
{
    const int completed = maxCompletedLevel();
    // If the following level is not allowed, the result equals `maxCompletedLevel`. `maxMap` uses
    // this equality to see that there is nothing further to play.
    return LevelsModel::current().isAllowedLevel(completed + 1) ? completed + 1 : completed;
}

bool UserModel::areZoneLevelsPassed(int zone, const std::string& mode) const
{
    // An empty list counts as passed, so a zone without houses does not block `isZonePassed` or
    // `isLockOpened`.
    return _userRecord && std::ranges::all_of(LevelsModel::current().getLevelsByZone(zone, mode),
                                              [this](const LevelVO* level) { return isLevelFinished(level->number); });
}

bool UserModel::isZonePassed(int zone) const
{
    return areZoneLevelsPassed(zone, LevelVO::NORMAL_LEVEL) && areZoneLevelsPassed(zone, LevelVO::POI_LEVEL);
}

bool UserModel::isZonePassedByLevel(int levelNo) const
{
    return isZonePassed(LevelsModel::current().getZone(levelNo));
}

bool UserModel::isZoneCurrent(int zone) const
{
    const int completed = maxCompletedLevel();
    return completed != 0 && LevelsModel::current().getZone(completed) == zone;
}

int UserModel::zoneLevelsPassed(int zone, const std::string& mode) const
{
    int wins = 0;
    for (const LevelVO* level : LevelsModel::current().getLevelsByZone(zone, mode))
        wins += getLevelWins(level->number);
    return wins;
}

int UserModel::uniqueZoneLevelsPassed(int zone) const
{
    const auto levels = LevelsModel::current().getLevelsByZone(zone, LevelVO::NORMAL_LEVEL);
    const auto finished =
        std::ranges::count_if(levels, [this](const LevelVO* level) { return isLevelFinished(level->number); });
    // In a zone of three levels, two won levels give 2, however often they were repeated. Once all
    // three are won, with 5, 1 and 1 victories, the result is 7.
    return finished == std::ssize(levels) ? zoneLevelsPassed(zone) : static_cast<int>(finished);
}

int UserModel::getAllKeysByZone(int zone) const
{
    int keys = 0;
    for (const LevelVO* level : LevelsModel::current().getLevelsByZone(zone, LevelVO::NORMAL_LEVEL))
        keys += ItemsModel::current().collectedAmountForLevel(level->number);
    return keys;
}

bool UserModel::isMaxLevelLatest() const
{
    const int completed = maxCompletedLevel();
    if (completed == 0 || completed != lastReleasedLevel())
        return false;
    const LevelsModel& levels = LevelsModel::current();
    const int zone = levels.getZone(completed);
    // The houses matter only if the last released level also ends its zone. In the middle of a
    // zone, winning that level is enough.
    return completed != levels.getMaxLevelForZone(zone, LevelVO::NORMAL_LEVEL) || isZonePassed(zone);
}

bool UserModel::isMapFinished(int map) const
{
    const LevelsModel& levels = LevelsModel::current();
    // Locks of other maps count as passed, so only the locks of this map have to be opened.
    const auto isPassed = [&](const auto& lock) { return lock.second.map != map || isLockOpened(lock.first); };
    return std::ranges::all_of(levels.locks(), isPassed) && isLevelFinished(levels.getMaxLevelForMap(map));
}

bool UserModel::hasOpenedChest(int chestNo) const
{
    return _userRecord && std::ranges::count(_userRecord->chests, chestNo) > 0;
}

bool UserModel::isLockOpened(int lockNo) const
{
    // Numbers below 1 count as opened, so that `isLockCurrent` can ask for the lock before the
    // first one.
    if (lockNo < 1)
        return true;
    const LevelsModel& levels = LevelsModel::current();
    const LockVO* lock = levels.getLock(lockNo);
    // The state is computed each time and not stored. Keys are compared and not used up, so a lock
    // would close again if the player's number of keys fell below `lock->keys`. An unknown lock
    // counts as closed.
    return lock && areZoneLevelsPassed(levels.getZone(lock->minLevel), LevelVO::POI_LEVEL) &&
           ItemsModel::current().getAmount(ItemsModel::KEY) >= lock->keys;
}

int UserModel::maxMap() const
{
    const LevelsModel& levels = LevelsModel::current();
    const int completed = maxCompletedLevel(), next = nextLevel();
    const auto isOpened = [this](const auto& lock) { return isLockOpened(lock.first); };
    // With everything released won, or no further level allowed and all locks opened, there is no
    // next level to go by, so the last completed one decides.
    if (completed == lastReleasedLevel() || (next == completed && std::ranges::all_of(levels.locks(), isOpened)))
        return levels.getMap(completed);
    // The first closed lock whose predecessor is open sets the limit: if it belongs to map 2 and
    // the next level lies in map 3, the result is 2.
    for (const auto& [number, lock] : levels.locks())
        if (isLockCurrent(number))
            return std::min(lock.map, levels.getMap(next));
    return levels.getMap(next);
}
