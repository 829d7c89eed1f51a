#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"

class Container;
class EventSender;
class Stage;
class StatsController;

/// Answers what many ask about the player, the device and the network.
class Context : public Owner, public Current<Context> {
public:
    Context(Container& root, EventSender& dispatcher) : _root(root), _dispatcher(dispatcher) {}

    /// The bus, on which the parts of the game tell and ask each other.
    static EventSender& dispatcher() { return current()._dispatcher; }
    static Container& root() { return current()._root; }
    static Stage& stage();
    /// The game data's `CONFIG`, as this player has it; none before the first wiring.
    static Value config() { return exists() ? current()._config : Value(); }
    static void registerConfig(const Value& config) { current()._config = config; }

    /// Nobody knows the player yet.
    static bool isUnidentified();
    /// The server made an account for a player without a login.
    static bool isRegisteredGuest();
    static bool isOnline();
    static bool isFBConnected();
    static bool isLandscape();
    static bool isPhone();

    /// Which other games players look at is reported elsewhere than the rest.
    static StatsController& xPromoStatsController() { return *current()._xPromoStats; }
    static void registerXPromoStats(StatsController& service) { current()._xPromoStats = &service; }

private:
    Container& _root;
    EventSender& _dispatcher;
    Value _config;
    StatsController* _xPromoStats = nullptr;
};
