#include "controller/SignIn.h"

#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "events/UserEvent.h"
#include "managers/ScreensManager.h"
#include "managers/StorageManager.h"
#include "model/UncheckedPurchases.h"
#include "model/UserModel.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/FunnelController.h"
#include "services/GameSettings.h"
#include "services/MapQueue.h"
#include "services/ScreensMap.h"
#include "services/StatsController.h"
#include "time/Clock.h"
#include "utils/LogUtil.h"

#include <algorithm>

SignIn::SignIn(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(StorageManager::current(), StorageManager::PlayerEvent::PLAYER_ACTIVATED, &SignIn::onPlayerActivated);
}

/// Called when another player is activated: he must not use the token or receive the bonus of the player before.
void SignIn::onPlayerActivated()
{
    const std::string player = UserModel::userId();
    UserModel::current().setToken(_lastLogin.userId == player ? _lastLogin.token : "");
    if (_signInBonusPlayerId != player)
        _signInBonus = 0;
}

void SignIn::startFacebookAPI()
{
    SocialLogin& network = SocialLogin::current();
    if (!network.isSupported())
        return;
    network.startSdk();
    if (const auto token = network.accessToken())
        _lastLogin = {token->userId, token->text};
    onPlayerActivated();
    listen(network, SocialLogin::Event::LOGIN, &SignIn::onSocialNetworkLogin);
    listen(network, SocialLogin::Event::LOGIN_CANCELLED, &SignIn::onLoginCancelled);
    listen(network, SocialLogin::Event::LOGIN_FAILED, &SignIn::onLoggedFailed);
    listen(network, SocialLogin::Event::PROFILE_CHANGED, &SignIn::onProfileChanged);
    listen(_dispatcher, UserEvent::LOGIN_WAIT_CANCELLED, &SignIn::onLoginWaitCancelled);
    listen(_dispatcher, UserEvent::USER_LOADED, &SignIn::showSignInBonus);
    listen(_dispatcher, ScreenEvent::LOADING_HIDED, &SignIn::showSignInBonus);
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
    _isPlayerSigningInOrOut = true;
    SocialLogin& network = SocialLogin::current();
    if (!network.isSupported())
        return;
    if (isFacebookAuthenticated())
        return onLoggedIn();
    _isLoginDialogOpen = true;
    network.logIn(GameSettings::FACEBOOK_PERMISSIONS_FB);
}

void SignIn::logoutUser()
{
    _isPlayerSigningInOrOut = true;
    if (SocialLogin::current().isSupported())
        SocialLogin::current().logOut();
}

void SignIn::forcedLogin()
{
    if (isFacebookAuthenticated() && (!Context::isRegisteredGuest() || isGuestMergePending()))
        return onLoggedIn();
    clearPendingGuestMerge(); // without a login there is no account into which the guest could be merged
    _dispatcher.send(UserEvent::REQUEST_PLAYER_RECORD);
}

/// The login can arrive after the player has cancelled it and has started a level. Then it is undone. If the player has
/// signed in again since, both dialogs of the social network report the same login, which stays.
void SignIn::onSocialNetworkLogin()
{
    if (std::exchange(_isLoginDialogOpen, false))
        onLoggedIn();
    else if (SocialLogin::current().profile().id != _lastLogin.userId)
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
    if (GameSettings::FIRST_RUN)
        FunnelController::funnel(FunnelController::FUNNEL_LOGGED_WITH_FB);
    _lastLogin = login;
    if (Context::isRegisteredGuest())
        return mergeGuestToFB(UserModel::userId(), login);
    if (!isPlayerStoredOnDevice(login.userId))
        return signInNewPlayer(login);
    if (login.userId != UserModel::userId())
        _dispatcher.send(UserEvent::BEFORE_PLAYER_CHANGE);
    StorageManager::current().setActiveUser(login.userId);
    finalizeLogin();
}

/// The player has played on this device before, so his stored record can be used until the server answers.
bool SignIn::isPlayerStoredOnDevice(const std::string& userId)
{
    return StorageManager::current().data()["users"][userId].has("userData");
}

/// Signs in a player who is new on this device. The previous player stays active until the server has sent the new
/// record.
void SignIn::signInNewPlayer(const Login& login)
{
    if (_signInRequestOwner)
        return;
    _signInRequestOwner = std::make_unique<Owner>();
    requestPlayerRecord(login, [this](const Value& record) {
        const auto ended = std::move(_signInRequestOwner);
        if (record.isNone())
            return onLoggedFailed();
        finalizeLogin(false, record);
    });
}

