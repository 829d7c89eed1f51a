#include "model/ProductsModel.h"

#include "app/Renderer.h"
#include "events/GainEvent.h"
#include "events/GameEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ProductEvent.h"
#include "events/ScreenEvent.h"
#include "events/UserEvent.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "managers/SoundsManager.h"
#include "managers/StorageManager.h"
#include "model/Awards.h"
#include "model/GameModel.h"
#include "model/LivesModel.h"
#include "model/PlacedOrders.h"
#include "model/ProfileModel.h"
#include "model/SubscriptionModel.h"
#include "model/UserModel.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/DataReaders.h"
#include "services/GameSettings.h"
#include "services/MapQueue.h"
#include "services/ScreensMap.h"
#include "services/StatsController.h"
#include "systems/lives/LifeCounter.h"
#include "time/Clock.h"
#include "time/Timer.h"
#include "tween/Tween.h"
#include "ui/Panel.h"
#include "utils/DeviceUtil.h"
#include "utils/LogUtil.h"

#include <algorithm>

namespace {

const DataReaders::TuningReader tuningReader{[](const Value& data) {
    const auto whole = [&data](const char* key) { return static_cast<int>(data[key].integer()); };
    ProductsModel::NEW_PLAYER_DEAL_POPUP_COINS_THRESHOLD = whole("NEW_PLAYER_DEAL_POPUP_COINS_THRESHOLD");
    ProductsModel::NEW_PLAYER_DEAL_POPUP_FAILS_THRESHOLD = whole("NEW_PLAYER_DEAL_POPUP_FAILS_THRESHOLD");
    ProductsModel::NEW_PLAYER_DEAL_POPUP_MIN_LEVEL = whole("NEW_PLAYER_DEAL_POPUP_MIN_LEVEL");
    ProductsModel::NEW_PLAYER_DEAL_POPUP_MAX_LEVEL = whole("NEW_PLAYER_DEAL_POPUP_MAX_LEVEL");
    ProductsModel::NEW_PLAYER_DEAL_BUTTON_MAX_LEVEL = whole("NEW_PLAYER_DEAL_BUTTON_MAX_LEVEL");
}};

/// The answer's catalogue is stored on the device: if a later start does not reach the server, the store can still
/// open.
const DataReaders::PlayerReader playerReader{
    DataReaders::PRODUCTS,
    [](const Value& answer) {
        ProductsModel::current().loadCatalogue(answer);
        const Value record = StorageManager::current().getUserData();
        for (const char* part : {"products", "buyLivesPackages"})
            record.set(part, answer[part]);
    },
    [](const Value& stored) { ProductsModel::current().loadStoredCatalogue(stored); }};

// Error codes that the player sees when a purchase has failed and can tell our support.
constexpr int IOS_PURCHASE_FAILURE_CODE = 7001, ANDROID_PURCHASE_FAILURE_CODE = 7002, PRODUCT_NOT_CONSUMED_CODE = 8001,
              VERIFICATION_REFUSED_BASE_CODE = 9000, VERIFICATION_TIMEOUT_CODE = 9001;
constexpr int64_t VERIFIED_STATUS = 800; // the status in the game server's answer

// how long the player waits for the verification of a purchase before an alert says that it takes longer
constexpr auto VERIFICATION_TIMEOUT = 8000ms;

bool isAndroid()
{
    return DeviceUtil::getPlatform() == DeviceUtil::ANDROID_SYSTEM;
}

void report(const char* type, Value record)
{
    record.set("type", type);
    LogUtil::logRemotely(record);
    StatsController::current().debugTrace(record);
}

} // namespace

ProductsModel::ProductsModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, ScreenEvent::NETWORK_STATUS_CHANGED, &ProductsModel::onNetworkChanged);
    listen(dispatcher, GameEvent::GAME_ACTIVATED, &ProductsModel::onAppActivated);
    listen(dispatcher, ScreenEvent::ON_SHOW, &ProductsModel::showDealWhenIdle);
    listen(dispatcher, ScreenEvent::ON_SHOW, &ProductsModel::showPendingCoinGain);
}

