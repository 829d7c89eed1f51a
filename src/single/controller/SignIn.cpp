#include "controller/SignIn.h"

#include "controller/AutoPopController.h"
#include "controller/CallsMap.h"
#include "controller/Context.h"
#include "controller/FunnelController.h"
#include "controller/LoadController.h"
#include "controller/ScreensMap.h"
#include "controller/SetupMap.h"
#include "controller/StatsController.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "events/UserEvent.h"
#include "managers/ScreensManager.h"
#include "managers/StorageManager.h"
#include "model/Awards.h"
#include "model/FriendsModel.h"
#include "model/HelpersModel.h"
#include "model/UserModel.h"
#include "systems/store/UncheckedPurchases.h"
#include "time/Clock.h"
#include "utils/LogUtil.h"

SignIn::SignIn(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(StorageManager::current(), StorageManager::Player::BEGINS, &SignIn::onPlayer);
}

/// Nobody goes by another one's login, or hears of his bonus.
void SignIn::onPlayer()
{
    const std::string player = UserModel::userId();
    UserModel::current().setToken(_login.userId == player ? _login.token : "");
    if (_bonusOwner != player)
        _bonus = 0;
}

void SignIn::startFacebookAPI()
{
    SocialLogin& network = SocialLogin::current();
    if (!network.isSupported())
        return;
    network.start();
    if (const auto token = network.accessToken())
        _login = {token->userId, token->text};
    onPlayer();
    listen(network, SocialLogin::Event::LOGIN, &SignIn::onLogin);
    listen(network, SocialLogin::Event::LOGIN_CANCELLED, &SignIn::onCancelled);
    listen(network, SocialLogin::Event::LOGIN_FAILED, &SignIn::onLoggedFailed);
    listen(network, SocialLogin::Event::PROFILE_CHANGED, &SignIn::onProfileChanged);
    listen(_dispatcher, UserEvent::LOGIN_LEFT, &SignIn::onLoginLeft);
    listen(_dispatcher, UserEvent::USER_LOADED, &SignIn::showBonus);
    listen(_dispatcher, ScreenEvent::LOADING_HIDED, &SignIn::showBonus);
}

bool SignIn::isFacebookAuthenticated()
{
    const SocialLogin& network = SocialLogin::current();
    if (!network.isSupported())
        return false;
    const auto token = network.accessToken();
    return (token && token->expires > Clock::current().unixTime()) || network.authenticationToken();
}

void SignIn::loginUser()
{
    _dispatcher.send(OpenPanelEvent::FB_CONNECTING_PANEL);
    _explicitLogin = true;
    SocialLogin& network = SocialLogin::current();
    if (!network.isSupported())
        return;
    if (isFacebookAuthenticated())
        return onLoggedIn();
    _isAwaited = true;
    network.logIn(SetupMap::FACEBOOK_PERMISSIONS_FB);
}

void SignIn::logoutUser()
{
    _explicitLogin = true;
    if (SocialLogin::current().isSupported())
        SocialLogin::current().logOut();
}

void SignIn::forcedLogin()
{
    if (isFacebookAuthenticated() && (!Context::isRegisteredGuest() || isMergeOpen()))
        return onLoggedIn();
    forgetMerge(); // nobody is there any more to whom the guest could move
    _dispatcher.send(UserEvent::ASK_PLAYER);
}

/// Whoever has left the sign-in may be in the middle of a level. If he has signed in again since, both windows of the
/// network tell the same.
void SignIn::onLogin()
{
    if (std::exchange(_isAwaited, false))
        onLoggedIn();
    else if (SocialLogin::current().profile().id != _login.userId)
        logoutUser();
}

void SignIn::onLoggedIn()
{
    const SocialLogin& network = SocialLogin::current();
    if (const auto token = network.accessToken())
        doLogin({token->userId, token->text});
    else if (const auto limited = network.authenticationToken())
        doLogin({network.profile().id, limited->text});
}

void SignIn::doLogin(const Login& login)
{
    if (SetupMap::FIRST_RUN)
        FunnelController::funnel(FunnelController::FUNNEL_LOGGED_WITH_FB);
    _login = login;
    if (Context::isRegisteredGuest())
        return mergeGuestToFB(UserModel::userId(), login);
    if (!isKnown(login.userId))
        return meet(login);
    if (login.userId != UserModel::userId())
        Awards::leaveNone();
    StorageManager::current().setActiveUser(login.userId);
    finalizeLogin();
}

