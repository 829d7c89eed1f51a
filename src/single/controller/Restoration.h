#pragma once

#include "records/UserVO.h"

/// Restores a player record that the server has lost but the device still has. The stored progress is reported to the
/// server with the same calls that reported it first. What only the server stores, such as live events, starts anew.
struct Restoration {
    /// True if the player has won levels on this device that are missing in the server's answer (`known` contains its
    /// levels). Must be called when no calls are queued, since queued calls may contain these levels. False if the
    /// player was deleted on purpose.
    static bool isRestorationNeeded(const Value& answer, const UserVO::Levels& known);
    /// Reports everything to the account in the answer, which becomes the player's account. Afterwards the server has
    /// to be asked for the record again. The game data is needed to know which coins the server adds by itself.
    static void restoreServerRecord(const Value& answer, const Value& gameData);
};
