#pragma once

#include "clip/Clip.h"
#include "tween/Tween.h"

#include <functional>
#include <optional>

/// Moves the frames of a clip by tweens: to a frame, there and back, or with a swing.
class ClipFrameAnimator : public Container {
public:
    /// `fps` -1 is the clip's own.
    explicit ClipFrameAnimator(Ref<Clip> clip, bool loop = false, int stopFrame = 1, double fps = -1);

    Clip& clip() const { return *_clip; }
    double fps;

    int currentFrame() const { return _clip->frame(); }
    void setCurrentFrame(double frame);
    int totalFrames() const { return _clip->frameCount(); }

    /// Each gives the seconds that it takes.
    double playToFrame(int frame, double delay = 0, std::optional<Ease> ease = {},
                       std::function<void()> onComplete = {});
    double playReverseTo(int frameCount, double delay = 0, std::optional<Ease> ease = {},
                         std::function<void()> onComplete = {});
    /// Draws back, shoots past the frame and settles on it; for durations from 0.6 s on.
    void playEaseBack(int frame, double duration = 0.9, double delay = 0, std::function<void()> onComplete = {});

    void play(bool withNested = false) { _clip->play(withNested); }
    void stop() { _clip->stop(); }

private:
    const Ref<Clip> _clip;
    Tween _tween;

    Tween move(double from, double to, double seconds, const Ease& ease);
};
