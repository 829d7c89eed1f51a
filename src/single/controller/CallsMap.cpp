/*
 * Sends the game's reports and requests to the server and takes the player through login and
 * logout with the social network. Reports pass through `report`, while requests with an answer go
 * to `callAPI` along with their callbacks. `startFacebookAPI` has to run first, since it registers
 * the handlers for the network's events. A login then runs through `onLoggedIn` and `doLogin` to
 * `finalizeLogin`, with a merge in between if the player was a guest. `_explicitLogin` and
 * `_previousGuestId` carry state between these steps, which may be separated by an answer from
 * outside.
 */
#include "controller/CallsMap.h"

#include "controller/Context.h"
#include "controller/FunnelController.h"
#include "controller/LoadController.h"
#include "controller/SetupMap.h"
#include "controller/StatsController.h"
#include "events/OpenPanelEvent.h"
#include "events/UserEvent.h"
#include "managers/StorageManager.h"
#include "model/UserModel.h"
#include "native/AppRating.h"
#include "native/Browser.h"
#include "net/HttpRequest.h"
#include "service/ServiceCaller.h"
#include "time/Clock.h"
#include "utils/DeviceUtil.h"
#include "utils/LogUtil.h"

std::string CallsMap::platformId()
{
    return DeviceUtil::IS_AMAZON ? "aws" : DeviceUtil::getPlatform();
}

void CallsMap::report(const char* endpoint, std::initializer_list<std::pair<std::string_view, Value>> params)
{
    // The platform goes in before the parameters, so the `platform` that `rateGame` passes is set
    // after this one, under the same name.
    Value body = Value::record({{"platform", platformId()}});
    for (const auto& [name, value] : params)
        body.set(name, value);
    ServiceCaller::current().postAPI(endpoint, body);
}

void CallsMap::initGame(const Owner& owner, OnAnswer onAnswer, OnError onError)
{
    const DeviceUtil::PlatformInfo device = DeviceUtil::getPlatformInfo();
    ServiceCaller::current().callAPI(owner, "single/initGame",
                                     Value::record({{"token", UserModel::current().token()},
                                                    {"ver", SetupMap::VERSION},
                                                    {"platform", platformId()},
                                                    {"os", device.os},
                                                    {"manufacturer", device.manufacturer},
                                                    {"model", device.model}}),
                                     std::move(onAnswer), std::move(onError));
}

// The token in the body is the one that the user model holds now, so `doLogin` has to set the new
// account's token before it calls this. The guest is named only by `guestId`.
void CallsMap::mergeGuestToFB(const std::string& guestId, OnAnswer onAnswer, OnError onError)
{
    ServiceCaller::current().callAPI(
        *this, "single/mergeGuestToFb",
        Value::record({{"guestId", guestId}, {"token", UserModel::current().token()}, {"platform", platformId()}}),
        std::move(onAnswer), std::move(onError));
}

void CallsMap::rateGame(const std::string& platform)
{
    // The report below is sent whether or not the device can ask.
    if (AppRating::current().isSupported())
        AppRating::current().ask();
    report("rateGame", {{"platform", platform}});
}

void CallsMap::saveUserData(const LevelResult& result)
{
    report("single/saveUserData", {{"levelNo", result.levelNo},
                                   {"score", result.score},
                                   {"stars", result.stars},
                                   {"fails", result.isFails},
                                   {"fuuu", result.isFuuu},
                                   {"boosters_used", result.boosters_used},
                                   {"difficulty", result.difficulty},
                                   {"rig_mode", result.rigMode},
                                   {"ttf", result.ttf}});
}

void CallsMap::gotoURL(const std::string& url)
{
    Browser::current().open(url);
}

void CallsMap::contactUs(const std::string& userName, const std::string& userId)
{
    const DeviceUtil::PlatformInfo device = DeviceUtil::getPlatformInfo();
    // Names and device models may contain spaces or `&`, which would break the query of the mail
    // link, so the subject is encoded as a whole.
    const std::string subject = "Mobile App feedback from " + userName + " (" + userId + ") [" + device.os + ", " +
                                device.manufacturer + " " + device.model + "]";
    gotoURL("mailto:" + Context::config()["CONTACT_US_MAIL"].text() + "?subject=" + HttpRequest::encode(subject));
}

// ---- the social network

void CallsMap::startFacebookAPI()
{
    SocialLogin& network = SocialLogin::current();
    if (!network.isSupported())
        return;
    network.start();
    // A token that is already there goes straight to the user model, without the user id, events
    // and reload that `doLogin` brings.
    if (const auto token = network.accessToken())
        UserModel::current().setToken(token->text);
    listen(network, SocialLogin::Event::LOGIN, &CallsMap::onLoggedIn);
    listen(network, SocialLogin::Event::LOGIN_CANCELLED, &CallsMap::onLoggedFailed);
    listen(network, SocialLogin::Event::LOGIN_FAILED, &CallsMap::onLoggedFailed);
    listen(network, SocialLogin::Event::PROFILE_CHANGED, &CallsMap::onProfileChanged);
}

