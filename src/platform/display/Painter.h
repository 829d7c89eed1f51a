#pragma once

#include "display/Geometry.h"
#include "gpu/Vertex.h"

#include <span>

class DisplayObject;
class Texture;

/// What an object draws with in its method `draw`. Places are in the object's own space; where it lies on the screen,
/// its alpha, clips, masks and filters are taken care of. Everything with the same texture goes out in one call.
class Painter {
public:
    /// The whole texture with its corner at 0, 0.
    void picture(const Texture& texture, Color tint = 0xffffff);
    /// Pieces of a texture's page, four corners each. No texture: all corners are PLAIN.
    void pieces(const Texture* texture, std::span<const Vertex> corners);

    /// From the object's space to the pixels of the screen or picture that is drawn on.
    const Matrix& matrix() const;
    /// Pixels for each unit of the object's space; to choose a resolution by.
    double pixelScale() const;
    /// Moves the object's origin to a whole pixel, unless it is turned or skewed: letters are sharp there.
    void snap();
};
