#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"

class Container;
class EventSender;
class Stage;
class StatsController;

/// Global state that many classes need: the player, the device, the network and the event bus.
class Context : public Owner, public Current<Context> {
public:
    Context(Container& root, EventSender& dispatcher) : _root(root), _dispatcher(dispatcher) {}

    /// The event bus, through which the parts of the game communicate.
    static EventSender& dispatcher() { return current()._dispatcher; }
    static Container& root() { return current()._root; }
    static Stage& stage();
    /// The `CONFIG` table of the game data, adapted to this player; none before the game data has been read.
    static Value config() { return exists() ? current()._config : Value(); }
    static void registerConfig(const Value& config) { current()._config = config; }

    /// The active player, also if the player record has not been loaded yet.
    static std::string userId();
    /// The access token of the social network; "" if the player has not signed in.
    static std::string token();
    /// The player has no account yet, not even as a guest.
    static bool isUnidentified();
    /// The player has not signed in, and the server has created a guest account.
    static bool isRegisteredGuest();
    static bool isOnline();
    /// The device is online, and the player has signed in with the social network.
    static bool isFBConnected();
    static bool isLandscape();
    static bool isPhone();

    /// Statistics about cross promotion go to a different service than all others.
    static StatsController& xPromoStatsController() { return *current()._crossPromotionStats; }
    static void registerCrossPromotionStats(StatsController& service) { current()._crossPromotionStats = &service; }

private:
    Container& _root;
    EventSender& _dispatcher;
    Value _config;
    StatsController* _crossPromotionStats = nullptr;
};