/// Has played on this device, and goes on with what there is until the server has told of him.
bool SignIn::isKnown(const std::string& userId)
{
    return StorageManager::current().data()["users"][userId].has("userData");
}

/// The game stays with who played before until the server has told of the newcomer.
void SignIn::meet(const Login& login)
{
    if (_wait)
        return;
    _wait = std::make_unique<Owner>();
    askRecord(login, [this](const Value& record) {
        const auto ended = std::move(_wait);
        if (record.isNone())
            return onLoggedFailed();
        finalizeLogin(false, record);
    });
}

/// None when there is no answer.
void SignIn::askRecord(const Login& login, std::function<void(const Value& record)> then)
{
    ServiceCaller::current().ask(*_wait, login.userId, CallsMap::aliasOf("single/initGame"),
                                 CallsMap::aboutDevice(login.token),
                                 [login, then = std::move(then)](const ServiceCaller::Answer& answer) {
                                     const bool isOwn = answer.value["userData"]["userId"] == login.userId;
                                     then(answer.isGood() && isOwn ? answer.value : Value());
                                 });
}

/// Or else the next start would take up the login. A guest stays one, whatever the server has done by now.
void SignIn::onLoginLeft()
{
    _isAwaited = false;
    if (!std::exchange(_wait, nullptr))
        return;
    forgetMerge();
    ServiceCaller::current().hold(false);
    logoutUser();
}

// ---- a guest's progress moves into the account

constexpr const char* MERGING_WITH = "mergingWith"; // in the guest's record

bool SignIn::isMergeOpen()
{
    return static_cast<bool>(StorageManager::current().getUserData()[MERGING_WITH]);
}

void SignIn::forgetMerge()
{
    StorageManager::current().getUserData().remove(MERGING_WITH);
    StorageManager::current().flushData();
}

/// The guest stays the player until the server has answered. What the guest does meanwhile is reported afterwards, by
/// the account or, if nothing came of it, by the guest.
void SignIn::mergeGuestToFB(const std::string& guestId, const Login& login)
{
    if (_wait)
        return;
    _wait = std::make_unique<Owner>();
    const bool isNew = !isMergeOpen();
    StorageManager::current().getUserData().set(MERGING_WITH, login.userId);
    StorageManager::current().flushData();
    const auto ask = [this, guestId, login, isNew] {
        if (isNew && !Context::isOnline())
            forgetMerge(); // the server will not hear of it
        ServiceCaller& caller = ServiceCaller::current();
        caller.hold(true);
        const Value request =
            Value::record({{"guestId", guestId}, {"token", login.token}, {"platform", CallsMap::platformId()}});
        if (const std::string secret = caller.secretOf(guestId); !secret.empty())
            request.set("guestSecret", secret);
        caller.ask(*_wait, login.userId, "single/mergeGuestToFb", request,
                   [this, guestId, login](const ServiceCaller::Answer& answer) { onMergeEnd(guestId, login, answer); });
    };
    ServiceCaller::current().executePostsFromDisk(
        *_wait, [ask](const Value&) { ask(); }, ask);
}

/// Whoever is new here begins when the server has told of him, too.
void SignIn::onMergeEnd(const std::string& guestId, const Login& login, const ServiceCaller::Answer& answer)
{
    if (answer.isRefused() || answer.value == Value(false))
        forgetMerge(); // or else it is asked again
    if (!answer.isGood())
        return onMergeFailed();
    const auto bonus = static_cast<int>(answer.value["bonus"].whole());
    if (isKnown(login.userId))
        return moveIn(guestId, login, bonus);
    askRecord(login, [this, guestId, login, bonus](const Value& record) {
        if (record.isNone())
            return onMergeFailed();
        moveIn(guestId, login, bonus, record);
    });
}

void SignIn::moveIn(const std::string& guestId, const Login& login, int bonus, const Value& record)
{
    const auto ended = std::move(_wait);
    if (UserModel::userId() != guestId) // an earlier answer has given him another name meanwhile
        return mergeGuestToFB(UserModel::userId(), login);
    forgetMerge();
    takeOver(guestId, login.userId);
    if (!record.isNone()) // or else the next start knows the guest's, if the game ends now
        StorageManager::current().getUserData().set("userData", record["userData"]);
    _bonus = bonus;
    _bonusOwner = login.userId;
    ServiceCaller::current().hold(false);
    StatsController::current().mobileMergeStat(guestId);
    if (SetupMap::FIRST_RUN)
        FunnelController::funnel(FunnelController::FUNNEL_MERGED_GUEST_TO_FB);
    finalizeLogin(true, record);
}

