#pragma once

#include "base/Static.h"
#include "display/Container.h"
#include "display/Image.h"

#include <functional>

/// A bar that fills. The meter's picture is cut, never squeezed.
class LinearProgress : public Container {
public:
    enum class Axis { HORIZONTAL, VERTICAL };

    inline static Static<double> TWEEN_DURATION{1.5};

    /// Grows to the right or upwards; the other way when `invertDirection` is set.
    LinearProgress(Ref<Texture> bar, Ref<Texture> meter, Point meterPos = {}, bool tweened = false,
                   Axis axis = Axis::HORIZONTAL, bool invertDirection = false);

    void setLimits(double min, double max, double defaultCurrent = 0);
    /// What is shown just now.
    double value() const { return _current; }
    /// Little by little when `tweened` is set.
    void setValue(double value, double seconds = TWEEN_DURATION);
    /// At once, also while it still moves.
    void setInitialValue(double value);

    /// Where the meter's end would be for a value, in the space of the bar's parent.
    Point getValuePosition(double value) const;
    Point currentPosition() const { return getValuePosition(_current); }
    Point originPosition() const { return _meter->position(); }

    double minValue() const { return _min; }
    double maxValue() const { return _max; }
    Axis axis() const { return _axis; }
    Image& meter() const { return *_meter; }
    Image& bar() const { return *_bar; }

    bool tweened;
    std::function<void()> tweenUpdate, tweenComplete;

private:
    const Ref<Image> _bar, _meter;
    const Point _size; // of the full meter
    const Axis _axis;
    const bool _isInverted;
    double _min = 0, _max = 1, _current = 0;
    unsigned _changes = 0;

    double clamped(double value) const;
    double part(double value) const { return _max == _min ? 0 : (clamped(value) - _min) / (_max - _min); }
    void show(double value);
};
