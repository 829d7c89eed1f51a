#include "ui/CircularProgress.h"

#include "utils/MathUtil.h"

#include <numbers>

CircularProgress::CircularProgress(Ref<Texture> meter, bool invertDirection, bool tweened)
    : invertDirection(invertDirection),
      tweened(tweened),
      meters(addChild(make<Container>())),
      _meter(meters->addChild(make<Image>(std::move(meter))))
{
    _meter->setMask(_pie);
    show(0);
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
    show(value);
}

void CircularProgress::setValue(double value)
{
    if (!tweened)
        return setInitialValue(value);
    const double target = MathUtil::clampNumber(value, _min, _max);
    _tween.stop();
    _tween = tween(
        [this](double now) {
            show(now);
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
void CircularProgress::show(double value)
{
    constexpr int SIDES = 4;
    constexpr double FULL_CIRCLE = 2 * std::numbers::pi, TWELVE_O_CLOCK = -std::numbers::pi / 2;
    _current = MathUtil::clampNumber(value, _min, _max);
    const double ratio = _max == _min ? 0 : (_current - _min) / (_max - _min);
    const double visiblePart = invertDirection ? 1 - ratio : ratio;

    const Rect own = _meter->ownBounds();
    const double radius = 1.2 * std::hypot(own.width, own.height) / 2 / std::cos(std::numbers::pi / SIDES);
    std::vector<Point> corners{{0, 0}};
    const auto add = [&](double angle) { corners.push_back({radius * std::cos(angle), radius * std::sin(angle)}); };
    for (int i = 0; i <= std::floor(visiblePart * SIDES); ++i)
        add(TWELVE_O_CLOCK + i * FULL_CIRCLE / SIDES);
    if (visiblePart * SIDES != std::floor(visiblePart * SIDES))
        add(TWELVE_O_CLOCK + visiblePart * FULL_CIRCLE);

    _pie->clear();
    if (visiblePart > 0)
        _pie->polygon(std::move(corners), 0);
    _pie->setPosition(own.center());
    _pie->setScaleX(invertDirection ? -1 : 1);
}

CircularProgressMultiColors::CircularProgressMultiColors(std::vector<Ref<Texture>> textures, bool invertDirection,
                                                         bool tweened)
    : CircularProgress(textures.at(0), invertDirection, tweened),
      _textures(std::move(textures)),
      _behind(meters->addChildAt(make<Image>(_textures.size() > 1 ? _textures[1] : nullptr), 0))
{
    _behind->setVisible(false);
}

void CircularProgressMultiColors::swapMeter(size_t current, int background)
{
    meter().swapTexture(_textures.at(current));
    if (background >= 0)
        _behind->swapTexture(_textures.at(static_cast<size_t>(background)));
    _behind->setVisible(background >= 0);
}
