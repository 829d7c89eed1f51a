#include "sound/Resampler.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr int REACH = 16;  // frames on each side that a new one is made from
constexpr int STEPS = 256; // of the kernel between two frames

} // namespace

/// The kernel is a sinc below a cosine window, cut off where the lower of both rates ends.
Resampler::Resampler(int rate) : _rate(rate)
{
    if (rate == RATE)
        return;
    _in.resize(2 * REACH);
    _inStart = -REACH;
    const double cut = std::min(1.0, static_cast<double>(RATE) / rate) * 0.95;
    _kernel.resize(REACH * STEPS + 2);
    for (int i = 0; i < REACH * STEPS; ++i) {
        const double x = std::numbers::pi * i / STEPS;
        const double sinc = i == 0 ? 1 : std::sin(cut * x) / (cut * x);
        const double window = 0.42 + 0.5 * std::cos(x / REACH) + 0.08 * std::cos(2 * x / REACH);
        _kernel[i] = static_cast<float>(cut * sinc * window);
    }
}

float Resampler::weight(double distance) const
{
    const double place = std::abs(distance) * STEPS;
    const auto step = static_cast<size_t>(place);
    const auto rest = static_cast<float>(place - static_cast<double>(step));
    return _kernel[step] + rest * (_kernel[step + 1] - _kernel[step]);
}

void Resampler::writeFrame(std::vector<float>& out)
{
    const int64_t whole = _outEnd * _rate / RATE;
    const double rest = static_cast<double>(_outEnd * _rate % RATE) / RATE;
    const float* in = _in.data() + 2 * (whole - REACH + 1 - _inStart);
    float left = 0;
    float right = 0;
    for (int i = 1 - REACH; i <= REACH; ++i, in += 2) {
        const float share = weight(i - rest);
        left += share * in[0];
        right += share * in[1];
    }
    out.push_back(left);
    out.push_back(right);
    ++_outEnd;
}

void Resampler::convert(const float* in, size_t frames, std::vector<float>& out)
{
    if (_rate == RATE) {
        out.insert(out.end(), in, in + 2 * frames);
        return;
    }
    _in.insert(_in.end(), in, in + 2 * frames);
    _inEnd += static_cast<int64_t>(frames);
    while (_outEnd * _rate / RATE + REACH < _inEnd)
        writeFrame(out);
    const int64_t needed = std::min(_outEnd * _rate / RATE - REACH + 1, _inEnd);
    if (needed > _inStart) {
        _in.erase(_in.begin(), _in.begin() + 2 * (needed - _inStart));
        _inStart = needed;
    }
}

void Resampler::finish(std::vector<float>& out)
{
    if (_rate == RATE)
        return;
    _in.insert(_in.end(), 2 * (REACH + 1), 0.0f);
    while (_outEnd * _rate < _inEnd * RATE)
        writeFrame(out);
}
