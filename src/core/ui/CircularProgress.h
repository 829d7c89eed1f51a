#pragma once

#include "base/Static.h"
#include "display/Container.h"
#include "display/Image.h"
#include "display/Shape.h"
#include "tween/Tween.h"

#include <functional>

/// A dial: the part of a round picture from twelve o'clock on.
class CircularProgress : public Container {
public:
    inline static Static<double> TWEEN_DURATION{1.5};

    /// Inverted, it empties clockwise as the value rises.
    explicit CircularProgress(Ref<Texture> meter, bool invertDirection = false, bool tweened = false);

    void setLimits(double min, double max, double defaultCurrent = 0);
    double value() const { return _current; }
    void setValue(double value);
    /// At once, also while it still moves.
    void setInitialValue(double value);
    /// Parts of a second are cut off.
    void setTweenDuration(double seconds) { _tweenDuration = std::trunc(seconds); }
    void pause(bool paused);

    double minValue() const { return _min; }
    double maxValue() const { return _max; }
    Image& meter() const { return *_meter; }

    bool invertDirection;
    bool tweened;
    std::function<void()> tweenUpdate;

protected:
    const Ref<Container> meters; // holds the masked meter

private:
    const Ref<Image> _meter;
    const Ref<Shape> _pie = make<Shape>();
    double _min = 0, _max = 1, _current = 0;
    double _tweenDuration = std::trunc(*TWEEN_DURATION);
    Tween _tween;

    void show(double value);
};

/// A dial of several colours, of which one can lie whole behind the other.
class CircularProgressMultiColors : public CircularProgress {
public:
    explicit CircularProgressMultiColors(std::vector<Ref<Texture>> textures, bool invertDirection = false,
                                         bool tweened = false);
    /// -1 for no dial behind.
    void swapMeter(size_t current, int background);
    void setHideMeters(bool isHidden) { meters->setVisible(!isHidden); }

private:
    const std::vector<Ref<Texture>> _textures;
    const Ref<Image> _behind;
};
