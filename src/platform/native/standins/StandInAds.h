#pragma once

#include "base/Owner.h"
#include "native/Ads.h"
#include "native/DebugCommands.h"
#include "time/Timer.h"

#include <array>

/// A film that nobody sees: two seconds, then the reward is earned. `ad close` lets players leave before that, `ad
/// none` leaves nothing to be shown.
class StandInAds final : public Ads, public Owner {
public:
    StandInAds()
    {
        DebugCommands::current().add(*this, "ad", "complete|close|none",
                                     [this](std::string_view outcome) { _outcome = outcome; });
    }

    bool isSupported() const override { return true; }
    void start(const Value&) override {}
    void load(Kind kind) override
    {
        timer(std::chrono::milliseconds(500), [this, kind] {
            _isReady[static_cast<size_t>(kind)] = _outcome != "none";
            if (isReady(kind))
                send(Event::READY, {kind, "stand-in"});
            else
                send(Event::FAILED, {kind, "nothing to show"});
        });
    }
    bool isReady(Kind kind) const override { return _isReady[static_cast<size_t>(kind)]; }
    void show(Kind kind) override
    {
        if (!std::exchange(_isReady[static_cast<size_t>(kind)], false))
            return;
        timer(std::chrono::milliseconds(0), [this, kind] { send(Event::SHOWN, {kind}); });
        timer(std::chrono::seconds(2), [this, kind] {
            if (kind == Kind::REWARDED && _outcome != "close")
                send(Event::COMPLETED, {kind});
            send(Event::DISMISSED, {kind});
        });
    }

private:
    std::string _outcome = "complete";
    std::array<bool, 2> _isReady{};
};
