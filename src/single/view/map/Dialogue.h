#pragma once

#include "clip/Clip.h"

#include <functional>
#include <string>

/// A speech bubble of the map's guide. Its origin is the end of its tip, next to the guide's head.
class Dialogue : public Container {
public:
    // How far the bubble's paper can be shifted sideways, towards the guide.
    static constexpr double MAX_PAPER_OFFSET_FROM_TIP = 176;

    /// `direction` is two letters: the bubble is left ("L") or right ("R") of the guide, and above ("T") or below ("B")
    /// his head. `slide` shifts the bubble's paper sideways, towards the guide, while the tip stays.
    Dialogue(int mapNo, const std::string& direction, const std::string& text, double slide);

    /// Opens the bubble, closes it after `seconds` and then calls `then`.
    void play(double seconds, std::function<void()> then);
    /// The bounds of the fully open bubble, also while it is still opening.
    Rect transformedBounds(const Matrix& space) const override;

private:
    const double _paperOffsetFromTip; // how far the bubble's paper is shifted to the right of its tip
    const Ref<Clip> _animation;
};
