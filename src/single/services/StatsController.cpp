/*
 * Turns game events into records, keeps them in the player record under "awsStats" and posts the
 * stored list to the relay endpoint in one request. A reporting method builds its own fields, in
 * many cases passes them through addSpecialEventInfo, and hands them to report, which fills in the
 * fields shared by that kind. addStatsEvent then adds user, time and session and stores the
 * result. Round hash, notes and game state are read at the moment of the report, so they must be
 * set before it and cleared after it. Without an init endpoint, nothing is recorded.
 */
#include "services/StatsController.h"

#include "codec/Hash.h"
#include "codec/Json.h"
#include "managers/StorageManager.h"
#include "records/MoneyVO.h"
#include "service/ServiceCaller.h"
#include "services/Context.h"
#include "services/DataReaders.h"
#include "services/GameSettings.h"
#include "time/Clock.h"
#include "time/Random.h"
#include "utils/DeviceUtil.h"

#include <algorithm>
#include <cctype>
#include <ranges>
#include <span>

// The endpoints for cross promotion arrive with the config in the answer. They replace any that
// the controller's constructor took from the launch parameters.
static const DataReaders::PlayerReader playerReader{DataReaders::OFFERS, [](const Value& answer) {
                                                        const Value config = answer["config"];
                                                        Context::xPromoStatsController().initStats(
                                                            config["awsXpromoInitEndpoint"].text(),
                                                            config["awsXpromoRelayEndpoint"].text());
                                                    }};

namespace {

/// The fields that a kind of report has in common with others. The method that creates the report adds its own fields.
struct ReportKind {
    std::string_view name;
    // Names separated by single spaces. An empty string adds no fields, because splitting an empty
    // view yields no parts.
    std::string_view sharedFields;
};
// Each kind passed to report needs a row here, and each field name needs an entry in
// SHARED_FIELDS: both lookups use the result of the search directly, without a check for a miss.
constexpr ReportKind REPORT_KINDS[] = {
    {"funnel", "gameId app_version unique_device_id"},
    {"debug_trace", "gameId"},
    {"mobile_merge", "gameId platform app_version unique_device_id"},
    {"log_online_users", "gameId platform app_version unique_device_id"},
    {"rating", "gameId"},
    {"attempts", "gameId platform round_hash mode_task movesAdded"},
    {"fail_reason", "gameId platform round_hash mode_task movesAdded time_left"},
    {"moves_left", "gameId platform round_hash mode_task time_left"},
    {"click_stats", "gameId round_hash"},
    {"helper", "gameId platform round_hash afterPurchase"},
    {"level_item_drop", "gameId round_hash"},
    {"award", "gameId platform round_hash"},
    {"ad", "gameId platform"},
    {"special_events", "gameId round_hash"},
    {"viral", ""},
    {"xpromo_stats", ""},
};

/// How many reports the device stores while it is offline. After that, the oldest ones are deleted.
constexpr size_t MAX_STORED_REPORTS = 2000;

std::string md5(const std::string& text)
{
    return Hash::hex(Hash::md5(text));
}

/// The kind of account and the device's system, such as "guest_ios".
std::string accountAndPlatform()
{
    const std::string account = Context::isRegisteredGuest() ? "guest" : "facebook";
    return account + (DeviceUtil::getPlatform() == DeviceUtil::IOS_SYSTEM ? "_ios" : "_android");
}

// Gives -1 if the context holds no remaining time, which keeps that case apart from a clock that
// has run down to 0.
int timeLeft(const StatsContext& play)
{
    return play.timeLeft.value_or(-1);
}

// A currency in the list passed to currencyType is its own type. "subscribe" must stay last,
// because AWARD_CURRENCIES takes the first four entries by position.
constexpr std::string_view CURRENCIES[] = {"lives", "daily_bonus", "time", "unlimitedLives", "subscribe"};
// Leaves out "subscribe", so reportBonus classes that name as "booster", while reportAward, which
// uses the full list, keeps it.
constexpr auto AWARD_CURRENCIES = std::span(CURRENCIES).first(4);
constexpr std::string_view LIVE_OP_CURRENCIES[] = {"lives", "unlimitedLives"};
constexpr std::string_view SUBSCRIPTION_CURRENCIES[] = {"lives", "unlimitedLives", "doubleCoins"};

/// "hard" for coins and cash, "booster" for everything that is not in the list of currencies.
std::string currencyType(const std::string& currency, std::span<const std::string_view> currencies)
{
    // Tested before the list, so coins and cash need no entry in it.
    if (currency == MoneyVO::COINS || currency == MoneyVO::CASH)
        return "hard";
    // The result depends on the list: "time" stays "time" with CURRENCIES but becomes "booster"
    // with LIVE_OP_CURRENCIES.
    return std::ranges::find(currencies, currency) == currencies.end() ? "booster" : currency;
}

/// Additional data of the report that is sent when an attempt begins.
Value attemptStartInfo(const StatsContext& play)
{
    // Endless levels come first and exclude the other fields. Once their time is up, the result is
    // none instead of an empty record.
    if (play.endlessLevels.includesCurrentLevel)
        return play.endlessLevels.secondsLeft > 0 ? Value::record({{"expire_time_out", play.endlessLevels.secondsLeft}})
                                                  : Value();
    const Value info = Value::record(
        {{"zone_items_completed", play.areZoneItemsCollected}, {"has_needed_item", play.levelHasNeededItem}});
    // If the level counts for both events, the merchant's remaining time is reported. Without
    // either event the field is absent.
    if (play.merchant.includesCurrentLevel || play.liveOp.includesCurrentLevel)
        info.set("event_expires_in_x_seconds",
                 (play.merchant.includesCurrentLevel ? play.merchant : play.liveOp).secondsLeft);
    return info;
}

} // namespace

