#pragma once

#include <string_view>

/// Decides which symbols match.
struct TileSymbols {
    static constexpr std::string_view TYPE_SEASONS = "5", TYPE_PLANTS = "6";

    /// The symbol's group if all symbols of that group match each other; empty for a symbol that only matches itself.
    static std::string_view isSpecialType(std::string_view symbol)
    {
        const auto group = symbol.substr(0, 1);
        return group == TYPE_SEASONS || group == TYPE_PLANTS ? group : std::string_view();
    }
    static bool checkPair(std::string_view symbol1, std::string_view symbol2)
    {
        const auto group = isSpecialType(symbol1);
        return symbol1 == symbol2 || (!group.empty() && group == isSpecialType(symbol2));
    }
};
