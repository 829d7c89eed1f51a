#pragma once

#include <array>
#include <cstdint>

/// How some pieces are drawn. Neighbours of the same state go out in one call.
struct DrawState {
    /// SOLID pieces have no transparency but what their texture may have: without that, nothing is mixed.
    enum class Blend : uint8_t { OVER, SOLID, ERASE };
    /// Masks count in the stencil how deep a pixel lies inside of them.
    enum class Stencil : uint8_t { IGNORED, INSIDE, ADD_MASK, REMOVE_MASK };
    struct Clip {
        int x = 0, y = 0, width = 0, height = 0; // pixels of the target, from its top left corner
        friend bool operator==(const Clip&, const Clip&) = default;
    };
    /// Three rows for red, green and blue, each with its parts of red, green, blue and alpha.
    using Colors = std::array<float, 12>;
    static constexpr Colors SAME_COLORS{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0};

    uint32_t texture = 0; // GpuTexture::id, 0 for none
    bool isSmooth = true;
    Blend blend = Blend::OVER;
    Stencil stencil = Stencil::IGNORED;
    uint8_t depth = 0; // of masks around it
    Clip clip;
    Colors colors = SAME_COLORS;

    friend bool operator==(const DrawState&, const DrawState&) = default;
};

/// Everything from the piece `first` up to the next command's.
struct DrawCommand {
    DrawState state;
    uint32_t first = 0;
};
