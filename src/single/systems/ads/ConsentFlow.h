#pragma once

#include "base/Owner.h"

#include <functional>

/// Asks the player, where the law wants it, whether adverts may know him. Runs once.
class ConsentFlow : public Owner {
public:
    /// The answer: whether adverts may be shown in this run.
    void start(std::function<void(bool mayShow)> onEnd);

private:
    std::function<void(bool)> _onEnd;

    void onStarted();
    void onUpdated();
    void onFormLoaded();
    void allow() { end(true); }
    void refuse() { end(false); }
    void end(bool mayShow);
};