/// Replaces all products, because the server charges and gives what its last answer contains.
void ProductsModel::loadCatalogue(const Value& source)
{
    readProducts(source["products"]);
    readLivesPackages(source["buyLivesPackages"]);
    loadCreditedOrders(source["orders"]);
    applyDeviceStorePrices();
    prepareStore();
    if (_productsLoaded)
        verifyAllPurchases(); // another player may have signed in, with other purchases
}

void ProductsModel::loadStoredCatalogue(const Value& stored)
{
    if (_products.empty())
        loadCatalogue(stored);
    else
        verifyAllPurchases();
}

void ProductsModel::loadCreditedOrders(const Value& transactions)
{
    for (const Value& transaction : transactions.items())
        _creditedOrders.insert(transaction.text());
    for (const PurchaseVO& purchase : UncheckedPurchases::all())
        if (_creditedOrders.contains(purchase.orderId)) {
            UncheckedPurchases::remove(purchase.transactionId);
            finishPurchase(purchase.toBillingPurchase());
            if (const ProductVO* product = findByPlatformId(purchase.platformId)) {
                reportPurchasedContents(product->award);
                showCoinGainLater(product->award.coins);
            }
        }
}

/// Connects to the device's store or asks for its prices, whatever is still missing.
void ProductsModel::prepareStore()
{
    if (!_paymentsServiceReady)
        startPaymentsProvider();
    else if (!_productsPending && (!_productsLoaded || isAnyPriceMissing()))
        loadMobileProducts();
}

bool ProductsModel::isAnyPriceMissing() const
{
    return std::ranges::any_of(_products, [this](const ProductVO& product) {
        return !product.platformId.empty() && !_deviceStorePrices.contains(product.platformId);
    });
}

void ProductsModel::onNetworkChanged()
{
    if (Context::isOnline() && !_products.empty())
        prepareStore();
}

/// The player returns to the game and may have paid for something meanwhile. Android's store has to be asked about
/// that; on iOS the store reports it by itself.
void ProductsModel::onAppActivated()
{
    if (_paymentsServiceReady && isAndroid())
        Billing::current().requestOwnedProducts();
    verifyAllPurchases();
}

void ProductsModel::startPaymentsProvider()
{
    Billing& store = Billing::current();
    if (!Context::isOnline() || std::exchange(_isStarted, true) || !store.isSupported())
        return;
    listen(store, Billing::Event::BILLING_READY, &ProductsModel::onBillingReady);
    listen(store, Billing::Event::OWNED_PRODUCTS, &ProductsModel::onOwnedProductsReceived);
    listen(store, Billing::Event::OWNED_PRODUCTS_FAILED, &ProductsModel::prepareStore);
    listen(store, Billing::Event::PRODUCTS_RECEIVED, &ProductsModel::onProductsReceived);
    listen(store, Billing::Event::PRODUCTS_FAILED, &ProductsModel::onProductsFailed);
    listen(store, Billing::Event::CONSUMED, &ProductsModel::onProductConsumed);
    listen(store, Billing::Event::CONSUME_FAILED, &ProductsModel::onConsumeFailed);
    listen(store, Billing::Event::PURCHASES_UPDATED, &ProductsModel::onPurchasesUpdated);
    listen(store, Billing::Event::PURCHASE_FAILED, &ProductsModel::onPurchaseFailed);
    store.setUp(isAndroid() ? Context::config()["ANDROID_PUBLIC_KEY"].text() : "");
}

void ProductsModel::onBillingReady()
{
    _paymentsServiceReady = true;
    if (isAndroid())
        Billing::current().requestOwnedProducts();
    else
        loadMobileProducts();
}

