#include "native/standins/StandInBilling.h"

#include "codec/Json.h"
#include "files/Files.h"
#include "native/DebugCommands.h"
#include "native/DeviceInfo.h"
#include "time/Timer.h"

#include <algorithm>
#include <random>

namespace {

constexpr const char *PURCHASES_FILE = "store.json", *PENDING_FILE = "store-pending.json";

bool isAndroid()
{
    return DeviceInfo::current().read().systemDescription.find("Linux") != std::string::npos;
}

Billing::Purchase makePurchase(const std::string& productId, Billing::State state)
{
    std::random_device random; // not `Random`, so that ids of different devices never collide
    const std::string id = "stand-in-" + std::to_string(uint64_t{random()} << 32 | random());
    const std::string receipt = Json::write(Value::record({{"orderId", id}, {"productId", productId}}));
    return {.productId = productId,
            .transactionId = id,
            .state = state,
            .receipt = receipt,
            .message = receipt,
            .signature = "signed"};
}

} // namespace

StandInBilling::StandInBilling()
{
    DebugCommands& commands = DebugCommands::current();
    commands.add(*this, "purchase", "ok|cancel|fail|forbid|refund|restore|defer|owned|none|late",
                 [this](std::string_view outcome) { setOutcome(outcome); });
    commands.add(*this, "price", "TEXT", [this](std::string_view price) { _price = price; });
    commands.add(*this, "store", "on|off", [this](std::string_view to) { _isStoreOpen = to != "off"; });
}

void StandInBilling::setOutcome(std::string_view outcome)
{
    _simulatedOutcome = outcome;
    const std::vector<Purchase> pending = readPurchases(PENDING_FILE);
    if (outcome != "ok" || pending.empty())
        return;
    writePurchases(PENDING_FILE, {});
    for (const Purchase& purchase : pending)
        pay(purchase, true);
}

void StandInBilling::setUp(const std::string&)
{
    respond(Event::BILLING_READY, Event::BILLING_SETUP_FAILED, {});
    if (const auto purchases = readPurchases(PURCHASES_FILE); !isAndroid() && !purchases.empty())
        respond(Event::PURCHASES_UPDATED, Event::PURCHASE_FAILED, {.purchases = purchases});
}

void StandInBilling::requestProducts(const std::vector<std::string>& ids)
{
    Event event;
    for (const std::string& id : ids)
        event.products.push_back({id, _price});
    respond(Event::PRODUCTS_RECEIVED, Event::PRODUCTS_FAILED, event);
}

void StandInBilling::purchase(const std::string& productId, int)
{
    const std::vector<Purchase> sold = readPurchases(PURCHASES_FILE);
    const auto own = std::ranges::find(sold, productId, &Purchase::productId);
    const auto report = [&](State state) {
        respond(Event::PURCHASES_UPDATED, Event::PURCHASE_FAILED, {.purchases = {makePurchase(productId, state)}});
    };
    if (_simulatedOutcome == "none")
        return;
    if (!_isStoreOpen)
        fail("-1", "the store is closed");
    else if (_simulatedOutcome == "cancel" && isAndroid())
        fail("1", "cancelled");
    else if (_simulatedOutcome == "cancel")
        report(State::CANCELLED);
    else if (_simulatedOutcome == "forbid")
        report(State::NOT_ALLOWED);
    else if (_simulatedOutcome == "refund")
        report(State::REFUNDED);
    else if (_simulatedOutcome == "restore")
        report(State::RESTORED);
    else if (own != sold.end() && !isAndroid()) // bought before, and the game has not called `finish` yet
        respond(Event::PURCHASES_UPDATED, Event::PURCHASE_FAILED, {.purchases = {*own}});
    else if (_simulatedOutcome == "fail" || _simulatedOutcome == "owned" || own != sold.end()) {
        if (_simulatedOutcome == "fail")
            fail("6", "the card is refused");
        else
            fail("7", "there is one already");
        if (!isAndroid())
            report(State::FAILED);
    } else if (_simulatedOutcome == "defer") {
        Purchase deferred = makePurchase(productId, State::DEFERRED);
        addPurchase(PENDING_FILE, deferred);
        if (!isAndroid()) // on iOS, a deferred purchase has no transaction id yet
            deferred.transactionId.clear();
        respond(Event::PURCHASES_UPDATED, Event::PURCHASE_FAILED, {.purchases = {deferred}});
    } else
        pay(makePurchase(productId, State::PURCHASED), _simulatedOutcome != "late");
}

