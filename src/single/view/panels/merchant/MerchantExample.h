#pragma once

/// Example data for the panels and tests of the merchant.
struct MerchantExample {
    static constexpr int EVENT_ID = 7;
    /// Starts the merchant's event for a player who has already won `wonLevels` of its levels.
    static void startAfterWonLevels(int wonLevels);
    /// Starts an event of the merchant at the level that the player has reached. The player has already won `wonLevels`
    /// of its levels. Each event needs an id of its own.
    static void startEvent(int eventId, int wonLevels = 0);
};