StatsController::StatsController(std::string name, std::function<StatsContext()> statsContext)
    : _name(std::move(name)), _getStatsContext(std::move(statsContext))
{
    // The session id lives among the notes in _statsData, so clearStatsData removes it unless
    // "session_hash" is among the preserved keys.
    setStatsData("session_hash", md5(std::to_string(static_cast<int64_t>(Random::current().next() * 1e16))));
    // Both values come from the launch parameters. The token becomes the last part of the path in
    // each endpoint.
    const std::string service = GameSettings::launchParameter("statistics"),
                      token = GameSettings::launchParameter("statisticsToken");
    // Without the parameter both endpoints stay empty, and the controller makes no reports until
    // initStats is called.
    if (!service.empty())
        initStats(service + "/getToken/" + token, service + "/postStat/" + token);
}

void StatsController::initStats(const std::string& initEndpoint, const std::string& relayEndpoint)
{
    _initEndpoint = initEndpoint;
    _relayEndpoint = relayEndpoint;
}

// Looks at the init endpoint alone. If only the relay endpoint is empty, reports are still stored,
// and sendStatsEvents keeps them until it can send.
bool StatsController::isEnabled() const
{
    return GameSettings::SEND_STATS && !_initEndpoint.empty();
}

// Completes a record and appends it to the stored list. The fields are written into the record
// that the caller passed, and they replace fields of the same name. This method can be called
// without report, so it checks isEnabled itself.
void StatsController::addStatsEvent(const std::string& type, const Value& data, bool sendNow)
{
    if (!isEnabled())
        return;
    // User, time and connection are those of the event, not of the later sending. A report made
    // offline therefore keeps "offline" as true even when it is posted from a device that is
    // online again.
    data.set("uid", Context::userId());
    data.set("type", type);
    data.set("timestamp", Clock::current().unixTime() / 1000);
    data.set("session_id", sessionId());
    data.set("experiment_id", *GameSettings::EXPERIMENT_ID);
    data.set("offline", !Context::isOnline());

    StorageManager& storage = StorageManager::current();
    const Value record = storage.getUserData();
    // The list is missing before the first report and again after each batch, when sendStatsEvents
    // replaces it with none.
    if (!record["awsStats"].isList())
        record.set("awsStats", Value::list());
    record["awsStats"].add(data);
    // New reports go to the end, so index 0 is the oldest. One report is added per call, so
    // removing one is enough to keep the limit: the 2001st report pushes out the first.
    if (record["awsStats"].size() > MAX_STORED_REPORTS)
        record["awsStats"].remove(size_t{0});
    // Both branches write the storage to disk, because sendStatsEvents flushes even when it cannot
    // send.
    if (sendNow)
        sendStatsEvents();
    else
        storage.flushData();
}

