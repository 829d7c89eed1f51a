#pragma once

#include "codec/Pixels.h"

#include <cstdint>

/// A texture in the memory of the graphics card. It can also be drawn into. Row 0 is at the top.
///
/// The kind `LUMA_CHROMA` stores brightness and colour separately, as JPEG files do, with the colour at half the
/// resolution. It takes 1.5 bytes per pixel instead of 4, but can't be written in parts or drawn into.
class GpuTexture {
public:
    enum class Kind : uint8_t { PLAIN, WITH_MIPMAPS, LUMA_CHROMA };

    /// The pixels are undefined until `write` or `clear` is called. Nothing is drawn if there is no graphics card or if
    /// the size exceeds its limit.
    GpuTexture(int width, int height, Kind kind = Kind::PLAIN);
    ~GpuTexture();
    GpuTexture(const GpuTexture&) = delete;
    GpuTexture& operator=(const GpuTexture&) = delete;

    int width() const { return _width; }
    int height() const { return _height; }
    /// Never 0, and never used again for another texture.
    uint32_t id() const { return _id; }

    bool isOpaque() const { return _isOpaque; }

    /// Replaces the pixels of a part of the texture. The part must not exceed the texture.
    void write(int x, int y, const Pixels& pixels);
    /// Makes all pixels transparent.
    void clear();
    Pixels readPixels() const;

private:
    friend class Gpu;

    int _width;
    int _height;
    Kind _kind;
    uint32_t _id;
    unsigned _glTexture = 0;     // OpenGL's name of the texture; with `LUMA_CHROMA` it only holds the brightness
    unsigned _chromaTexture = 0; // the second texture of `LUMA_CHROMA`, otherwise 0
    unsigned _framebuffer = 0;   // created when something is first drawn into the texture
    unsigned _stencilBuffer = 0; // created when a mask is first drawn into the texture
    bool _usesSmoothFilter = true;
    bool _isOpaque = false;

    int memoryInBytes() const;
    void bindFramebuffer(bool hasMasks);
};
