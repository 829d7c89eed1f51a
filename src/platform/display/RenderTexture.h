#pragma once

#include "display/Texture.h"

#include <memory>

class DisplayObject;
class Painter;

/// A texture that objects can be drawn into. It is transparent at first, and again after the graphics context was lost
/// (`GpuEvent::CONTEXT_RENEWED`).
class RenderTexture : public Texture {
public:
    /// The size is in stage units; `scale` is the number of pixels per unit.
    RenderTexture(double width, double height, double scale = 1);
    ~RenderTexture() override;

    /// Draws the object with its own position, scale and rotation, as if the texture were its parent. `matrix` is
    /// applied after that.
    void draw(DisplayObject& object, const Matrix& matrix = {});
    void draw(const Texture& texture, const Matrix& matrix = {});
    /// Makes the pixels under the object transparent, in proportion to its opacity.
    void erase(DisplayObject& object, const Matrix& matrix = {});
    void clear(Color color = 0, double alpha = 0);

private:
    std::unique_ptr<Painter> _painter;

    void draw(const Matrix& matrix, bool isErasing, const std::function<void(Painter&)>& draw);
};
