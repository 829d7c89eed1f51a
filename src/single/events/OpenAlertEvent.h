#pragma once

#include "codec/Value.h"
#include "display/Geometry.h"
#include "event/EventSender.h"
#include "model/PlayerWish.h"
#include "model/vos/TaskVO.h"
#include "vos/InitObject.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

/// Opens an alert, with the record that belongs to its name:
///
///     Context::dispatcher().send(OpenAlertEvent::NO_CURRENCY_ALERT, {.initObj = {.currency = "coins"}});
template <class Init>
struct OpenAlert {
    Init initObj = {};
    std::optional<Point> offset = {};
    bool centerOnScreen = true;
    bool fitToScreen = true;
};

struct AwardCoinInit {
    int amount = 0;
};

struct HelperUnlockedInit {
    std::string helper = {};
};

struct LevelGoalInit {
    std::vector<TaskVO> tasks = {};
    std::function<void()> onClose = {};
};

struct NoCurrencyInit {
    std::string currency = {}; // "coins" or "cash"
    Ref<PlayerWish> wish = {}; // what they are for
};

struct NoLifeInit {
    Ref<PlayerWish> wish = {}; // the level that can't begin
};

/// An offer to go on with a level.
struct ContinueInit {
    bool isFree = false;
    bool isTutor = false;
    std::string helper = {}; // the booster that is offered
};

struct UpdateAppInit {
    static constexpr const char* FORCED_UPDATE_TYPE = "forcedUpdate";
    static constexpr const char* RECOMMENDED_UPDATE_TYPE = "recommendedUpdate";
    static constexpr const char* NOTIFICATION_TYPE = "notification";

    std::string type = {};
    Value notification = {}; // the keys of its title, message and button; perhaps a url
};

struct MessageInit {
    std::string message = "no message"; // the key of its text
};

struct ServerErrorInit {
    static constexpr const char* SIMPLE_ERROR = "simpleError";
    static constexpr const char* FATAL_ERROR = "fatalError"; // the program ends when the alert closes
    static constexpr const char* SMART_ERROR = "smartError"; // the OK button sends again

    std::string type = SIMPLE_ERROR;
    std::string title = "alert_serverError_title"; // its key
    std::string error = {};                        // the key of its text, or the text itself
    std::vector<std::string> errorParams = {};
    std::function<void()> callback = {};      // once, when it closes
    std::function<void()> smartCallback = {}; // sends what the server does not have yet
    std::function<bool()> isOver = {};        // then it goes by itself
};

/// The names of alerts. A new one brings its own, as a panel does.
namespace OpenAlertEvent {

inline constexpr EventType<OpenAlert<AwardCoinInit>> AWARD_COIN_ALERT{"awardCoinAlert"};
inline constexpr EventType<OpenAlert<NoInit>> EXIT_GAME_ALERT{"exitGameAlert"};
inline constexpr EventType<OpenAlert<LevelGoalInit>> LEVEL_GOAL_ALERT{"levelGoalAlert"};
inline constexpr EventType<OpenAlert<NoCurrencyInit>> NO_CURRENCY_ALERT{"noCurrencyAlert"};
inline constexpr EventType<OpenAlert<NoLifeInit>> NO_LIVES_ALERT{"noLivesAlert"};
inline constexpr EventType<OpenAlert<NoLifeInit>> NO_ENERGY_ALERT{"noEnergyAlert"};
inline constexpr EventType<OpenAlert<ContinueInit>> NO_POSSIBLE_MOVES_ALERT{"noPossibleMovesAlert"};
inline constexpr EventType<OpenAlert<NoInit>> OUT_OF_TIME_ALERT{"outOfTimeAlert"};
inline constexpr EventType<OpenAlert<NoInit>> OUT_OF_CHEST_TIME_ALERT{"outOfChestTimeAlert"};
inline constexpr EventType<OpenAlert<NoInit>> OUT_OF_MOVES_ALERT{"outOfMovesAlert"};
inline constexpr EventType<OpenAlert<ContinueInit>> OUT_OF_MOVES_TIME_ALERT{"outOfMovesTimeAlert"};
inline constexpr EventType<OpenAlert<HelperUnlockedInit>> HELPER_UNLOCKED_ALERT{"helperUnlockedAlert"};
inline constexpr EventType<OpenAlert<NoInit>> PAUSED_GAME_ALERT{"pausedGameAlert"};
inline constexpr EventType<OpenAlert<UpdateAppInit>> UPDATE_APP_ALERT{"updateAppAlert"};
inline constexpr EventType<OpenAlert<NoInit>> OFFLINE_ALERT{"offlineAlert"};
inline constexpr EventType<OpenAlert<NoInit>> INFO_ALERT{"infoAlert"};
inline constexpr EventType<OpenAlert<MessageInit>> MESSAGE_ALERT{"messageAlert"};
inline constexpr EventType<OpenAlert<NoInit>> CONNECT_ALERT{"connectAlert"};
inline constexpr EventType<OpenAlert<ServerErrorInit>> SERVER_ERROR_ALERT{"serverErrorAlert"};

} // namespace OpenAlertEvent
