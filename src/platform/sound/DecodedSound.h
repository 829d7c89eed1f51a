#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <vector>

/// A decoded sound with 44,100 frames per second and 16 bits per sample. If it has only one channel, that is played on
/// both sides.
struct DecodedSound {
    int channels = 2;
    std::vector<int16_t> samples;

    DecodedSound() = default;
    /// Converts pairs of samples (left, right) from -1 to 1.
    DecodedSound(const std::vector<float>& pairs);

    size_t frames() const { return samples.size() / static_cast<size_t>(channels); }

    static constexpr float SAMPLE_RANGE = 32768;
    static int16_t toSample(float value)
    {
        const float rounded = value * SAMPLE_RANGE + (value < 0 ? -0.5f : 0.5f);
        // With this order of arguments, NaN also becomes a valid sample.
        return static_cast<int16_t>(std::min(SAMPLE_RANGE - 1, std::max(-SAMPLE_RANGE, rounded)));
    }
};
