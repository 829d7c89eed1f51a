#pragma once

#include <cmath>
#include <cstdint>

/// One corner of what is drawn. Corners come in fours, in the order of a Z: top left, top right, bottom left, bottom
/// right; between them lie two triangles, of which one may be empty.
struct Vertex {
    float x = 0;
    float y = 0;
    float u = 0; // place in the texture page, from 0 to 1; PLAIN means without a texture
    float v = 0;
    uint32_t color = 0xffffffff; // as `packColor` gives it; the texture is multiplied by it

    static constexpr float PLAIN = -8;
};

/// A colour 0xRRGGBB at some alpha, as vertices hold it: alpha is already multiplied in.
inline uint32_t packColor(uint32_t color, double alpha)
{
    const double part = alpha <= 0 ? 0 : alpha >= 1 ? 1 : alpha;
    if (color == 0xffffff)
        return static_cast<uint32_t>(part * 255 + 0.5) * 0x01010101u;
    const auto channel = [&](int shift) { return static_cast<uint32_t>((color >> shift & 255) * part + 0.5); };
    return channel(16) | channel(8) << 8 | channel(0) << 16 | static_cast<uint32_t>(part * 255 + 0.5) << 24;
}
