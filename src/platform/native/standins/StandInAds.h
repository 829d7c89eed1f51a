#pragma once

#include "base/Owner.h"
#include "display/Container.h"
#include "native/Ads.h"

#include <array>
#include <chrono>
#include <string>

/// Simulated ads: a dark screen on which the developer chooses whether the ad was watched or closed. In tests
/// (`Clock::isHeld`), and after most of the following commands, an ad ends by itself after two seconds. The commands
/// determine the next ads:
///   ad complete  watched to the end
///   ad stay      watched to the end, but only dismissed ten seconds later
///   ad close     closed by the player before the end
///   ad fail      fails while it is shown
///   ad none      no ad can be loaded
///   ad mute      sends no event at its end
///   ad slow      takes eight seconds to load
///   ad late      appears three seconds after `show`
class StandInAds final : public Ads, public Owner {
public:
    StandInAds();

    bool isSupported() const override { return true; }
    void start(const Value&) override {}
    void load(Kind kind) override;
    bool isReady(Kind kind) const override { return _isReady[static_cast<size_t>(kind)]; }
    void show(Kind kind) override;

private:
    static constexpr std::chrono::milliseconds LOAD_DURATION{500}, SLOW_LOAD_DURATION{8000}, LATE_START_DELAY{3000},
        LATE_DISMISS_DELAY{10'000};

    std::string _presetOutcome; // "" if the developer chooses on the screen
    std::chrono::milliseconds _loadDuration = LOAD_DURATION,
                              _startDelay{0}; // from `load` to `READY`; from `show` to `AD_SHOWN`
    std::array<bool, 2> _isReady{};
    Ref<Container> _adScreen;

    void showOutcomeChoice(Kind kind);
    void addButton(Kind kind, const std::string& word, const std::string& outcome, Point place);
    void finish(Kind kind, const std::string& outcome);
};
