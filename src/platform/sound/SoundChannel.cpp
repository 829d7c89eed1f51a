/*
 * Reports and controls one playing sound through the voice that the mixer lent to it. The position
 * comes from the voice's count of played frames; once the sound is over or stopped, `_endFrame`
 * replaces it. Public methods that depend on the current time let the mixer catch up first, which
 * matters without a sound device.
 */
#include "sound/SoundChannel.h"

#include "sound/DecodedSound.h"
#include "sound/Mixer.h"
#include "sound/Resampler.h"
#include "sound/StreamDecoder.h"
#include "sound/Voice.h"

#include <algorithm>
#include <cmath>

SoundChannel::SoundChannel() = default;
SoundChannel::~SoundChannel() = default;

double SoundChannel::lengthInFrames() const
{
    return _sound ? static_cast<double>(_sound->frames()) : _streamDecoder ? _streamDecoder->length() : 0;
}

double SoundChannel::length() const
{
    return lengthInFrames() * 1000 / Resampler::OUTPUT_RATE;
}

double SoundChannel::frame() const
{
    if (!_isPlaying || !_voice)
        return _endFrame;
    const double length = lengthInFrames();
    const bool isWhole = _voice->isComplete;
    const uint64_t played = _voice->playedFrames;
    // At the very end, the remainder below would be 0 instead of the length.
    if (isWhole && played == _voice->writtenFrames)
        return length;
    const auto frame = static_cast<double>(_startFrame + played);
    // With a length of 44,100, a start at 22,050 and 30,000 played frames, the position is 7,950
    // in the second repetition. An unknown length can't be wrapped.
    return length > 0 ? std::fmod(frame, length) : frame;
}

double SoundChannel::position() const
{
    if (_isPlaying)
        Mixer::current().advanceToNow();
    return frame() * 1000 / Resampler::OUTPUT_RATE;
}

void SoundChannel::setVolume(double volume)
{
    if (std::isnan(volume))
        return;
    _volume = std::clamp(volume, 0.0, 1.0);
    if (!_isPlaying || !_voice)
        return;
    Mixer::current().advanceToNow();
    _voice->volume = static_cast<float>(_volume);
}

void SoundChannel::stop()
{
    if (!_isPlaying)
        return;
    Mixer::current().advanceToNow();
    // Must be stored while `_isPlaying` is true, since `frame` returns `_endFrame` afterwards.
    _endFrame = frame();
    _isPlaying = false;
    if (_voice)
        _voice->isStopping = true;
}
