#pragma once

#include "clip/Clip.h"

#include <functional>
#include <string>

/// A speech bubble beside the map's character. It hangs from the end of its tip, which is its place.
class Dialogue : public Container {
public:
    static constexpr double SLIDE = 176; // so far its paper can move along the tip, towards him

    /// Two letters: L or R of him, T above or B below.
    Dialogue(int mapNo, const std::string& direction, const std::string& text, double slide);

    /// Opens, waits so many seconds, closes, and calls.
    void play(double seconds, std::function<void()> then);
    /// Its paper and tip, at their full size also while it opens.
    Rect measure(const Matrix& space) const override;

private:
    const double _slide; // to the right
    const Ref<Clip> _animation;
};
