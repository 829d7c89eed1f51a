#pragma once

#include "events/OpenPanelEvent.h"
#include "events/ProductEvent.h"
#include "ui/Panel.h"

class AllSalesTopPanel;
class StoreTab;

/// The store: an offer, packages of coins or lives below or beside it, and perhaps an ad to watch for a few of them.
/// The store starts purchases and shows how they end. `ProductsModel` gives the player what he has paid for, even if he
/// has closed the store before. A level is paused while the store is open.
class PurchasePanel : public Panel {
public:
    using Init = PurchaseInit;

    /// Seconds after which the buttons are enabled again although a purchase is unanswered; 0 for never.
    static constexpr int PAYMENT_TIMEOUT = 0;

    PurchasePanel();

    /// Opens the store with packages of this currency. Without a network or an account, the player gets an error
    /// message.
    static void openStore(const std::string& tab);
    /// Opens the store with packages of lives. `pendingAction` is the level that the player wants to begin, if any.
    /// While the store is not available, the player can refill his lives for coins instead.
    static void offerLives(const Ref<PendingAction>& pendingAction = {});

    void createChildren() override;
    void onResize() override;
    void close(std::function<void()> onClose = {}) override;
    void dispose() override;

private:
    bool _isLivesTab = false;
    int _coinsBeforePurchase = 0;                        // the player's coins when the store was opened
    Ref<PendingAction> _pendingAction;                   // what the player needs the purchase for
    std::string _requestedProductId;                     // the last package that the player wanted to buy
    double _nextPurchaseAllowedTime = 0;                 // the time of the clock in seconds; earlier taps are ignored
    enum { NOTHING, PACKAGE, OFFER } _payment = NOTHING; // only one payment runs at a time
    bool _isBuyingLives = false; // true from the tap on a package of lives until the server has answered
    bool _isCloseRequested = false;

    std::string _layout;   // the layout key for the stage's current orientation
    Ref<Container> _frame; // only on a wide stage
    Ref<AllSalesTopPanel> _topOffer;
    Ref<Container> _title;
    Ref<StoreTab> _tab;
    Ref<Button> _adsButton;
    Ref<DisplayObject> _modalBackground;
    Weak<PurchasePanel> _storeBelow; // the store from which this one was opened

    void createViews();
    void recreateViews();
    void onUserLoaded();
    void createFrame();
    void createTab();
    void slideIn();
    void createModalBackground();
    void fadeStoreBelow(double alpha);
    bool isTopmostStore() const;

    void createAdsButton();
    void updateAdsButton();
    void onWatchAd();
    const char* adPlacement() const;

    void onBuyCoins(const ProductEvent& event);
    void onBuyLives(const ProductEvent& event);
    void buyLives(const std::string& id);
    void showPaymentProgress();
    void onPaymentSuccess(const ProductEvent& event);
    void onUserDataChange();
    void onTopOfferPayment();
    void onPaymentFailed();
    void startSalesAfterPurchase();
    void closeAfterPurchase();
};
