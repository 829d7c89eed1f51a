/*
 * Works out the points of a pair and the factors that apply to them from tables in the game data.
 * The points shrink or grow with earlier victories in the level, while the ranges of the meter are
 * laid end to end once, when the data is read, and only searched afterwards.
 */
#include "model/attempt/ScoreRules.h"

#include "services/DataReaders.h"
#include "utils/Fields.h"

#include <algorithm>

static const DataReaders::TuningReader tuningReader{ScoreRules::readTuning};

void ScoreRules::readTuning(const Value& data)
{
    SCORING = data["SCORING"];
    SCORE_MULTIPLIER_WINS = fromValue<std::vector<int>>(data["SCORE_MULTIPLIER_WINS"]);
    SCORE_MULTIPLIERS = fromValue<std::vector<double>>(data["SCORE_MULTIPLIERS"]);
    _multipliers = loadMultipliers(data["MULTIPLIERS"]["data"]);
}

std::vector<MultiplierVO> ScoreRules::loadMultipliers(const Value& rows)
{
    std::vector<MultiplierVO> parts;
    double start = 0;
    for (const Value& row : rows.items()) {
        // Each range starts where the one before ends, so the order of rows matters: durations of
        // 10 and 5 give 0 to 10 and 10 to 15.
        const double duration = row[1].isNone() ? 0 : row[1].number();
        parts.push_back({static_cast<int>(row[0].integer()), duration, row[2].number(), start, start + duration});
        start += duration;
    }
    return parts;
}

int ScoreRules::points(int levelWins)
{
    // The fraction is cut off: 25 points with a factor of 0.5 give 12.
    return static_cast<int>(static_cast<double>((*SCORING)["makePair"].integer()) * replayScoreFactor(levelWins));
}

double ScoreRules::replayScoreFactor(int levelWins)
{
    // Counts the thresholds that are reached, which must be in rising order. With 1, 3 and 5,
    // three victories give 2, and so the second factor.
    const auto band = std::ranges::upper_bound(*SCORE_MULTIPLIER_WINS, levelWins) - SCORE_MULTIPLIER_WINS->begin();
    if (levelWins == 0 || band == 0 || SCORE_MULTIPLIERS->empty())
        return 1;
    // If there are fewer factors than thresholds, the last factor counts for the rest.
    return (*SCORE_MULTIPLIERS)[std::min(static_cast<size_t>(band), SCORE_MULTIPLIERS->size()) - 1];
}

int ScoreRules::multiplier(int wanted)
{
    const Value table = (*SCORING)["multipliers"];
    if (table.size() == 0)
        return wanted;
    // A negative number must not reach the cast, which would turn it into a huge index.
    const Value entry = wanted < 0 ? Value() : table[static_cast<size_t>(wanted)];
    return static_cast<int>((entry ? entry : table[table.size() - 1]).integer());
}

const MultiplierVO* ScoreRules::getMultiplier(double time)
{
    const auto part = std::ranges::find_if(*_multipliers, [&](const MultiplierVO& one) { return one.isThisIt(time); });
    if (part != _multipliers->end())
        return &*part;
    return _multipliers->empty() ? nullptr : &_multipliers->back();
}