// Empties the stored list first and posts it afterwards. Because the list is shared, reports of
// other controllers go to the relay endpoint of whichever controller sends first.
void StatsController::sendStatsEvents()
{
    if (!isEnabled())
        return;
    StorageManager& storage = StorageManager::current();
    // Holds on to the list, which is still needed for the request after its entry in the record
    // has been replaced.
    const Value record = storage.getUserData(), waiting = record["awsStats"];
    const bool canSendBatch = Context::isOnline() && !_relayEndpoint.empty() && waiting.isList();
    // Taking the list out before the call means that reports made while the request is running
    // start a new list and are not sent twice.
    if (canSendBatch)
        record.set("awsStats", Value());
    // Must come before the early return: addStatsEvent relies on this flush to save a new report
    // while the device is offline.
    storage.flushData();
    if (!canSendBatch)
        return;
    const std::string user = Context::userId(), login = Context::token();
    const std::string token = login.empty() ? "null" : login; // the service expects "null" for guests
    // The hash covers the same token text that is sent, including the placeholder: for user "42"
    // without a login it is the MD5 of "null42".
    ServiceCaller::current().call(
        *this, HttpRequest::form(
                   _relayEndpoint,
                   {{"userId", user}, {"token", token}, {"hash", md5(token + user)}, {"data", Json::write(waiting)}}));
}

// A stored none counts as missing, so it also gives the fallback.
Value StatsController::getStatsData(const std::string& key, const Value& otherwise) const
{
    return _statsData[key].isNone() ? otherwise : _statsData[key];
}

// Swaps in an empty record and copies the preserved notes back from the old one. Keys that were
// not set are skipped, so that they do not turn into entries holding none.
void StatsController::clearStatsData(const std::vector<std::string>& preserveKeys)
{
    const Value notes = std::exchange(_statsData, Value::record());
    for (const std::string& key : preserveKeys)
        if (notes.has(key))
            _statsData.set(key, notes[key]);
}

// Combines the time with the user id, so users who start at the same moment get different hashes.
// Call it before the first report of an attempt, because reports copy the hash when they are made.
void StatsController::setRoundHash()
{
    _roundHash = md5(std::to_string(Clock::current().unixTime()) + Context::userId());
}

// Lower case applies to the name and the platform alike: "Foo" and "Bar" would give "foo_bar".
std::string StatsController::gameID()
{
    std::string id = std::string(GameSettings::GAME_NAME) + "_" + DeviceUtil::getPlatform();
    // The parameter is an unsigned char because std::tolower is undefined for negative values
    // other than EOF, which a plain char could hold.
    std::ranges::transform(id, id.begin(), [](unsigned char c) { return std::tolower(c); });
    return id;
}

// Reports an arrival once per login state and then restarts the timer. A ping interval of zero or
// less in the config turns off both.
void StatsController::startOnlinePinging()
{
    const int64_t seconds = Context::config()["ONLINE_USER_PING"].integer();
    if (seconds <= 0)
        return;
    // contains no token, because tokens are renewed during a session
    const std::string login = (Context::token().empty() ? "" : "signed in ") + Context::userId();
    // Stores the new login and compares the old one in a single step, so repeated calls report the
    // arrival once. Signing in counts as a new arrival even if the id stays the same: for user "7"
    // the text changes from "7" to "signed in 7".
    if (std::exchange(_reportedArrival, login) != login)
        logOnlineUsersStat(true);
    // The arrival above is stored even when offline, but no ping timer is started then. A timer
    // that is already running is left alone.
    if (!Context::isOnline())
        return;
    // Stops the earlier timer, so that a second call does not leave two of them reporting.
    _pingTimer.stop();
    _pingTimer = repeat(std::chrono::seconds(seconds), [this] { logOnlineUsersStat(); });
}

