#pragma once

#include "base/Static.h"
#include "display/Container.h"
#include "display/Image.h"

#include <functional>

/// A progress bar. The meter's picture is cut off at the value, not scaled.
class LinearProgress : public Container {
public:
    enum class Axis { HORIZONTAL, VERTICAL };

    inline static Static<double> TWEEN_DURATION{1.5};

    /// The meter grows to the right or upwards; with `invertDirection` to the left or downwards.
    LinearProgress(Ref<Texture> bar, Ref<Texture> meter, Point meterPos = {}, bool tweened = false,
                   Axis axis = Axis::HORIZONTAL, bool invertDirection = false);

    void setLimits(double min, double max, double defaultCurrent = 0);
    /// The value that is shown at the moment, also during an animation.
    double value() const { return _currentValue; }
    /// Moves the meter slowly if `tweened` was passed to the constructor, otherwise at once.
    void setValue(double value, double seconds = TWEEN_DURATION);
    /// Shows the value without an animation and stops one that is running.
    void setInitialValue(double value);

    /// Where the meter would end for a value, in the coordinates of the parent of this object.
    Point getValuePosition(double value) const;
    Point currentPosition() const { return getValuePosition(_currentValue); }
    Point originPosition() const { return _meter->position(); }

    double minValue() const { return _minValue; }
    double maxValue() const { return _maxValue; }
    Axis axis() const { return _axis; }
    Image& meter() const { return *_meter; }
    Image& bar() const { return *_bar; }

    bool tweened;
    std::function<void()> tweenUpdate, tweenComplete;

private:
    const Ref<Image> _bar, _meter;
    const Point _size;
    const Axis _axis;
    const bool _isDirectionInverted;
    double _minValue = 0, _maxValue = 1, _currentValue = 0;
    unsigned _valueChangeCount =
        0; // how often the value was set, so that an older animation notices that it is obsolete

    double clamped(double value) const;
    double fillRatio(double value) const
    {
        return _maxValue == _minValue ? 0 : (clamped(value) - _minValue) / (_maxValue - _minValue);
    }
    void drawValue(double value);
};
