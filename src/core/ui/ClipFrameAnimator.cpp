/*
 * Moves a clip to frames by tweening a frame number, so that easing can shape the playback. Single
 * movements share `_frameTween`, where a new one replaces the old; `playEaseBack` chains three
 * tweens in a timeline instead. All of them set the frame through `setCurrentFrame`, which makes
 * the tweened fractions whole and keeps them within the clip.
 */
#include "ui/ClipFrameAnimator.h"

#include "utils/MathUtil.h"

#include <cmath>

ClipFrameAnimator::ClipFrameAnimator(Ref<Clip> clip, bool loop, int stopFrame, double fps)
    : fps(fps == -1 ? clip->frameRate() : fps), _clip(addChild(std::move(clip)))
{
    _clip->setLooping(loop);
    _clip->jumpAndStop(stopFrame);
}

void ClipFrameAnimator::setCurrentFrame(double frame)
{
    _clip->jumpAndStop(static_cast<int>(MathUtil::clampNumber(std::trunc(frame), 0, totalFrames())));
}

Tween ClipFrameAnimator::tweenFrames(double from, double to, double seconds, const Ease& ease)
{
    return tween(&ClipFrameAnimator::setCurrentFrame, seconds, from, to, ease);
}

double ClipFrameAnimator::playToFrame(int frame, double delay, std::optional<Ease> ease,
                                      std::function<void()> onComplete)
{
    // From frame 10 to 40 at 30 frames per second takes 1 second, in either direction.
    const double seconds = std::abs(frame - currentFrame()) / fps;
    _frameTween.stop();
    _frameTween = tweenFrames(currentFrame(), frame, seconds, ease.value_or(Ease::quadOut)).after(delay);
    if (onComplete)
        _frameTween.then(std::move(onComplete));
    return seconds;
}

double ClipFrameAnimator::playReverseTo(int frameCount, double delay, std::optional<Ease> ease,
                                        std::function<void()> onComplete)
{
    const int start = currentFrame();
    // The way back starts when the way there is complete, and only it gets `onComplete`. It has no
    // delay and covers the same distance, hence the doubled duration.
    return 2 * playToFrame(start + frameCount, delay, ease,
                           [this, start, ease, onComplete] { playToFrame(start, 0, ease, onComplete); });
}

void ClipFrameAnimator::playEaseBack(int frame, double duration, double delay, std::function<void()> onComplete)
{
    constexpr double SWING_DURATION = 0.3; // duration of the first and of the last movement, in seconds
    const int start = currentFrame();
    // A tenth of the way, but 3 to 5 frames. From 10 to 50 it is 4, so the clip goes to 6, to 54
    // and to 50. A backward way gives 3.
    const int swing = static_cast<int>(MathUtil::clampNumber((frame - start) / 10.0, 3, 5));
    Timeline way = timeline();
    way.add(tweenFrames(start, start - swing, SWING_DURATION, Ease::quadOut), delay);
    // With a duration below 0.6 this movement takes no time, and the other two still last 0.3
    // seconds each.
    way.add(tweenFrames(start - swing, frame + swing, std::max(0.0, duration - 2 * SWING_DURATION), Ease::quadOut),
            delay + SWING_DURATION);
    way.add(tweenFrames(frame + swing, frame, SWING_DURATION, Ease::quadOut),
            delay + std::max(SWING_DURATION, duration - SWING_DURATION));
    if (onComplete)
        way.then(std::move(onComplete));
}
