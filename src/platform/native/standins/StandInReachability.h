#pragma once

#include "base/Owner.h"
#include "codec/Value.h"
#include "native/DebugCommands.h"
#include "native/Reachability.h"
#include "net/Http.h"

/// Simulates network problems with these commands: after `network off` all requests fail, after `network deaf` the
/// responses are lost, after `network slow 8` they take eight seconds, and after `network silent` none arrives until
/// the next command. `network on` ends all of these.
class StandInReachability final : public Reachability, public Owner {
public:
    StandInReachability()
    {
        DebugCommands::current().add(*this, "network", "on|off|deaf|slow SECONDS|silent", [this](std::string_view to) {
            constexpr std::string_view SLOW_PREFIX = "slow ";
            constexpr int64_t SECONDS_PER_HOUR = 3600;
            const int64_t delay = to.starts_with(SLOW_PREFIX) ? Value(to.substr(SLOW_PREFIX.size())).integer() : 0;
            Http::current().simulateLostResponses(to == "deaf");
            Http::current().setResponseDelay(std::chrono::seconds(to == "silent" ? SECONDS_PER_HOUR : delay));
            setReachable(to != "off");
        });
    }
    bool isSupported() const override { return true; }
    bool isReachable() const override { return _isReachable; }

private:
    bool _isReachable = true;

    void setReachable(bool isReachable)
    {
        if (_isReachable == isReachable)
            return;
        _isReachable = isReachable;
        Http::current().setOnline(isReachable);
        send(Event::CHANGE);
    }
};
