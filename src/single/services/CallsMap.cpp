/*
 * Turns each action of the game into an endpoint name and a record of parameters for
 * `ServiceCaller`. Reports go into the call queue through `queueCall` and its variants, whose
 * callers get no answer. Requests mostly go through `ask`, which repeats them until they are
 * answered or, given an `onError`, sends them once after the queue. `initGame` uses
 * `callAPIForPlayer` instead, since it may need a second try without the token. User id and token
 * are read while a body is built, so a waiting call keeps the values of that moment.
 */
#include "services/CallsMap.h"

#include "codec/Hash.h"
#include "codec/Json.h"
#include "native/AppRating.h"
#include "native/Browser.h"
#include "net/HttpRequest.h"
#include "services/Context.h"
#include "services/GameSettings.h"
#include "utils/DeviceUtil.h"

std::string CallsMap::platformId()
{
    return DeviceUtil::IS_AMAZON ? "aws" : DeviceUtil::getPlatform();
}

/// The server accepts both the plain name and this hash of it.
std::string CallsMap::endpointAlias(const std::string& endpoint)
{
    constexpr size_t ALIAS_LENGTH = 8;
    // Eight hexadecimal digits cover the first 4 of the 16 bytes of the MD5 sum. While
    // `USE_ENDPOINT_ALIASES` is false, the name is returned unchanged.
    return USE_ENDPOINT_ALIASES ? Hash::hex(Hash::md5(endpoint)).substr(0, ALIAS_LENGTH) : endpoint;
}

Value CallsMap::createBody(Params params)
{
    const Value body = Value::record({{"platform", platformId()}});
    // The parameters are set after the default, so one that is named `platform` takes its place,
    // as in `rateGame`.
    for (const auto& [name, value] : params)
        body.set(name, value);
    return body;
}

void CallsMap::queueCall(const char* endpoint, Params params, bool postpone)
{
    ServiceCaller::current().postAPI(endpoint, createBody(params), postpone);
}

// Passes the body on as it is: unlike `queueCall`, it adds no `platform`.
void CallsMap::queueCallWithBody(const char* endpoint, const Value& body)
{
    ServiceCaller::current().postAPI(endpoint, body);
}

void CallsMap::queueCallWithVersion(const char* endpoint, Params params, bool postpone)
{
    const Value body = createBody(params);
    body.set("ver", GameSettings::VERSION);
    ServiceCaller::current().postAPI(endpoint, body, postpone);
}

/// Sends the queued calls first, so that the server knows of the coins that it has to take. Fails if another player has
/// signed in before the queue was sent.
void CallsMap::ask(const Owner& owner, const std::string& endpoint, const Value& body, OnAnswer onAnswer,
                   OnError onError)
{
    ServiceCaller& caller = ServiceCaller::current();
    // Without an `onError`, the request starts right here, with neither the wait for the queue nor
    // the check of the player below.
    if (!onError)
        return caller.callAPIUntilAnswered(owner, endpointAlias(endpoint), body, std::move(onAnswer));
    // Can run after `ask` has returned, so it copies the endpoint, the callbacks and the user id
    // of this moment. `owner` is only referenced and must still exist then. The player is compared
    // just before sending, because the body may hold the data of the one who was active when it
    // was built.
    const auto send = [&caller, &owner, endpoint, body, onAnswer, onError, player = Context::userId()] {
        if (player == Context::userId())
            caller.callAPI(owner, endpointAlias(endpoint), body, onAnswer, onError);
        else
            onError();
    };
    // `send` serves as both callbacks, so a queue that could not be sent does not stop the
    // request.
    caller.executePostsFromDisk(
        owner, [send](const Value&) { send(); }, send);
}

/// If the server refuses the token of a sign-in that has expired, asks again without it. The server then identifies the
/// player by the secret that the device stores, and the player is signed out.
void CallsMap::initGame(const Owner& owner, OnAnswer onAnswer, OnError onError)
{
    // Both are copied once, so that the second try is for the same player and `discardLogin` gets
    // the very token that was refused.
    const std::string user = Context::userId(), token = Context::token();
    const auto ask = [&owner, user](const std::string& login, std::function<void(const ServiceCaller::Answer&)> onEnd) {
        ServiceCaller::current().callAPIForPlayer(owner, user, endpointAlias("single/initGame"), initGameParams(login),
                                                  std::move(onEnd));
    };
    // There are three outcomes: success goes to `onAnswer`; a refused token leads to one more
    // request with an empty token; anything else goes to `onError`. If the token was empty from
    // the start, a second request would be the same as the first, so it is not made.
    ask(token, [this, ask, token, onAnswer, onError](const ServiceCaller::Answer& answer) {
        if (answer.isSuccess())
            onAnswer(answer.value);
        else if (token.empty() || !answer.isOfUnknownPlayer())
            onError();
        else
            ask("", [this, token, onAnswer, onError](const ServiceCaller::Answer& other) {
                if (!other.isSuccess())
                    return onError();
                // The login is dropped only after the request without a token has succeeded. If
                // that fails too, for example because the connection broke, the login is kept.
                // `onAnswer` comes last, so its code starts after the login was discarded.
                discardLogin(token);
                onAnswer(other.value);
            });
    });
}

