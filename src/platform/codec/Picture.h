#pragma once

#include "codec/Pixels.h"

#include <optional>
#include <string>
#include <string_view>

/// Reads PNG and JPEG files and writes PNG files, on any thread.
class Picture {
public:
    enum class Alpha {
        PREMULTIPLIED, // colours are multiplied by alpha, as textures need it
        AS_IN_FILE,    // colours are not multiplied by alpha
    };

    /// Returns nothing if the file is damaged, incomplete, of another type, or has more than `MAX_PIXELS`.
    static std::optional<Pixels> read(std::string_view bytes, Alpha alpha = Alpha::PREMULTIPLIED);
    /// Like `read`, but most JPEG files keep brightness and colour separately (`Pixels::luma`), which saves time and
    /// memory.
    static std::optional<Pixels> readAsLumaOrRgba(std::string_view bytes);
    /// Only reads the size. The result has no pixel data.
    static std::optional<Pixels> readSizeOnly(std::string_view bytes);

    static std::string writePng(const Pixels& pixels);

    static constexpr size_t MAX_PIXELS = size_t(1) << 25;
};
