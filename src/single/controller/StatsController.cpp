/*
 * Collects reports in the `awsStats` list of the player's store and posts the whole list in one
 * request. The specific reports build a record and pass it to `addStatsEvent`, which adds the
 * common fields and queues it; `sendStatsEvents` empties the queue when there is a network. Both
 * do nothing unless `isOn` holds, so the endpoints have to be set before the first report.
 */
#include "controller/StatsController.h"

#include "codec/Hash.h"
#include "codec/Json.h"
#include "controller/Context.h"
#include "controller/SetupMap.h"
#include "managers/StorageManager.h"
#include "model/UserModel.h"
#include "service/ServiceCaller.h"
#include "time/Clock.h"
#include "time/Random.h"
#include "utils/DeviceUtil.h"

#include <algorithm>
#include <cctype>

namespace {

std::string md5(const std::string& text)
{
    return Hash::hex(Hash::md5(text));
}

} // namespace

StatsController::StatsController()
{
    // Drawn once for each controller, so that its reports share one `session_id`. The factor turns
    // the random fraction into a whole number with many digits, such as 0.5 into 5000000000000000.
    setStatsData("session_hash", md5(std::to_string(static_cast<int64_t>(Random::current().next() * 1e16))));
    const std::string service = SetupMap::setting("statistics"), token = SetupMap::setting("statisticsToken");
    if (!service.empty())
        initStats(service + "/getToken/" + token, service + "/postStat/" + token);
}

void StatsController::initStats(const std::string& initEndpoint, const std::string& relayEndpoint)
{
    _initEndpoint = initEndpoint;
    _relayEndpoint = relayEndpoint;
}

bool StatsController::isOn() const
{
    // The first endpoint serves as the switch. If only the relay endpoint is empty, reports are
    // still queued, but `sendStatsEvents` leaves them waiting.
    return SetupMap::SEND_STATS && !_initEndpoint.empty();
}

void StatsController::addStatsEvent(const std::string& type, const Value& data, bool sendNow)
{
    if (!isOn())
        return;
    // The common fields are written into the caller's record despite the const reference, and
    // replace fields of the same name. Each call therefore needs a record of its own.
    data.set("uid", UserModel::current().userId());
    data.set("type", type);
    data.set("timestamp", Clock::current().unixTime() / 1000);
    data.set("session_id", sessionId());
    data.set("experiment_id", *SetupMap::EXPERIMENT_ID);
    // Describes the moment of the event, not of sending. A report that waited for the network
    // still arrives marked as offline.
    data.set("offline", !Context::isOnline());

    StorageManager& storage = StorageManager::current();
    const Value record = storage.getUserData();
    // The list is missing before the first report and after each sending, which sets it to none.
    if (!record["awsStats"].isList())
        record.set("awsStats", Value::list());
    record["awsStats"].add(data);
    // `sendStatsEvents` flushes the store even if it cannot send, so the new report is written out
    // on both paths.
    if (sendNow)
        sendStatsEvents();
    else
        storage.flushData();
}

void StatsController::sendStatsEvents()
{
    if (!isOn())
        return;
    StorageManager& storage = StorageManager::current();
    const Value record = storage.getUserData(), waiting = record["awsStats"];
    const bool canSend = Context::isOnline() && !_relayEndpoint.empty() && waiting.isList();
    // The queue is cleared and flushed before the request starts, so no report goes out twice,
    // even if the game ends meanwhile. `waiting` still holds the list for the request.
    if (canSend)
        record.set("awsStats", Value());
    storage.flushData();
    if (!canSend)
        return;
    const UserModel& user = UserModel::current();
    // The hash covers the token followed by the user id, in this order: token "ab" and id "7" give
    // the hash of "ab7".
    ServiceCaller::current().call(*this, HttpRequest::form(_relayEndpoint, {{"userId", user.userId()},
                                                                            {"token", user.token()},
                                                                            {"hash", md5(user.token() + user.userId())},
                                                                            {"data", Json::write(waiting)}}));
}

Value StatsController::getStatsData(const std::string& key, const Value& otherwise) const
{
    // Only a missing note yields `otherwise`; a stored 0 or false is returned as it is.
    return _notes[key].isNone() ? otherwise : _notes[key];
}

void StatsController::setRoundHash()
{
    _roundHash = md5(std::to_string(Clock::current().unixTime()) + UserModel::current().userId());
}

std::string StatsController::gameID()
{
    std::string id = std::string(SetupMap::GAME_NAME) + "_" + DeviceUtil::getPlatform();
    // `std::tolower` is undefined for negative values, which a plain char can have; hence the
    // unsigned parameter.
    std::ranges::transform(id, id.begin(), [](unsigned char c) { return std::tolower(c); });
    return id;
}

void StatsController::startOnlinePinging()
{
    const int64_t seconds = Context::config()["ONLINE_USER_PING"].whole();
    if (seconds <= 0)
        return;
    // Comes before the network check, so that an arrival without a network is at least queued. The
    // timer is started only when online.
    logOnlineUsersStat(true);
    if (!Context::isOnline())
        return;
    // Ends the earlier timer, so that a second start does not double the pings.
    _ping.stop();
    _ping = repeat(std::chrono::seconds(seconds), [this] { logOnlineUsersStat(); });
}

void StatsController::sendFunnelEvent(const std::string& event)
{
    addStatsEvent("funnel",
                  Value::record({{"app_version", SetupMap::VERSION},
                                 {"gameId", gameID()},
                                 {"step_id", event},
                                 {"subtype", "startup"},
                                 {"funnel_session_id", sessionId()},
                                 {"unique_device_id", StorageManager::current().deviceId()}}),
                  true);
}

void StatsController::debugTrace(const Value& trace)
{
    // The trace becomes a JSON text inside the record, and the queue is written as JSON again when
    // sent. The receiver has to parse it twice.
    addStatsEvent("debug_trace", Value::record({{"gameId", gameID()}, {"stack_trace", Json::write(trace)}}), true);
}

/// Who the player is to the game, and on what.
std::string StatsController::platformID()
{
    // Everyone who is not a registered guest counts as "facebook", and every system but iOS as
    // "_android". A guest on iOS gives "guest_ios".
    const std::string account = Context::isRegisteredGuest() ? "guest" : "facebook";
    return account + (DeviceUtil::getPlatform() == DeviceUtil::IOS_SYSTEM ? "_ios" : "_android");
}

void StatsController::mobileMergeStat(const std::string& guestId)
{
    // `uid` is filled in from the current player, so the guest's id has to travel in a field of
    // its own.
    addStatsEvent("mobile_merge",
                  Value::record({{"gameId", gameID()},
                                 {"guestId", guestId},
                                 {"platform", platformID()},
                                 {"unique_device_id", StorageManager::current().deviceId()},
                                 {"isGuest", false},
                                 {"app_version", SetupMap::VERSION}}),
                  true);
}

void StatsController::logOnlineUsersStat(bool initialLogin)
{
    addStatsEvent("log_online_users",
                  Value::record({{"gameId", gameID()},
                                 {"platform", platformID()},
                                 {"initialLogin", initialLogin},
                                 {"unique_device_id", StorageManager::current().deviceId()},
                                 {"app_version", SetupMap::VERSION},
                                 {"kochava_device_id", ""},
                                 {"isGuest", Context::isRegisteredGuest()}}),
                  true);
}
