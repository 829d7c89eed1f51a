#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <vector>

/// Decoded sound as it is kept and played: 44,100 frames a second, 16 bits a sample. One channel plays on both sides.
struct SoundTake {
    int channels = 2;
    std::vector<int16_t> samples;

    SoundTake() = default;
    /// Of pairs of samples from -1 to 1, left and right.
    SoundTake(const std::vector<float>& pairs);

    size_t frames() const { return samples.size() / static_cast<size_t>(channels); }

    static constexpr float LOUDEST = 32768;
    static int16_t sample(float value)
    {
        const float rounded = value * LOUDEST + (value < 0 ? -0.5f : 0.5f);
        return static_cast<int16_t>(std::min(LOUDEST - 1, std::max(-LOUDEST, rounded))); // in this order also for a NaN
    }
};
