/*
 * Mixes one sound into the output and reports when it has ended. `start` resets the voice, then
 * `mix` takes as many frames as are written but not yet played, and `add` scales them by the gain.
 * Progress goes back through `playedFrames` and `state`, which are stored after the work that they
 * announce.
 */
#include "sound/Voice.h"

#include "sound/DecodedSound.h"

#include <algorithm>

void Voice::start(bool fadesIn)
{
    isStopping = false;
    playedFrames = 0;
    _wasSilent = true;
    _fadesIn = fadesIn;
    // Stored last, so that a thread that sees PLAYING with an acquiring load also sees the values
    // above.
    state.store(PLAYING, std::memory_order_release);
}

void Voice::mix(float* out, size_t frames, uint64_t now)
{
    // `isComplete` has to be read before `writtenFrames`: if it is true, the number that is read next is final.
    const bool isAllThere = isComplete.load(std::memory_order_acquire);
    const uint64_t end = writtenFrames.load(std::memory_order_acquire);
    const bool isLeaving = isStopping.load(std::memory_order_relaxed);
    const float wanted = isLeaving ? 0 : volume.load(std::memory_order_relaxed);
    // After a gap there is no previous volume to continue from, so the gain jumps to its starting
    // value.
    if (_wasSilent)
        _gain.reset(_fadesIn ? 0 : wanted);
    _gain.setTargetVolume(wanted);

    uint64_t at = playedFrames.load(std::memory_order_relaxed);
    // With 1,000 frames written and 900 played, a request for 256 gets 100. The rest of `out`
    // stays untouched, and the voice counts as interrupted.
    size_t left = static_cast<size_t>(std::min<uint64_t>(frames, end - at));
    const size_t heard = left;
    _wasSilent = heard < frames;
    while (left > 0) {
        // Wraps around at the end of `samples`: with a length of 65,536, 100 frames from 65,500
        // are added as pieces of 36 and 64.
        const size_t from = (startFrame + at) % length;
        const size_t piece = std::min(left, length - from);
        if (out) {
            add(out, samples + from * static_cast<size_t>(channels), piece);
            out += 2 * piece;
        }
        at += piece;
        left -= piece;
    }
    // Stored after the samples were read, since a stream's decoder may overwrite frames that count
    // as played.
    playedFrames.store(at, std::memory_order_release);

    // A stopping voice goes on until its gain has reached 0, unless nothing of it can be heard
    // anyway.
    const bool isSilent = !out || heard == 0 || (_gain.isVolumeSteady() && _gain.value() == 0);
    if ((isAllThere && at == end) || (isLeaving && isSilent)) {
        endedAtMixerFrame = now + heard;
        state.store(ENDED, std::memory_order_release);
    }
}

void Voice::add(float* out, const int16_t* from, size_t frames)
{
    // For a single channel `right` is 0, so both sides read the same sample.
    const size_t step = static_cast<size_t>(channels), right = step - 1;
    size_t i = 0;
    for (; i < frames && !_gain.isVolumeSteady(); ++i) {
        const float gain = _gain.next() / DecodedSound::SAMPLE_RANGE;
        out[2 * i] += gain * from[step * i];
        out[2 * i + 1] += gain * from[step * i + right];
    }
    const float gain = _gain.value() / DecodedSound::SAMPLE_RANGE;
    if (gain == 0)
        return;
    // From here on the gain is constant. For stereo, `i` changes from counting frames to counting
    // samples.
    if (channels == 2)
        for (i *= 2; i < 2 * frames; ++i)
            out[i] += gain * from[i];
    else
        for (; i < frames; ++i) {
            const float sample = gain * from[i];
            out[2 * i] += sample;
            out[2 * i + 1] += sample;
        }
}
