#pragma once

#include "clip/ClipTimeline.h"
#include "tween/Ease.h"

class Value;

/// Reads a colour such as "#1FA6B4". Returns nothing if the format is wrong.
std::optional<Color> readClipColor(std::string_view text);

/// The keyframes of a part, from which its appearance at every frame is calculated. Each keyframe sets some properties;
/// the others are interpolated between the keyframes that set them.
class ClipKeys {
public:
    explicit ClipKeys(Point pivot);

    /// Reads a part's description. Properties that it sets outside of its list of keys hold from the first frame on.
    /// Returns an error message, or "".
    std::string read(const Value& part, int frames);

    ClipPart::Appearance appearanceAt(int frame) const;

private:
    enum Property { X, Y, SCALE_X, SCALE_Y, ROTATION, SKEW_X, SKEW_Y, ALPHA, RED, GREEN, BLUE, PROPERTY_COUNT };
    struct Keyframe {
        int frame;
        double value;
        const Ease* ease; // of the change from the previous key to this one; null if the value jumps
    };

    Point _pivot;
    std::vector<Keyframe> _keys[PROPERTY_COUNT];

    std::string readKeyframe(const Value& key, int frame);
    void add(Property property, int frame, double value, const Ease* ease);
    double defaultValue(Property property) const;
    double value(Property property, int frame) const;
    bool skipsInterpolationAt(int frame) const;
};
