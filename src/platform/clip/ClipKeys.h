#pragma once

#include "clip/ClipTimeline.h"
#include "tween/Ease.h"

class Value;

/// Reads a colour written as "#1FA6B4"; nothing if it is written in another way.
std::optional<Color> readClipColor(std::string_view text);

/// The looks of a part as an artist wrote them: some numbers at some frames. What a key does not name goes on as if
/// the key were not there.
class ClipKeys {
public:
    explicit ClipKeys(Point pivot);

    /// Numbers of the part itself hold from the first frame on. An error, or "".
    std::string read(const Value& part, int frames);

    ClipPart::Look look(int frame) const;

private:
    enum Property { X, Y, SCALE_X, SCALE_Y, TURN, SKEW_X, SKEW_Y, ALPHA, RED, GREEN, BLUE, COUNT };
    struct Key {
        int frame;
        double value;
        const Ease* ease; // of the way to it; none: it jumps there
    };

    Point _pivot;
    std::vector<Key> _keys[COUNT];

    std::string readKey(const Value& key, int frame);
    void add(Property property, int frame, double value, const Ease* ease);
    double plain(Property property) const;
    double value(Property property, int frame) const;
    bool jumpsAt(int frame) const;
};