Value CallsMap::initGameParams(const std::string& token)
{
    const DeviceUtil::PlatformInfo device = DeviceUtil::getPlatformInfo();
    return createBody({{"token", token},
                       {"ver", GameSettings::VERSION},
                       {"os", device.os},
                       {"manufacturer", device.manufacturer},
                       {"model", device.model}});
}

void CallsMap::rateGame(const std::string& platform)
{
    if (AppRating::current().isSupported())
        AppRating::current().ask();
    // Reported even where the system has no rating dialog. The platform given here replaces the
    // one from `platformId`.
    queueCall("rateGame", {{"platform", platform}});
}

void CallsMap::saveUserData(const LevelResult& result)
{
    // `fails` carries the flag `isLost` of this one result, not a count.
    queueCall("single/saveUserData", {{"levelNo", result.levelNo},
                                      {"score", result.score},
                                      {"stars", result.stars},
                                      {"fails", result.isLost},
                                      {"fuuu", result.isFuuu},
                                      {"boosters_used", result.boosters_used},
                                      {"difficulty", result.difficulty},
                                      {"rig_mode", result.rigMode},
                                      {"ttf", result.ttf}});
}

void CallsMap::awardActiveTimeBonus(const Owner& owner, OnAnswer onAnswer, OnError onError)
{
    ask(owner, "awardActiveTimeBonus", {}, std::move(onAnswer), std::move(onError));
}

void CallsMap::getLives(const Owner& owner, OnAnswer onAnswer)
{
    ask(owner, "single/getLives", createBody({}), std::move(onAnswer));
}

void CallsMap::buyLives(const Owner& owner, const std::string& packageId, int price, const std::string& order,
                        OnAnswer onAnswer, OnError onError)
{
    // With an `onError` the purchase is sent only once. A caller that tries again should pass the
    // same `order`, since the server subtracts the price once for each.
    ask(owner, "single/buyLives", createBody({{"package_id", packageId}, {"price", price}, {"order", order}}),
        std::move(onAnswer), std::move(onError));
}

void CallsMap::acceptGift(const std::string& helper, const std::string& requestId)
{
    // The booster is postponed to the next batch, and the deletion queued right after it is not,
    // so the message is not reported as deleted ahead of the booster.
    queueCall("addHelper", {{"helper", helper}}, true);
    queueCall("deleteMessages", {{"requests", Value::list({requestId})}});
}

void CallsMap::removeItem(const std::vector<std::string>& items)
{
    const Value names = Value::list();
    for (const std::string& item : items)
        names.add(item);
    // An empty `items` still queues a call, with an empty list, and a name that occurs twice is
    // sent twice.
    queueCall("removeItem", {{"item_list", names}});
}

void CallsMap::liveOpsStartEvent(const Owner& owner, int eventId, OnAnswer onAnswer)
{
    ask(owner, "liveOpsStartEvent", createBody({{"eventId", eventId}, {"ver", GameSettings::VERSION}}),
        std::move(onAnswer));
}

void CallsMap::liveOpsSaveData(int eventId, int eventStep, bool isWon, bool isFuuu)
{
    queueCallWithVersion(
        "LiveOpsSaveData",
        {{"eventId", eventId}, {"eventStep", eventStep}, {"success", isWon}, {"fuuu", isFuuu ? 1 : 0}});
}

void CallsMap::getLiveOps(const Owner& owner, OnAnswer onAnswer)
{
    // Uses `postAPI` like the reports, but with a callback. `queueCallWithVersion` can't take one,
    // so `ver` is added here.
    ServiceCaller::current().postAPI(owner, "GetLiveOps", createBody({{"ver", GameSettings::VERSION}}),
                                     std::move(onAnswer));
}

