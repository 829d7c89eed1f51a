#pragma once

#include "base/Owner.h"
#include "native/Billing.h"

#include <string_view>

/// A simulated store, in which nothing is paid. It sells every product that the game requests. The command `price` sets
/// a price text; otherwise the game uses its own prices. Purchases are stored in separate files, since a real store
/// keeps them when the game is deleted. As on iOS, buying a product again before `finish` reports the old purchase
/// instead of charging twice.
///
/// The command `purchase` determines the result of the next purchases:
///   ok       succeeds
///   cancel   cancelled by the player
///   fail     payment refused
///   forbid   the player is not allowed to buy, for example a child
///   refund   paid and refunded
///   restore  bought earlier, for example on another device
///   defer    needs the approval of another person, which the next `purchase ok` simulates
///   owned    fails because the product is already owned
///   none     no response, and nothing is paid
///   late     paid, but only reported at the next start or by `requestOwnedProducts`
/// After `store off` all requests fail.
class StandInBilling final : public Billing, public Owner {
public:
    StandInBilling();

    bool isSupported() const override { return true; }
    void setUp(const std::string& publicKey) override;
    void requestProducts(const std::vector<std::string>& ids) override;
    void purchase(const std::string& productId, int quantity) override;
    void finish(const Purchase& purchase) override;
    void requestOwnedProducts() override;
    void consume(const std::string& productId) override;

private:
    std::string _simulatedOutcome = "ok";
    std::string _price;
    bool _isStoreOpen = true;

    void setOutcome(std::string_view outcome);
    void pay(const Purchase& purchase, bool isReported);
    void fail(const char* code, const char* text);
    void respond(EventType<Event> good, EventType<Event> bad, Event event);

    static std::vector<Purchase> readPurchases(const char* file);
    static void addPurchase(const char* file, const Purchase& purchase);
    static void writePurchases(const char* file, const std::vector<Purchase>& purchases);
};
