/*
 * Calculates how a part appears at each frame from the keyframes in its description. `read` must
 * come first: it files each number under its property, with angles in radians and colours split
 * into channels, so that properties can have keys at different frames. `appearanceAt` then gets
 * each property from `value` and builds a matrix, an alpha and a colour. `ClipReader` asks for all
 * frames of a part in advance, so playing a clip needs no keys.
 */
#include "clip/ClipKeys.h"

#include "codec/Value.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <numbers>

namespace {

constexpr double RADIANS_PER_DEGREE = std::numbers::pi / 180;

// A null ease is a jump; a name that is not in the map is an error.
const std::map<std::string_view, const Ease*> EASES{
    {"linear", &Ease::linear},         {"quadIn", &Ease::quadIn},           {"quadOut", &Ease::quadOut},
    {"quadInOut", &Ease::quadInOut},   {"cubicIn", &Ease::cubicIn},         {"cubicOut", &Ease::cubicOut},
    {"cubicInOut", &Ease::cubicInOut}, {"circIn", &Ease::circIn},           {"circOut", &Ease::circOut},
    {"circInOut", &Ease::circInOut},   {"backIn", &Ease::backIn},           {"backOut", &Ease::backOut},
    {"bounceOut", &Ease::bounceOut},   {"bounceInOut", &Ease::bounceInOut}, {"jump", nullptr}};

} // namespace

ClipKeys::ClipKeys(Point pivot) : _pivot(pivot) {}

std::string ClipKeys::read(const Value& part, int frames)
{
    if (std::string error = readKeyframe(part, 1); !error.empty())
        return error;
    // Starting from 0 admits a key at frame 1. The condition below is negated so that NaN fails,
    // too. `value` relies on the ascending order for its binary search.
    int last = 0;
    const Value keys = part["keys"];
    for (const Value& key : keys.items()) {
        const double frame = key["frame"].number();
        if (!(frame > last && frame <= frames))
            return "keys are not in the order of their frames, or lie outside of them";
        last = static_cast<int>(frame);
        if (std::string error = readKeyframe(key, last); !error.empty())
            return error;
    }
    return "";
}

std::string ClipKeys::readKeyframe(const Value& key, int frame)
{
    const Ease* ease = &Ease::linear;
    if (key.has("ease")) {
        const auto found = EASES.find(key["ease"].view());
        if (found == EASES.end())
            return "no ease is called \"" + key["ease"].text() + "\"";
        ease = found->second;
    }
    // `add` replaces a value at the same frame, so "scale" must come before the single axes: a
    // scale of 2 with a scaleX of 3 gives 3 and 2.
    static constexpr std::pair<const char*, std::pair<Property, double>> NUMBERS[] = {
        {"x", {X, 1}},
        {"y", {Y, 1}},
        {"scale", {SCALE_X, 1}},
        {"scale", {SCALE_Y, 1}},
        {"scaleX", {SCALE_X, 1}},
        {"scaleY", {SCALE_Y, 1}},
        {"turn", {ROTATION, RADIANS_PER_DEGREE}},
        {"skewX", {SKEW_X, RADIANS_PER_DEGREE}},
        {"skewY", {SKEW_Y, RADIANS_PER_DEGREE}},
        {"alpha", {ALPHA, 1}}};
    for (const auto& [name, property] : NUMBERS) {
        if (!key.has(name))
            continue;
        const double value = key[name].number();
        if (!std::isfinite(value))
            return std::string(name) + " is no number";
        add(property.first, frame, value * property.second, ease);
    }
    if (!key.has("color"))
        return "";
    const Value text = key["color"];
    const auto color = readClipColor(text.view());
    if (!color)
        return "\"" + text.text() + "\" is no color";
    add(RED, frame, *color >> 16, ease);
    add(GREEN, frame, *color >> 8 & 255, ease);
    add(BLUE, frame, *color & 255, ease);
    return "";
}

std::optional<Color> readClipColor(std::string_view text)
{
    Color color = 0;
    // The end position shows that all six digits were read: "#12G456" has the right length, but
    // reading stops at the G.
    if (text.size() != 7 || text[0] != '#' || std::from_chars(&text[1], &text[7], color, 16).ptr != &text[0] + 7)
        return {};
    return color;
}

void ClipKeys::add(Property property, int frame, double value, const Ease* ease)
{
    auto& keys = _keys[property];
    if (!keys.empty() && keys.back().frame == frame) // a key at frame 1 overrides the value that the part itself gives
        keys.back() = {frame, value, ease};
    else
        keys.push_back({frame, value, ease});
}

/// The value at the first frame if there is no key. By default, a part is where it was drawn, unscaled and opaque.
double ClipKeys::defaultValue(Property property) const
{
    switch (property) {
    case X:
        return _pivot.x;
    case Y:
        return _pivot.y;
    case SCALE_X:
    case SCALE_Y:
    case ALPHA:
        return 1;
    case RED:
    case GREEN:
    case BLUE:
        return 255;
    default:
        return 0;
    }
}

// Between keys of 100 at frame 1 and 200 at frame 11, a linear ease gives 150 at frame 6. After
// the last key, and before a jump, the value holds. The divisor is above 0, since `next` lies
// after `frame` and `last` does not.
double ClipKeys::value(Property property, int frame) const
{
    const auto& keys = _keys[property];
    const auto next = std::ranges::upper_bound(keys, frame, {}, &Keyframe::frame);
    const Keyframe last = next == keys.begin() ? Keyframe{1, defaultValue(property), nullptr} : *(next - 1);
    if (next == keys.end() || !next->ease)
        return last.value;
    const double part = double(frame - last.frame) / double(next->frame - last.frame);
    return last.value + (next->value - last.value) * (*next->ease)(part);
}

// One jumping property is enough: the clip then holds the whole appearance between the two frames
// instead of sliding towards the jump.
bool ClipKeys::skipsInterpolationAt(int frame) const
{
    return std::ranges::any_of(_keys, [frame](const auto& keys) {
        const auto key = std::ranges::find(keys, frame, &Keyframe::frame);
        return key != keys.end() && !key->ease;
    });
}

ClipPart::Appearance ClipKeys::appearanceAt(int frame) const
{
    const auto at = [this, frame](Property property) { return value(property, frame); };
    const double turn = at(ROTATION), skewX = at(SKEW_X) + turn, skewY = at(SKEW_Y) + turn;
    ClipPart::Appearance appearance;
    appearance.matrix = {at(SCALE_X) * std::cos(skewY), at(SCALE_X) * std::sin(skewY), -at(SCALE_Y) * std::sin(skewX),
                         at(SCALE_Y) * std::cos(skewX)};
    // The translation puts the pivot at (x, y). With a pivot of (10, 0), a turn of 90 degrees
    // moves it to (0, 10), so x = 10 and y = 0 need a translation of (10, -10).
    const Point pivot = appearance.matrix * _pivot;
    appearance.matrix.tx = at(X) - pivot.x, appearance.matrix.ty = at(Y) - pivot.y;
    appearance.alpha = std::clamp(at(ALPHA), 0.0, 1.0);
    // An overshooting ease can leave the range, and a channel above 255 would spill into its
    // neighbour.
    const auto channel = [&at](Property property) { return Color(std::clamp(std::lround(at(property)), 0L, 255L)); };
    appearance.color = channel(RED) << 16 | channel(GREEN) << 8 | channel(BLUE);
    appearance.skipsInterpolation = skipsInterpolationAt(frame + 1);
    return appearance;
}
