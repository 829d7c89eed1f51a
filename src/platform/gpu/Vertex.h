#pragma once

#include <algorithm>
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

/// A vertex as it is handed to the graphics card, in 16 bytes. Places in textures are exact where their size is a power
/// of two.
struct GpuVertex {
    float x, y;
    uint32_t texturePlace; // u and v, 16 bits each, 32768 for 1
    uint32_t color;

    static constexpr uint32_t PLAIN = 0xffffffff;
    static uint32_t pack(double u, double v)
    {
        const auto part = [](double place) { return static_cast<uint32_t>(std::clamp(place, 0.0, 1.0) * 32768 + 0.5); };
        return u == Vertex::PLAIN ? PLAIN : part(u) | part(v) << 16;
    }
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
