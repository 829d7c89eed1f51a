#pragma once

#include <cstdint>

/// The first byte of each value in AMF 3: its type.
enum class Amf3Marker : uint8_t {
    UNDEFINED,
    NONE,
    NO,
    YES,
    INTEGER,
    DOUBLE,
    TEXT,
    XML_DOCUMENT,
    DATE,
    ARRAY,
    OBJECT,
    XML,
    BYTES,
    INTEGERS,
    UNSIGNED_INTEGERS,
    DOUBLES,
    OBJECTS,
    DICTIONARY,
};

/// The lowest bit of the number before a text, list or object. If it is set, the other bits are a length and the
/// content follows. Otherwise they are the index of an earlier value, which is used again.
constexpr uint32_t AMF3_INLINE_FLAG = 1;
