#pragma once

#include <optional>
#include <string>
#include <string_view>

/// Encodes binary data as ASCII text. `decode` returns nothing if the text is invalid.
class Base64 {
public:
    static std::string encode(std::string_view bytes);
    static std::optional<std::string> decode(std::string_view text);
};
