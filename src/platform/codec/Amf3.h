#pragma once

#include "codec/Value.h"

#include <optional>

/// Reads and writes values in AMF 3, the binary format of game data and stored records. A list or record that occurs
/// several times in a value, or contains itself, is restored as the same object.
class Amf3 {
public:
    /// Returns nothing and sets `error` if the bytes are damaged. Typed objects become records, XML becomes text,
    /// vectors become lists. A dictionary becomes a record, without the entries whose keys are objects. An array with
    /// named members or very large gaps becomes a record, which can be read with the same keys.
    static std::optional<Value> read(std::string_view bytes, std::string* error = nullptr);

    /// Returns "" if the value is nested deeper than `MAX_DEPTH`. `length` is the expected number of bytes and saves
    /// memory allocations.
    static std::string write(const Value& value, size_t length = 0);

    static constexpr int MAX_DEPTH = 500;
};
