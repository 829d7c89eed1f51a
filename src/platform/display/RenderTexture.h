#pragma once

#include "display/Texture.h"

#include <memory>

class DisplayObject;
class Painter;

/// A texture that can be drawn on and keeps what was drawn. It is transparent at first, and again after the device has
/// taken the graphics card away (`GpuEvent`).
class RenderTexture : public Texture {
public:
    /// In stage units.
    RenderTexture(double width, double height, double scale = 1);
    ~RenderTexture() override;

    /// Draws the object as it lies in its parent, as if that were this texture; then moved by the matrix.
    void draw(DisplayObject& object, const Matrix& matrix = {});
    void draw(const Texture& texture, const Matrix& matrix = {});
    /// Takes away what lies under the object, as far as that is solid.
    void erase(DisplayObject& object, const Matrix& matrix = {});
    void clear(Color color = 0, double alpha = 0);

private:
    std::unique_ptr<Painter> _painter;

    void draw(const Matrix& matrix, bool isErasing, const std::function<void(Painter&)>& draw);
};
