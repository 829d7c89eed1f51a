#pragma once

#include "base/Static.h"
#include "utils/Fields.h"

#include <array>

/// Game data about the coins for a victory.
struct CoinTuning {
    int firstChestCoins = 0, secondChestCoins = 0, thirdChestCoins = 0; // for the level's first, second and third chest
    int poiCoins = 0;                                                   // for a house
    int secondsPerCoin = 0, poiSecondsPerCoin = 0; // one coin for each period of this many seconds that is left

    static void fields(auto&& field)
    {
        field("FIRST_TREASURE_COIN_BASE", &CoinTuning::firstChestCoins);
        field("SECOND_TREASURE_COIN_BASE", &CoinTuning::secondChestCoins);
        field("THIRD_TREASURE_COIN_BASE", &CoinTuning::thirdChestCoins);
        field("POI_COIN_BASE", &CoinTuning::poiCoins);
        field("COIN_PER_X_SECONDS_LEFT", &CoinTuning::secondsPerCoin);
        field("POI_COIN_PER_X_SECONDS_LEFT", &CoinTuning::poiSecondsPerCoin);
    }
};

/// Calculates the coins for a victory: some for the chest that it opens, some for the time that is left.
struct CoinAwards {
    inline static Static<CoinTuning> TUNING;
    static void readTuning(const Value& data) { TUNING = fromValue<CoinTuning>(data); }

    /// `openedChests`: how many of the level's chests were open before. If all three were, there are no coins.
    static int forChest(int openedChests)
    {
        const std::array baseCoins{TUNING->firstChestCoins, TUNING->secondChestCoins, TUNING->thirdChestCoins};
        const auto index = static_cast<size_t>(openedChests);
        return index < baseCoins.size() ? baseCoins[index] : 0;
    }
    static int forTimeLeft(int secondsLeft, bool isPoi)
    {
        const int seconds = isPoi ? TUNING->poiSecondsPerCoin : TUNING->secondsPerCoin;
        return seconds > 0 ? secondsLeft / seconds : 0;
    }
};
