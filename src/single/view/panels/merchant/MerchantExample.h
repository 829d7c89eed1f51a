#pragma once

/// Example data for the panels and tests of the merchant.
struct MerchantExample {
    static constexpr int EVENT_ID = 7;
    /// Brings the merchant to a player who has won `wonLevels` levels for him.
    static void prepare(int wonLevels);
    /// Lets a merchant arrive at the player's next level. The player has already won `wonLevels` levels for him. Each
    /// event needs an id of its own.
    static void arrive(int eventId, int wonLevels = 0);
};
