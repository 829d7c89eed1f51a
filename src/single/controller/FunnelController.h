/*
 * Names the steps of a new player's start and remembers which were already reported. The steps are
 * plain strings, and one set, shared by all callers, holds those that were sent. Callers pass a
 * step to funnel and learn from its result whether it was new.
 */
#pragma once

#include "base/Static.h"

#include <set>
#include <string>

/// Reports how far new players come: each step once in a run. The configuration tells how much of it is wanted.
struct FunnelController {
    // Each name needs its own star, because the star belongs to the name and not to the shared
    // type.
    static constexpr const char *FUNNEL_INIT = "funnelInit", *INIT_SERVICE_START = "initServiceStart",
                                *INIT_GAME_RECEIVED = "initGameReceived",
                                *INIT_SERVICE_COMPLETE = "initServiceComplete", *LOADING_START = "loadingStart",
                                *BIN_DL_START = "binDlStart", *BIN_DL_END = "binDlEnd", *LOADING_HALF = "loadingHalf",
                                *LOADING_COMPLETE = "loadingComplete", *BIN_PROCESSING_START = "binProcessingStart",
                                *BIN_PROCESSING_END = "binProcessingEnd", *END_CLOUD_ANIMATION = "endCloudAnimation",
                                *SHOW_PROGRESS_BAR = "showProgressBar", *PROGRESS_BAR_HALF = "progressBarHalf",
                                *PROGRESS_BAR_COMPLETE = "progressBarComplete";
    static constexpr const char *CONTINUED_AS_GUEST = "continuedAsGuest", *FB_LOGIN_CLICK = "fb_login_click",
                                *FB_LOGIN_FAILURE_CLICK = "fb_login_failure_click", *LOGGED_WITH_FB = "loggedWithFB",
                                *MERGED_GUEST_TO_FB = "mergedGuestToFB", *LOADED_FB_USER_DATA = "loadedFBUserData";

    /// False when the step was sent before.
    static bool funnel(const std::string& event);
    // Only looks the step up and does not mark it as sent.
    static bool hasSentFunnel(const std::string& event) { return funnelEventsSent->contains(event); }

private:
    // Compares by text, so equal strings are one step even if they come from different constants.
    inline static Static<std::set<std::string>> funnelEventsSent;
};
