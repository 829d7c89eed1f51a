#include "model/LivesModel.h"

#include "events/ClockEvent.h"
#include "events/GameEvent.h"
#include "events/HelperEvent.h"
#include "events/LifeEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/PendingAction.h"
#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "managers/StorageManager.h"
#include "model/HelpersModel.h"
#include "model/ProductsModel.h"
#include "model/UserModel.h"
#include "native/Notifications.h"
#include "service/ServerClock.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/DataReaders.h"
#include "services/StatsController.h"
#include "time/Clock.h"
#include "tween/Tween.h"
#include "utils/StringUtil.h"

#include <algorithm>
#include <map>

static const DataReaders::PlayerReader playerReader{
    DataReaders::POSSESSIONS, [](const Value& answer) { LivesModel::current().loadLivesFromServer(answer["lives"]); },
    [](const Value& stored) { LivesModel::current().loadLives(stored["lives"]); }};

namespace {

constexpr int SECONDS_PER_HOUR = 3600, SECONDS_PER_DAY = 24 * SECONDS_PER_HOUR;
constexpr double SERVER_ANSWER_TIMEOUT = 8; // seconds; long enough to repeat a call whose answer was lost

// Key in the player's store for unlimited time that has not landed yet: `seconds`, which run since `from`.
constexpr const char* UNLIMITED_LIVES_TO_LAND_KEY = "closedTime";

/// `locale` is the text key of the package, such as "product_3001". Reports contain the key itself if it has no name
/// here.
std::string packageReportName(const std::string& locale)
{
    static const std::map<std::string_view, const char*> REPORT_NAMES{
        {"product_3000", "lifeRefill"},   {"product_3001", "unlimited_3h"}, {"product_3002", "unlimited_24h"},
        {"product_3003", "unlimited_1w"}, {"product_5002", "unlimited_1h"}, {"product_5003", "unlimited_2h"},
        {"product_5004", "unlimited_3h"}, {"product_5005", "unlimited_6h"}, {"product_5006", "unlimited_1d"},
        {"product_5007", "unlimited_1d"}};
    const auto name = REPORT_NAMES.find(locale);
    return name == REPORT_NAMES.end() ? locale : name->second;
}

/// The time to which the lives in the record belong. Earlier versions stored the device's time as "timeStamp". The
/// server's "at" is only used when the server's time is known: with a wrong clock, unlimited lives that were just
/// bought could seem to be over.
int64_t livesTimestamp(const Value& record)
{
    const ServerClock& clock = ServerClock::current();
    if (record.has("timeStamp"))
        return clock.now() - (Clock::current().unixTime() - record["timeStamp"].integer()) / 1000;
    if (record.has("at") && clock.isSynchronized())
        return record["at"].integer();
    return record.has("time") ? record["time"].integer() : clock.now();
}

} // namespace

LivesModel::LivesModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, HelperEvent::ACTIVATE_HELPER, &LivesModel::onHelper);
    listen(dispatcher, ClockEvent::SECOND_PASSED, &LivesModel::updateLivesCountdown);
    listen(dispatcher, UserEvent::LOCALE_CHANGE, &LivesModel::scheduleFullLivesNotificationLater);
    listen(dispatcher, UserEvent::XP_LEVEL_REACHED, &LivesModel::refillLives);
    // without a delay, because timers don't run in the background
    listen(dispatcher, GameEvent::GAME_DEACTIVATED, &LivesModel::scheduleFullLivesNotification);
}

void LivesModel::loadLivesFromServer(const Value& record)
{
    _unconfirmedOrders.clear(); // the record contains everything that was bought, or belongs to another player
    loadLives(record);
    runLivesAnswerCallbacks();
}

void LivesModel::loadLives(const Value& record)
{
    constexpr int NEW_PLAYER_LIVES = 4;
    LifeCounter count{.lives = NEW_PLAYER_LIVES, .slots = NEW_PLAYER_LIVES};
    if (record.isRecord())
        count = {.lives = LifeCounter::clampToSafeRange(record["lives"].number()),
                 .slots = static_cast<int>(LifeCounter::clampToSafeRange(record["lifeSlots"].number())),
                 .unlimitedSeconds = static_cast<int>(LifeCounter::clampToSafeRange(record["freeLives"].number()))};
    count.time = livesTimestamp(record);
    _lives.set(count);
    store();
    _dispatcher.send(LifeEvent::LIVES_CHANGE);
    scheduleFullLivesNotificationLater();
}