/// Until the server has told of the account, the device goes on with what it knows of it, or else with the guest's
/// record.
void SignIn::takeOver(const std::string& guestId, const std::string& userId)
{
    ServiceCaller::current().moveCalls(guestId, userId);
    UncheckedPurchases::move(guestId, userId);
    StorageManager& storage = StorageManager::current();
    const Value guest = storage.getUserData(guestId), account = storage.getUserData(userId);
    if (!account.has("userData"))
        for (const auto [key, value] : guest.members())
            if (!account.has(key))
                account.set(key, value.copy());
    storage.setActiveUser(userId);
}

void SignIn::beginAnew(const std::string& userId)
{
    constexpr const char* NOBODY = StorageManager::UNIDENTIFIED_ACCOUNT;
    UncheckedPurchases::move(userId, NOBODY); // out of the record that is forgotten
    ServiceCaller::current().forgetPlayer(userId);
    UncheckedPurchases::move(NOBODY, userId);
}

/// On the map, once they have come with his record and nothing else is open. Before the first level a story and lessons
/// come first.
void SignIn::showBonus()
{
    UserModel& user = UserModel::current();
    if (_bonus <= 0 || (!LoadController::IS_ENDPOINT_INITED && user.untoldCoins(UserModel::WELCOME) == 0))
        return;
    user.holdBackUntilTold(UserModel::WELCOME, _bonus);
    if (ScreensManager::current().currentScreenName() == ScreensMap::MAP_SCREEN)
        AutoPopController::current().showPanelLast(
            [this] { return _bonus > 0; },
            [this] {
                UserModel::current().tellOfCoins(UserModel::WELCOME);
                _dispatcher.send(OpenAlertEvent::AWARD_COIN_ALERT, {.initObj = {.amount = std::exchange(_bonus, 0)}});
            });
}

void SignIn::onMergeFailed()
{
    const auto ended = std::move(_wait);
    ServiceCaller::current().hold(false);
    const Value report = Value::record({{"type", "Merge Error"}});
    LogUtil::logRemotely(report);
    StatsController::current().debugTrace(report);
    onLoggedFailed();
}

void SignIn::finalizeLogin(bool reloadData, const Value& answer)
{
    _explicitLogin = false;
    _dispatcher.send(UserEvent::USER_LOGIN);
    _dispatcher.send(UserEvent::ASK_PLAYER, {.clearsGameData = reloadData, .answer = answer});
}

/// Which is no failure to tell of.
void SignIn::onCancelled()
{
    _dispatcher.send(UserEvent::LOGIN_CANCELLED);
    onLoggedFailed();
}

/// The network may have let the player in already, which the next start would take up.
void SignIn::onLoggedFailed()
{
    if (FunnelController::hasSentFunnel(FunnelController::FUNNEL_FB_LOGIN_CLICK))
        FunnelController::funnel(FunnelController::FUNNEL_FB_LOGIN_FAILURE_CLICK);
    _dispatcher.send(UserEvent::USER_LOGIN_FAILED);
    if (isFacebookAuthenticated() && !isMergeOpen())
        SocialLogin::current().logOut();
    else
        onLoggedOut();
}

void SignIn::endLogin(const std::string& token)
{
    if (_isAwaited || token != UserModel::current().token())
        return;
    _login = {};
    onPlayer();
    SocialLogin::current().logOut();
}

void SignIn::onProfileChanged(const SocialLogin::Event& event)
{
    const bool hasEnded = _login.userId.empty() && !_explicitLogin; // `endLogin` has told all already
    if (!event.oldProfile.id.empty() && event.profile.id.empty() && !hasEnded)
        onLoggedOut();
}

void SignIn::onLoggedOut()
{
    _login = {};
    onPlayer();
    FriendsModel::current().clearAllFriends();
    HelpersModel::current().clearMessages();
    if (std::exchange(_explicitLogin, false))
        _dispatcher.send(UserEvent::USER_LOGOUT);
    else
        _dispatcher.send(UserEvent::ASK_PLAYER, {.isFirst = Context::isRegisteredGuest()});
}
