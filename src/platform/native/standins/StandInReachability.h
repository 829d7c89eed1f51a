#pragma once

#include "base/Owner.h"
#include "native/DebugCommands.h"
#include "native/Reachability.h"
#include "net/Http.h"

/// Reachable until `network off`, which also fails every request. With `network deaf` the answers alone are lost.
class StandInReachability final : public Reachability, public Owner {
public:
    StandInReachability()
    {
        DebugCommands::current().add(*this, "network", "on|off|deaf", [this](std::string_view to) {
            Http::current().setDeaf(to == "deaf");
            set(to != "off");
        });
    }
    bool isSupported() const override { return true; }
    bool isReachable() const override { return _isReachable; }

private:
    bool _isReachable = true;

    void set(bool isReachable)
    {
        if (_isReachable == isReachable)
            return;
        _isReachable = isReachable;
        Http::current().setOnline(isReachable);
        send(Event::CHANGE);
    }
};
