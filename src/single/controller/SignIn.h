#pragma once

#include "base/Owner.h"
#include "native/SocialLogin.h"
#include "service/ServiceCaller.h"

#include <functional>
#include <memory>
#include <string>

/// Signs players in and out with the social network, and merges a guest's progress into the account. Use it through
/// `CallsMap`.
class SignIn : public Owner {
public:
    /// Called once at the start, before the first request to the server.
    void startFacebookAPI();
    static bool isFacebookAuthenticated();
    /// Called when the player taps a sign-in button.
    void loginUser();
    void logoutUser();
    /// Signs in with the login that the social network has stored from an earlier run. Guests stay guests unless they
    /// have asked for an account (`isGuestMergePending`).
    void forcedLogin();
    /// The server was asked to merge the guest into an account but its answer was lost. The guest may no longer exist
    /// there, so the request has to be repeated with `forcedLogin`.
    static bool isGuestMergePending();
    /// Moves everything that the device stores of a guest to another user id, and activates that player.
    static void movePlayerData(const std::string& guestId, const std::string& userId);
    /// The server has deleted the player. Deletes the record on the device, too, except purchases that have not been
    /// delivered yet.
    static void deletePlayerData(const std::string& userId);

protected:
    explicit SignIn(EventSender& dispatcher);
    /// The social network no longer accepts the token, for instance because the player has changed the password. Does
    /// nothing if the player has signed in again since and has a newer token.
    void discardLogin(const std::string& token);

    EventSender& _dispatcher;

private:
    struct Login {
        std::string userId;
        std::string token;
    };

    Login _lastLogin;                     // the last login that the social network has reported
    int _signInBonus = 0;                 // coins for signing in that the player has not been shown yet
    std::string _signInBonusPlayerId;     // the user id of the player who gets the bonus
    bool _isPlayerSigningInOrOut = false; // the player has started signing in or out, and it has not finished
    bool _isLoginDialogOpen = false;      // the player is in the social network's login dialog
    /// Owns the request to the server during a sign-in. Deleting it cancels the request.
    std::unique_ptr<Owner> _signInRequestOwner;

    void onPlayerActivated();
    void onSocialNetworkLogin();
    void onLoggedIn();
    void doLogin(const Login& login);
    static bool isPlayerStoredOnDevice(const std::string& userId);
    void signInNewPlayer(const Login& login);
    void requestPlayerRecord(const Login& login, std::function<void(const Value& record)> then);
    void onLoginWaitCancelled();
    static void clearPendingGuestMerge();
    void mergeGuestToFB(const std::string& guestId, const Login& login);
    void onGuestMergeAnswered(const std::string& guestId, const Login& login, const ServiceCaller::Answer& answer);
    void finishGuestMerge(const std::string& guestId, const Login& login, int bonus, const Value& record = {});
    void onMergeFailed();
    void showSignInBonus();
    void finalizeLogin(bool reloadData = false, const Value& answer = {});
    void onLoggedFailed();
    void onLoginCancelled();
    void onProfileChanged(const SocialLogin::Event& event);
    void onLoggedOut();
};
