/*
 * Draws a round meter by masking a picture with a slice whose angle follows the value. `setValue`
 * and `setInitialValue` both end in `drawValue`, which clamps the value, stores it and builds the
 * mask anew. During an animation the stored value is therefore the one on screen, not the target.
 * The version with several colours exchanges the picture below the same mask and can show another
 * one whole behind it.
 */
#include "ui/CircularProgress.h"

#include "utils/MathUtil.h"

#include <numbers>

CircularProgress::CircularProgress(Ref<Texture> meter, bool invertDirection, bool tweened)
    : invertDirection(invertDirection),
      tweened(tweened),
      meters(addChild(make<Container>())),
      _meter(meters->addChild(make<Image>(std::move(meter))))
{
    _meter->setMask(_sliceMask);
    drawValue(0);
}

void CircularProgress::setLimits(double min, double max, double defaultCurrent)
{
    _minValue = min;
    _maxValue = max;
    // The limits have to be set first, since the value is clamped to them: with limits 5 and 10, a
    // start value of 0 becomes 5.
    setInitialValue(defaultCurrent);
}

void CircularProgress::setInitialValue(double value)
{
    _valueTween.stop();
    drawValue(value);
}

void CircularProgress::setValue(double value)
{
    if (!tweened)
        return setInitialValue(value);
    const double target = MathUtil::clampNumber(value, _minValue, _maxValue);
    _valueTween.stop();
    // Starts from the value now shown, so a new target during an animation causes no jump.
    _valueTween = tween(
        [this](double now) {
            drawValue(now);
            if (tweenUpdate)
                tweenUpdate();
        },
        _tweenDuration, _currentValue, target, Ease::linear);
}

void CircularProgress::pause(bool paused)
{
    if (paused)
        _valueTween.pause();
    else
        _valueTween.resume();
}

/// Masks the meter with a slice of a square. The square is so large that it covers the whole picture.
void CircularProgress::drawValue(double value)
{
    constexpr int MASK_POLYGON_SIDES = 4;
    constexpr double FULL_CIRCLE = 2 * std::numbers::pi, TWELVE_O_CLOCK = -std::numbers::pi / 2;
    _currentValue = MathUtil::clampNumber(value, _minValue, _maxValue);
    // Equal limits would divide by zero; the meter then counts as being at its lowest value.
    const double ratio = _maxValue == _minValue ? 0 : (_currentValue - _minValue) / (_maxValue - _minValue);
    const double visiblePart = invertDirection ? 1 - ratio : ratio;

    const Rect own = _meter->localBounds();
    // The sides of a square are nearer to its centre than its corners, by the cosine of 45
    // degrees. For a picture of 60 by 80 half the diagonal is 50, the sides lie at 60 and the
    // corners at about 85.
    const double radius = 1.2 * std::hypot(own.width, own.height) / 2 / std::cos(std::numbers::pi / MASK_POLYGON_SIDES);
    std::vector<Point> corners{{0, 0}};
    const auto add = [&](double angle) { corners.push_back({radius * std::cos(angle), radius * std::sin(angle)}); };
    // For a visible part of 0.6, 0.6 * 4 = 2.4 gives the corners at twelve, three and six o'clock;
    // the line after the loop adds the end of the slice at 216 degrees. Whole quarters need no
    // such extra point.
    for (int i = 0; i <= std::floor(visiblePart * MASK_POLYGON_SIDES); ++i)
        add(TWELVE_O_CLOCK + i * FULL_CIRCLE / MASK_POLYGON_SIDES);
    if (visiblePart * MASK_POLYGON_SIDES != std::floor(visiblePart * MASK_POLYGON_SIDES))
        add(TWELVE_O_CLOCK + visiblePart * FULL_CIRCLE);

    _sliceMask->clear();
    if (visiblePart > 0)
        _sliceMask->addPolygon(std::move(corners), 0);
    _sliceMask->setPosition(own.center());
    // Mirrored, the slice extends anticlockwise from twelve o'clock, so the gap grows clockwise.
    _sliceMask->setScaleX(invertDirection ? -1 : 1);
}

// The base class is initialized first, so it reads the first texture before the vector is moved.
// An empty vector makes `at` throw.
CircularProgressMultiColors::CircularProgressMultiColors(std::vector<Ref<Texture>> textures, bool invertDirection,
                                                         bool tweened)
    : CircularProgress(textures.at(0), invertDirection, tweened),
      _textures(std::move(textures)),
      _backgroundMeter(meters->addChildAt(make<Image>(_textures.size() > 1 ? _textures[1] : nullptr), 0))
{
    _backgroundMeter->setVisible(false);
}

void CircularProgressMultiColors::swapMeter(size_t current, int background)
{
    meter().setTextureKeepingSize(_textures.at(current));
    // The sign is checked before the conversion, which would turn -1 into a huge index.
    if (background >= 0)
        _backgroundMeter->setTextureKeepingSize(_textures.at(static_cast<size_t>(background)));
    _backgroundMeter->setVisible(background >= 0);
}
