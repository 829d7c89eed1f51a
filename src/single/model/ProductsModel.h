#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "controller/Context.h"
#include "model/ProductCatalogue.h"
#include "native/Billing.h"
#include "systems/store/UncheckedPurchases.h"
#include "time/Timer.h"

#include <optional>
#include <set>

class Panel;
struct GameEndVO;

/// Sells the catalogue's products through the device's store. A player gets what he has paid for as soon as the game
/// server has checked the receipt. Until then the purchase stands in his record; each is counted once, by its
/// transaction.
class ProductsModel : public ProductCatalogue, public Owner, public Current<ProductsModel> {
public:
    // To whom the subscription is offered after a lost level, and up to which level the map has a button for offers.
    inline static Static<int> NEW_PLAYER_DEAL_POPUP_COINS_THRESHOLD{0}, NEW_PLAYER_DEAL_POPUP_FAILS_THRESHOLD{0},
        NEW_PLAYER_DEAL_POPUP_MIN_LEVEL{0}, NEW_PLAYER_DEAL_POPUP_MAX_LEVEL{0}, NEW_PLAYER_DEAL_BUTTON_MAX_LEVEL{0};
    /// A purchase can be followed by a deal.
    static constexpr bool DEAL_ENABLED = true;

    explicit ProductsModel(EventSender& dispatcher);

    /// With each of the server's answers, in which it is `products` and `buyLivesPackages`. The device's prices stay.
    void loadCatalogue(const Value& source);
    /// The device's copy of it, which is older than any that the server has told in this run.
    void loadStoredCatalogue(const Value& stored);

    // The device's store.

    /// Once in a run, and not without a network.
    void startPaymentsProvider();
    /// Asks for its prices.
    void loadMobileProducts();
    bool paymentsServiceReady() const { return _paymentsServiceReady; }
    /// One can go there now.
    bool isStoreOpen() const { return Context::isOnline() && _paymentsServiceReady; }
    bool productsLoaded() const { return _productsLoaded; }
    bool productsPending() const { return _productsPending; }

    /// Ends with "paymentSuccess" or "paymentFailed" on the bus.
    void purchaseProduct(const std::string& id);

    // Offers.

    /// After a lost level, once in a run. Asking counts.
    bool shouldShowSubscription(const std::optional<GameEndVO>& game);
    /// The deal that a purchase has started comes by itself: on a map, once the player has nothing else to do.
    void showDealPanel();

private:
    EventSender& _dispatcher;
    bool _isStarted = false;
    bool _paymentsServiceReady = false;
    bool _productsLoaded = false;
    bool _productsPending = false;
    bool _hasOfferedSubscription = false;
    bool _isDealNew = false;                          // and the player has not seen it
    std::map<std::string, std::string> _devicePrices; // of all that the device's store sells, by its name there
    std::set<std::string> _soldOnce;                  // products that are offered once in a run

    std::set<std::string> _owned;    // Android: products to be consumed before they can be bought again
    std::string _pendingPurchase;    // Android: waits for that
    std::set<std::string> _awaited;  // transactions of which the player waits to hear
    std::set<std::string> _credited; // transactions
    std::string _wanted;             // the product that the store was asked for, until the player hears how it ended
    Timer _patience;                 // of the player who waits
    Weak<Panel> _notice;             // that it takes longer

    void loadOrders(const Value& transactions);
    void askStore();
    void onNetworkChanged();
    void onReturn();
    void onSetUp();
    void onOwned(const Billing::Event& event);
    void onProducts(const Billing::Event& event);
    void onProductsFailed(const Billing::Event& event);
    void onConsumed(const Billing::Event& event);
    void onConsumeFailed(const Billing::Event& event);
    void onPurchases(const Billing::Event& event);
    void onPurchaseFailed(const Billing::Event& event);
    bool isAnyPriceMissing() const;
    void showDevicePrices();
    void takeDevicePrices(const std::vector<Billing::Product>& offers);

    void order(const std::string& platformId);
    void forgetUnheardOrders() const;
    void take(const Billing::Purchase& purchase);
    void finish(const Billing::Purchase& purchase);
    void await(const PurchaseVO& purchase);
    void tellWhoWaits();
    void check(const PurchaseVO& purchase);
    void checkAll();
    void onChecked(const PurchaseVO& purchase, const Value& answer);
    void onVerified(const PurchaseVO& purchase, const Value& answer);
    void onRefused(const std::string& productId, int64_t status);
    void credit(const ProductVO& product);
    static void reportSale(const ProductVO::Award& award);
    static void reportLives(const ProductVO::Award& award, int levelNo);

    void tellGain(int coins) const;
    void tellLater(int coins);
    void tellUntold();
    void tellDeal();
    void fail(const std::string& productId = "", const std::string& code = "");
    void showError(const std::string& key, const std::string& code = "") const;
    void show(const struct ServerErrorInit& message) const;
};
