#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "model/ProductCatalogue.h"
#include "model/UncheckedPurchases.h"
#include "native/Billing.h"
#include "services/Context.h"
#include "time/Timer.h"

#include <optional>
#include <set>

class Panel;
struct GameEndVO;

/// Sells products through the device's store. The player gets a purchase as soon as the game server has verified its
/// receipt. Until then it is stored in the player's record on the device. Transaction ids ensure that each purchase
/// counts only once.
class ProductsModel : public ProductCatalogue, public Owner, public Current<ProductsModel> {
public:
    // The conditions for offering the subscription after a lost level, and the last level for which the map has a
    // button for offers.
    inline static Static<int> NEW_PLAYER_DEAL_POPUP_COINS_THRESHOLD{0}, NEW_PLAYER_DEAL_POPUP_FAILS_THRESHOLD{0},
        NEW_PLAYER_DEAL_POPUP_MIN_LEVEL{0}, NEW_PLAYER_DEAL_POPUP_MAX_LEVEL{0}, NEW_PLAYER_DEAL_BUTTON_MAX_LEVEL{0};
    /// After some purchases another product is offered as a deal.
    static constexpr bool DEAL_ENABLED = true;

    explicit ProductsModel(EventSender& dispatcher);

    /// Reads `products` and `buyLivesPackages` of the server's answer. The prices of the device's store are kept.
    void loadCatalogue(const Value& source);
    /// Reads the catalogue that the device has stored, unless the server has sent one since the game was started.
    void loadStoredCatalogue(const Value& stored);

    /// Connects to the device's store, unless that was done before or there is no network.
    void startPaymentsProvider();
    /// Asks the device's store for its prices.
    void loadMobileProducts();
    bool paymentsServiceReady() const { return _paymentsServiceReady; }
    /// The player can use the store now.
    bool isStoreOpen() const { return Context::isOnline() && _paymentsServiceReady; }
    bool productsLoaded() const { return _productsLoaded; }
    bool productsPending() const { return _productsPending; }

    /// Starts a purchase. "paymentSuccess" or "paymentFailed" on the event bus tells how it has ended.
    void purchaseProduct(const std::string& id);

    /// Whether the subscription is offered after this attempt. Returns true only once until the game is closed.
    bool shouldShowSubscription(const std::optional<GameEndVO>& game);
    /// Called after a purchase that leads to a deal: opens the deal's panel when the player is on a map and no other
    /// panel is due.
    void showDealPanel();

private:
    EventSender& _dispatcher;
    bool _isStarted = false;
    bool _paymentsServiceReady = false;
    bool _productsLoaded = false;
    bool _productsPending = false;
    bool _hasOfferedSubscription = false;
    bool _isDealUnseen = false; // a purchase has led to a deal whose panel was not opened yet
    std::map<std::string, std::string> _deviceStorePrices; // of all products in the device's store, by platform id
    std::set<std::string> _soldOneTimeOffers; // bought products that are only offered again after the next start

    std::set<std::string>
        _unconsumedProducts;               // Android: products that have to be consumed before they can be bought again
    std::string _productToBuyWhenConsumed; // only used on Android
    std::set<std::string> _awaitedTransactions; // transactions for whose verification the player waits
    std::set<std::string> _creditedOrders;      // order ids of the purchases that the player has got
    std::string _productBeingBought;
    Timer _verificationTimer;           // until a waiting player is told that the verification takes longer
    Weak<Panel> _slowVerificationAlert; // tells the player that the verification takes longer

    void loadCreditedOrders(const Value& transactions);
    void prepareStore();
    void onNetworkChanged();
    void onAppActivated();
    void onBillingReady();
    void onOwnedProductsReceived(const Billing::Event& event);
    void onProductsReceived(const Billing::Event& event);
    void onProductsFailed(const Billing::Event& event);
    void onProductConsumed(const Billing::Event& event);
    void onConsumeFailed(const Billing::Event& event);
    void onPurchasesUpdated(const Billing::Event& event);
    void onPurchaseFailed(const Billing::Event& event);
    bool isAnyPriceMissing() const;
    void applyDeviceStorePrices();
    void updateDeviceStorePrices(const std::vector<Billing::Product>& offers);

    void startPurchase(const std::string& platformId);
    void removeUnconfirmedOrders() const;
    void handlePaidPurchase(const Billing::Purchase& purchase);
    void finishPurchase(const Billing::Purchase& purchase);
    void awaitVerification(const PurchaseVO& purchase);
    void showDelay();
    void verifyPurchase(const PurchaseVO& purchase);
    void verifyAllPurchases();
    void onVerificationAnswer(const PurchaseVO& purchase, const Value& answer);
    void onPurchaseVerified(const PurchaseVO& purchase, const Value& answer);
    void onPurchaseRejected(const std::string& productId, int64_t status);
    void giveProductContents(const ProductVO& product);
    static void reportPurchasedContents(const ProductVO::Award& award);
    static void reportPurchasedLives(const ProductVO::Award& award, int levelNo);

    void showCoinGain(int coins) const;
    void showCoinGainLater(int coins);
    void showPendingCoinGain();
    void showDealWhenIdle();
    void notifyPaymentFailure(const std::string& productId = "", const std::string& code = "");
    void showError(const std::string& key, const std::string& code = "") const;
    void showAlert(const struct ServerErrorInit& message) const;
};
