#pragma once

#include <optional>
#include <string>
#include <string_view>

/// Bytes as plain letters.
class Base64 {
public:
    static std::string write(std::string_view bytes);
    static std::optional<std::string> read(std::string_view text);
};
