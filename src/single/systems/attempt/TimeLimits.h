#pragma once

#include "base/Static.h"
#include "model/vos/LevelVO.h"
#include "model/vos/UserVO.h"
#include "utils/Fields.h"

/// The numbers behind the time limits.
struct TimeTuning {
    double secondsPerTileStage1 = 0, secondsPerTileStage2 = 0; // of somebody whose pace we don't know
    double unrigged = 0, rigged = 0, easy = 0;                 // of the time that an attempt of this kind took
    double allTiles = 0;                                       // once more, when the whole board is to be cleared
    double minimum = 0, minimumAfterEasy = 0;
    double poiStartMinutes = 0; // of somebody whose pace we don't know
    double poiMinimum = 0;
    double poiIgnoreSlowest = 0; // percent
    double perFail = 0;          // so much more for each loss: on the same level, or of the last point of interest

    static void fields(auto&& field)
    {
        field("SECOND_CHEST_TIME_TILE_MULTIPLIER", &TimeTuning::secondsPerTileStage1);
        field("THIRD_CHEST_TIME_TILE_MULTIPLIER", &TimeTuning::secondsPerTileStage2);
        field("TTF_UNRIGGED_TIME_MULTIPLIER", &TimeTuning::unrigged);
        field("TTF_RIGGED_TIME_MULTIPLIER", &TimeTuning::rigged);
        field("TTF_EASY_TIME_MULTIPLIER", &TimeTuning::easy);
        field("HARD_TILE_TASK_TIME_MULTIPLIER", &TimeTuning::allTiles);
        field("MINIMUM_TIME_GIVEN", &TimeTuning::minimum);
        field("MINIMUM_TIME_GIVEN_EASY_GOLD_TASK", &TimeTuning::minimumAfterEasy);
        field("POI_START_TIME", &TimeTuning::poiStartMinutes);
        field("POI_MINIMUM_TIME_GIVEN", &TimeTuning::poiMinimum);
        field("POI_IGNORE_SLOWEST_PERCENT", &TimeTuning::poiIgnoreSlowest);
        field("INCREASE_MULTIPLIER_PER_FAIL", &TimeTuning::perFail);
    }
};

/// How much time an attempt gets: as much as the player's own play so far lets expect, and some more.
class TimeLimits {
public:
    inline static Static<TimeTuning> TUNING;
    static void readTuning(const Value& data) { TUNING = fromValue<TimeTuning>(data); }

    /// Seconds for the second and the third chest of a level, 1 and 2.
    static int getStageTime(const LevelVO& level, int stage);
    /// Seconds for a point of interest.
    static int getPoiTime(const LevelVO& poi);

private:
    static constexpr int STEP = 15;       // seconds; limits are multiples of it
    static constexpr int LEAST_KNOWN = 3; // a shorter time tells nothing of the player's pace

    static double generousTime(const AttemptVO& attempt);
    static std::vector<AttemptVO> finishedPois(int fromLevel, int toLevel);
    static int fitPoiTime(double seconds);
};
