/*
 * Builds test sounds and measures decoded ones. Samples are interleaved pairs of left and right,
 * so frame i is at 2 * i and 2 * i + 1. `sine` makes the samples, `wav` packs them into 16-bit
 * PCM, and `mp3` writes that WAV file to disk for an external encoder and reads its output back.
 */
#include "platform/sound/Tones.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <numbers>
#include <unistd.h>

namespace {

// The lowest byte comes first, so 44100 (0xAC44) in four bytes is 44 AC 00 00. A negative sample
// cast to unsigned keeps its two's complement in the lower two bytes.
std::string toLittleEndian(uint32_t value, int bytes)
{
    std::string text;
    for (int i = 0; i < bytes; ++i)
        text += static_cast<char>(value >> (8 * i));
    return text;
}

} // namespace

namespace tones {

std::vector<float> sine(double frequency, size_t frames, double level, int rate)
{
    std::vector<float> samples;
    for (size_t i = 0; i < frames; ++i)
        samples.insert(samples.end(), 2, float(level * std::sin(2 * std::numbers::pi * frequency * double(i) / rate)));
    return samples;
}

std::string wav(const std::vector<float>& samples, int rate, int channels)
{
    std::string data;
    // A mono file takes only the left sample of each pair.
    for (size_t i = 0; i < samples.size(); i += channels == 2 ? 1 : 2)
        data += toLittleEndian(static_cast<uint32_t>(std::lround(samples[i] * 32767)), 2);
    // 36 is the size of the header after its first 8 bytes: 100 stereo frames have 400 bytes of
    // data, so 436 is written.
    return "RIFF" + toLittleEndian(static_cast<uint32_t>(36 + data.size()), 4) + "WAVEfmt " + toLittleEndian(16, 4) +
           toLittleEndian(1, 2) + toLittleEndian(channels, 2) + toLittleEndian(rate, 4) +
           toLittleEndian(rate * channels * 2, 4) + toLittleEndian(channels * 2, 2) + toLittleEndian(16, 2) + "data" +
           toLittleEndian(static_cast<uint32_t>(data.size()), 4) + data;
}

std::string mp3(const std::vector<float>& samples, int rate, const std::string& options)
{
    // The process id keeps test programs that run at the same time from overwriting each other's
    // files.
    const std::string name = std::filesystem::temp_directory_path() / ("tone" + std::to_string(getpid()));
    std::ofstream(name + ".wav", std::ios::binary) << wav(samples, rate);
    const std::string command = "lame --quiet " + options + " " + name + ".wav " + name + ".mp3";
    std::string file;
    // If the encoder fails, the result is an empty string.
    if (std::system(command.c_str()) == 0) {
        std::ifstream encoded(name + ".mp3", std::ios::binary);
        file.assign(std::istreambuf_iterator<char>(encoded), {});
    }
    std::filesystem::remove(name + ".wav");
    std::filesystem::remove(name + ".mp3");
    return file;
}

std::vector<float> toStereoSamples(const DecodedSound& take)
{
    std::vector<float> samples;
    for (size_t i = 0; i < take.samples.size(); ++i)
        samples.insert(samples.end(), take.channels == 1 ? 2 : 1, float(take.samples[i]) / DecodedSound::SAMPLE_RANGE);
    return samples;
}

double maxStep(const std::vector<float>& samples)
{
    double step = 0;
    // Two samples back is the same side of the previous frame.
    for (size_t i = 2; i < samples.size(); ++i)
        step = std::max(step, std::abs(double{samples[i]} - samples[i - 2]));
    return step;
}

double peak(const std::vector<float>& samples, size_t from, size_t to)
{
    double loudest = 0;
    // The end is limited before it is doubled, since 2 * SIZE_MAX would overflow. An empty range
    // gives 0.
    for (size_t i = 2 * from; i < 2 * std::min(samples.size() / 2, to); ++i)
        loudest = std::max(loudest, std::abs(double{samples[i]}));
    return loudest;
}

} // namespace tones
