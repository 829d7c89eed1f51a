#include "systems/attempt/ScoreMultiplier.h"

#include "systems/attempt/ScoreRules.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr double RISE = 0.2; // seconds, however much matches fill in

} // namespace

ScoreMultiplier::ScoreMultiplier()
{
    if (const MultiplierVO* first = ScoreRules::getMultiplier(0))
        _part = *first;
}

/// While it still rises from the last one, this one lifts it further, and no later.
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

/// It falls back a little below the beginning of its part, and then to the upper end of the lower one.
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
