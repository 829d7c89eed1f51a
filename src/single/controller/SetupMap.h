#pragma once

#include "base/Static.h"
#include "codec/Value.h"
#include "model/WorldPlan.h"

#include <string>
#include <vector>

/// The settings of this build. Also passes the game data and the player record on to all classes that use them.
struct SetupMap {
    static constexpr const char* VERSION = "v15.0.22";
    static constexpr const char* GAME_NAME = "rureduvuruvurer2"; // the game's id in the statistics service
    /// The folder of the game's files on the device.
    static constexpr const char* STORAGE_NAME = "com.ostrel.ViriverUZ";
    static constexpr int STAGE_WIDTH_WEB = 760; // the stage's width on upright Android devices
    /// Seconds in the background, after which the game exits. If the system has suspended it, so that it could not
    /// exit, it loads new data when the player returns.
    static constexpr int MAX_APP_SUSPENDED_TIME = 600;
    static constexpr int MAPS = WorldPlan::WORLD_COUNT;

    static constexpr int STAGE_WIDTH_MOBILE_PORTRAIT = 768, STAGE_HEIGHT_MOBILE_LANDSCAPE = 768;

    inline static Static<bool> DEBUG{true};
    static constexpr bool SEND_STATS = true;
    inline static const std::vector<std::string> FACEBOOK_PERMISSIONS_FB{"public_profile", "email", "user_friends"};

    // ---- values from the server or the game data
    inline static Static<std::string> DATA_VERSION;
    inline static Static<std::string> MIN_REQUIRED_VERSION;
    inline static Static<std::string> RECOMMENDED_VERSION;
    inline static Static<Value> NOTIFICATION; // a message to be shown once
    inline static Static<bool> FIRST_RUN{false};
    inline static Static<bool> IS_BUYER{false}; // change it with `setBuyer`
    inline static Static<std::string> REMOTE_BASE_PATH;
    inline static Static<std::string> EXPERIMENT_ID;

    inline static Static<bool> DATA_LOADED{false}; // `loadData` has finished at least once
    inline static Static<bool> HAS_SERVER_ANSWERED{
        false};                                         // `loadData` has received an answer of the server at least once
    inline static Static<bool> ASKED_FOR_NOTIFY{false}; // since the start, the player was asked to allow notifications

    /// A setting of the build or of the command line, such as "server", "key", "cipherKey" or "statistics"; "" if it is
    /// not set.
    static std::string launchParameter(const std::string& name);

    /// Called once each, in this order: `basicSetup` before the graphics card is ready, the others after all services
    /// were created.
    static void basicSetup();
    static void gameSetup();
    static void genericSetup();

    /// Passes the game data and the player record on. `initData` is the server's answer; without it, the stored record
    /// is used.
    static void loadData(const Value& gameData, const Value& initData);
    /// Stores whether the player has ever bought something with real money.
    static void setBuyer(bool isBuyer);

    static void showStats(); // switches the display of frames per second on or off

private:
    static void applyGameData(const Value& data);
    static void loadStoredPlayer();
    static void loadPlayer(const Value& answer);
    static void setGenericAlertAppearance();
    static void finishDataLoad();
};
