/*
 * Counts a text field's number up or down with a tween. Each step goes through `showNumber`, which
 * also stores the number in `currentValue`, so a new count starts from wherever the last one was
 * interrupted. Counting, setting and clearing first stop the running tween, which would otherwise
 * go on overwriting the text.
 */
#include "ui/TweenedTextField.h"

#include "managers/SoundsManager.h"

#include <cmath>

TweenedTextField::TweenedTextField(Ref<TextField> textField, DurationMode delay, double duration, Transform transform,
                                   std::function<void()> complete)
    : _textField(std::move(textField)),
      _durationMode(delay),
      _duration(duration != 0                     ? duration
                : delay == DurationMode::VARIABLE ? VARIABLE_TWEEN_DURATION
                                                  : *FIXED_TWEEN_DURATION),
      _formatNumber(std::move(transform)),
      _complete(std::move(complete))
{
}

Tween TweenedTextField::setQueuedText(double value)
{
    const double target = std::trunc(value), present = static_cast<double>(currentValue);
    // With the default 0.003 seconds per unit, counting from 100 to 600 takes 1.5 seconds in
    // `VARIABLE` mode.
    const double seconds = target == present                         ? 0
                           : _durationMode == DurationMode::VARIABLE ? _duration * std::abs(target - present)
                                                                     : _duration;
    _countTween.stop();
    const auto end = [this] {
        if (_complete)
            _complete();
    };
    // Nothing has to be counted, but an empty tween still leads to `_complete`, so callers needn't
    // treat an equal value separately.
    if (target == present)
        return _countTween = tween([](double) {}, 0, 0, 0).then(end);
    return _countTween = tween(&TweenedTextField::showNumber, seconds, present, target, _ease).then(end);
}

void TweenedTextField::setNumberImmediately(double value)
{
    _countTween.stop();
    showNumber(value);
}

void TweenedTextField::clear()
{
    _countTween.stop();
    currentValue = 0;
    _textField->setText("");
}

void TweenedTextField::setSound(const std::string& countSound, SoundsManager* sounds)
{
    _countSound = countSound;
    _sounds = sounds;
}

void TweenedTextField::showNumber(double value)
{
    // The cast drops the fraction of values between two numbers: 7.9 is shown as 7.
    currentValue = static_cast<int64_t>(value);
    _textField->setText(_formatNumber ? _formatNumber(currentValue) : std::to_string(currentValue));
    if (_sounds && !_countSound.empty())
        _sounds->playSound(_countSound);
}
