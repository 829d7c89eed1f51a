#include "systems/attempt/ScoreMultiplier.h"

#include "systems/attempt/ScoreRules.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr double RISE = 0.2; // seconds for each rise of the meter

} // namespace

ScoreMultiplier::ScoreMultiplier()
{
    if (const MultiplierVO* first = ScoreRules::getMultiplier(0))
        _part = *first;
}

/// If the meter is still rising after the last match, it rises higher in the same time.
void ScoreMultiplier::addMatch()
{
    if (!_part)
        return;
    if (_goal <= _level) {
        _goal = _level;
        _seconds = RISE;
    }
    _goal += _part->timePerMatch;
}

/// Moves the meter. It falls to a point just below its range; there it is set to the upper end of the next lower range.
void ScoreMultiplier::pass(double seconds)
{
    if (_seconds <= 0)
        return;
    _level = std::lerp(_level, std::min(_goal, _part->rangeTo), std::min(1.0, seconds / _seconds));
    _seconds -= seconds;
    if (_seconds > 0)
        return;
    const MultiplierVO before = std::exchange(*_part, *ScoreRules::getMultiplier(_level));
    if (_part->rangeFrom > before.rangeFrom && _goal > _level) {
        _seconds = RISE;
        return;
    }
    _goal = std::max(0.0, _part->rangeFrom - 1);
    _seconds = _level - _goal;
    if (_part->rangeFrom < before.rangeFrom)
        _level = _part->rangeTo;
}
