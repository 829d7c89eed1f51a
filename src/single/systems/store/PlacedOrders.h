#pragma once

#include <string>

/// What players have asked the device's store for, and it has not sold yet: somebody else may have to agree first, and
/// do so when another one plays. The device has one list of it, the newest at its end. Products go by their names at
/// the store, which may name a purchase only when it is paid.
struct PlacedOrders {
    /// By the active player. The store has not heard of it yet.
    static void add(const std::string& platformId);
    /// The store keeps the last one until somebody else agrees.
    static void defer(const std::string& platformId, const std::string& transactionId);
    /// One was sold, or came to nothing. Answers whose it was: the store's name for it tells. Without one it is theirs
    /// who have just asked for it, then theirs who wait longest; the active player's if nobody had ordered it.
    static std::string end(const std::string& platformId, const std::string& transactionId = "");
    /// The active player's own was answered by something else. False when he has none.
    static bool takeBack(const std::string& platformId);
    /// The game had ended before the store heard of these.
    static void forgetUnheard();
    /// One player becomes another.
    static void move(const std::string& from, const std::string& to);
};