void CallsMap::liveOpsAddLife(int eventId, int amount, int unlimitedFor, bool isExtra)
{
    // A duration takes precedence over an amount: with `amount` 3 and `unlimitedFor` 600, only the
    // 600 seconds are sent; with `unlimitedFor` 0, only the amount 3.
    if (unlimitedFor > 0)
        queueCallWithVersion("LiveOpsAddLife",
                             {{"eventId", eventId}, {"unlimitedFor", unlimitedFor}, {"extra_lives_award", isExtra}});
    else
        queueCallWithVersion("LiveOpsAddLife",
                             {{"eventId", eventId}, {"amount", amount}, {"extra_lives_award", isExtra}});
}

void CallsMap::completeEndGame(int seed, int level, const Value& awards, bool isSetComplete)
{
    queueCallWithBody(
        "single/completeEndGame",
        Value::record(
            {{"seed", seed}, {"end_game_level", level}, {"awards_data", awards}, {"set_complete", isSetComplete}}));
}

void CallsMap::setEndGameExpire(const Owner& owner, int levelsLeft, OnAnswer onAnswer)
{
    ServiceCaller::current().postAPI(owner, "single/setEndGameExpire",
                                     Value::record({{"levels_remaining", levelsLeft}}), std::move(onAnswer));
}

void CallsMap::verifyPayment(const Owner& owner, const Payment& payment, OnAnswer onAnswer)
{
    const bool isApple = DeviceUtil::getPlatform() == "iOS";
    // The endpoint follows from the device, but `platform` in the body comes from the payment.
    // Fields that the caller left out are sent as empty strings.
    ask(owner, isApple ? "verifyInAppPayment" : "verifyPayment",
        Value::record({{"packageId", payment.packageId},
                       {"orderId", payment.orderId},
                       {"receipt", payment.receipt},
                       {"signature", payment.signature},
                       {"currency", payment.currency},
                       {"platform", payment.platform},
                       {"isGuest", Context::isRegisteredGuest()},
                       {"sandbox", *GameSettings::DEBUG}}),
        std::move(onAnswer));
}

void CallsMap::getProgressiveSaleConfig(const Owner& owner, OnAnswer onAnswer)
{
    ask(owner, "getProgressiveSaleConfig", createBody({{"userId", Context::userId()}, {"token", Context::token()}}),
        std::move(onAnswer));
}

void CallsMap::notifyProgressiveSaleShow(const Owner& owner, const std::string& saleId, OnAnswer onAnswer)
{
    ask(owner, "showProgressiveSale",
        createBody({{"saleId", saleId}, {"userId", Context::userId()}, {"token", Context::token()}}),
        std::move(onAnswer));
}

void CallsMap::disableProgressiveSale(const std::string& saleId)
{
    queueCall("disableProgressiveSale",
              {{"saleId", Value(saleId).integer()}, {"userId", Context::userId()}, {"token", Context::token()}});
}

void CallsMap::spinSlots(const Owner& owner, bool isPaid, const Value& dayReward, OnAnswer onAnswer, OnError onError)
{
    // Passing `onError` makes this a single request after the queue, so a spin is not repeated by
    // itself when its answer is lost.
    ask(owner, "single/sequentialDailyBonus",
        createBody({{"paid", isPaid}, {"awards", dayReward}, {"token", Context::token()}}), std::move(onAnswer),
        std::move(onError));
}

void CallsMap::sendGift(const Value& friends, const std::string& gift)
{
    // `dst_users` and `payload` are JSON texts inside the body, not nested values. `sendLives`
    // passes its list of friends directly.
    queueCallWithBody("sendGift",
                      Value::record({{"src_user_id", Context::userId()},
                                     {"dst_users", Json::write(friends)},
                                     {"payload", Json::write(Value::record({{"gift", gift}, {"qty", 1}}))}}));
}

void CallsMap::sendLives(const Value& friends)
{
    queueCall("single/sendLives", {{"sendFriends", friends}, {"token", Context::token()}});
}

void CallsMap::gotoURL(const std::string& url)
{
    Browser::current().open(url);
}

void CallsMap::contactUs(const std::string& userName, const std::string& userId)
{
    const DeviceUtil::PlatformInfo device = DeviceUtil::getPlatformInfo();
    const std::string subject = "Mobile App feedback from " + userName + " (" + userId + ") [" + device.os + ", " +
                                device.manufacturer + " " + device.model + "]";
    // The subject has to be encoded, because it contains spaces and brackets, and a `&` or `#` in
    // the user name would cut it short.
    gotoURL("mailto:" + Context::config()["CONTACT_US_MAIL"].text() + "?subject=" + HttpRequest::urlEncode(subject));
}
