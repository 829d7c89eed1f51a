#pragma once

#include <filesystem>
#include <vector>

/// The device's own font files, those that fit a game best first. Looks through folders: ask once.
std::vector<std::filesystem::path> findDeviceFonts();
