#pragma once

#include "base/Owner.h"
#include "base/Static.h"
#include "text/TextField.h"
#include "tween/Tween.h"

#include <functional>
#include <string>

class SoundsManager;

/// Lets the number in a text count to its new value, with a sound if wanted.
class TweenedTextField : public Owner {
public:
    enum class Delay { FIXED, VARIABLE }; // the same time for each count, or for each unit

    static constexpr double VARIABLE_TWEEN_DURATION = 0.003; // seconds a unit
    inline static Static<double> FIXED_TWEEN_DURATION{1.5};  // seconds a count

    using Transform = std::function<std::string(int64_t)>;

    /// Duration 0 is the usual one; the transform writes the number.
    explicit TweenedTextField(Ref<TextField> textField, Delay delay = Delay::VARIABLE, double duration = 0,
                              Transform transform = {}, std::function<void()> complete = {});

    int64_t currentValue = 0;

    /// Counts from what is shown to the whole part of the value.
    Tween setQueuedText(double value);
    void setText(double value) { setQueuedText(value); }
    /// Shows it at once.
    void setInitialText(double value);
    void clear();

    void setEasing(const Ease& ease) { _ease = ease; }
    void setSound(const std::string& countSound, SoundsManager* sounds);
    TextField& targetTextField() const { return *_textField; }
    void dispose() { endOwnership(); }

private:
    const Ref<TextField> _textField;
    const Delay _delay;
    const double _duration;
    const Transform _transform;
    const std::function<void()> _complete;
    Ease _ease = Ease::linear;
    std::string _countSound;
    SoundsManager* _sounds = nullptr;
    Tween _counting;

    void show(double value);
};
