#pragma once

#include "display/Geometry.h"
#include "event/EventSender.h"
#include "vos/InitObject.h"

#include <optional>

/// A wish of any part of the game to open an alert, by name.
struct OpenAlertEvent {
    static constexpr EventType<OpenAlertEvent> AWARD_COIN_ALERT{"awardCoinAlert"};
    static constexpr EventType<OpenAlertEvent> EXIT_GAME_ALERT{"exitGameAlert"};
    static constexpr EventType<OpenAlertEvent> LEVEL_GOAL_ALERT{"levelGoalAlert"};
    static constexpr EventType<OpenAlertEvent> NO_CURRENCY_ALERT{"noCurrencyAlert"};
    static constexpr EventType<OpenAlertEvent> NO_LIVES_ALERT{"noLivesAlert"};
    static constexpr EventType<OpenAlertEvent> NO_ENERGY_ALERT{"noEnergyAlert"};
    static constexpr EventType<OpenAlertEvent> NO_POSSIBLE_MOVES_ALERT{"noPossibleMovesAlert"};
    static constexpr EventType<OpenAlertEvent> OUT_OF_TIME_ALERT{"outOfTimeAlert"};
    static constexpr EventType<OpenAlertEvent> OUT_OF_CHEST_TIME_ALERT{"outOfChestTimeAlert"};
    static constexpr EventType<OpenAlertEvent> OUT_OF_MOVES_ALERT{"outOfMovesAlert"};
    static constexpr EventType<OpenAlertEvent> OUT_OF_MOVES_TIME_ALERT{"outOfMovesTimeAlert"};
    static constexpr EventType<OpenAlertEvent> HELPER_UNLOCKED_ALERT{"helperUnlockedAlert"};
    static constexpr EventType<OpenAlertEvent> PAUSED_GAME_ALERT{"pausedGameAlert"};
    static constexpr EventType<OpenAlertEvent> UPDATE_APP_ALERT{"updateAppAlert"};
    static constexpr EventType<OpenAlertEvent> OFFLINE_ALERT{"offlineAlert"};
    static constexpr EventType<OpenAlertEvent> INFO_ALERT{"infoAlert"};
    static constexpr EventType<OpenAlertEvent> MESSAGE_ALERT{"messageAlert"};
    static constexpr EventType<OpenAlertEvent> CONNECT_ALERT{"connectAlert"};
    static constexpr EventType<OpenAlertEvent> SERVER_ERROR_ALERT{"serverErrorAlert"};

    InitObject initObj = {};
    std::optional<Point> offset = {};
    bool centerOnScreen = true;
    bool fitToScreen = true;
};
