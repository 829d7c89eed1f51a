#pragma once

#include "sound/Gain.h"

#include <atomic>
#include <cstddef>
#include <cstdint>

/// A sound that the mixer is playing. The main thread sets it up, the sound device's thread plays it. Both communicate
/// only through the atomic members, without locks. An audio frame is a pair of samples (left, right); there are 44,100
/// per second.
struct Voice {
    enum State { FREE, PLAYING, ENDED }; // the main thread sets PLAYING and FREE, the device's thread ENDED

    std::atomic<State> state = FREE;
    std::atomic<float> volume = 1;
    std::atomic<bool> isStopping = false;
    std::atomic<uint64_t> writtenFrames = 0; // frames to play in total; grows while a stream is decoded
    std::atomic<bool> isComplete = false;    // `writtenFrames` is final
    std::atomic<uint64_t> playedFrames = 0;
    const int16_t* samples = nullptr; // played in a loop: a decoded clip, or the ring buffer of a stream
    int channels = 2;                 // a single channel is played on both sides
    size_t length = 0;                // of `samples`, in frames
    size_t startFrame = 0;            // where in `samples` playing begins, in frames
    uint64_t endedAtMixerFrame = 0;   // in audio frames since the mixer's start

    /// Starts to play. `samples` and the other members must be set before `writtenFrames` becomes larger than 0. With
    /// `fadesIn` the sound fades in at the start and after each interruption, to avoid clicks.
    void start(bool fadesIn);
    /// Adds the next frames to `out`. If it is null, only the position advances. `now` is the number of audio frames
    /// since the mixer's start.
    void mix(float* out, size_t frames, uint64_t now);

private:
    Gain _gain;
    bool _wasSilent = true;
    bool _fadesIn = false;

    void add(float* out, const int16_t* from, size_t frames);
};
