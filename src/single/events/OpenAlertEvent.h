#pragma once

#include "codec/Value.h"
#include "display/Geometry.h"
#include "event/EventSender.h"
#include "events/PendingAction.h"
#include "model/vos/TaskVO.h"
#include "vos/InitObject.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

/// Opens an alert. The event's name determines the type of its parameters:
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
    std::string currency = {};             // "coins" or "cash"
    Ref<PendingAction> pendingAction = {}; // the purchase that needs the currency
};

struct NoLifeInit {
    Ref<PendingAction> pendingAction = {}; // the level that the player wanted to start
};

/// Offers to continue a level that would otherwise be lost.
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
    Value notification = {}; // the text keys of its title, message and button; optionally a url
};

struct MessageInit {
    std::string message = "no message"; // a text key
};

struct ServerErrorInit {
    static constexpr const char* SIMPLE_ERROR = "simpleError";
    static constexpr const char* FATAL_ERROR = "fatalError"; // the game exits when the alert is closed
    static constexpr const char* SMART_ERROR = "smartError"; // the OK button calls `smartCallback`

    std::string type = SIMPLE_ERROR;
    std::string title = "alert_serverError_title"; // a text key
    std::string error = {};                        // a text key or the text itself
    std::vector<std::string> errorParams = {};
    std::function<void()> callback = {};       // called once, when the alert closes
    std::function<void()> smartCallback = {};  // sends the failed server calls again
    std::function<bool()> closeCondition = {}; // when true, the alert closes by itself
};

/// The alerts and their parameters. New alerts declare their event in the header of their own class, so that other
/// files do not have to be compiled again.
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
