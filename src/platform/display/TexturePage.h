#pragma once

#include "base/Owner.h"
#include "base/Ref.h"
#include "gpu/Gpu.h"

#include <functional>

/// The memory that all regions of one texture share. It fetches its pixels when it is drawn before any were written,
/// and again when the graphics card has lost them.
class TexturePage : public Counted, public Owner {
public:
    TexturePage(int width, int height, bool hasMipmaps, std::function<Pixels()> again);

    int width() const { return _width; }
    int height() const { return _height; }
    /// GONE once it is disposed: what is drawn with that is not seen.
    uint32_t id() { return _id ? _id : (fill(), _id); }
    static constexpr uint32_t GONE = 0xffffffff;
    bool isGone() const { return _id == GONE; }
    GpuTexture* memory() { return id(), _memory.get(); }
    bool isOpaque() const { return _memory && _memory->isOpaque(); }

    void write(int x, int y, const Pixels& pixels);
    void dispose();

private:
    int _width;
    int _height;
    bool _hasMipmaps;
    std::function<Pixels()> _again;
    Pixels _copy; // kept when nobody can give the pixels again
    std::unique_ptr<GpuTexture> _memory;
    uint32_t _id = 0; // until it has memory

    void keep(int x, int y, const Pixels& pixels);
    void takeMemory(bool hasLight);
    void fill();
    void renew();
};
