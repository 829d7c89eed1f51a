#pragma once

#include "base/Owner.h"
#include "native/SocialLogin.h"
#include "service/ServiceCaller.h"

#include <functional>
#include <memory>
#include <string>

/// The player's way in and out: the login with the social network, the move of a guest's progress into the account, the
/// logout. Reached through `CallsMap`.
class SignIn : public Owner {
public:
    /// Once, before the server is asked for anything.
    void startFacebookAPI();
    static bool isFacebookAuthenticated();
    /// The player asks for it.
    void loginUser();
    void logoutUser();
    /// Takes over the login that the network still has from before. A guest who never asked for it stays one.
    void forcedLogin();
    /// The server was asked to take the guest over into an account, and its answer never came. The guest may be gone
    /// there, and has to ask again (`forcedLogin`).
    static bool isMergeOpen();
    /// Makes all that the device has of a guest another player's, who plays from now on.
    static void takeOver(const std::string& guestId, const std::string& userId);
    /// The server has deleted a player. On the device, too, he begins anew, with nothing but what he has paid for and
    /// not got yet.
    static void beginAnew(const std::string& userId);

protected:
    explicit SignIn(EventSender& dispatcher);
    /// The network does not stand for the player any more: he was away for long, or has a new password. He may have
    /// signed in anew since he showed this token.
    void endLogin(const std::string& token);

    EventSender& _dispatcher;

private:
    struct Login {
        std::string userId;
        std::string token;
    };

    Login _login;                 // that the network has told of
    int _bonus = 0;               // that the player got for signing in, and has not heard of yet
    std::string _bonusOwner;      // who got it
    bool _explicitLogin = false;  // the player began a login or logout, which is still under way
    bool _isAwaited = false;      // the network is to tell who signs in
    std::unique_ptr<Owner> _wait; // for the server, which has to know of the login first

    void onPlayer();
    void onLogin();
    void onLoggedIn();
    void doLogin(const Login& login);
    static bool isKnown(const std::string& userId);
    void meet(const Login& login);
    void askRecord(const Login& login, std::function<void(const Value& record)> then);
    void onLoginLeft();
    static void forgetMerge();
    void mergeGuestToFB(const std::string& guestId, const Login& login);
    void onMergeEnd(const std::string& guestId, const Login& login, const ServiceCaller::Answer& answer);
    void moveIn(const std::string& guestId, const Login& login, int bonus, const Value& record = {});
    void onMergeFailed();
    void showBonus();
    void finalizeLogin(bool reloadData = false, const Value& answer = {});
    void onLoggedFailed();
    void onCancelled();
    void onProfileChanged(const SocialLogin::Event& event);
    void onLoggedOut();
};
