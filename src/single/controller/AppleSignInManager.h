#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "native/DeviceSignIn.h"

#include <string>

/// Lets players begin with the account of their device's maker. It remembers who signed in, and nothing else of the
/// account.
class AppleSignInManager : public Owner, public Current<AppleSignInManager> {
public:
    explicit AppleSignInManager(EventSender& dispatcher);

    void startAppleAPI();
    /// Who is remembered is in at once.
    void loginUserApple();
    bool isAppleAuthenticated() const { return !_user.empty(); }

private:
    EventSender& _dispatcher;
    std::string _user;

    void onSignedIn(const DeviceSignIn::Event& event);
    void onFailed();
};
