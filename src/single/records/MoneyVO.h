#pragma once

#include <string_view>

/// A price or a reward in both currencies. Most game data has an amount and the name of one currency: see `of`.
struct MoneyVO {
    static constexpr const char *COINS = "coins", *CASH = "cash";

    int coins = 0;
    int cash = 0;

    /// An amount in one currency. Every name except "cash" means coins.
    static MoneyVO of(int amount, std::string_view currency)
    {
        return currency == CASH ? MoneyVO{.cash = amount} : MoneyVO{.coins = amount};
    }
};
