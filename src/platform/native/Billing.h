#pragma once

#include "base/Current.h"
#include "event/EventSender.h"

#include <string>
#include <vector>

/// The device's store, in which players pay. Every request is answered by an event.
class Billing : public EventSender, public Current<Billing> {
public:
    struct Product {
        std::string id;
        std::string price; // as the player reads it, "1,99 €"; "" when the store leaves that to the game
    };
    enum class State { PURCHASING, DEFERRED, PURCHASED, CANCELLED, FAILED, REFUNDED, RESTORED, REMOVED, NOT_ALLOWED };
    struct Purchase {
        std::string productId;
        std::string transactionId;
        State state = State::PURCHASED;
        std::string receipt;
        std::string message;   // Android: JSON as the store sent it, with `orderId`
        std::string signature; // Android: of the message
        bool isFinished = false;
    };

    struct Event {
        static constexpr EventType<Event> SET_UP{"setUp"};
        static constexpr EventType<Event> SET_UP_FAILED{"setUpFailed"};
        static constexpr EventType<Event> PRODUCTS{"products"};
        static constexpr EventType<Event> PRODUCTS_FAILED{"productsFailed"};
        static constexpr EventType<Event> PURCHASES_UPDATED{"purchasesUpdated"};
        static constexpr EventType<Event> PURCHASE_FAILED{"purchaseFailed"};
        static constexpr EventType<Event> OWNED{"owned"}; // `purchases` are those not consumed yet
        static constexpr EventType<Event> OWNED_FAILED{"ownedFailed"};
        static constexpr EventType<Event> CONSUMED{"consumed"};
        static constexpr EventType<Event> CONSUME_FAILED{"consumeFailed"};

        std::vector<Product> products = {};
        std::vector<Purchase> purchases = {};
        std::string errorCode = {}; // the store's own
        std::string errorText = {};
    };

    virtual bool isSupported() const = 0;
    /// Android asks for the store's public key.
    virtual void setUp(const std::string& publicKey = "") = 0;
    virtual void requestProducts(const std::vector<std::string>& ids) = 0;
    virtual void purchase(const std::string& productId, int quantity = 1) = 0;
    /// The game has given the player what was bought, or takes note that nothing was. Until then the purchase is told
    /// again at each start: iOS reports it, Android has it among the owned ones.
    virtual void finish(const Purchase& purchase) = 0;
    virtual void requestOwned() = 0;
    /// An owned product can be bought again.
    virtual void consume(const std::string& productId) = 0;
};
