#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

/// Packs and unpacks whole buffers.
class Zlib {
public:
    /// BARE has neither head nor checksum, as inside of a zip archive; GZIP is how servers pack.
    enum class Format { ZLIB, BARE, GZIP };

    static std::string pack(std::string_view bytes, Format format = Format::ZLIB);

    /// Nothing if the data is damaged, cut off, or unpacks to more than `limit` bytes.
    static std::optional<std::string> unpack(std::string_view packed, size_t limit = LARGEST,
                                             Format format = Format::ZLIB);

    static constexpr size_t LARGEST = size_t(1) << 28;
};
