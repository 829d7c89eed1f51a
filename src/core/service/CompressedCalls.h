#pragma once

#include "codec/Value.h"

#include <span>

/// Compresses a complete batch into one entry of the call queue. The whole queue is written to the device after each
/// change. Without the compression this would take too long for a player who has been offline for months.
struct CompressedCalls {
    static Value compress(std::span<const Value> calls);
    static bool isCompressed(const Value& entry) { return entry.has("packed"); }
    /// Returns the calls, or an empty list if the entry is damaged.
    static Value decompress(const Value& entry);
};