/// `then` receives an empty value if the server does not answer.
void SignIn::requestPlayerRecord(const Login& login, std::function<void(const Value& record)> then)
{
    ServiceCaller::current().callAPIForPlayer(
        *_signInRequestOwner, login.userId, CallsMap::endpointAlias("single/initGame"),
        CallsMap::initGameParams(login.token), [login, then = std::move(then)](const ServiceCaller::Answer& answer) {
            const bool isOwn = answer.value["userData"]["userId"] == login.userId;
            then(answer.isSuccess() && isOwn ? answer.value : Value());
        });
}

/// The player has cancelled the sign-in. Signs out of the social network, because otherwise the next start of the game
/// would use the login. A guest stays a guest, even if the server has merged him into an account already.
void SignIn::onLoginWaitCancelled()
{
    _isLoginDialogOpen = false;
    if (!std::exchange(_signInRequestOwner, nullptr))
        return;
    clearPendingGuestMerge();
    ServiceCaller::current().setQueuePaused(false);
    logoutUser();
}

constexpr const char* MERGE_TARGET_KEY = "mergingWith"; // in the player record of the guest

bool SignIn::isGuestMergePending()
{
    return static_cast<bool>(StorageManager::current().getUserData()[MERGE_TARGET_KEY]);
}

void SignIn::clearPendingGuestMerge()
{
    StorageManager::current().getUserData().remove(MERGE_TARGET_KEY);
    StorageManager::current().flushData();
}

/// The guest stays active until the server has answered. Calls that are made in the meantime are sent afterwards, by
/// the account or, if the merge failed, by the guest.
void SignIn::mergeGuestToFB(const std::string& guestId, const Login& login)
{
    if (_signInRequestOwner)
        return;
    _signInRequestOwner = std::make_unique<Owner>();
    const bool isNew = !isGuestMergePending();
    StorageManager::current().getUserData().set(MERGE_TARGET_KEY, login.userId);
    StorageManager::current().flushData();
    const auto ask = [this, guestId, login, isNew] {
        if (isNew && !Context::isOnline())
            clearPendingGuestMerge(); // the request can't reach the server, so it does not have to be repeated
        ServiceCaller& caller = ServiceCaller::current();
        caller.setQueuePaused(true);
        const Value request =
            Value::record({{"guestId", guestId}, {"token", login.token}, {"platform", CallsMap::platformId()}});
        if (const std::string secret = caller.secretOf(guestId); !secret.empty())
            request.set("guestSecret", secret);
        caller.callAPIForPlayer(*_signInRequestOwner, login.userId, "single/mergeGuestToFb", request,
                                [this, guestId, login](const ServiceCaller::Answer& answer) {
                                    onGuestMergeAnswered(guestId, login, answer);
                                });
    };
    ServiceCaller::current().executePostsFromDisk(
        *_signInRequestOwner, [ask](const Value&) { ask(); }, ask);
}

/// If the account is new on this device, its record is loaded before the game switches to that player.
void SignIn::onGuestMergeAnswered(const std::string& guestId, const Login& login, const ServiceCaller::Answer& answer)
{
    if (answer.isRefused() || answer.value == Value(false))
        clearPendingGuestMerge(); // otherwise the request may have been processed, and is repeated later
    if (!answer.isSuccess())
        return onMergeFailed();
    const auto bonus = static_cast<int>(answer.value["bonus"].integer());
    if (isPlayerStoredOnDevice(login.userId))
        return finishGuestMerge(guestId, login, bonus);
    requestPlayerRecord(login,
                        [this, guestId, login, bonus, coinsAtMerge = answer.value["guestCoins"]](const Value& record) {
                            if (record.isNone())
                                return onMergeFailed();
                            // What the guest has paid and earned since the merge still waits in the call queue, so the
                            // server's record does not contain it yet.
                            if (!coinsAtMerge.isNone() && ServiceCaller::current().hasCallsInQueue()) {
                                const int64_t change = UserModel::current().coins() - coinsAtMerge.integer(),
                                              coins = record["userData"]["coins"].integer() + change;
                                record["userData"].set("coins", std::max<int64_t>(0, coins));
                            }
                            finishGuestMerge(guestId, login, bonus, record);
                        });
}

void SignIn::finishGuestMerge(const std::string& guestId, const Login& login, int bonus, const Value& record)
{
    const auto ended = std::move(_signInRequestOwner);
    // the server has given the guest a new id in the meantime
    if (UserModel::userId() != guestId)
        return mergeGuestToFB(UserModel::userId(), login);
    clearPendingGuestMerge();
    movePlayerData(guestId, login.userId);
    if (!record.isNone()) // otherwise the next start would show the guest's record, if the game ended now
        StorageManager::current().getUserData().set("userData", record["userData"]);
    _signInBonus = bonus;
    _signInBonusPlayerId = login.userId;
    ServiceCaller::current().setQueuePaused(false);
    StatsController::current().mobileMergeStat(guestId);
    if (GameSettings::FIRST_RUN)
        FunnelController::funnel(FunnelController::FUNNEL_MERGED_GUEST_TO_FB);
    finalizeLogin(true, record);
}