/// If lives change here before the answer arrives, it is outdated, and the server is asked again.
void LivesModel::getLives()
{
    if (!_livesAnswerCallbacks.empty() && !isCallScheduled(&LivesModel::runLivesAnswerCallbacks))
        later(SERVER_ANSWER_TIMEOUT, &LivesModel::runLivesAnswerCallbacks);
    CallsMap::current().getLives(
        *this, [this, changes = _livesChangeCount](const Value& record) { onLivesAnswer(record, changes); });
}

void LivesModel::onLivesAnswer(const Value& record, int changes)
{
    if (changes != _livesChangeCount)
        return getLives();
    completeConfirmedOrders(record["orders"]);
    if (record.isRecord())
        loadLives(record);
    runLivesAnswerCallbacks();
}

void LivesModel::runLivesAnswerCallbacks()
{
    cancelLater(&LivesModel::runLivesAnswerCallbacks);
    for (const auto& onEnd : std::exchange(_livesAnswerCallbacks, {}))
        onEnd();
}

void LivesModel::store()
{
    ++_livesChangeCount;
    StorageManager& storage = StorageManager::current();
    const LifeCounter count = _lives.currentCount();
    storage.getUserData().set("lives", Value::record({{"lives", count.lives},
                                                      {"lifeSlots", count.slots},
                                                      {"freeLives", count.unlimitedSeconds},
                                                      {"time", count.time}}));
    storage.flushData();
}

std::string LivesModel::getTimeForLives(int seconds)
{
    const LangManager& texts = LangManager::current();
    if (const int days = seconds / SECONDS_PER_DAY; days > 1 || seconds == SECONDS_PER_DAY)
        return texts.getLang("timeLeft_days", days);
    if (const int hours = seconds / SECONDS_PER_HOUR; hours > 0)
        return texts.getLang(hours == 1 ? "text_hour" : "text_hours", hours);
    return StringUtil::formatTime(seconds);
}

std::string LivesModel::formatTimeLeft(int64_t seconds)
{
    const int left = static_cast<int>(seconds), wholeHours = (left + SECONDS_PER_HOUR - 1) / SECONDS_PER_HOUR;
    return left < SECONDS_PER_DAY ? StringUtil::formatTime(left) : getTimeForLives(wholeHours * SECONDS_PER_HOUR);
}

void LivesModel::updateLivesCountdown()
{
    const auto isChanged = _lives.updateCountdown();
    if (isChanged == true)
        _dispatcher.send(LifeEvent::LIVES_CHANGE);
    if (isChanged)
        _dispatcher.send(LifeEvent::LIVES_TICK);
}

void LivesModel::changeLives(double lives, int unlimitedSeconds)
{
    _lives.add(lives, unlimitedSeconds);
    _dispatcher.send(LifeEvent::LIVES_CHANGE);
    _dispatcher.send(LifeEvent::LIVES_TICK);
    store();
    scheduleFullLivesNotificationLater();
}

void LivesModel::openLevelStartPanel(const EventType<OpenPanel<LevelInit>>& startPanel, int levelNo,
                                     const std::function<bool()>& isThere)
{
    const auto open = [this, startPanel, levelNo] { _dispatcher.send(startPanel, {.initObj = {levelNo}}); };
    if (fullLives() > 0)
        return open();
    const auto canBegin = [this, isThere] { return fullLives() > 0 && isThere(); };
    _dispatcher.send(OpenAlertEvent::NO_LIVES_ALERT, {.initObj = {make<PendingAction>(_dispatcher, canBegin, open)}});
}

