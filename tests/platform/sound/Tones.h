#pragma once

#include "sound/DecodedSound.h"

#include <cstdint>
#include <string>
#include <vector>

/// Generates sounds for tests. A frame has two samples, left and right.
namespace tones {

/// A sine wave, the same on both sides.
std::vector<float> sine(double frequency, size_t frames, double level = 0.5, int rate = 44100);
std::string wav(const std::vector<float>& samples, int rate = 44100, int channels = 2);
/// Returns an MP3 file, made by the program that also encodes the game's music.
std::string mp3(const std::vector<float>& samples, int rate = 44100, const std::string& options = "-b 128");

/// The samples of a decoded sound as pairs of numbers from -1 to 1.
std::vector<float> toStereoSamples(const DecodedSound& take);

/// The largest difference between two successive frames. It is large if there is a click.
double maxStep(const std::vector<float>& samples);
/// The highest absolute value of the samples from frame `from` to frame `to`.
double peak(const std::vector<float>& samples, size_t from = 0, size_t to = SIZE_MAX);

} // namespace tones
