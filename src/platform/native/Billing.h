#pragma once

#include "base/Current.h"
#include "event/EventSender.h"

#include <string>
#include <vector>

/// Purchases in the device's store. Each request results in an event.
class Billing : public EventSender, public Current<Billing> {
public:
    struct Product {
        std::string id;
        std::string price; // formatted for the player, "1,99 €"; "" if the store provides none
    };
    enum class State { PURCHASING, DEFERRED, PURCHASED, CANCELLED, FAILED, REFUNDED, RESTORED, REMOVED, NOT_ALLOWED };
    struct Purchase {
        std::string productId;
        std::string transactionId;
        State state = State::PURCHASED;
        std::string receipt;
        std::string message;   // Android: the store's JSON, with `orderId`
        std::string signature; // Android: signature of `message`
        bool isFinished = false;
    };

    struct Event {
        static constexpr EventType<Event> BILLING_READY{"setUp"};
        static constexpr EventType<Event> BILLING_SETUP_FAILED{"setUpFailed"};
        static constexpr EventType<Event> PRODUCTS_RECEIVED{"products"};
        static constexpr EventType<Event> PRODUCTS_FAILED{"productsFailed"};
        static constexpr EventType<Event> PURCHASES_UPDATED{"purchasesUpdated"};
        static constexpr EventType<Event> PURCHASE_FAILED{"purchaseFailed"};
        static constexpr EventType<Event> OWNED_PRODUCTS{"owned"}; // `purchases` are those that were not consumed yet
        static constexpr EventType<Event> OWNED_PRODUCTS_FAILED{"ownedFailed"};
        static constexpr EventType<Event> CONSUMED{"consumed"};
        static constexpr EventType<Event> CONSUME_FAILED{"consumeFailed"};

        std::vector<Product> products = {};
        std::vector<Purchase> purchases = {};
        std::string errorCode = {};
        std::string errorText = {};
    };

    virtual bool isSupported() const = 0;
    /// `publicKey` is the key with which Android's store signs purchases. iOS does not need it.
    virtual void setUp(const std::string& publicKey = "") = 0;
    virtual void requestProducts(const std::vector<std::string>& ids) = 0;
    virtual void purchase(const std::string& productId, int quantity = 1) = 0;
    /// Call this when the player has received the product, or when the purchase has failed. Until then the store
    /// reports the purchase again at each start: iOS with `PURCHASES_UPDATED`, Android as answer to
    /// `requestOwnedProducts`.
    virtual void finish(const Purchase& purchase) = 0;
    virtual void requestOwnedProducts() = 0;
    /// Marks an owned product as used, so that it can be bought again.
    virtual void consume(const std::string& productId) = 0;
};
