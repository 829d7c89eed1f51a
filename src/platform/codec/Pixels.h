#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

/// A picture in memory, beginning with the top row. It has either `rgba`, with 4 bytes per pixel and the colours
/// multiplied by alpha; or `luma` and `chroma` as JPEG files do, with 1.5 bytes per pixel.
struct Pixels {
    int width = 0;
    int height = 0;
    std::vector<uint8_t> rgba;
    std::vector<uint8_t> luma;   // brightness, one byte per pixel
    std::vector<uint8_t> chroma; // colour (Cb and Cr), two bytes for each 2 × 2 pixels

    bool hasLuma() const { return !luma.empty(); }
    int chromaWidth() const { return (width + 1) / 2; }
    int chromaHeight() const { return (height + 1) / 2; }

    /// Returns false if the pixel data is missing or does not match the size.
    bool hasAllPixels() const
    {
        const auto area = [](int across, int down) { return static_cast<size_t>(across) * static_cast<size_t>(down); };
        return width > 0 && height > 0 &&
               (hasLuma()
                    ? luma.size() == area(width, height) && chroma.size() == 2 * area(chromaWidth(), chromaHeight())
                    : rgba.size() == 4 * area(width, height));
    }
};