// Adds the shared fields of the kind to the record and passes it on. Returning early when disabled
// saves working out those fields.
void StatsController::report(std::string_view kind, const Value& record, bool sendNow)
{
    if (!isEnabled())
        return;
    // The kind must be in REPORT_KINDS, since the search result is used at once.
    for (const auto part :
         std::views::split(std::ranges::find(REPORT_KINDS, kind, &ReportKind::name)->sharedFields, ' ')) {
        const std::string_view field(part.begin(), part.end());
        // A field set by the reporting method wins. That is how the task names of a special event,
        // set by addSpecialEventInfo, take the place of the level's own "mode_task".
        if (!record.has(field))
            record.set(field, sharedReportField(field));
    }
    addStatsEvent(std::string(kind), record, sendNow);
}

// Looks up the function for one shared field and calls it with this controller. Only fields that a
// report lacks are worked out, so the game state is not asked for in vain.
Value StatsController::sharedReportField(std::string_view name) const
{
    using Read = Value (*)(const StatsController&);
    // Lambdas without captures convert to plain function pointers, but only if they return exactly
    // Value. Hence the explicit return type wherever the expression has another type. The round
    // hash is none outside an attempt, and "afterPurchase" is true unless a note says otherwise.
    static constexpr std::pair<std::string_view, Read> SHARED_FIELDS[] = {
        {"gameId", [](const StatsController&) -> Value { return gameID(); }},
        {"platform", [](const StatsController&) -> Value { return accountAndPlatform(); }},
        {"app_version", [](const StatsController&) -> Value { return GameSettings::VERSION; }},
        {"unique_device_id", [](const StatsController&) -> Value { return StorageManager::current().deviceId(); }},
        {"round_hash", [](const StatsController& s) { return s._roundHash.empty() ? Value() : Value(s._roundHash); }},
        {"mode_task", [](const StatsController& s) -> Value { return s.currentStatsContext().taskNames; }},
        {"time_left", [](const StatsController& s) -> Value { return timeLeft(s.currentStatsContext()); }},
        {"movesAdded", [](const StatsController& s) { return s.getStatsData("movesAdded", 0); }},
        {"afterPurchase", [](const StatsController& s) { return s.getStatsData("buyAfterCoinsPurchase", true); }},
    };
    return std::ranges::find(SHARED_FIELDS, name, &std::pair<std::string_view, Read>::first)->second(*this);
}

/// Adds the event for which the current level counts, if there is one.
Value StatsController::addSpecialEventInfo(const Value& record) const
{
    // Keeps the context alive while the pointer returned by event() is in use.
    const StatsContext state = currentStatsContext();
    const StatsContext::SpecialEvent* event = state.event();
    if (!event)
        return record;
    // Replaces the empty "event_id" and "event_type" with which reportAward and awardStatLevelWon
    // start. Without an event those empty texts stay.
    record.set("event_type", event->type);
    record.set("event_id", event->id);
    record.set("event_step", std::to_string(event->step));
    record.set("maxLevel", maxLevel());
    // An event without task names leaves the field unset, and report then fills in the level's
    // task names for the kinds that share "mode_task".
    if (!event->taskNames.empty())
        record.set("mode_task", event->taskNames);
    // The event's own count replaces that of the level, but only where the record already has an
    // attempt number. Awards have none and do not gain one.
    if (event->attempts > 0 && record["attempt_number"])
        record.set("attempt_number", event->attempts);
    return record;
}

// The funnel session id equals the "session_id" that addStatsEvent adds.
void StatsController::sendFunnelEvent(const std::string& event)
{
    report("funnel", Value::record({{"step_id", event}, {"subtype", "startup"}, {"funnel_session_id", sessionId()}}));
}

