/*
 * Converts the sample rate with a windowed sinc filter whose weights are calculated once in the
 * constructor. Positions are whole numbers of input and output steps, so no rounding error builds
 * up over a long sound. `convert` keeps the input that later output frames still need, which lets
 * a sound arrive in pieces of any size. `finish` comes after the last piece. If the rate is
 * already right, the table of weights stays empty and the input is copied.
 */
#include "sound/Resampler.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <numeric>

namespace {

constexpr int FILTER_RADIUS = 16; // number of input frames on each side that contribute to an output frame

/// A low-pass filter: a sinc function with a Blackman window. `cut` is the cutoff frequency relative to the highest one
/// in the input.
double weight(double distance, double cut)
{
    const double x = std::numbers::pi * distance;
    const double sinc = distance == 0 ? 1 : std::sin(cut * x) / (cut * x);
    // The window falls to 0 at a distance of `FILTER_RADIUS`: 0.42 - 0.5 + 0.08.
    return cut * sinc * (0.42 + 0.5 * std::cos(x / FILTER_RADIUS) + 0.08 * std::cos(2 * x / FILTER_RADIUS));
}

} // namespace

bool Resampler::canConvert(uint32_t rate)
{
    // The last condition limits the number of phases in the table. 48,000 Hz has the common
    // divisor 300 and needs 147, 8,000 Hz needs exactly 441, but 44,101 Hz would need 44,100.
    return rate >= 8000 && rate <= 192000 && OUTPUT_RATE / std::gcd(rate, uint32_t{OUTPUT_RATE}) <= 441;
}

Resampler::Resampler(int rate)
    : _outputStep(OUTPUT_RATE / std::gcd(rate, OUTPUT_RATE)), _inputStep(rate / std::gcd(rate, OUTPUT_RATE))
{
    if (rate == OUTPUT_RATE)
        return;
    // 16 frames of silence, because the first output frame also looks at input before the
    // beginning.
    _input.resize(2 * FILTER_RADIUS);
    _inputStart = -FILTER_RADIUS;
    // For higher input rates, the cutoff drops below the highest frequency that the output can
    // represent; otherwise such tones would return as false lower ones.
    const double cut = std::min(1.0, static_cast<double>(OUTPUT_RATE) / rate) * 0.95;
    for (int64_t phase = 0; phase < _outputStep; ++phase) {
        // How far the output frame lies behind an input frame. At 48,000 Hz the steps are 160 and
        // 147, so phase 1 has 13 / 147.
        const double rest = static_cast<double>(phase * _inputStep % _outputStep) / static_cast<double>(_outputStep);
        for (int i = 1 - FILTER_RADIUS; i <= FILTER_RADIUS; ++i)
            _filterWeights.insert(_filterWeights.end(), 2,
                                  static_cast<float>(weight(i - rest, cut))); // for left and right
    }
}

void Resampler::writeFrame(std::vector<float>& out)
{
    // `_input` must contain the 32 frames from 15 before the position to 16 after it.
    const float* in = _input.data() + 2 * (inputPosition() - FILTER_RADIUS + 1 - _inputStart);
    const float* weights = _filterWeights.data() + _outputEnd % _outputStep * 4 * FILTER_RADIUS;
    std::array<float, 4> sums{}; // four sums, so that the compiler can use vector instructions
    for (int i = 0; i < 4 * FILTER_RADIUS; i += 4)
        for (int k = 0; k < 4; ++k)
            sums[k] += weights[i + k] * in[i + k];
    out.push_back(sums[0] + sums[2]);
    out.push_back(sums[1] + sums[3]);
    ++_outputEnd;
}

void Resampler::convert(const float* in, size_t frames, std::vector<float>& out)
{
    if (_filterWeights.empty()) {
        out.insert(out.end(), in, in + 2 * frames);
        return;
    }
    _input.insert(_input.end(), in, in + 2 * frames);
    _inputEnd += static_cast<int64_t>(frames);
    while (inputPosition() + FILTER_RADIUS < _inputEnd)
        writeFrame(out);
    // Older frames are not used again. At most 31 frames remain for the next call.
    const int64_t needed = std::min(inputPosition() - FILTER_RADIUS + 1, _inputEnd);
    if (needed > _inputStart) {
        _input.erase(_input.begin(), _input.begin() + 2 * (needed - _inputStart));
        _inputStart = needed;
    }
}

void Resampler::finish(std::vector<float>& out)
{
    if (_filterWeights.empty())
        return;
    // `_inputEnd` is not raised, so it still marks where the real sound ends. The silence only
    // fills the filter's window: 480 frames at 48,000 Hz become 441 in total.
    _input.insert(_input.end(), 2 * (FILTER_RADIUS + 1), 0.0f);
    while (_outputEnd * _inputStep < _inputEnd * _outputStep)
        writeFrame(out);
}
