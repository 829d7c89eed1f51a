#pragma once

#include "codec/Value.h"

#include <optional>

/// Converts JSON texts to values and back.
class Json {
public:
    /// Returns nothing and sets `error` if the text is invalid: "line 3, column 7: expected ':'".
    static std::optional<Value> read(std::string_view text, std::string* error = nullptr);

    /// Keeps the order of keys. NaN and empty list items become null, dates become milliseconds, bytes become Base64.
    /// Returns "" if the value contains itself, is nested deeper than `MAX_DEPTH` or longer than `MAX_TEXT_LENGTH`.
    static std::string write(const Value& value);

    static constexpr int MAX_DEPTH = 500;
    static constexpr size_t MAX_TEXT_LENGTH = size_t(1) << 28;
};
