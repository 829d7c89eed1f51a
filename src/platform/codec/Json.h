#pragma once

#include "codec/Value.h"

#include <optional>

/// JSON texts.
class Json {
public:
    /// Nothing if the text is not JSON; the error then tells what is wrong and where: "line 3, column 7: expected ':'".
    static std::optional<Value> read(std::string_view text, std::string* error = nullptr);

    /// Keeps the order of keys. Not-a-number and gaps of lists become null, a date its milliseconds, bytes their
    /// Base64.
    /// "", which is no JSON, for a value that contains itself, is nested past DEEPEST or longer than LONGEST.
    static std::string write(const Value& value);

    static constexpr int DEEPEST = 500;
    static constexpr size_t LONGEST = size_t(1) << 28;
};
