#pragma once

#include <string>

/// Orders at the device's store that are not paid yet, with the player who has placed them. A parent may have to
/// approve an order, and another player may be signed in by then. All players of the device share one list, with the
/// newest order at its end. `platformId` is the product's id in the store. A transaction id may only exist when the
/// order is paid.
struct PlacedOrders {
    /// Adds an order of the current player. It counts as unconfirmed until the store answers.
    static void add(const std::string& platformId);
    /// The store waits until somebody approves the last order of this product.
    static void deferOrder(const std::string& platformId, const std::string& transactionId);
    /// Removes an order that was paid or has failed, and returns the id of the player who has placed it. The order is
    /// found by its transaction id; otherwise it is the last unconfirmed order of the product, or else the oldest one.
    /// If there is none, returns the current player.
    static std::string removeOrderAndGetBuyer(const std::string& platformId, const std::string& transactionId = "");
    /// Removes an order of the current player, because the store has answered it with another purchase. Returns false
    /// if there is none.
    static bool removeOwnOrder(const std::string& platformId);
    /// Removes all unconfirmed orders: the game was closed before the store got them.
    static void removeUnconfirmedOrders();
    /// Gives all orders to another player id, which the server has assigned to the same person.
    static void reassignOrders(const std::string& from, const std::string& to);
};