/// Handles all purchases that the store lists. The game may not know some of them, because it was closed too soon.
void ProductsModel::onOwnedProductsReceived(const Billing::Event& event)
{
    _unconsumedProducts.clear(); // another device may have consumed some
    for (const Billing::Purchase& purchase : event.purchases) {
        _unconsumedProducts.insert(purchase.productId);
        if (!purchase.isFinished)
            handlePaidPurchase(purchase);
    }
    removeUnconfirmedOrders();
    prepareStore();
}

/// Called when the store has listed all purchases, so orders that are still unconfirmed never reached the store.
void ProductsModel::removeUnconfirmedOrders() const
{
    if (_productBeingBought.empty() && _productToBuyWhenConsumed.empty())
        PlacedOrders::removeUnconfirmedOrders();
}

void ProductsModel::loadMobileProducts()
{
    std::vector<std::string> ids;
    for (const ProductVO& product : _products)
        if (!product.platformId.empty())
            ids.push_back(product.platformId);
    if (ids.empty())
        return;
    _productsPending = !_productsLoaded;
    Billing::current().requestProducts(ids);
}

/// Stores the prices that the device's store has sent. If all prices were known already, the store has sent its list
/// because a product was consumed and can be bought again.
void ProductsModel::onProductsReceived(const Billing::Event& event)
{
    if (!_productsLoaded || isAnyPriceMissing())
        updateDeviceStorePrices(event.products);
    if (const std::string product = std::exchange(_productToBuyWhenConsumed, {}); !product.empty())
        startPurchase(product);
}

/// Stores the prices of the device's store. Android may not have any yet; then the store is asked again.
void ProductsModel::updateDeviceStorePrices(const std::vector<Billing::Product>& offers)
{
    for (const Billing::Product& offer : offers)
        _deviceStorePrices[offer.id] = offer.price;
    applyDeviceStorePrices();
    _productsPending = false;
    if (isAndroid() && std::ranges::none_of(_products, &ProductVO::active))
        return;
    const bool isFirst = !std::exchange(_productsLoaded, true);
    if (isFirst && !isAndroid()) // on iOS the store has listed its purchases before
        removeUnconfirmedOrders();
    _dispatcher.send(ProductEvent::PRODUCTS_LOADED);
    if (isFirst)
        verifyAllPurchases();
}

void ProductsModel::applyDeviceStorePrices()
{
    for (ProductVO& product : _products) {
        const auto price = _deviceStorePrices.find(product.platformId);
        product.active = price != _deviceStorePrices.end() && !product.platformId.empty() &&
                         !_soldOneTimeOffers.contains(product.id);
        if (product.active && !price->second.empty())
            product.setPrice(price->second);
    }
}

void ProductsModel::onProductsFailed(const Billing::Event& event)
{
    _productsLoaded = false;
    _productsPending = !isAndroid(); // on iOS the request is repeated until there is an answer
    if (!isAndroid()) {
        if (!isCallScheduled(&ProductsModel::loadMobileProducts))
            later(1, &ProductsModel::loadMobileProducts);
        return;
    }
    report("IAB Products Failed", Value::record({{"errorData", event.errorText}}));
    _dispatcher.send(ProductEvent::PRODUCTS_FAILED);
    // a purchase that has waited for the list of products fails as well
    const std::string pending = std::exchange(_productToBuyWhenConsumed, {});
    if (!pending.empty()) {
        PlacedOrders::removeOrderAndGetBuyer(pending);
        notifyPaymentFailure();
    }
    const Panel* top = PopUpManager::current().getTopPanel<Panel>();
    if (!pending.empty() || (top && top->name == OpenPanelEvent::PURCHASE_PANEL.name)) // the store is open
        showError("alert_serverError_products");
}

void ProductsModel::purchaseProduct(const std::string& id)
{
    const ProductVO* product = getProductById(id);
    if (!product)
        return notifyPaymentFailure();
    if (const auto paid = UncheckedPurchases::find(product->platformId))
        return awaitVerification(*paid);
    PlacedOrders::add(product->platformId);
    if (_unconsumedProducts.contains(product->platformId)) {
        _productToBuyWhenConsumed = product->platformId;
        Billing::current().consume(product->platformId);
    } else {
        _productToBuyWhenConsumed.clear();
        startPurchase(product->platformId);
    }
}

