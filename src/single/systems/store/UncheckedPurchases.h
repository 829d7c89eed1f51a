#pragma once

#include "native/Billing.h"
#include "utils/Fields.h"

#include <optional>
#include <string>
#include <vector>

/// Something that was paid for, as the game server checks it.
struct PurchaseVO {
    std::string platformId; // of the product, at the device's store
    std::string transactionId;
    std::string orderId;
    std::string receipt;
    std::string signature;

    static PurchaseVO from(const Billing::Purchase& purchase);
    Billing::Purchase toBilling() const;

    static void fields(auto&& field)
    {
        field("platformId", &PurchaseVO::platformId);
        field("transactionId", &PurchaseVO::transactionId);
        field("orderId", &PurchaseVO::orderId);
        field("receipt", &PurchaseVO::receipt);
        field("signature", &PurchaseVO::signature);
    }
};

/// What players have paid for and the game server has not confirmed yet. It stands in the player's record on the
/// device, so that neither a dead network nor the end of the game loses it.
struct UncheckedPurchases {
    /// The active player's.
    static std::vector<PurchaseVO> all();
    /// Of this product, or none.
    static std::optional<PurchaseVO> find(const std::string& platformId);
    /// Each once. Answers whose it is: it may have been ordered by somebody else who plays on this device.
    static std::string add(const PurchaseVO& purchase);
    /// False when it was not there.
    static bool remove(const std::string& transactionId);
    /// One player becomes another, with what he has ordered, too.
    static void move(const std::string& from, const std::string& to);
};
