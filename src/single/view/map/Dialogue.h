#pragma once

#include "clip/Clip.h"
#include "text/TextField.h"

#include <functional>
#include <string>

/// A speech bubble beside the map's character.
class Dialogue : public Container {
public:
    /// Two letters: L or R of him, T above or B below.
    Dialogue(int mapNo, const std::string& direction);

    /// He stands at the place in the same space; his head is at the top.
    void update(const std::string& text, const Rect& character, Point foot, double scale = 1);
    /// Opens, waits so many seconds, closes, calls, and is gone.
    void play(double seconds, std::function<void()> then);
    /// Its paper and tip, at their full size also while it opens.
    Rect measure(const Matrix& space) const override;

private:
    const bool _isLeft, _isAbove;
    Ref<Clip> _animation;
    Ref<TextField> _txtDialogue;
};