void ProductsModel::startPurchase(const std::string& platformId)
{
    _productBeingBought = platformId;
    Billing::current().purchase(platformId);
}

void ProductsModel::onProductConsumed(const Billing::Event& event)
{
    for (const Billing::Purchase& purchase : event.purchases)
        _unconsumedProducts.erase(purchase.productId);
    loadMobileProducts();
}

void ProductsModel::onConsumeFailed(const Billing::Event& event)
{
    PlacedOrders::removeOrderAndGetBuyer(std::exchange(_productToBuyWhenConsumed, {}));
    report("IAB Consume Error", Value::record({{"code", PRODUCT_NOT_CONSUMED_CODE}, {"errorData", event.errorText}}));
    showError("alert_serverError_purchase", std::to_string(PRODUCT_NOT_CONSUMED_CODE));
    notifyPaymentFailure();
    Billing::current().requestOwnedProducts(); // the product may have been consumed although the answer was lost
}

void ProductsModel::onPurchasesUpdated(const Billing::Event& event)
{
    using State = Billing::State;
    for (const Billing::Purchase& purchase : event.purchases) {
        if (purchase.state == State::DEFERRED) {
            PlacedOrders::deferOrder(purchase.productId, purchase.transactionId);
            notifyPaymentFailure(); // for now, so that the player can go on and buy something else
        }
        if (purchase.state == State::PURCHASING || purchase.state == State::DEFERRED)
            continue;
        if (purchase.state == State::PURCHASED) {
            handlePaidPurchase(purchase);
            continue;
        }
        PlacedOrders::removeOrderAndGetBuyer(purchase.productId, purchase.transactionId);
        Billing::current().finish(purchase);
        if (purchase.state == State::FAILED || purchase.state == State::NOT_ALLOWED)
            showError("alert_serverError_purchase",
                      std::to_string(isAndroid() ? ANDROID_PURCHASE_FAILURE_CODE : IOS_PURCHASE_FAILURE_CODE));
        if (purchase.productId == _productBeingBought)
            notifyPaymentFailure();
    }
}

void ProductsModel::onPurchaseFailed(const Billing::Event& event)
{
    const std::string& code = event.errorCode;
    const bool isOwned = code == "7", isCancelled = code == "1" || code == "-1005";
    if (!isOwned && !isCancelled && !event.purchases.empty())
        Billing::current().finish(event.purchases.front());
    if (isOwned && isAndroid())
        Billing::current().requestOwnedProducts(); // the game does not know the earlier purchase
    if (isAndroid() || isCancelled) {              // on iOS `onPurchasesUpdated` handles the failure
        PlacedOrders::removeOrderAndGetBuyer(_productBeingBought);
        notifyPaymentFailure();
    }
    if (isAndroid())
        report("IAB Purchase Failed",
               Value::record({{"code", ANDROID_PURCHASE_FAILURE_CODE}, {"errorData", event.errorText}}));
    else
        report("StoreKit Purchase Failed",
               Value::record({{"code", IOS_PURCHASE_FAILURE_CODE},
                              {"errorData", event.errorText + " _timestamp = " +
                                                std::to_string(Clock::current().unixTime() / 1000)}}));
}

