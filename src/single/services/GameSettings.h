#pragma once

#include "base/Static.h"
#include "codec/Value.h"
#include "model/WorldPlan.h"

#include <string>
#include <vector>

/// The settings of this build, and those that the server and the game data add when they are loaded. Controllers and
/// views reach them through `SetupMap`, which starts the game with them.
struct GameSettings {
    static constexpr const char* VERSION = "v15.1.0";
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
    inline static Static<bool> IS_BUYER{false}; // change it with `storeIsBuyer`
    inline static Static<std::string> REMOTE_BASE_PATH;
    inline static Static<std::string> EXPERIMENT_ID;

    inline static Static<bool> DATA_LOADED{false}; // `SetupMap::loadData` has finished at least once
    /// `SetupMap::loadData` has received an answer of the server at least once.
    inline static Static<bool> HAS_SERVER_ANSWERED{false};
    /// The current player record came from the server, not only from the device.
    inline static Static<bool> IS_ENDPOINT_INITED{false};
    inline static Static<bool> ASKED_FOR_NOTIFY{false}; // since the start, the player was asked to allow notifications

    /// A setting of the build or of the command line, such as "server", "key", "cipherKey" or "statistics"; "" if it is
    /// not set.
    static std::string launchParameter(const std::string& name);

    /// Stores whether the player has ever bought something with real money.
    static void storeIsBuyer(bool isBuyer);
    /// Reads what `storeIsBuyer` has stored.
    static void loadIsBuyer();
};
