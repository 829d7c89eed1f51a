#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

/// Converts sound of any rate to the mixer's 44,100 frames a second, piece by piece.
class Resampler {
public:
    static constexpr int RATE = 44100;

    explicit Resampler(int rate);

    /// Appends to `out` what can be told so far. Both hold pairs of samples; `frames` counts pairs.
    void convert(const float* in, size_t frames, std::vector<float>& out);
    /// Appends the rest, as if silence followed.
    void finish(std::vector<float>& out);

private:
    int _rate;
    std::vector<float> _in; // from `_inStart` on
    int64_t _inStart = 0;   // in frames; the first few lie before the sound
    int64_t _inEnd = 0;
    int64_t _outEnd = 0;
    std::vector<float> _kernel;

    float weight(double distance) const;
    void writeFrame(std::vector<float>& out);
};
