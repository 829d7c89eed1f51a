#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

/// Compresses and decompresses data that is in memory as a whole.
class Zlib {
public:
    /// RAW has no header and no checksum, as in zip archives. GZIP is used by web servers.
    enum class Format { ZLIB, RAW, GZIP };

    static std::string compress(std::string_view bytes, Format format = Format::ZLIB);

    /// Returns nothing if the data is damaged, incomplete, or would have more than `limit` bytes.
    static std::optional<std::string> decompress(std::string_view packed, size_t limit = MAX_DECOMPRESSED_SIZE,
                                                 Format format = Format::ZLIB);

    static constexpr size_t MAX_DECOMPRESSED_SIZE = size_t(1) << 28;
};