void LivesModel::removeLife(int levelNo, bool isEasyModeCandidate, int difficulty, int rigMode)
{
    _isAttemptPaid = !hasUnlimitedLives() && _lives.currentCount().lives >= 1;
    if (_isAttemptPaid)
        changeLives(-1);
    else
        store();
    CallsMap::current().removeLife(levelNo, isEasyModeCandidate, difficulty, rigMode);
}

void LivesModel::addLife()
{
    changeLives(1);
    CallsMap::current().addLife();
}

/// Calls the server once for each slot; it ignores calls for full slots.
void LivesModel::refillLives()
{
    const LifeCounter count = _lives.currentCount();
    if (!count.isNextLifeGrowing())
        return;
    changeLives(count.slots - count.lives);
    for (int i = 0; i < count.slots; ++i)
        CallsMap::current().refillLifeSlot();
}

void LivesModel::awardOfflineLives(int lives, int unlimitedSeconds)
{
    changeLives(lives, unlimitedSeconds);
}

void LivesModel::earnLives(int lives, int unlimitedSeconds)
{
    if (unlimitedSeconds > 0) {
        const Value user = StorageManager::current().getUserData(), closed = user[UNLIMITED_LIVES_TO_LAND_KEY];
        const LifeCounter now = _lives.currentCount();
        user.set(
            UNLIMITED_LIVES_TO_LAND_KEY,
            Value::record({{"from", closed.isRecord() ? closed["from"].integer() : now.time + now.unlimitedSeconds},
                           {"seconds", closed["seconds"].integer() + unlimitedSeconds}}));
    }
    _livesToLand += lives;
    changeLives(lives, unlimitedSeconds);
}

void LivesModel::addLifeFromFriend()
{
    earnLives(1);
    CallsMap::current().addLife();
}

void LivesModel::landLives(int lives)
{
    const int landed = std::min(lives, _livesToLand);
    if (landed == 0)
        return;
    _livesToLand -= landed;
    notifyLivesLanded();
}

void LivesModel::landAllLives()
{
    if (!hasLivesToLand())
        return;
    _livesToLand = 0;
    startEarnedUnlimitedLives();
    notifyLivesLanded();
}

bool LivesModel::hasLivesToLand() const
{
    return _livesToLand > 0 || StorageManager::current().getUserData().has(UNLIMITED_LIVES_TO_LAND_KEY);
}

/// The seconds of unlimited lives that were earned and have not landed yet. They already run, so that the player has
/// them even if they never land.
int64_t LivesModel::unlimitedSecondsToLand()
{
    const Value closed = StorageManager::current().getUserData()[UNLIMITED_LIVES_TO_LAND_KEY];
    const int64_t all = closed["seconds"].integer();
    return all - std::clamp<int64_t>(ServerClock::current().now() - closed["from"].integer(), 0, all);
}

/// Unlimited lives run from the moment at which they were earned, but the player can use them only now, when their
/// picture has landed. So the seconds in between are added to them.
void LivesModel::startEarnedUnlimitedLives()
{
    const Value user = StorageManager::current().getUserData(), closed = user[UNLIMITED_LIVES_TO_LAND_KEY];
    if (!closed.isRecord())
        return;
    const auto passed = static_cast<int>(closed["seconds"].integer() - unlimitedSecondsToLand());
    user.remove(UNLIMITED_LIVES_TO_LAND_KEY);
    if (passed > 0)
        CallsMap::current().universalAward(Value::record({{"lives", passed}}));
    changeLives(0, passed);
}

void LivesModel::notifyLivesLanded()
{
    _dispatcher.send(LifeEvent::LIVES_CHANGE);
    SoundsManager::current().playSound("coinFly");
}

LifeCounter LivesModel::shownLives() const
{
    LifeCounter count = _lives.currentCount();
    count.lives = std::max(0.0, count.lives - _livesToLand);
    count.unlimitedSeconds = std::max<int64_t>(0, count.unlimitedSeconds - unlimitedSecondsToLand());
    return count;
}

void LivesModel::alterLives(int lives, bool callUpdate)
{
    constexpr int MAX_EXTRA_LIVES = 5;
    if (!hasUnlimitedLives() && _lives.currentCount().lives < lifeSlots() + MAX_EXTRA_LIVES)
        earnLives(lives);
    if (callUpdate)
        getLives();
}

