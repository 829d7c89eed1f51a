/*
 * Advances an image through its textures, driven by the stage's frame events. The listener is
 * attached when the object is added to the stage and detached on removal, so time only accumulates
 * in between. Each event adds the elapsed time, counted in animation frames, and whole frames are
 * then shown one by one.
 */
#include "display/FrameSequence.h"

FrameSequence::FrameSequence(std::vector<Ref<Texture>> textures, double framesPerSecond)
    : Image(textures.empty() ? nullptr : textures.front()), _textures(std::move(textures)), _frameRate(framesPerSecond)
{
    listen(*this, DisplayEvent::ADDED_TO_STAGE, &FrameSequence::onAdded);
    listen(*this, DisplayEvent::REMOVED_FROM_STAGE, &FrameSequence::onRemoved);
}

void FrameSequence::onAdded()
{
    if (Stage* on = stage())
        listen(*on, FrameEvent::FRAME, &FrameSequence::advance);
}

void FrameSequence::onRemoved()
{
    if (Stage::exists())
        unlisten(Stage::current(), FrameEvent::FRAME, &FrameSequence::advance);
}

void FrameSequence::setFrameRate(double framesPerSecond)
{
    if (framesPerSecond >= 0)
        _frameRate = framesPerSecond;
}

void FrameSequence::setFrame(size_t frame)
{
    if (_textures.empty())
        return;
    _frame = std::min(frame, _textures.size() - 1);
    _time = 0;
    setTexture(_textures[_frame]);
}

/// Shows the next textures if it is time. A listener of `COMPLETE` may stop, rewind, remove or dispose the animation.
void FrameSequence::advance(const FrameEvent& event)
{
    if (!_isPlaying || _textures.empty())
        return;
    // A listener of `COMPLETE` may drop the last other reference while the loop still reads
    // members.
    const Ref<FrameSequence> kept = this;
    // A long interruption counts as two repetitions at most.
    _time += std::min(event.seconds * _frameRate, 2.0 * static_cast<double>(_textures.size()));
    while (_time >= 1 && _isPlaying && !isDisposed()) {
        // Saved first because `setFrame` resets `_time`. Starting from 0 at 12 frames per second,
        // 0.2 seconds give 2.4: two steps, and 0.4 is carried over.
        const double rest = _time - 1;
        showNextFrame();
        _time = rest;
    }
}

void FrameSequence::showNextFrame()
{
    if (_frame + 1 < _textures.size()) {
        setFrame(_frame + 1);
        return;
    }
    if (_isLooping)
        setFrame(0);
    else
        _isPlaying = false;
    send(Event::COMPLETE);
}
