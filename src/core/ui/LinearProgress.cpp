/*
 * Shows a value by scaling the meter and narrowing its texture coordinates by the same ratio,
 * which cuts the picture off instead of squeezing it. Each change of the value ends in
 * `drawValue`, directly or through a tween. The change counter decides which tween may still draw.
 */
#include "ui/LinearProgress.h"

#include "tween/Tween.h"
#include "utils/MathUtil.h"

LinearProgress::LinearProgress(Ref<Texture> bar, Ref<Texture> meter, Point meterPos, bool tweened, Axis axis,
                               bool invertDirection)
    : tweened(tweened),
      _bar(addChild(make<Image>(std::move(bar)))),
      _meter(addChild(make<Image>(std::move(meter)))),
      _size{_meter->width(), _meter->height()},
      _axis(axis),
      _isDirectionInverted(invertDirection)
{
    _meter->setPosition(meterPos);
    // Scaling works around the pivot, so the pivot has to lie on the edge that stays fixed. A
    // meter 200 wide at x 10 gets pivot 200 and x 210, which leaves it in the same place. Growing
    // upwards needs the same, as y points down.
    if (axis == Axis::HORIZONTAL && invertDirection) {
        _meter->setPivotX(_size.x);
        _meter->setX(meterPos.x + _size.x);
    }
    if (axis == Axis::VERTICAL && !invertDirection) {
        _meter->setPivotY(_size.y);
        _meter->setY(meterPos.y + _size.y);
    }
    drawValue(0);
}

double LinearProgress::clamped(double value) const
{
    return MathUtil::clampNumber(value, _minValue, _maxValue);
}

void LinearProgress::setLimits(double min, double max, double defaultCurrent)
{
    _minValue = min;
    _maxValue = max;
    setInitialValue(defaultCurrent);
}

void LinearProgress::setInitialValue(double value)
{
    ++_valueChangeCount;
    drawValue(value);
}

void LinearProgress::setValue(double value, double seconds)
{
    if (!tweened)
        return setInitialValue(value);
    const unsigned change = ++_valueChangeCount;
    // The tween starts from the value shown now, so a change during an animation doesn't make the
    // meter jump.
    tween(
        [this, change](double now) {
            // An older tween runs on but no longer moves the meter.
            if (change == _valueChangeCount)
                drawValue(now);
            if (tweenUpdate)
                tweenUpdate();
        },
        seconds, _currentValue, clamped(value))
        .then([this] {
            if (tweenComplete)
                tweenComplete();
        });
}

void LinearProgress::drawValue(double value)
{
    _currentValue = clamped(value);
    const double full = fillRatio(_currentValue);
    // At a ratio of 0.25, a meter growing to the right shows 0 to 0.25 of the texture, and one
    // growing to the left 0.75 to 1. Upwards it is also 0.75 to 1, the bottom quarter.
    Rect seen{0, 0, 1, 1}; // the visible part of the texture, from 0 to 1
    if (_axis == Axis::HORIZONTAL) {
        _meter->setScaleX(full);
        seen = {_isDirectionInverted ? 1 - full : 0, 0, full, 1};
    } else {
        _meter->setScaleY(full);
        seen = {0, _isDirectionInverted ? 0 : 1 - full, 1, full};
    }
    _meter->setTextureCoordinates({Point{seen.x, seen.y}, Point{seen.right(), seen.y}, Point{seen.x, seen.bottom()},
                                   Point{seen.right(), seen.bottom()}});
}

Point LinearProgress::getValuePosition(double value) const
{
    // `_size` is the unscaled size, and the meter's position is its fixed edge. For a width of 200
    // and a ratio of 0.25, the end lies 50 to the right, or 50 to the left if inverted.
    const double length =
        fillRatio(value) * (_axis == Axis::HORIZONTAL ? _size.x : -_size.y) * (_isDirectionInverted ? -1 : 1);
    const Point edge = _meter->position() + (_axis == Axis::HORIZONTAL ? Point{length, 0} : Point{0, length});
    return matrix() * edge;
}
