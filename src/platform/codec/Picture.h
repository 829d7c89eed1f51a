#pragma once

#include "codec/Pixels.h"

#include <optional>
#include <string>
#include <string_view>

/// PNG and JPEG files. Pictures can be read on any thread.
class Picture {
public:
    enum class Alpha {
        MULTIPLIED, // as textures want it
        APART,      // as the file has it
    };

    /// Nothing if the bytes are neither, damaged, cut off, or of more pixels than MOST_PIXELS.
    static std::optional<Pixels> read(std::string_view bytes, Alpha alpha = Alpha::MULTIPLIED);
    /// The same for a texture: a JPEG keeps its light and colours apart, if they lie as they mostly do.
    static std::optional<Pixels> readForTexture(std::string_view bytes);
    /// Only how large it is.
    static std::optional<Pixels> readSize(std::string_view bytes);

    static std::string writePng(const Pixels& pixels);

    static constexpr size_t MOST_PIXELS = size_t(1) << 25;
};
