#pragma once

#include "event/EventSender.h"

/// The result of signing in with Apple.
struct AppleSignInManagerEvent {
    static constexpr EventType<AppleSignInManagerEvent> ON_APPLE_SIGN_IN_SUCCESS{"onAppleSignInSuccess"};
    static constexpr EventType<AppleSignInManagerEvent> ON_APPLE_SIGN_IN_FAIL{"onAppleSignInFail"};
};