// The trace is sent as JSON text within the record, not as nested data.
void StatsController::debugTrace(const Value& trace)
{
    report("debug_trace", Value::record({{"stack_trace", Json::write(trace)}}));
}

void StatsController::mobileMergeStat(const std::string& guestId)
{
    report("mobile_merge", Value::record({{"guestId", guestId}, {"isGuest", false}}));
}

// The ping timer calls this with the default false; startOnlinePinging passes true once for an
// arrival.
void StatsController::logOnlineUsersStat(bool initialLogin)
{
    report("log_online_users",
           Value::record(
               {{"initialLogin", initialLogin}, {"kochava_device_id", ""}, {"isGuest", Context::isRegisteredGuest()}}));
}

void StatsController::ratingStat(bool hasRated)
{
    report("rating", Value::record({{"rated", hasRated}}));
}

// Sends the attempt count as it stands, while the two reports at the end of a level add 1: with a
// count of 2, the start reports 2 and the end 3. A special event with a count of its own overrides
// either number.
void StatsController::levelStartStat(int levelNo, int seconds)
{
    const StatsContext state = currentStatsContext();
    report("attempts", addSpecialEventInfo(Value::record({{"attempt_number", state.attempts},
                                                          {"level_id", levelNo},
                                                          {"r", state.isRigged},
                                                          {"em", state.isEasy},
                                                          {"poi_time", seconds},
                                                          {"additional_data", attemptStartInfo(state)}})));
}

// The moves added and the time left come from the notes and the context through report, so call
// this before they are reset for the next attempt.
void StatsController::levelFailedStat(const LevelFailure& failure)
{
    const StatsContext state = currentStatsContext();
    report("fail_reason", addSpecialEventInfo(Value::record({{"attempt_number", state.attempts + 1},
                                                             {"fail_id", failure.ending},
                                                             {"is_fuuu", failure.wasNearlyWon},
                                                             {"level_id", failure.levelNo},
                                                             {"num_bubbles", failure.tilesLeft},
                                                             {"mode", state.levelMode},
                                                             {"r", state.isRigged},
                                                             {"em", state.isEasy}})));
}

// The moves added are a fixed 0 here: this kind does not share that field, so a "movesAdded" note
// has no effect on the report.
void StatsController::levelCompleteStat(const LevelVictory& victory)
{
    const StatsContext state = currentStatsContext();
    report("moves_left", addSpecialEventInfo(Value::record({{"attempt_number", state.attempts + 1},
                                                            {"is_buyer", state.hasBoughtHelpers},
                                                            {"level_id", victory.levelNo},
                                                            {"score", victory.score},
                                                            {"stars_ach", victory.stars},
                                                            {"r", state.isRigged},
                                                            {"em", state.isEasy},
                                                            {"num_bubbles", victory.tilesLeft},
                                                            {"movesAdded", 0},
                                                            {"poi_time_elapsed", victory.poiTime}})));
}

// Passes false for sendNow, so frequent clicks cause no request each. The report is still written
// to storage at once.
void StatsController::clickStat(int levelNo, const std::string& clickType, int count)
{
    report("click_stats",
           Value::record({{"level_id", levelNo},
                          {"click_type", clickType},
                          {"click_count", count},
                          {"menu_id", ""},
                          {"object_id", ""}}),
           false);
}