/// Handles a paid purchase that the store reports, perhaps not for the first time. If another player on this device has
/// ordered it, it is stored in that player's record until the next sign-in. On iOS the store may report such a purchase
/// when this player buys the same product: then this player has bought nothing and has to try again.
void ProductsModel::handlePaidPurchase(const Billing::Purchase& purchase)
{
    const PurchaseVO own = PurchaseVO::from(purchase);
    const bool isKnown = UncheckedPurchases::find(own.platformId).has_value(); // the player is waiting already
    if (_creditedOrders.contains(own.orderId))
        finishPurchase(purchase);
    else if (UncheckedPurchases::addAndGetBuyer(own) == UserModel::userId())
        return isKnown ? verifyPurchase(own) : awaitVerification(own);
    if (purchase.productId != _productBeingBought || !PlacedOrders::removeOwnOrder(_productBeingBought))
        return;
    finishPurchase(purchase);
    notifyPaymentFailure();
    showError("alert_serverError_purchase",
              std::to_string(isAndroid() ? ANDROID_PURCHASE_FAILURE_CODE : IOS_PURCHASE_FAILURE_CODE));
}

/// Tells the store that a purchase was handled. Android sells the product again only after it was consumed.
void ProductsModel::finishPurchase(const Billing::Purchase& purchase)
{
    if (isAndroid())
        _unconsumedProducts.insert(purchase.productId);
    Billing::current().finish(purchase);
}

/// Verifies a purchase while the player waits. `VERIFICATION_TIMEOUT` is long enough for a second call if the first one
/// fails.
void ProductsModel::awaitVerification(const PurchaseVO& purchase)
{
    _awaitedTransactions.insert(purchase.transactionId);
    _verificationTimer.stop();
    _verificationTimer = timer(VERIFICATION_TIMEOUT, &ProductsModel::showDelay);
    verifyPurchase(purchase);
}

/// Tells the player that the verification takes longer, and ends the waiting, so that the store can be used again. The
/// purchase is given as soon as the server answers. If the game is in the background, the player is told later.
void ProductsModel::showDelay()
{
    if (!Renderer::current().isRunning()) {
        _verificationTimer = timer(VERIFICATION_TIMEOUT, &ProductsModel::showDelay);
        return;
    }
    if (std::exchange(_awaitedTransactions, {}).empty())
        return;
    notifyPaymentFailure();
    const auto hasCome = [] { return UncheckedPurchases::all().empty(); };
    if (hasCome()) // the purchase has come with the player record
        return;
    report("Payment Verification Error - Network failure", Value::record({{"code", VERIFICATION_TIMEOUT_CODE}}));
    showAlert({.title = "alert_paidPurchase_title", .error = "alert_paidPurchase_body", .closeCondition = hasCome});
    _slowVerificationAlert = PopUpManager::current().getTopPanel<Panel>();
}

/// Sends a receipt to the game server. For a product that is no longer sold, the server finds the contents by the
/// receipt.
void ProductsModel::verifyPurchase(const PurchaseVO& purchase)
{
    if (_products.empty())
        return;
    const ProductVO* product = findByPlatformId(purchase.platformId);
    CallsMap::current().verifyPayment(
        *this,
        {.packageId = product ? product->id : "",
         .orderId = purchase.orderId,
         .receipt = purchase.receipt,
         .signature = purchase.signature,
         .currency = product ? product->currency : "",
         .platform = DeviceUtil::getPlatform()},
        [this, purchase](const Value& answer) { onVerificationAnswer(purchase, answer); });
}

void ProductsModel::verifyAllPurchases()
{
    for (const PurchaseVO& purchase : UncheckedPurchases::all())
        verifyPurchase(purchase);
}

/// Handles the server's answer. If the alert about the delay is still open, it is closed first; the modal background
/// stays for the panel that follows.
void ProductsModel::onVerificationAnswer(const PurchaseVO& purchase, const Value& answer)
{
    const int64_t status = answer["transactionStatus"].integer();
    if (status == 0)
        return; // no result; the purchase is verified again later
    if (const Ref<Panel> notice = _slowVerificationAlert.get()) {
        notice->close();
        PopUpManager::current().showBackgroundForNextPanel(*notice);
        timer(50ms, &ProductsModel::onVerificationAnswer, purchase, answer);
        return;
    }
    _awaitedTransactions.erase(purchase.transactionId);
    _productBeingBought.clear();
    finishPurchase(purchase.toBillingPurchase());
    if (status == VERIFIED_STATUS)
        return onPurchaseVerified(purchase, answer);
    UncheckedPurchases::remove(purchase.transactionId);
    onPurchaseRejected(answer["packageId"].text(), status);
}

