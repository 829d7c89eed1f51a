#pragma once

#include <filesystem>
#include <vector>

/// Returns the font files of the device, those that suit a game best first. Searches folders each time, so the result
/// should be kept.
std::vector<std::filesystem::path> findDeviceFonts();
