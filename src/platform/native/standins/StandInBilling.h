#pragma once

#include "base/Owner.h"
#include "native/Billing.h"

#include <string_view>

/// A store in which nobody pays. It has whatever the game asks for, at the game's own price or at the one that `price`
/// names, and remembers all purchases in files of its own, as a real store does outside the device. What a game on iOS
/// has not finished is not paid twice: it is told again.
///
/// `purchase` tells how the next ones end:
///   ok       bought
///   cancel   the player thinks better of it
///   fail     the card is refused
///   forbid   this player may not buy, such as a child
///   refund   paid and given back, or `restore`: bought before
///   defer    somebody else has to agree, and does so with the next `purchase ok`
///   owned    there is one already
///   none     no answer ever comes, and nothing is paid
///   late     paid, but told only at the next start, or when the game asks what is owned
/// `store off` lets every request fail.
class StandInBilling final : public Billing, public Owner {
public:
    StandInBilling();

    bool isSupported() const override { return true; }
    void setUp(const std::string& publicKey) override;
    void requestProducts(const std::vector<std::string>& ids) override;
    void purchase(const std::string& productId, int quantity) override;
    void finish(const Purchase& purchase) override;
    void requestOwned() override;
    void consume(const std::string& productId) override;

private:
    std::string _outcome = "ok";
    std::string _price;
    bool _isOpen = true;

    void setOutcome(std::string_view outcome);
    void pay(const Purchase& purchase, bool isTold);
    void fail(const char* code, const char* text);
    void answer(EventType<Event> good, EventType<Event> bad, Event event);

    static std::vector<Purchase> read(const char* file);
    static void add(const char* file, const Purchase& purchase);
    static void write(const char* file, const std::vector<Purchase>& purchases);
};
