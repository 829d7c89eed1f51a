#pragma once

#include "sound/SoundTake.h"

#include <cstdint>
#include <string>
#include <vector>

/// Sounds made for tests. Samples are pairs, left and right.
namespace tones {

/// A sine of the given number of frames, the same on both sides.
std::vector<float> sine(double frequency, size_t frames, double level = 0.5, int rate = 44100);
std::string wav(const std::vector<float>& samples, int rate = 44100, int channels = 2);
/// Encoded by the program that makes the game's music.
std::string mp3(const std::vector<float>& samples, int rate = 44100, const std::string& options = "-b 128");

/// What is heard of it, at full volume.
std::vector<float> pairs(const SoundTake& take);

/// The greatest step from one frame to the next: a click is a great one.
double steepest(const std::vector<float>& samples);
/// The loudest sample between two frames.
double peak(const std::vector<float>& samples, size_t from = 0, size_t to = SIZE_MAX);

} // namespace tones
