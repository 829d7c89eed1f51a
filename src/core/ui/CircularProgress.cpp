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
    _min = min;
    _max = max;
    setInitialValue(defaultCurrent);
}

void CircularProgress::setInitialValue(double value)
{
    _tween.stop();
    drawValue(value);
}

void CircularProgress::setValue(double value)
{
    if (!tweened)
        return setInitialValue(value);
    const double target = MathUtil::clampNumber(value, _min, _max);
    _tween.stop();
    _tween = tween(
        [this](double now) {
            drawValue(now);
            if (tweenUpdate)
                tweenUpdate();
        },
        _tweenDuration, _current, target, Ease::linear);
}

void CircularProgress::pause(bool paused)
{
    if (paused)
        _tween.pause();
    else
        _tween.resume();
}

/// Masks the meter with a slice of a square. The square is so large that it covers the whole picture.
void CircularProgress::drawValue(double value)
{
    constexpr int POLYGON_SIDES = 4;
    constexpr double FULL_CIRCLE = 2 * std::numbers::pi, TWELVE_O_CLOCK = -std::numbers::pi / 2;
    _current = MathUtil::clampNumber(value, _min, _max);
    const double ratio = _max == _min ? 0 : (_current - _min) / (_max - _min);
    const double visiblePart = invertDirection ? 1 - ratio : ratio;

    const Rect own = _meter->localBounds();
    const double radius = 1.2 * std::hypot(own.width, own.height) / 2 / std::cos(std::numbers::pi / POLYGON_SIDES);
    std::vector<Point> corners{{0, 0}};
    const auto add = [&](double angle) { corners.push_back({radius * std::cos(angle), radius * std::sin(angle)}); };
    for (int i = 0; i <= std::floor(visiblePart * POLYGON_SIDES); ++i)
        add(TWELVE_O_CLOCK + i * FULL_CIRCLE / POLYGON_SIDES);
    if (visiblePart * POLYGON_SIDES != std::floor(visiblePart * POLYGON_SIDES))
        add(TWELVE_O_CLOCK + visiblePart * FULL_CIRCLE);

    _sliceMask->clear();
    if (visiblePart > 0)
        _sliceMask->addPolygon(std::move(corners), 0);
    _sliceMask->setPosition(own.center());
    _sliceMask->setScaleX(invertDirection ? -1 : 1);
}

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
    if (background >= 0)
        _backgroundMeter->setTextureKeepingSize(_textures.at(static_cast<size_t>(background)));
    _backgroundMeter->setVisible(background >= 0);
}
