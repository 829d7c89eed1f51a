#pragma once

#include "sound/Gain.h"

#include <atomic>
#include <cstddef>
#include <cstdint>

/// One sound in the mix. The game's thread sets it up, the sound device's thread plays it; they share nothing but the
/// atomic fields, and neither ever waits for the other. Frames are pairs of samples, 44,100 of them a second.
struct Voice {
    enum State { FREE, PLAYING, ENDED }; // the game's thread makes it PLAYING and FREE, the other one ENDED

    std::atomic<State> state = FREE;
    std::atomic<float> volume = 1;
    std::atomic<bool> isStopping = false;
    std::atomic<uint64_t> written = 0; // frames there are to play in all
    std::atomic<bool> isWhole = false; // no more will be written
    std::atomic<uint64_t> played = 0;  // frames
    const int16_t* samples = nullptr;  // played round and round: a clip that repeats, or a ring being filled
    int channels = 2;                  // one plays on both sides
    size_t length = 0;                 // of `samples`, in frames
    size_t first = 0;                  // frame to begin with
    uint64_t endedAt = 0;              // on the mixer's count of frames

    /// Begins; everything above is set, or will be before `written` grows. What fades in also does so after it had
    /// nothing to play.
    void start(bool fadesIn);
    /// Adds the next frames to `out`, or only moves on when nobody listens. `now` is the mixer's count of frames.
    void mix(float* out, size_t frames, uint64_t now);

private:
    Gain _gain;
    bool _wasSilent = true;
    bool _fadesIn = false;

    void add(float* out, const int16_t* from, size_t frames);
};
