#pragma once

#include "base/Static.h"
#include "codec/Value.h"
#include "model/WorldPlan.h"

#include <string>
#include <vector>

/// What this build is called and how it is set, and how the game data and the player's record get to the classes that
/// use them.
struct SetupMap {
    static constexpr const char* VERSION = "v15.0.22";
    static constexpr const char* GAME_NAME = "rureduvuruvurer2";        // at the statistics service
    static constexpr const char* STORAGE_NAME = "com.ostrel.ViriverUZ"; // of the files on the device
    static constexpr int STAGE_WIDTH_WEB = 760;                         // by which other sizes are measured
    static constexpr int MAX_APP_SUSPENDED_TIME = 600;                  // seconds; after that the game ends itself
    static constexpr int MAPS = WorldPlan::COUNT;

    static constexpr int STAGE_WIDTH_MOBILE_PORTRAIT = 768, STAGE_HEIGHT_MOBILE_LANDSCAPE = 768;

    inline static Static<bool> DEBUG{true};
    static constexpr bool SEND_STATS = true;
    inline static const std::vector<std::string> FACEBOOK_PERMISSIONS_FB{"public_profile", "email", "user_friends"};

    // Told by the server or the game data.
    inline static Static<std::string> DATA_VERSION;
    inline static Static<std::string> MIN_REQUIRED_VERSION;
    inline static Static<std::string> RECOMMENDED_VERSION;
    inline static Static<Value> NOTIFICATION; // a notice to show once
    inline static Static<bool> FIRST_RUN{false};
    inline static Static<bool> IS_BUYER{false}; // set by `setBuyer` alone
    inline static Static<std::string> REMOTE_BASE_PATH;
    inline static Static<std::string> EXPERIMENT_ID;

    inline static Static<bool> DATA_LOADED{false};      // a wiring has finished
    inline static Static<bool> HAS_ANSWERED{false};     // one has brought the server's answer
    inline static Static<bool> ASKED_FOR_NOTIFY{false}; // in this run

    /// What the build or whoever starts the program sets: "server", "key", "cipherKey", "statistics" … "" when it is
    /// not set.
    static std::string setting(const std::string& name);

    /// Each runs once, in this order: before the graphics card is ready, and after all services were made.
    static void basicSetup();
    static void gameSetup();
    static void genericSetup();

    /// Hands the game data and the player's record on. Without an answer of the server, the record is the device's own.
    static void loadData(const Value& gameData, const Value& initData);
    /// Whether the player has ever paid for anything, which the device remembers.
    static void setBuyer(bool isBuyer);

    static void showStats(); // frames a second and more, on and off

private:
    static void setTuning(const Value& data);
    static void loadStoredPlayer();
    static void loadPlayer(const Value& answer);
    static void setGenericAlert();
    static void finishDataLoad();
};
