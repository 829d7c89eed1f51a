#pragma once

#include "base/Owner.h"
#include "base/Static.h"
#include "text/TextField.h"
#include "tween/Tween.h"

#include <functional>
#include <string>

class SoundsManager;

/// Shows a number that counts up or down to each new value, with a sound if one is set.
class TweenedTextField : public Owner {
public:
    /// `FIXED`: each change takes the same time. `VARIABLE`: the time is proportional to the difference.
    enum class DurationMode { FIXED, VARIABLE };

    static constexpr double VARIABLE_TWEEN_DURATION = 0.003; // seconds in which the displayed number changes by 1
    inline static Static<double> FIXED_TWEEN_DURATION{1.5};  // in seconds, for any difference between the numbers

    using Transform = std::function<std::string(int64_t)>;

    /// `duration` 0 stands for the constants above. `transform` returns the text for a number; `complete` is called
    /// after each count.
    explicit TweenedTextField(Ref<TextField> textField, DurationMode delay = DurationMode::VARIABLE,
                              double duration = 0, Transform transform = {}, std::function<void()> complete = {});

    int64_t currentValue = 0;

    /// Counts from the number that is shown to `value`, without its fraction.
    Tween setQueuedText(double value);
    void setText(double value) { setQueuedText(value); }
    /// Shows the number without counting.
    void setNumberImmediately(double value);
    void clear();

    void setEasing(const Ease& ease) { _ease = ease; }
    void setSound(const std::string& countSound, SoundsManager* sounds);
    TextField& targetTextField() const { return *_textField; }
    void dispose() { removeCallbacks(); }

private:
    const Ref<TextField> _textField;
    const DurationMode _durationMode;
    const double _duration;
    const Transform _formatNumber;
    const std::function<void()> _complete;
    Ease _ease = Ease::linear;
    std::string _countSound;
    SoundsManager* _sounds = nullptr;
    Tween _countTween;

    void showNumber(double value);
};
