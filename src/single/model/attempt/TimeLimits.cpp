#include "model/attempt/TimeLimits.h"

#include "model/LevelsModel.h"
#include "model/UserModel.h"
#include "services/DataReaders.h"
#include "utils/MathUtil.h"

#include <algorithm>
#include <numeric>

static const DataReaders::TuningReader tuningReader{TimeLimits::readTuning};

namespace {

constexpr int LAST_EARLY_POI = 6; // up to this house, the player's times in all houses count
constexpr int EASY_RIG_MODE = 2;

/// Returns nullptr if the player has made no attempt.
const AttemptVO* findAttempt(int levelNo, int stage)
{
    const UserVO* user = UserModel::current().user();
    const LevelResultVO* level = user ? user->level(levelNo) : nullptr;
    const auto place = static_cast<size_t>(stage);
    return level && place < level->attempts.size() && level->attempts[place] ? &*level->attempts[place] : nullptr;
}

double average(const std::vector<int>& times)
{
    return std::accumulate(times.begin(), times.end(), 0.0) / static_cast<double>(times.size());
}

} // namespace

double TimeLimits::scaleTimeByRigMode(const AttemptVO& attempt)
{
    const double factors[] = {TUNING->unriggedTimeFactor, TUNING->riggedTimeFactor, TUNING->easyTimeFactor};
    return attempt.timeToFinish * factors[std::clamp(attempt.rigMode, 0, EASY_RIG_MODE)];
}

/// Uses the time for the first chest. If there is none, because that chest was opened together with another one, the
/// time for the second chest counts. The player may have hurried in that attempt, so each loss with a time limit gives
/// more time, also for the next chest.
int TimeLimits::getChestTimeLimit(const LevelVO& level, int stage)
{
    const bool isLast = stage == 2;
    const AttemptVO* first = findAttempt(level.number, 0);
    const AttemptVO* second = isLast ? findAttempt(level.number, 1) : nullptr;
    const auto isKnown = [](const AttemptVO* attempt) {
        return attempt && attempt->timeToFinish >= MIN_VALID_FINISH_SECONDS;
    };
    const AttemptVO* known = isKnown(first) ? first : isKnown(second) ? second : nullptr;
    const double time = known ? scaleTimeByRigMode(*known) * (isLast ? TUNING->allTilesTimeFactor : 1)
                              : level.totalTiles() * (isLast ? TUNING->secondsPerTileForThirdChest
                                                             : TUNING->secondsPerTileForSecondChest);
    const double least =
        first && first->rigMode == EASY_RIG_MODE ? TUNING->minChestSecondsAfterEasyDeal : TUNING->minChestSeconds;
    int losses = 0;
    for (int timed = 1; timed <= stage; ++timed)
        if (const AttemptVO* attempt = findAttempt(level.number, timed))
            losses += attempt->fails;
    const double given = std::max(std::floor(time), least) * (1 + TUNING->extraTimeFactorPerLoss * losses);
    return static_cast<int>(
        std::max(std::max(1.0, MathUtil::round(given / TIME_LIMIT_STEP_SECONDS)) * TIME_LIMIT_STEP_SECONDS,
                 TUNING->minChestSeconds));
}

/// The last attempts at all houses from `fromLevel` to `toLevel` that the player has won, sorted by number.
std::vector<AttemptVO> TimeLimits::finishedPoiAttempts(int fromLevel, int toLevel)
{
    std::vector<AttemptVO> attempts;
    for (const LevelVO* poi : LevelsModel::current().pois())
        if (fromLevel <= poi->level && poi->level <= toLevel && UserModel::current().isLevelFinished(poi->number)) {
            const AttemptVO* attempt = findAttempt(poi->number, 0);
            attempts.push_back(attempt ? *attempt : AttemptVO());
        }
    return attempts;
}

int TimeLimits::roundPoiTimeLimit(double seconds)
{
    const double steps = std::max(0.0, MathUtil::round(std::floor(seconds) / TIME_LIMIT_STEP_SECONDS));
    return static_cast<int>(std::max(steps * TIME_LIMIT_STEP_SECONDS, TUNING->poiMinSeconds));
}

int TimeLimits::getPoiTime(const LevelVO& poi)
{
    const bool isEarly = poi.level <= LAST_EARLY_POI;
    const std::vector<AttemptVO> attempts = isEarly
                                                ? finishedPoiAttempts(0, LAST_EARLY_POI)
                                                : finishedPoiAttempts(LAST_EARLY_POI, std::numeric_limits<int>::max());
    std::vector<int> times;
    for (const AttemptVO& attempt : attempts)
        if (isEarly || (attempt.rigMode != EASY_RIG_MODE && attempt.timeToFinish >= MIN_VALID_FINISH_SECONDS))
            times.push_back(attempt.timeToFinish);
    if (!isEarly) {
        std::ranges::sort(times);
        const double slowest =
            MathUtil::round(static_cast<double>(times.size()) * TUNING->poiIgnoredSlowestPercent / 100);
        times.resize(times.size() - std::min(times.size(), static_cast<size_t>(std::max(0.0, slowest))));
    }
    if (times.empty())
        return static_cast<int>(TUNING->poiDefaultMinutes * 60);
    if (isEarly)
        return roundPoiTimeLimit(average(times) * poi.timeMultiplier);
    const double factor = poi.timeMultiplier + TUNING->extraTimeFactorPerLoss * attempts.back().fails;
    return roundPoiTimeLimit(std::floor(average(times)) * factor);
}
