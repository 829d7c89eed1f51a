#pragma once

#include "base/Owner.h"
#include "base/Ref.h"
#include "gpu/Gpu.h"

#include <functional>

/// A texture on the graphics card which all regions of a `Texture` share. Loads its pixels when it is first drawn,
/// unless they were written before, and again when the graphics context was lost.
class TexturePage : public RefCounted, public Owner {
public:
    TexturePage(int width, int height, bool hasMipmaps, std::function<Pixels()> reload);

    int width() const { return _width; }
    int height() const { return _height; }
    /// The id for `DrawState::texture`. After `dispose` it is `DISPOSED_ID`, which is drawn as transparent.
    uint32_t id() { return _id ? _id : (loadPixels(), _id); }
    static constexpr uint32_t DISPOSED_ID = 0xffffffff;
    bool isDisposed() const { return _id == DISPOSED_ID; }
    GpuTexture* gpuTexture() { return id(), _gpuTexture.get(); }
    bool isOpaque() const { return _gpuTexture && _gpuTexture->isOpaque(); }

    void write(int x, int y, const Pixels& pixels);
    void dispose();

private:
    int _width;
    int _height;
    bool _hasMipmaps;
    std::function<Pixels()> _reload;
    Pixels _pixels; // only used if there is no `_reload`
    std::unique_ptr<GpuTexture> _gpuTexture;
    uint32_t _id = 0; // 0 until `_gpuTexture` is created

    void keepPixels(int x, int y, const Pixels& pixels);
    void createGpuTexture(bool hasLight);
    void loadPixels();
    void onContextRenewed();
};