void LivesModel::onHelper(const HelperEvent& event)
{
    if (event.helper == HelpersModel::REFILL_LIVES)
        refillLives();
}

bool LivesModel::isPackageUseful(const std::string& productId) const
{
    const ProductVO* product = ProductsModel::current().getProductById(productId);
    const bool isRefill = product && product->award.lives == "refil";
    return !hasUnlimitedLives() && !(isRefill && hasMaximumLives());
}

void LivesModel::buyLives(const std::string& productId, std::function<void()> onSuccess, std::function<void()> onFail)
{
    constexpr size_t ORDER_ID_LENGTH = 12;
    std::string& order = _unconfirmedOrders[productId];
    if (order.empty())
        order = StringUtil::getRandomString(ORDER_ID_LENGTH);
    const ProductVO* product = ProductsModel::current().getProductById(productId);
    CallsMap::current().buyLives(
        *this, productId, product ? static_cast<int>(product->price) : 0, order,
        [this, productId, order, onSuccess, changes = _livesChangeCount](const Value& lives) {
            if (_unconfirmedOrders[productId] != order) {
                if (onSuccess)
                    onSuccess();
                return;
            }
            if (onSuccess)
                _livesAnswerCallbacks.push_back(onSuccess);
            completeOrder(productId, order);
            if (lives.isRecord())
                onLivesAnswer(lives, changes);
            else
                getLives();
        },
        [this, onFail = std::move(onFail)] {
            // The server may have sold the lives although its answer was lost, or know another price or balance.
            getLives();
            _dispatcher.send(UserEvent::PLAYER_RECORD_OUTDATED);
            if (onFail)
                onFail();
        });
}

/// Completes all orders that the server lists, also if the answer to the purchase was lost.
void LivesModel::completeConfirmedOrders(const Value& known)
{
    for (const auto& [productId, order] : std::map(_unconfirmedOrders))
        if (known[productId] == order)
            completeOrder(productId, order);
}

/// Subtracts the coins that the server has taken for the order.
void LivesModel::completeOrder(const std::string& productId, const std::string& order)
{
    const ProductVO* product = ProductsModel::current().getProductById(productId);
    if (_unconfirmedOrders[productId] != order || _unconfirmedOrders.erase(productId) == 0 || !product)
        return;
    UserModel& user = UserModel::current();
    const auto price = static_cast<int>(product->price);
    StatsController& reports = StatsController::current();
    reports.setStatsData("levelNo", user.maxCompletedLevel());
    reports.helperStat({.helper = packageReportName(product->locale), .cost = price, .isLivesPurchase = true});
    user.applyServerCharge(price);
}

void LivesModel::scheduleFullLivesNotificationLater()
{
    _notificationTimer.stop();
    _notificationTimer = timer(3000ms, &LivesModel::scheduleFullLivesNotification);
}

/// Schedules a notification of the device for the time when all lives are back. Until game data is loaded, the one that
/// was scheduled before stays.
void LivesModel::scheduleFullLivesNotification()
{
    constexpr int FULL_LIVES_NOTIFICATION_ID = 111;
    _notificationTimer.stop();
    LocalNotifications& service = LocalNotifications::current();
    const Value config = Context::config();
    if (!service.isSupported() || !ENABLE_LOCAL_NOTIFICATIONS || config.isNone())
        return;
    service.cancel(FULL_LIVES_NOTIFICATION_ID);
    const double secondsForOne = config["FREE_LIFE_TIME"].number();
    const LifeCounter count = _lives.currentCount();
    if (count.lives >= count.slots || secondsForOne <= 0)
        return;
    const LangManager& texts = LangManager::current();
    service.schedule(
        {.id = FULL_LIVES_NOTIFICATION_ID,
         .summary = texts.getLang("full_lives_notification_label"),
         .title = texts.getLang("full_lives_notification_title"),
         .body = texts.getLang("full_lives_notification_message"),
         .delay = count.unlimitedSeconds + static_cast<int64_t>((count.slots - count.lives) * secondsForOne)});
}
