#pragma once

#include <array>
#include <cstdint>

/// The settings of the graphics card for some quads. Consecutive quads with the same state are drawn in one call.
struct DrawState {
    /// OVER draws on the present content. SOLID does the same, but without blending if the texture is opaque. ERASE
    /// makes the present content transparent.
    enum class Blend : uint8_t { OVER, SOLID, ERASE };
    /// How the stencil buffer is used. It holds for each pixel the number of masks that cover it.
    enum class Stencil : uint8_t { IGNORED, INSIDE, ADD_MASK, REMOVE_MASK };
    struct Clip {
        int x = 0, y = 0, width = 0, height = 0; // in pixels, from the top left corner
        friend bool operator==(const Clip&, const Clip&) = default;
    };
    /// A colour matrix of three rows. Each row has the factors of red, green, blue and alpha that add up to the new
    /// red, green or blue.
    using ColorMatrix = std::array<float, 12>;
    static constexpr ColorMatrix UNCHANGED_COLORS{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0};

    uint32_t texture = 0; // `GpuTexture::id`, or 0
    bool isSmooth = true;
    Blend blend = Blend::OVER;
    Stencil stencil = Stencil::IGNORED;
    uint8_t maskDepth = 0; // the number of masks around the quads
    Clip clip;
    ColorMatrix colorMatrix = UNCHANGED_COLORS;

    friend bool operator==(const DrawState&, const DrawState&) = default;
};

/// Draws all quads from the index `firstQuad` up to the `firstQuad` of the next command.
struct DrawCommand {
    DrawState state;
    uint32_t firstQuad = 0;
};
