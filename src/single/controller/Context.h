#pragma once

#include "base/Current.h"
#include "codec/Value.h"

#include <memory>
#include <string>

class EventSender;
class GameApp;
class Stage;
class StatsController;

/// Makes everything that lives as long as the game, each thing once and after what it needs: managers, controllers,
/// models. They are reached by their own classes: `UserModel::current()`. What many ask about the player, the device
/// and the network is answered here.
class Context : public Current<Context> {
public:
    explicit Context(GameApp& root);
    ~Context();

    /// The bus, on which the parts of the game tell and ask each other.
    static EventSender& dispatcher();
    static GameApp& root();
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
    static StatsController& xPromoStatsController();

private:
    struct InjectorMap;

    GameApp& _root;
    Value _config;
    std::unique_ptr<InjectorMap> _services;
};
