#include "model/attempt/ScoreMultiplier.h"

#include "model/attempt/ScoreRules.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr double METER_RISE_SECONDS = 0.2; // after a match, the meter rises for so long before it falls again

} // namespace

ScoreMultiplier::ScoreMultiplier()
{
    if (const MultiplierVO* first = ScoreRules::getMultiplier(0))
        _multiplierRange = *first;
}

/// If the meter is still rising after the last match, it rises higher in the same time.
void ScoreMultiplier::addMatch()
{
    if (!_multiplierRange)
        return;
    if (_meterTarget <= _meter) {
        _meterTarget = _meter;
        _secondsToTarget = METER_RISE_SECONDS;
    }
    _meterTarget += _multiplierRange->timePerMatch;
}

/// Moves the meter. It falls to a point just below its range; there it is set to the upper end of the next lower range.
void ScoreMultiplier::advance(double seconds)
{
    if (_secondsToTarget <= 0)
        return;
    _meter =
        std::lerp(_meter, std::min(_meterTarget, _multiplierRange->rangeTo), std::min(1.0, seconds / _secondsToTarget));
    _secondsToTarget -= seconds;
    if (_secondsToTarget > 0)
        return;
    const MultiplierVO before = std::exchange(*_multiplierRange, *ScoreRules::getMultiplier(_meter));
    if (_multiplierRange->rangeFrom > before.rangeFrom && _meterTarget > _meter) {
        _secondsToTarget = METER_RISE_SECONDS;
        return;
    }
    _meterTarget = std::max(0.0, _multiplierRange->rangeFrom - 1);
    _secondsToTarget = _meter - _meterTarget;
    if (_multiplierRange->rangeFrom < before.rangeFrom)
        _meter = _multiplierRange->rangeTo;
}
