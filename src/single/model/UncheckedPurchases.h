#pragma once

#include "native/Billing.h"
#include "utils/Fields.h"

#include <optional>
#include <string>
#include <vector>

/// A paid purchase, with all that the game server needs to verify it.
struct PurchaseVO {
    std::string platformId; // the product's id in the device's store
    std::string transactionId;
    std::string orderId;
    std::string receipt;
    std::string signature;

    static PurchaseVO from(const Billing::Purchase& purchase);
    Billing::Purchase toBillingPurchase() const;

    static void fields(auto&& field)
    {
        field("platformId", &PurchaseVO::platformId);
        field("transactionId", &PurchaseVO::transactionId);
        field("orderId", &PurchaseVO::orderId);
        field("receipt", &PurchaseVO::receipt);
        field("signature", &PurchaseVO::signature);
    }
};

/// Purchases that are paid and not yet verified by the game server. They are stored in the player's record on the
/// device, so that they are not lost without a network or when the game is closed.
struct UncheckedPurchases {
    /// The purchases of the current player.
    static std::vector<PurchaseVO> all();
    /// The current player's purchase of this product, or none.
    static std::optional<PurchaseVO> find(const std::string& platformId);
    /// Stores a purchase, unless it is known already. Returns the id of the player who has ordered it, perhaps not the
    /// current one.
    static std::string addAndGetBuyer(const PurchaseVO& purchase);
    /// Returns false if the current player has no such purchase.
    static bool remove(const std::string& transactionId);
    /// Gives all purchases and orders to another player id, which the server has assigned to the same person.
    static void reassignPurchases(const std::string& from, const std::string& to);
};
