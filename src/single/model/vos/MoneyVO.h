#pragma once

#include <string_view>

/// What things cost and bring. Most game data speaks of one currency by its name.
struct MoneyVO {
    static constexpr const char *COINS = "coins", *CASH = "cash";

    int coins = 0;
    int cash = 0;

    /// Any other name means coins.
    static MoneyVO of(int amount, std::string_view currency)
    {
        return currency == CASH ? MoneyVO{.cash = amount} : MoneyVO{.coins = amount};
    }
};
