#pragma once

#include "codec/Value.h"

#include <optional>

/// The binary form of game data and stored records, one value at a time. What a tree holds twice, or a record that
/// contains itself, is the same list or record again when it is read.
class Amf3 {
public:
    /// Nothing if the bytes are damaged; the error then tells where. Typed objects become plain records, XML its text,
    /// vectors lists. A dictionary becomes a record; entries whose keys are objects are left out. A list that also has
    /// names, or places too far apart, becomes a record, which reads the same.
    static std::optional<Value> read(std::string_view bytes, std::string* error = nullptr);

    /// "" if the value is nested past DEEPEST. Whoever knows about how long it will be spares it some copies.
    static std::string write(const Value& value, size_t length = 0);

    static constexpr int DEEPEST = 500;
};
