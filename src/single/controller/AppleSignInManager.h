#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "native/DeviceSignIn.h"

#include <string>

/// Signs the player in with the Apple account of the device. Only the account's user id is stored.
class AppleSignInManager : public Owner, public Current<AppleSignInManager> {
public:
    explicit AppleSignInManager(EventSender& dispatcher);

    void startAppleAPI();
    /// Succeeds at once if the player signed in with Apple before.
    void loginUserApple();
    bool isAppleAuthenticated() const { return !_appleUserId.empty(); }

private:
    EventSender& _dispatcher;
    std::string _appleUserId;

    void onSignedIn(const DeviceSignIn::Event& event);
    void onSignInFailed();
};
