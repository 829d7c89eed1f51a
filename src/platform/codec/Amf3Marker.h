#pragma once

#include <cstdint>

/// The first byte of each value in AMF 3 tells its kind.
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

/// The lowest bit of a length: what is meant follows. Without it, the other bits are the number of an earlier value.
constexpr uint32_t AMF3_FOLLOWS = 1;
