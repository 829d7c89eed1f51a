/*
 * Reports whether signing in with Apple succeeded or failed; the event carries no details.
 */
#pragma once

#include "event/EventSender.h"

struct AppleSignInManagerEvent {
    static constexpr EventType<AppleSignInManagerEvent> ON_APPLE_SIGN_IN_SUCCESS{"onAppleSignInSuccess"};
    static constexpr EventType<AppleSignInManagerEvent> ON_APPLE_SIGN_IN_FAIL{"onAppleSignInFail"};
};
