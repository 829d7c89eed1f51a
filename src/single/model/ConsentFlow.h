#pragma once

#include "base/Owner.h"

#include <functional>

/// Asks the player for consent to personalised ads, where the law requires it.
class ConsentFlow : public Owner {
public:
    enum class Result {
        ALLOWED,
        REFUSED, // no ads may be shown until the game is closed
        FAILED   // the consent service did not work
    };
    /// Begins to ask. A second call replaces the callback of the first.
    void start(std::function<void(Result end)> onEnd);

private:
    std::function<void(Result)> _onEnd;

    void onConsentServiceStarted();
    void onConsentInfoUpdated();
    void onConsentFormLoaded();
    void finishAsAllowed() { finish(Result::ALLOWED); }
    void finishAsFailed() { finish(Result::FAILED); }
    void finish(Result end);
};