// Reports the use of a booster or the purchase of an aid. Fields about the attempt are 0 for a
// purchase of lives, whatever the context holds.
void StatsController::helperStat(const HelperUse& use)
{
    const StatsContext state = currentStatsContext();
    const Value info = Value::record();
    // Unlimited time and extra chests say nothing about the board, so their additional data stays
    // an empty record. The search matches any helper whose name contains "extra_chest".
    if (use.helper != "infinityTime" && use.helper.find("extra_chest") == std::string::npos) {
        info.set("tiles_left", use.isLivesPurchase ? 0 : state.tilesLeft);
        info.set("time_left", use.isLivesPurchase ? 0 : timeLeft(state));
        // The field is absent if the caller gave no value, which differs from an explicit false.
        if (use.isTimeTileMatched)
            info.set("matched", *use.isTimeTileMatched);
    }
    // The level is the "levelNo" note if one is set, otherwise the highest level. The quantity is
    // at least 1, so an amount of 0 is reported as 1. "r" and "em" are also false when the caller
    // did not ask for deal info, so false does not prove that the board was dealt normally.
    report("helper", addSpecialEventInfo(Value::record({{"helper_id", use.helper},
                                                        {"currencyCost", use.cost},
                                                        {"currencyType", MoneyVO::COINS},
                                                        {"quantity", std::max(use.amount, 1)},
                                                        {"level_id", getStatsData("levelNo", maxLevel())},
                                                        {"attempt_number", use.isLivesPurchase ? 0 : state.attempts},
                                                        {"additional_data", info},
                                                        {"r", use.includesDealInfo && state.isRigged},
                                                        {"em", use.includesDealInfo && state.isEasy},
                                                        {"oom", use.isOutOfMoves},
                                                        {"movesAdded", 0}})));
}

// Uses the "helper" kind with a fixed helper id; the item itself appears only in the additional
// data. Unlike helperStat, it takes the level from the context and not from the notes.
void StatsController::itemTransactionStat(const std::string& itemId, int cost, int amount)
{
    const StatsContext state = currentStatsContext();
    // Serves both "quantity" and "amount", so the two agree even if the caller passes 0.
    const int quantity = std::max(amount, 1);
    report("helper", addSpecialEventInfo(Value::record(
                         {{"helper_id", "POI_buy_item"},
                          {"currencyCost", cost},
                          {"currencyType", MoneyVO::COINS},
                          {"quantity", quantity},
                          {"level_id", state.levelNo},
                          {"attempt_number", state.attempts},
                          {"additional_data", Value::record({{"item_name", itemId}, {"amount", quantity}})},
                          {"r", state.isRigged},
                          {"em", state.isEasy},
                          {"oom", false},
                          {"movesAdded", 0}})));
}

// Takes the level from the context, so it must be called while that level is still the current
// one. No special event is added.
void StatsController::levelItemDrop(const ItemDrop& drop)
{
    report("level_item_drop", Value::record({{"level_id", currentStatsContext().levelNo},
                                             {"treasure_number", drop.treasureNo},
                                             {"r_type", drop.rewardType},
                                             {"easy_treasure_time", drop.isTreasureTime},
                                             {"easy_long_time", drop.isLongTime},
                                             {"easy_total_pass", drop.isTotalPass},
                                             {"needed_item", drop.isItemNeeded},
                                             {"needed_item_chance", drop.neededItemChance},
                                             {"quantity_awarded", drop.quantity}}));
}

// Queues both awards and then sends once, so they travel in the same request. An amount of 0
// produces no award, but the stored reports are sent all the same.
void StatsController::newUserStat(int coins, int cash)
{
    queueAwardStat(MoneyVO::COINS, coins, "new_user");
    queueAwardStat(MoneyVO::CASH, cash, "new_user");
    sendStatsEvents();
}

void StatsController::awardStat(const std::string& currency, int value, const std::string& type, int level)
{
    reportAward(currency, value, type, level, true);
}

void StatsController::queueAwardStat(const std::string& currency, int value, const std::string& type, int level)
{
    reportAward(currency, value, type, level, false);
}

// Common path of awardStat and queueAwardStat, which differ only in whether the report is sent at
// once. Nothing is reported for a value of 0 or an empty currency; negative values pass.
void StatsController::reportAward(const std::string& currency, int value, const std::string& type, int level,
                                  bool sendNow)
{
    if (value == 0 || currency.empty())
        return;
    // Must happen before currencyType, which knows "lives" but would class "life" as "booster". An
    // award of 3 "life" is reported with type and name "lives" and value 3.
    const std::string name = currency == "life" ? "lives" : currency;
    report("award",
           addSpecialEventInfo(Value::record({{"currency_type", currencyType(name, CURRENCIES)},
                                              {"currency_name", name},
                                              {"currency_val", value},
                                              {"level_id", level == -1 ? maxLevel() : level},
                                              {"award_type", type},
                                              {"event_id", ""},
                                              {"event_type", ""}})),
           sendNow);
}

