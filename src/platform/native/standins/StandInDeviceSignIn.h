#pragma once

#include "base/Owner.h"
#include "native/DebugCommands.h"
#include "native/DeviceSignIn.h"
#include "time/Timer.h"

/// Simulates a successful sign-in. After the command `signin fail` the next ones fail, until `signin ok`. `signin
/// revoke` ends the current one.
class StandInDeviceSignIn final : public DeviceSignIn, public Owner {
public:
    StandInDeviceSignIn()
    {
        DebugCommands::current().add(*this, "signin", "ok|fail|revoke", [this](std::string_view outcome) {
            if (outcome == "revoke")
                send(Event::SIGN_IN_REVOKED);
            else
                _willSignInSucceed = outcome != "fail";
        });
    }

    bool isSupported() const override { return true; }
    void signIn() override
    {
        timer(std::chrono::milliseconds(500), [this, isGood = _willSignInSucceed] {
            if (isGood)
                send(Event::SIGNED_IN, {.user = "stand-in.mara"});
            else
                send(Event::FAILED, {.errorCode = 1001, .errorText = "cancelled"});
        });
    }

private:
    bool _willSignInSucceed = true;
};
