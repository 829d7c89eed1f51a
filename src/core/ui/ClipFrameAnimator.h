#pragma once

#include "clip/Clip.h"
#include "tween/Tween.h"

#include <functional>
#include <optional>

/// Animates the current frame of a clip with tweens: to a frame, there and back, or beyond the frame and back to it.
class ClipFrameAnimator : public Container {
public:
    /// `stopFrame` is the frame that is shown first; `fps` -1 uses the clip's own frame rate.
    explicit ClipFrameAnimator(Ref<Clip> clip, bool loop = false, int stopFrame = 1, double fps = -1);

    Clip& clip() const { return *_clip; }
    double fps;

    int currentFrame() const { return _clip->frame(); }
    void setCurrentFrame(double frame);
    int totalFrames() const { return _clip->frameCount(); }

    /// Returns the duration in seconds, without the delay.
    double playToFrame(int frame, double delay = 0, std::optional<Ease> ease = {},
                       std::function<void()> onComplete = {});
    /// Plays `frameCount` frames forwards and then back to the present frame. Returns the duration in seconds, without
    /// the delay.
    double playReverseTo(int frameCount, double delay = 0, std::optional<Ease> ease = {},
                         std::function<void()> onComplete = {});
    /// Moves back a few frames, then some frames beyond the target, and from there to the target. The duration should
    /// be at least 0.6 seconds.
    void playEaseBack(int frame, double duration = 0.9, double delay = 0, std::function<void()> onComplete = {});

    void play(bool withNested = false) { _clip->play(withNested); }
    void stop() { _clip->stop(); }

private:
    const Ref<Clip> _clip;
    Tween _frameTween;

    Tween tweenFrames(double from, double to, double seconds, const Ease& ease);
};