/// Gives the player a verified purchase, unless it has come with the player record or belongs to another player.
void ProductsModel::onPurchaseVerified(const PurchaseVO& purchase, const Value& answer)
{
    const std::string productId = answer["packageId"].text();
    ProductVO* product = find(productId);
    if (product && answer["award"].isRecord()) // may differ from the catalogue if a sale has ended since
        product->award = fromValue<ProductVO::Award>(answer["award"]);
    if (isAndroid())
        loadMobileProducts();
    const bool isDue =
        UncheckedPurchases::remove(purchase.transactionId) && _creditedOrders.insert(purchase.orderId).second;
    const PopUpManager& popUps = PopUpManager::current();
    const Panel* open = popUps.getTopPanel<Panel>();
    if (isDue && product)
        giveProductContents(*product);
    else if (isDue)
        _dispatcher.send(UserEvent::PLAYER_RECORD_OUTDATED); // only the server knows what the purchase contains
    _dispatcher.send(ProductEvent::PAYMENT_SUCCESS, {.productId = productId});
    const int coins = isDue && product ? product->award.coins : 0;
    if (popUps.getTopPanel<Panel>() == open)
        showCoinGainLater(coins);
    else
        showCoinGain(coins); // a panel has opened or closed: show the coins above the top one
    if (isDue && product && product->type == SUBSCRIPTION_TYPE)
        SubscriptionModel::current().onSubscriptionBought(*product);
}

void ProductsModel::onPurchaseRejected(const std::string& productId, int64_t status)
{
    const int64_t code = VERIFICATION_REFUSED_BASE_CODE + status;
    report("Payment Verification Error", Value::record({{"status", status}, {"code", code}}));
    notifyPaymentFailure(productId, std::to_string(status));
    showError("alert_serverError_purchase", std::to_string(code));
}

/// Gives the player the contents of a product. The server has already added them to its own record.
void ProductsModel::giveProductContents(const ProductVO& product)
{
    const ProductVO::Award& award = product.award;
    GameSettings::storeIsBuyer(true);
    Awards::giveReward(RewardVO::read(toValue(award)), Awards::AT_ONCE);
    if (award.hasLives())
        LivesModel::current().getLives(); // may also contain slots or a refill, which only the server gives
    reportPurchasedContents(award);
    if (product.type == SPECIAL_OFFER_TYPE && getSale(SPECIAL_OFFER_TYPE) == SALE_NEW_BUYER_DEAL) {
        _soldOneTimeOffers.insert(product.id);
        applyDeviceStorePrices();
    }
}

void ProductsModel::reportPurchasedContents(const ProductVO::Award& award)
{
    StatsController& reports = StatsController::current();
    const int levelNo = ScreensManager::current().currentScreenName() == ScreensMap::GAME_SCREEN
                            ? GameModel::current().levelNo()
                            : UserModel::current().maxCompletedLevel();
    const auto note = [&](const char* flag, const char* currency, int amount) {
        if (amount == 0)
            return;
        reports.setStatsData(flag, true);
        reports.queueAwardStat(currency, amount, "purchase", levelNo);
    };
    note("buyAfterCoinsPurchase", UserModel::COINS_CURRENCY, award.coins);
    note("buyAfterCashPurchase", UserModel::CASH_CURRENCY, award.cash);
    reportPurchasedLives(award, levelNo);
    reports.sendStatsEvents();
}

void ProductsModel::reportPurchasedLives(const ProductVO::Award& award, int levelNo)
{
    StatsController& reports = StatsController::current();
    if (award.lives.empty() || award.interval == 0)
        return;
    if (award.lives == "slot" || award.lives == "refil")
        return reports.queueAwardStat(
            "lives", award.lives == "slot" ? award.interval : LivesModel::current().lifeSlots(), "purchase", levelNo);
    reports.queueAwardStat("unlimitedLives", award.interval * LifeCounter::secondsOfUnit(award.lives), "purchase",
                           levelNo);
}

