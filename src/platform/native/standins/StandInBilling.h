#pragma once

#include "base/Owner.h"
#include "native/Billing.h"
#include "native/DebugCommands.h"
#include "time/Clock.h"
#include "time/Timer.h"

#include <algorithm>

/// A store in which everything costs $1.99 and nobody pays. `purchase cancel` and `purchase fail` tell how the next
/// purchases end, `purchase ok` that they go through again; `store off` lets every other request fail.
class StandInBilling final : public Billing, public Owner {
public:
    StandInBilling()
    {
        DebugCommands::current().add(*this, "purchase", "ok|cancel|fail|defer",
                                     [this](std::string_view outcome) { _outcome = outcome; });
        DebugCommands::current().add(*this, "store", "on|off", [this](std::string_view to) { _isOpen = to != "off"; });
    }

    bool isSupported() const override { return true; }
    void setUp(const std::string&) override { answer(Event::SET_UP, Event::SET_UP_FAILED, {}); }
    void requestProducts(const std::vector<std::string>& ids) override
    {
        Event event;
        for (const std::string& id : ids)
            event.products.push_back({id, "$1.99"});
        answer(Event::PRODUCTS, Event::PRODUCTS_FAILED, event);
    }
    void purchase(const std::string& productId, int) override
    {
        Purchase purchase{productId,
                          "stand-in-" + std::to_string(Clock::current().unixTime()) + "-" + std::to_string(++_count)};
        purchase.receipt = purchase.transactionId;
        purchase.message = R"({"orderId": ")" + purchase.transactionId + R"("})";
        purchase.state = _outcome == "cancel"  ? State::CANCELLED
                         : _outcome == "fail"  ? State::FAILED
                         : _outcome == "defer" ? State::DEFERRED
                                               : State::PURCHASED;
        if (_isOpen && purchase.state == State::PURCHASED)
            _owned.push_back(purchase);
        answer(Event::PURCHASES_UPDATED, Event::PURCHASE_FAILED, {.purchases = {purchase}});
    }
    void finish(const Purchase&) override {}
    void requestOwned() override { answer(Event::OWNED, Event::OWNED_FAILED, {.purchases = _owned}); }
    void consume(const std::string& productId) override
    {
        const auto owned = std::ranges::find(_owned, productId, &Purchase::productId);
        if (owned == _owned.end())
            return answer(Event::CONSUME_FAILED, Event::CONSUME_FAILED, {.errorText = "not owned: " + productId});
        const Purchase consumed = *owned;
        if (_isOpen)
            _owned.erase(owned);
        answer(Event::CONSUMED, Event::CONSUME_FAILED, {.purchases = {consumed}});
    }

private:
    std::string _outcome = "ok";
    bool _isOpen = true;
    int _count = 0; // of purchases, since two can come at the same time
    std::vector<Purchase> _owned;

    void answer(EventType<Event> good, EventType<Event> bad, Event event)
    {
        if (!_isOpen)
            event = {.errorCode = "-1", .errorText = "the store is closed"};
        timer(std::chrono::milliseconds(300), [this, type = _isOpen ? good : bad, event] { send(type, event); });
    }
};
