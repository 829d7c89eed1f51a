#pragma once

#include "base/Owner.h"

#include <functional>

/// Asks the player, where the law wants it, whether adverts may know him.
class ConsentFlow : public Owner {
public:
    enum class End {
        ALLOWED,
        REFUSED, // adverts may not be shown in this run
        FAILED   // nobody was asked
    };
    /// Whoever starts it anew waits no more for what was asked before.
    void start(std::function<void(End end)> onEnd);

private:
    std::function<void(End)> _onEnd;

    void onStarted();
    void onUpdated();
    void onFormLoaded();
    void allow() { finish(End::ALLOWED); }
    void fail() { finish(End::FAILED); }
    void finish(End end);
};