void StandInBilling::requestOwnedProducts()
{
    respond(Event::OWNED_PRODUCTS, Event::OWNED_PRODUCTS_FAILED, {.purchases = readPurchases(PURCHASES_FILE)});
}

void StandInBilling::pay(const Purchase& purchase, bool isReported)
{
    addPurchase(PURCHASES_FILE, purchase);
    if (isReported)
        respond(Event::PURCHASES_UPDATED, Event::PURCHASE_FAILED, {.purchases = {purchase}});
}

/// On Android a finished purchase stays owned until it is consumed.
void StandInBilling::finish(const Purchase& purchase)
{
    std::vector<Purchase> purchases = readPurchases(PURCHASES_FILE);
    const auto own = std::ranges::find(purchases, purchase.transactionId, &Purchase::transactionId);
    if (own == purchases.end())
        return;
    if (isAndroid())
        own->isFinished = true;
    else
        purchases.erase(own);
    writePurchases(PURCHASES_FILE, purchases);
}

void StandInBilling::consume(const std::string& productId)
{
    std::vector<Purchase> purchases = readPurchases(PURCHASES_FILE);
    const auto own = std::ranges::find(purchases, productId, &Purchase::productId);
    if (own == purchases.end() || !_isStoreOpen)
        return respond(Event::CONSUME_FAILED, Event::CONSUME_FAILED, {.errorText = "not owned: " + productId});
    const Purchase consumed = *own;
    purchases.erase(own);
    writePurchases(PURCHASES_FILE, purchases);
    respond(Event::CONSUMED, Event::CONSUME_FAILED, {.purchases = {consumed}});
}

void StandInBilling::fail(const char* code, const char* text)
{
    const Event event{.errorCode = code, .errorText = text};
    timer(300ms, [this, event] { send(Event::PURCHASE_FAILED, event); });
}

void StandInBilling::respond(EventType<Event> good, EventType<Event> bad, Event event)
{
    if (!_isStoreOpen)
        event = {.errorCode = "-1", .errorText = "the store is closed"};
    timer(300ms, [this, type = _isStoreOpen ? good : bad, event] { send(type, event); });
}

std::vector<Billing::Purchase> StandInBilling::readPurchases(const char* file)
{
    const Value list = Json::read(Files::current().writableFolder.read(file).value_or("")).value_or(Value());
    std::vector<Purchase> purchases;
    for (const Value& stored : list.items())
        purchases.push_back({.productId = stored["productId"].text(),
                             .transactionId = stored["transactionId"].text(),
                             .receipt = stored["receipt"].text(),
                             .message = stored["message"].text(),
                             .signature = stored["signature"].text(),
                             .isFinished = static_cast<bool>(stored["isFinished"])});
    return purchases;
}

void StandInBilling::addPurchase(const char* file, const Purchase& purchase)
{
    std::vector<Purchase> purchases = readPurchases(file);
    purchases.push_back(purchase);
    writePurchases(file, purchases);
}

void StandInBilling::writePurchases(const char* file, const std::vector<Purchase>& purchases)
{
    const Value list = Value::list();
    for (const Purchase& purchase : purchases)
        list.add(Value::record({{"productId", purchase.productId},
                                {"transactionId", purchase.transactionId},
                                {"receipt", purchase.receipt},
                                {"message", purchase.message},
                                {"signature", purchase.signature},
                                {"isFinished", purchase.isFinished}}));
    static_cast<void>(Files::current().writableFolder.write(file, Json::write(list)));
}