bool CallsMap::isFacebookAuthenticated()
{
    const SocialLogin& network = SocialLogin::current();
    if (!network.isSupported())
        return false;
    const auto token = network.accessToken();
    // An access token counts only while its expiry lies ahead: one that expires at 1000 no longer
    // counts at 1000. The authentication token is accepted without a look at the time.
    return (token && token->expires > Clock::current().unixTime()) || network.authenticationToken();
}

void CallsMap::loginUser()
{
    _dispatcher.send(OpenPanelEvent::FB_CONNECTING_PANEL);
    // Set before either branch, since `onLoggedIn` can run at once and `finalizeLogin` clears the
    // flag again.
    _explicitLogin = true;
    SocialLogin& network = SocialLogin::current();
    if (!network.isSupported())
        return;
    if (isFacebookAuthenticated())
        onLoggedIn({});
    else
        network.logIn(SetupMap::FACEBOOK_PERMISSIONS_FB);
}

void CallsMap::logoutUser()
{
    // Set before `logOut`, so that `onLoggedOut` finds it even if the network reports the lost
    // profile during the call. It then announces the logout instead of reloading.
    _explicitLogin = true;
    if (SocialLogin::current().isSupported())
        SocialLogin::current().logOut();
}

void CallsMap::onLoggedIn(const SocialLogin::Event& event)
{
    const SocialLogin& network = SocialLogin::current();
    if (const auto token = network.accessToken())
        return doLogin(token->userId, token->text);
    // The profile is empty when `loginUser` calls this directly with a blank event. The stored
    // active user then stands in for it, as only the access token is asked for a user id here.
    const std::string& user = event.profile.id;
    if (const auto limited = network.authenticationToken())
        doLogin(user.empty() ? StorageManager::current().activeUser() : user, limited->text);
}

void CallsMap::doLogin(const std::string& userId, const std::string& token)
{
    UserModel& user = UserModel::current();
    // The old id and the guest state are read before the model changes: the merge needs the
    // guest's id, and `onMergeFailed` puts it back.
    _previousGuestId = user.userId();
    const bool wasGuest = Context::isRegisteredGuest();
    user.setUserId(userId);
    user.setToken(token);
    if (SetupMap::FIRST_RUN)
        FunnelController::funnel(FunnelController::FUNNEL_LOGGED_WITH_FB);
    if (!wasGuest)
        return finalizeLogin();
    mergeGuestToFB(
        _previousGuestId,
        [this](const Value&) {
            if (SetupMap::FIRST_RUN)
                FunnelController::funnel(FunnelController::FUNNEL_MERGED_GUEST_TO_FB);
            finalizeLogin(true);
        },
        [this] { onMergeFailed(); });
    // Sent as soon as the merge has been requested, without waiting for its outcome.
    StatsController::current().mobileMergeStat(_previousGuestId);
}

void CallsMap::onMergeFailed()
{
    const Value report = Value::record({{"type", "Merge Error"}});
    LogUtil::logRemotely(report);
    StatsController::current().debugTrace(report);
    // The guest's id has to be back before `onLoggedFailed` sends its event, or listeners would
    // still see the account whose merge failed.
    UserModel::current().setUserId(_previousGuestId);
    onLoggedFailed();
}

void CallsMap::finalizeLogin(bool reloadData)
{
    // Cleared before the event and the load, so that a profile lost later is not taken for a
    // logout that the player asked for.
    _explicitLogin = false;
    _dispatcher.send(UserEvent::USER_LOGIN);
    LoadController::current().loadInitEndpoint(reloadData);
}

void CallsMap::onLoggedFailed()
{
    // The failure is counted only if the click that began the login was counted before.
    if (FunnelController::hasSentFunnel(FunnelController::FUNNEL_FB_LOGIN_CLICK))
        FunnelController::funnel(FunnelController::FUNNEL_FB_LOGIN_FAILURE_CLICK);
    _dispatcher.send(UserEvent::USER_LOGIN_FAILED);
    onLoggedOut();
}

void CallsMap::onProfileChanged(const SocialLogin::Event& event)
{
    // Only the step from a profile to none is a logout. From id "12" to no id counts; a first
    // profile, or a change from "12" to "15", does not.
    if (!event.oldProfile.id.empty() && event.profile.id.empty())
        onLoggedOut();
}

void CallsMap::onLoggedOut()
{
    UserModel::current().setToken("");
    // Reads and clears the flag in one step, so one request by the player leads to one
    // `USER_LOGOUT`. A login that the player started and that failed ends here too, after
    // `USER_LOGIN_FAILED`. Otherwise the data is loaded again, except for a registered guest.
    if (std::exchange(_explicitLogin, false))
        _dispatcher.send(UserEvent::USER_LOGOUT);
    else if (!Context::isRegisteredGuest())
        LoadController::current().loadInitEndpoint();
}
