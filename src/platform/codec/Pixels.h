#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

/// Pixels in memory, rows from the top: either 4 bytes each, red, green, blue, alpha, the colours multiplied by alpha;
/// or as JPEG files have them, with colours half as fine as the light. Then they take 1.5 bytes each.
struct Pixels {
    int width = 0;
    int height = 0;
    std::vector<uint8_t> rgba;
    std::vector<uint8_t> light;  // a byte each
    std::vector<uint8_t> colors; // two bytes, towards blue and towards red, for each two by two pixels

    bool hasLight() const { return !light.empty(); }
    int colorWidth() const { return (width + 1) / 2; }
    int colorHeight() const { return (height + 1) / 2; }

    /// Whether there is as much as the size says.
    bool isWhole() const
    {
        const auto area = [](int across, int down) { return static_cast<size_t>(across) * static_cast<size_t>(down); };
        return width > 0 && height > 0 &&
               (hasLight()
                    ? light.size() == area(width, height) && colors.size() == 2 * area(colorWidth(), colorHeight())
                    : rgba.size() == 4 * area(width, height));
    }
};
