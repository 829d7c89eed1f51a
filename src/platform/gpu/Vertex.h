#pragma once

#include <algorithm>
#include <cstdint>

/// A corner of a quad. Each quad has four corners: top left, top right, bottom left, bottom right. It is drawn as two
/// triangles. If the last two corners are the same, only one triangle is visible.
struct Vertex {
    float x = 0;
    float y = 0;
    float u = 0; // texture coordinates, from 0 to 1; NO_TEXTURE if only the colour is drawn
    float v = 0;
    uint32_t color = 0xffffffff; // from `packColor`; the texture's colours are multiplied by it

    static constexpr float NO_TEXTURE = -8;
};

/// A vertex in the format of the graphics card, with 16 bytes. The texture coordinates are only exact if the texture's
/// size is a power of two.
struct GpuVertex {
    float x, y;
    uint32_t textureCoordinates; // u and v with 16 bits each; 32768 means 1
    uint32_t color;

    static constexpr uint32_t NO_TEXTURE = 0xffffffff;
    static uint32_t packCoordinates(double u, double v)
    {
        const auto part = [](double place) { return static_cast<uint32_t>(std::clamp(place, 0.0, 1.0) * 32768 + 0.5); };
        return u == Vertex::NO_TEXTURE ? NO_TEXTURE : part(u) | part(v) << 16;
    }
};

/// Converts a colour 0xRRGGBB and an alpha to the format of vertices: red is in the lowest byte, and red, green and
/// blue are multiplied by alpha.
inline uint32_t packColor(uint32_t color, double alpha)
{
    const double clampedAlpha = alpha <= 0 ? 0 : alpha >= 1 ? 1 : alpha;
    if (color == 0xffffff)
        return static_cast<uint32_t>(clampedAlpha * 255 + 0.5) * 0x01010101u;
    const auto channel = [&](int shift) { return static_cast<uint32_t>((color >> shift & 255) * clampedAlpha + 0.5); };
    return channel(16) | channel(8) << 8 | channel(0) << 16 | static_cast<uint32_t>(clampedAlpha * 255 + 0.5) << 24;
}
