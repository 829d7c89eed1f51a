/*
 * Raises a value with each match and lets it sink in between; the part of the scale that the value
 * is in sets the game's multiplier. Tweens move the value, and when one ends, evaluate() picks the
 * part and starts the next move, until the value reaches 0 or the game ends.
 */
#include "view/bars/MultiplierBar.h"

#include "model/GameModel.h"
#include "systems/attempt/ScoreRules.h"
#include "systems/tasks/TasksSystem.h"
#include "view/game/systems/EndingSystem.h"

#include <algorithm>

void MultiplierBar::setActive(bool isActive)
{
    // Removing the listeners first keeps a repeated activation from handling events twice.
    _bus.removeListeners(*this);
    if (!isActive)
        return;
    listen(_bus, GameEvent::START_GAME, &MultiplierBar::onStartGame);
    listen(_bus, GameEvent::MAKE_PAIR, &MultiplierBar::onMakePair);
    listen(_bus, GameEvent::PAUSE_GAME, &MultiplierBar::onPauseGame);
    listen(_bus, GameEvent::RESUME_GAME, &MultiplierBar::onResumeGame);
    listen(_bus, GameEvent::END_GAME, &MultiplierBar::onEndGame);
    listen(_bus, GameEvent::END_GAME_INITIATED, &MultiplierBar::checkEnding);
    listen(_bus, GameEvent::GOLD_FOUND_ANIMATION, &MultiplierBar::checkEnding);
}

void MultiplierBar::onStartGame()
{
    _move.stop();
    _isStopped = false;
    // Without a current part, evaluate() enters the first one anew and so also resets the
    // multiplier.
    _part.reset();
    _value = 0;
    evaluate();
}

void MultiplierBar::onEndGame()
{
    _isStopped = true;
    _move.stop();
}

void MultiplierBar::checkEnding()
{
    if (EndingSystem::isEnding() || (TasksSystem::exists() && TasksSystem::current().goldenAnimationRun()))
        onEndGame();
}

void MultiplierBar::onMakePair()
{
    if (_part)
        raise(_value + _part->timePerMatch);
}

void MultiplierBar::evaluate(double carry)
{
    const MultiplierVO* part = ScoreRules::getMultiplier(_value);
    if (part && !(_part && _part->rangeFrom == part->rangeFrom))
        enter(*part, carry);
    else
        drain();
}

/// Whoever falls back begins at the upper end of the lower part.
void MultiplierBar::enter(const MultiplierVO& part, double carry)
{
    if (_part && _part->multiplier > part.multiplier)
        _value = part.rangeTo;
    _part = part;
    GameModel::current().multiplier = part.multiplier;
    if (carry > 0)
        raise(_value + carry);
    else
        drain();
}

/// What is more than the part holds goes on to the next one.
void MultiplierBar::raise(double target)
{
    if (_isStopped)
        return;
    // If a part ends at 10, a match that raises 8 by 5 moves the value to 10 and carries 3 into
    // evaluate().
    const double carry = std::max(0.0, target - _part->rangeTo);
    _move.stop();
    _move = tween(_value, 0.2, target - carry, Ease::linear).then([this, carry] { evaluate(carry); });
}

/// A little below the part, so that it falls back there.
void MultiplierBar::drain()
{
    if (_isStopped || !_part || _value <= 0)
        return;
    // The duration equals the distance, so the value sinks by one per second: from 14 in a part
    // that starts at 10, it takes 5 seconds to reach 9. The lowest part ends at 0, where draining
    // stops until the next match.
    const double end = std::max(0.0, _part->rangeFrom - 1);
    _move.stop();
    _move = tween(_value, std::max(0.0, _value - end), end, Ease::linear).then([this] { evaluate(); });
}