void ProductsModel::showCoinGain(int coins) const
{
    if (coins == 0)
        return;
    SoundsManager::current().playSound("coinsGeneral");
    _dispatcher.send(OpenPanelEvent::GAIN_PANEL, {.initObj = {"bars/coin", coins}});
}

/// Tells the player of received coins later, because another panel is open.
void ProductsModel::showCoinGainLater(int coins)
{
    if (coins == 0)
        return;
    UserModel& user = UserModel::current();
    user.hideCoinsUntilAnnounced(UserModel::PURCHASE, user.unannouncedCoins(UserModel::PURCHASE) + coins);
    showPendingCoinGain();
}

/// Tells the player of received coins as soon as no other panel is open. Not on the start screen, which has no purse,
/// and not during the animations after a victory.
void ProductsModel::showPendingCoinGain()
{
    const auto untold = [] { return UserModel::current().unannouncedCoins(UserModel::PURCHASE); };
    if (untold() == 0 || ScreensManager::current().currentScreenName() == ScreensMap::START_SCREEN)
        return;
    const auto tell = [this, untold] {
        if (const GameModel& game = GameModel::current(); game.gameStarted() && (!game.playing || game.isWon()))
            return showPendingCoinGain();
        const int coins = untold();
        UserModel::current().hideCoinsUntilAnnounced(UserModel::PURCHASE, 0);
        showCoinGain(coins);
    };
    MapQueue::current().showPanelWhenIdle([untold] { return untold() > 0; }, tell);
}

void ProductsModel::notifyPaymentFailure(const std::string& productId, const std::string& code)
{
    _productBeingBought.clear();
    _dispatcher.send(ProductEvent::PAYMENT_FAILED, {.productId = productId, .failureCode = code});
}

void ProductsModel::showError(const std::string& key, const std::string& code) const
{
    showAlert({.error = key, .errorParams = code.empty() ? std::vector<std::string>() : std::vector{code}});
}

/// Shows an alert, unless the game is in the background.
void ProductsModel::showAlert(const ServerErrorInit& message) const
{
    if (Renderer::current().isRunning())
        _dispatcher.send(OpenAlertEvent::SERVER_ERROR_ALERT, {.initObj = message});
}

bool ProductsModel::shouldShowSubscription(const std::optional<GameEndVO>& game)
{
    const UserModel& user = UserModel::current();
    const int level = user.maxCompletedLevel();
    if (!game || game->ending == GameModel::END_SUCCESS || _hasOfferedSubscription || GameSettings::IS_BUYER ||
        !hasActiveProducts(SUBSCRIPTION_TYPE) || user.coins() >= NEW_PLAYER_DEAL_POPUP_COINS_THRESHOLD ||
        game->fails < NEW_PLAYER_DEAL_POPUP_FAILS_THRESHOLD || level < NEW_PLAYER_DEAL_POPUP_MIN_LEVEL ||
        level > NEW_PLAYER_DEAL_POPUP_MAX_LEVEL)
        return false;
    return _hasOfferedSubscription = true;
}

void ProductsModel::showDealPanel()
{
    _isDealUnseen = true;
    showDealWhenIdle();
}

void ProductsModel::showDealWhenIdle()
{
    if (!_isDealUnseen || ScreensManager::current().currentScreenName() == ScreensMap::GAME_SCREEN)
        return; // the next screen opens the panel
    MapQueue::current().showPanelWhenIdle(
        [this] { return _isDealUnseen && Context::isOnline() && ProfileModel::current().isDeal(); },
        [this] {
            _isDealUnseen = false;
            _dispatcher.send(OpenPanelEvent::DEALS_PANEL);
        });
}
