#pragma once

#include <string>

/// What players have asked the device's store for, and it has not sold yet: somebody else may have to agree first, and
/// do so when another one plays. It stands in the record of whoever ordered it. Products go by their names at the
/// store.
struct PlacedOrders {
    /// By the active player.
    static void add(const std::string& platformId);
    /// It came to nothing.
    static void cancel(const std::string& platformId);
    /// Whoever ordered it last gets what was sold, or the active player when nobody did.
    static std::string fulfil(const std::string& platformId);
    /// One player becomes another.
    static void move(const std::string& from, const std::string& to);
};
