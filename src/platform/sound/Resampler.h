#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

/// Converts sound of another rate to the mixer's 44,100 frames a second, piece by piece.
class Resampler {
public:
    static constexpr int RATE = 44100;

    /// Whether sound is recorded at such a rate: 8,000 to 192,000, and round in some way.
    static bool canConvert(uint32_t rate);

    explicit Resampler(int rate);

    /// Appends to `out` what can be told so far. Both hold pairs of samples; `frames` counts pairs.
    void convert(const float* in, size_t frames, std::vector<float>& out);
    /// Appends the rest, as if silence followed.
    void finish(std::vector<float>& out);

private:
    // `_phases` new frames take the place of `_step` old ones, and each has its own weights for the old ones around it
    int64_t _phases = 1;
    int64_t _step = 1;
    std::vector<float> _weights;
    std::vector<float> _in;
    int64_t _inStart = 0; // frame with which `_in` begins; the first few lie before the sound
    int64_t _inEnd = 0;
    int64_t _outEnd = 0;

    int64_t nextPlace() const { return _outEnd * _step / _phases; }
    void writeFrame(std::vector<float>& out);
};