// Describes the reward by the live event in the context, whether or not the current level counts
// for it. That is why addSpecialEventInfo is not used.
void StatsController::awardLiveOpStat(const Value& data, int level)
{
    if (data.isNone())
        return;
    const StatsContext::SpecialEvent event = currentStatsContext().liveOp;
    // The presence of "unlimitedFor" decides both the name and which field supplies the value.
    // {name: "life", unlimitedFor: 900} becomes "unlimitedLives" with 900, while {name: "life",
    // amount: 2} becomes "lives" with 2.
    const bool isUnlimited = !data["unlimitedFor"].isNone();
    // The type follows from the original name. The two branches below overwrite name and type
    // together, so that they stay equal for lives and event energy.
    std::string name = data["name"].text(), type = currencyType(name, LIVE_OP_CURRENCIES);
    if (name == "life")
        name = type = isUnlimited ? "unlimitedLives" : "lives";
    else if (name == "liveops_life")
        name = type = event.type + "_energy" + (isUnlimited ? "_unlimited" : "");
    report("award", Value::record({{"currency_type", type},
                                   {"currency_name", name},
                                   {"currency_val", data[isUnlimited ? "unlimitedFor" : "amount"]},
                                   {"level_id", level == -1 ? maxLevel() : level},
                                   {"award_type", event.type + "_chest"},
                                   {"event_id", event.id},
                                   {"event_type", event.type},
                                   {"event_step", std::to_string(event.step)},
                                   {"maxLevel", maxLevel()},
                                   {"mode_task", event.taskNames}}));
}

// Unlike reportAward, this does not turn "life" into "lives", so callers must pass the plural. The
// award type carries the number of rewards passed: with 3 of them it is "merchant_giftbox3".
void StatsController::awardMerchantStat(const std::string& currency, int value)
{
    if (value == 0 || currency.empty())
        return;
    const StatsContext::SpecialEvent merchant = currentStatsContext().merchant;
    report("award", Value::record({{"currency_type", currencyType(currency, CURRENCIES)},
                                   {"currency_name", currency},
                                   {"currency_val", value},
                                   {"level_id", maxLevel()},
                                   {"award_type", "merchant_giftbox" + std::to_string(merchant.passedRewards)},
                                   {"event_id", merchant.id},
                                   {"event_step", std::to_string(merchant.step)},
                                   {"event_type", "merchant"}}));
}

void StatsController::awardAdsStat(const Value& currentAds)
{
    report("ad", Value::record(
                     {{"max_level", maxLevel()}, {"ad_id", currentAds["name"]}, {"duration", currentAds["duration"]}}));
}

// Has no check for 0, so a victory without coins is reported too. The coins multiplier goes into
// the additional data; the value is sent as given, without being multiplied here.
void StatsController::awardStatLevelWon(int value, int level)
{
    const Value info = Value::record({{"doubleCoins_subscription", currentStatsContext().coinsMultiplier}});
    report("award", addSpecialEventInfo(Value::record({{"currency_type", "hard"},
                                                       {"currency_name", MoneyVO::COINS},
                                                       {"currency_val", value},
                                                       {"level_id", level},
                                                       {"award_type", "level_won"},
                                                       {"event_id", ""},
                                                       {"event_type", ""},
                                                       {"additional_data", info}})));
}

// Common path for treasures and daily bonuses. The caller names the event, so the special event of
// the current level is left out. The step is sent as a number, whereas the other awards send it as
// text.
void StatsController::reportBonus(const std::string& currency, int value, const std::string& type,
                                  const std::string& eventId, const std::string& eventType, int step)
{
    if (value == 0 || currency.empty())
        return;
    report("award", Value::record({{"currency_type", currencyType(currency, AWARD_CURRENCIES)},
                                   {"currency_name", currency},
                                   {"currency_val", value},
                                   {"level_id", maxLevel()},
                                   {"award_type", type},
                                   {"event_id", eventId},
                                   {"event_type", eventType},
                                   {"event_step", step}}));
}

