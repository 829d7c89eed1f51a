#include "systems/attempt/ScoreMultiplier.h"

#include "systems/attempt/ScoreRules.h"

#include <algorithm>

ScoreMultiplier::ScoreMultiplier()
{
    if (const MultiplierVO* first = ScoreRules::getMultiplier(0))
        _part = *first;
}

void ScoreMultiplier::addMatch()
{
    if (_part)
        _rise += _part->timePerMatch;
}

/// It falls back a little below the beginning of its part, and then to the upper end of the lower one.
void ScoreMultiplier::pass(double seconds)
{
    constexpr double RISE = 10; // of the meter, in one second
    if (!_part)
        return;
    if (_rise > 0) {
        const double step = std::min(_rise, RISE * seconds);
        _rise -= step;
        _level += step;
        if (_level >= _part->rangeTo)
            _part = *ScoreRules::getMultiplier(_level);
        _level = std::min(_level, _part->rangeTo);
        return;
    }
    _level = std::max(0.0, _level - seconds);
    if (_part->rangeFrom == 0 || _level > _part->rangeFrom - 1)
        return;
    _part = *ScoreRules::getMultiplier(_level);
    _level = _part->rangeTo;
}
