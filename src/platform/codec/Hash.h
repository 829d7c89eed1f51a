#pragma once

#include <string>
#include <string_view>

/// Fingerprints of bytes, as bytes; `hex` makes the usual lower-case text of them.
class Hash {
public:
    static std::string md5(std::string_view bytes);
    static std::string hmacSha256(std::string_view key, std::string_view bytes);

    static std::string hex(std::string_view bytes);
};
