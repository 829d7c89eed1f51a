#pragma once

#include "base/Static.h"
#include "model/vos/LevelVO.h"
#include "records/UserVO.h"
#include "utils/Fields.h"

/// Game data about the time limits.
struct TimeLimitTuning {
    /// For the second and third chest, if the player's pace is unknown.
    double secondsPerTileForSecondChest = 0, secondsPerTileForThirdChest = 0;
    /// Factors for the time of the last attempt, which depend on how its board was dealt.
    double unriggedTimeFactor = 0, riggedTimeFactor = 0, easyTimeFactor = 0;
    double allTilesTimeFactor = 0; // another factor if all tiles have to be removed
    double minChestSeconds = 0,
           minChestSecondsAfterEasyDeal = 0; // shortest time limits for a chest; the latter after an easy deal
    double poiDefaultMinutes = 0;            // for a house, if the player's pace is unknown
    double poiMinSeconds = 0;                // shortest time limit for a house
    double poiIgnoredSlowestPercent = 0;     // percentage of the slowest attempts that don't count
    double extraTimeFactorPerLoss = 0;       // added to the factor for each loss in the same level or in the last house

    static void fields(auto&& field)
    {
        field("SECOND_CHEST_TIME_TILE_MULTIPLIER", &TimeLimitTuning::secondsPerTileForSecondChest);
        field("THIRD_CHEST_TIME_TILE_MULTIPLIER", &TimeLimitTuning::secondsPerTileForThirdChest);
        field("TTF_UNRIGGED_TIME_MULTIPLIER", &TimeLimitTuning::unriggedTimeFactor);
        field("TTF_RIGGED_TIME_MULTIPLIER", &TimeLimitTuning::riggedTimeFactor);
        field("TTF_EASY_TIME_MULTIPLIER", &TimeLimitTuning::easyTimeFactor);
        field("HARD_TILE_TASK_TIME_MULTIPLIER", &TimeLimitTuning::allTilesTimeFactor);
        field("MINIMUM_TIME_GIVEN", &TimeLimitTuning::minChestSeconds);
        field("MINIMUM_TIME_GIVEN_EASY_GOLD_TASK", &TimeLimitTuning::minChestSecondsAfterEasyDeal);
        field("POI_START_TIME", &TimeLimitTuning::poiDefaultMinutes);
        field("POI_MINIMUM_TIME_GIVEN", &TimeLimitTuning::poiMinSeconds);
        field("POI_IGNORE_SLOWEST_PERCENT", &TimeLimitTuning::poiIgnoredSlowestPercent);
        field("INCREASE_MULTIPLIER_PER_FAIL", &TimeLimitTuning::extraTimeFactorPerLoss);
    }
};

/// Calculates the time limit of an attempt from the player's pace in earlier attempts.
class TimeLimits {
public:
    inline static Static<TimeLimitTuning> TUNING;
    static void readTuning(const Value& data) { TUNING = fromValue<TimeLimitTuning>(data); }

    /// Seconds for the second (`stage` is 1) or third (2) chest of a level.
    static int getChestTimeLimit(const LevelVO& level, int stage);
    /// Seconds for all stages of a house.
    static int getPoiTime(const LevelVO& poi);

private:
    static constexpr int TIME_LIMIT_STEP_SECONDS = 15; // time limits are rounded to multiples of this
    static constexpr int MIN_VALID_FINISH_SECONDS = 3; // a shorter time says nothing about the player's pace

    static double scaleTimeByRigMode(const AttemptVO& attempt);
    static std::vector<AttemptVO> finishedPoiAttempts(int fromLevel, int toLevel);
    static int roundPoiTimeLimit(double seconds);
};
