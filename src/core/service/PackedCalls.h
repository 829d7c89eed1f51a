#pragma once

#include "codec/Value.h"

#include <span>

/// A batch of calls that is complete and still has to wait, as one place of the queue. It is written with each change
/// on the device, so that somebody who plays for months without a network would feel each of his calls.
struct PackedCalls {
    static Value pack(std::span<const Value> calls);
    static bool isPacked(const Value& place) { return place.has("packed"); }
    /// The calls; none when it is damaged.
    static Value open(const Value& place);
};
