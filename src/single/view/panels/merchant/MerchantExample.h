#pragma once

/// For pictures and tests of the merchant.
struct MerchantExample {
    static constexpr int EVENT = 7;
    /// He is here, and so many of his levels are won.
    static void prepare(int wonLevels);
    /// He comes to wherever the player is, who has won so many levels for him. Each event has a number of its own.
    static void arrive(int event, int served = 0);
};
