#pragma once

#include "base/Static.h"
#include "utils/Fields.h"

#include <array>

/// The numbers behind the coins that a level earns.
struct CoinTuning {
    int first = 0, second = 0, third = 0; // by the chest that was played for
    int poi = 0;
    int secondsPerCoin = 0, poiSecondsPerCoin = 0;

    static void fields(auto&& field)
    {
        field("FIRST_TREASURE_COIN_BASE", &CoinTuning::first);
        field("SECOND_TREASURE_COIN_BASE", &CoinTuning::second);
        field("THIRD_TREASURE_COIN_BASE", &CoinTuning::third);
        field("POI_COIN_BASE", &CoinTuning::poi);
        field("COIN_PER_X_SECONDS_LEFT", &CoinTuning::secondsPerCoin);
        field("POI_COIN_PER_X_SECONDS_LEFT", &CoinTuning::poiSecondsPerCoin);
    }
};

/// What a won attempt earns: coins for what it was played for, and for the time that is left.
struct CoinAwards {
    inline static Static<CoinTuning> TUNING;
    static void readTuning(const Value& data) { TUNING = fromValue<CoinTuning>(data); }

    /// The level's chests that were opened before; nothing more is earned when all are.
    static int forChest(int openedChests)
    {
        const std::array bases{TUNING->first, TUNING->second, TUNING->third};
        const auto place = static_cast<size_t>(openedChests);
        return place < bases.size() ? bases[place] : 0;
    }
    static int forTime(int secondsLeft, bool isPoi)
    {
        const int seconds = isPoi ? TUNING->poiSecondsPerCoin : TUNING->secondsPerCoin;
        return seconds > 0 ? secondsLeft / seconds : 0;
    }
};
