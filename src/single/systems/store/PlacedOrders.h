#pragma once

#include <string>

/// What players have asked the device's store for, and it has not sold yet: somebody else may have to agree first, and
/// do so when another one plays. It stands in the record of whoever ordered it. Products go by their names at the
/// store.
struct PlacedOrders {
    /// By the active player.
    static void add(const std::string& platformId);
    /// The last one for this product was sold, or came to nothing. Answers whose it was; the active player's if nobody
    /// had ordered it.
    static std::string end(const std::string& platformId);
    /// One player becomes another.
    static void move(const std::string& from, const std::string& to);
};
