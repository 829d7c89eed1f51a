#pragma once

#include "codec/Pixels.h"

#include <cstdint>

/// Pixels on the graphics card; also something to draw on. Its row 0 is the top one.
///
/// One with light and colours apart takes 1.5 bytes a pixel instead of 4. It is written as a whole, and only shown.
class GpuTexture {
public:
    enum class Kind : uint8_t { PLAIN, WITH_MIPMAPS, LIGHT_AND_COLORS };

    /// Its pixels are undefined until they are written, drawn or cleared. Without a graphics card, or beyond what that
    /// can hold, it is never seen.
    GpuTexture(int width, int height, Kind kind = Kind::PLAIN);
    ~GpuTexture();
    GpuTexture(const GpuTexture&) = delete;
    GpuTexture& operator=(const GpuTexture&) = delete;

    int width() const { return _width; }
    int height() const { return _height; }
    /// Never 0, never used again for another one.
    uint32_t id() const { return _id; }

    /// Whether no pixel lets anything through.
    bool isOpaque() const { return _isOpaque; }

    /// Writes over a part, which must lie inside.
    void write(int x, int y, const Pixels& pixels);
    /// Makes all of it transparent.
    void clear();
    Pixels read() const;

private:
    friend class Gpu;

    int _width;
    int _height;
    Kind _kind;
    uint32_t _id;
    unsigned _name = 0;    // of all, or of the light
    unsigned _colors = 0;  // when they lie apart
    unsigned _target = 0;  // made when it is first drawn on
    unsigned _stencil = 0; // made when a mask is first drawn on it
    bool _isShownSmooth = true;
    bool _isOpaque = false;

    int memory() const;
    void makeTarget(bool hasMasks);
};
