#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

/// Converts sound from another sample rate to the mixer's 44,100 Hz, piece by piece.
class Resampler {
public:
    static constexpr int OUTPUT_RATE = 44100;

    /// Supports all usual rates from 8,000 to 192,000 Hz. Others would need too large a table of weights.
    static bool canConvert(uint32_t rate);

    explicit Resampler(int rate);

    /// Appends the converted sound to `out`, except its last few samples, which depend on the next input. Input and
    /// output are pairs of samples; `frames` is the number of pairs.
    void convert(const float* in, size_t frames, std::vector<float>& out);
    /// Appends the last samples after the end of the input.
    void finish(std::vector<float>& out);

private:
    // `_inputStep` input frames become `_outputStep` output frames. Each of these has its own weights for the
    // surrounding input.
    int64_t _outputStep = 1;
    int64_t _inputStep = 1;
    std::vector<float> _filterWeights;
    std::vector<float> _input;
    int64_t _inputStart = 0; // number of the first frame in `_input`; starts below 0, with silence
    int64_t _inputEnd = 0;
    int64_t _outputEnd = 0;

    int64_t inputPosition() const { return _outputEnd * _inputStep / _outputStep; }
    void writeFrame(std::vector<float>& out);
};
