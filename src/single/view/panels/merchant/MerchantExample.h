#pragma once

/// For pictures of the merchant's views: he is here, and so many of his levels are won.
struct MerchantExample {
    static constexpr int EVENT = 7;
    static void prepare(int wonLevels);
};
