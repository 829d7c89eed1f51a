#pragma once

#include "services/GameSettings.h"

/// Applies the settings at the start of the game, and passes the game data and the player record on to all classes that
/// use them. Models and services can't include this class: for them, the settings are in `GameSettings`.
struct SetupMap : GameSettings {
    /// Called once each, in this order: `basicSetup` before the graphics card is ready, the others after all services
    /// were created.
    static void basicSetup();
    static void gameSetup();
    static void genericSetup();

    /// Passes the game data and the player record on. `initData` is the server's answer; without it, the stored record
    /// is used.
    static void loadData(const Value& gameData, const Value& initData);

    static void showStats(); // switches the display of frames per second on or off

private:
    static void applyGameData(const Value& data);
    static void loadStoredPlayer();
    static void loadServerPlayer(const Value& answer);
    static void setGenericAlertAppearance();
    static void finishDataLoad();
};
