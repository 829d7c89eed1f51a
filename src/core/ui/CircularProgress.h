#pragma once

#include "base/Static.h"
#include "display/Container.h"
#include "display/Image.h"
#include "display/Shape.h"
#include "tween/Tween.h"

#include <functional>

/// A round progress meter: shows the part of a picture between twelve o'clock and the value, clockwise.
class CircularProgress : public Container {
public:
    inline static Static<double> TWEEN_DURATION{1.5};

    /// With `invertDirection` the meter is full at the lowest value and empties clockwise. With `tweened`, `setValue`
    /// moves it slowly.
    explicit CircularProgress(Ref<Texture> meter, bool invertDirection = false, bool tweened = false);

    void setLimits(double min, double max, double defaultCurrent = 0);
    double value() const { return _currentValue; }
    void setValue(double value);
    /// Shows the value without an animation and stops one that is running.
    void setInitialValue(double value);
    /// Fractions of a second are ignored.
    void setTweenDuration(double seconds) { _tweenDuration = std::trunc(seconds); }
    void pause(bool paused);

    double minValue() const { return _minValue; }
    double maxValue() const { return _maxValue; }
    Image& meter() const { return *_meter; }

    bool invertDirection;
    bool tweened;
    std::function<void()> tweenUpdate;

protected:
    const Ref<Container> meters; // contains the masked meter

private:
    const Ref<Image> _meter;
    const Ref<Shape> _sliceMask = make<Shape>();
    double _minValue = 0, _maxValue = 1, _currentValue = 0;
    double _tweenDuration = std::trunc(*TWEEN_DURATION);
    Tween _valueTween;

    void drawValue(double value);
};

/// A round progress meter with a picture for each of several colours. Another of the pictures can be shown whole behind
/// it.
class CircularProgressMultiColors : public CircularProgress {
public:
    explicit CircularProgressMultiColors(std::vector<Ref<Texture>> textures, bool invertDirection = false,
                                         bool tweened = false);
    /// `current` and `background` are indexes of the textures; `background` -1 shows nothing behind the meter.
    void swapMeter(size_t current, int background);
    void setMetersHidden(bool isHidden) { meters->setVisible(!isHidden); }

private:
    const std::vector<Ref<Texture>> _textures;
    const Ref<Image> _backgroundMeter;
};