// The zone becomes part of the event id: zone 4 gives "zt_4".
void StatsController::awardTreasureStat(const std::string& currency, int value, int awardingZone, int step)
{
    reportBonus(currency, value, "zone_treasure", "zt_" + std::to_string(awardingZone), "zone_treasure", step);
}

// Here the type is fixed, and the result of currencyType goes into the name: coins appear as
// "hard", "doubleCoins" keeps its name, and a currency outside the list appears as "booster". The
// helper is both award type and helper id, so an empty one cancels the report.
void StatsController::awardSubscriptionStat(const std::string& helper, const std::string& currency, double value,
                                            int days)
{
    if (helper.empty())
        return;
    report("award", Value::record({{"currency_type", "subscribe"},
                                   {"currency_name", currencyType(currency, SUBSCRIPTION_CURRENCIES)},
                                   {"currency_val", value},
                                   {"level_id", maxLevel()},
                                   {"award_type", helper},
                                   {"helper_id", helper},
                                   {"quantity", ""},
                                   {"additional_data", Value::record({{"days", days}})}}));
}

// The day of the daily bonus is sent as the event step; event id and type stay empty.
void StatsController::sequentialRewardStat(const std::string& currency, int value)
{
    reportBonus(currency, value, "consecutive_daily_bonus", "", "", currentStatsContext().dailyBonusDay);
}

// The temporary context lasts until the call returns, so the reference to its event stays valid
// throughout.
void StatsController::specialEventsStat(const std::string& action, const Value& completed)
{
    reportSpecialEvent(action, completed, currentStatsContext().endlessLevels);
}

// The caller supplies the event, which therefore need not be the one in the current context. An
// empty id means that there is no event to report.
void StatsController::liveOpsSpecialEventsStat(const std::string& action, const Value& completed,
                                               const StatsContext::SpecialEvent& liveOp)
{
    if (!liveOp.id.empty())
        reportSpecialEvent(action, completed, liveOp);
}

void StatsController::merchantSpecialEventsStat(const std::string& action, const Value& completed)
{
    reportSpecialEvent(action, completed, currentStatsContext().merchant);
}

// Common path for endless levels, live events and the merchant, which differ only in the event
// passed. An event without an end time sends none as its expiry.
void StatsController::reportSpecialEvent(const std::string& action, const Value& completed,
                                         const StatsContext::SpecialEvent& event)
{
    report("special_events", Value::record({{"server", false},
                                            {"action", action},
                                            {"reason", ""},
                                            {"event_type", event.type},
                                            {"event_id", event.id},
                                            {"completed", completed},
                                            {"expiry_timestamp", event.endTime ? Value(*event.endTime) : Value()},
                                            {"total_levels", event.levels},
                                            {"num_levels_left", event.levelsLeft},
                                            {"set_num", event.setNo}}));
}

// The friends are sent as JSON text together with their number. The report is queued and leaves
// with the next batch.
void StatsController::viralStat(const std::string& payload, const Value& friends, int levelNo)
{
    const Value info = Value::record({{"friend_num", friends.size()}, {"friend_list", friends}});
    report("viral",
           Value::record({{"level_id", levelNo}, {"payload", payload}, {"additional_data", Json::write(info)}}), false);
}

// Static, because it works on the cross promotion controller and not on the one in use for the
// game. Session id and endpoints are that controller's own, so without an init endpoint there the
// report is dropped.
void StatsController::xPromoStat(const std::string& destGame, const std::string& slot)
{
    StatsController& service = Context::xPromoStatsController();
    service.report("xpromo_stats", Value::record({{"session_hash", service.sessionId()},
                                                  {"src_game", GameSettings::GAME_NAME},
                                                  {"src_platform", "mobile"},
                                                  {"src_slot", slot},
                                                  {"dst_game", destGame},
                                                  {"dst_platform", "mobile"}}));
}
