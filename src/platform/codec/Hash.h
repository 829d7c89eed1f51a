#pragma once

#include <string>
#include <string_view>

/// The hashes are binary; `hex` converts them to lower-case hexadecimal text.
class Hash {
public:
    static std::string md5(std::string_view bytes);
    static std::string hmacSha256(std::string_view key, std::string_view bytes);

    static std::string hex(std::string_view bytes);
};
