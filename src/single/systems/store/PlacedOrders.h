#pragma once

#include <string>

/// What players have asked the device's store for, and it has not sold yet: somebody else may have to agree first, and
/// do so when another one plays. The device has one list of it, the newest at its end. Products go by their names at
/// the store.
struct PlacedOrders {
    /// By the active player.
    static void add(const std::string& platformId);
    /// The last one for this product was sold, or came to nothing. Answers whose it was; the active player's if nobody
    /// had ordered it.
    static std::string end(const std::string& platformId);
    /// The active player's own was answered by something else. False when he has none.
    static bool takeBack(const std::string& platformId);
    /// One player becomes another.
    static void move(const std::string& from, const std::string& to);
};