/// The account keeps its own record if there is one on the device. Otherwise it starts with a copy of the guest's
/// record, until the server sends the account's.
void SignIn::movePlayerData(const std::string& guestId, const std::string& userId)
{
    ServiceCaller::current().moveCalls(guestId, userId);
    UncheckedPurchases::reassignPurchases(guestId, userId);
    StorageManager& storage = StorageManager::current();
    const Value guest = storage.getUserData(guestId), account = storage.getUserData(userId);
    if (!account.has("userData"))
        for (const auto [key, value] : guest.members())
            if (!account.has(key))
                account.set(key, value.copy());
    storage.setActiveUser(userId);
}

void SignIn::deletePlayerData(const std::string& userId)
{
    constexpr const char* NOBODY = StorageManager::UNIDENTIFIED_ACCOUNT;
    UncheckedPurchases::reassignPurchases(userId, NOBODY); // keeps them while the player record is deleted
    ServiceCaller::current().deletePlayerData(userId);
    UncheckedPurchases::reassignPurchases(NOBODY, userId);
}

/// Shows the bonus for signing in on the map, when the player record with these coins has been loaded and nothing else
/// is open. New players see the story and tutorials first.
void SignIn::showSignInBonus()
{
    UserModel& user = UserModel::current();
    if (_signInBonus <= 0 ||
        (!GameSettings::IS_ENDPOINT_INITED && user.unannouncedCoins(UserModel::SIGN_IN_BONUS) == 0))
        return;
    user.hideCoinsUntilAnnounced(UserModel::SIGN_IN_BONUS, _signInBonus);
    if (ScreensManager::current().currentScreenName() == ScreensMap::MAP_SCREEN)
        MapQueue::current().showPanelWhenIdle([this] { return _signInBonus > 0; },
                                              [this] {
                                                  UserModel::current().releaseAnnouncedCoins(UserModel::SIGN_IN_BONUS);
                                                  _dispatcher.send(
                                                      OpenAlertEvent::AWARD_COIN_ALERT,
                                                      {.initObj = {.amount = std::exchange(_signInBonus, 0)}});
                                              });
}

void SignIn::onMergeFailed()
{
    const auto ended = std::move(_signInRequestOwner);
    ServiceCaller::current().setQueuePaused(false);
    const Value report = Value::record({{"type", "Merge Error"}});
    LogUtil::logRemotely(report);
    StatsController::current().debugTrace(report);
    onLoggedFailed();
}

void SignIn::finalizeLogin(bool reloadData, const Value& answer)
{
    _isPlayerSigningInOrOut = false;
    _dispatcher.send(UserEvent::USER_LOGIN);
    _dispatcher.send(UserEvent::REQUEST_PLAYER_RECORD, {.clearsGameData = reloadData, .answer = answer});
}

/// A cancelled login shows no error message.
void SignIn::onLoginCancelled()
{
    _dispatcher.send(UserEvent::LOGIN_DIALOG_CANCELLED);
    onLoggedFailed();
}

/// Signs out of the social network, which may have accepted the player. Otherwise the next start of the game would use
/// this login.
void SignIn::onLoggedFailed()
{
    if (FunnelController::hasSentFunnel(FunnelController::FUNNEL_FB_LOGIN_CLICK))
        FunnelController::funnel(FunnelController::FUNNEL_FB_LOGIN_FAILURE_CLICK);
    _dispatcher.send(UserEvent::USER_LOGIN_FAILED);
    if (isFacebookAuthenticated() && !isGuestMergePending())
        SocialLogin::current().logOut();
    else
        onLoggedOut();
}

void SignIn::discardLogin(const std::string& token)
{
    if (_isLoginDialogOpen || token != UserModel::current().token())
        return;
    _lastLogin = {};
    onPlayerActivated();
    SocialLogin::current().logOut();
}

void SignIn::onProfileChanged(const SocialLogin::Event& event)
{
    // after `discardLogin`, everything has been reset already
    const bool hasEnded = _lastLogin.userId.empty() && !_isPlayerSigningInOrOut;
    if (!event.oldProfile.id.empty() && event.profile.id.empty() && !hasEnded)
        onLoggedOut();
}

void SignIn::onLoggedOut()
{
    _lastLogin = {};
    onPlayerActivated();
    _dispatcher.send(UserEvent::LOGIN_ENDED);
    if (std::exchange(_isPlayerSigningInOrOut, false))
        _dispatcher.send(UserEvent::USER_LOGOUT);
    else
        _dispatcher.send(UserEvent::REQUEST_PLAYER_RECORD, {.onlyIfMissing = Context::isRegisteredGuest()});
}
