#pragma once

#include "events/OpenPanelEvent.h"
#include "events/ProductEvent.h"
#include "ui/Panel.h"

class AllSalesTopPanel;
class StoreTab;

/// The store: an offer at its head, packages of coins or lives below it, perhaps a film for a few of them for free. It
/// asks for purchases and hears how they end; what was paid for is given by `ProductsModel`, also when the store has
/// been closed by then. A level waits while it is open.
class PurchasePanel : public Panel {
public:
    using Init = PurchaseInit;

    /// Seconds after which a purchase without an answer gives its buttons back; 0: never.
    static constexpr int PAYMENT_TIMEOUT = 0;

    PurchasePanel();

    /// Opens the store on this side. Without a network or an account the player is told so.
    static void offer(const std::string& tab);
    /// The side with the lives, perhaps for the sake of a level. While the store is closed, all lives can still be
    /// bought at once, for coins.
    static void offerLives(const Ref<PlayerWish>& level = {});

    void createChildren() override;
    void onTurn() override;
    void onResize() override;
    void close(std::function<void()> onClose = {}) override;
    void dispose() override;

private:
    bool _isLives = false;
    int _coins = 0;                                      // when it was opened
    Ref<PlayerWish> _wish;                               // what the player came for
    std::string _boughtId;                               // the package that was asked for last
    double _nextRequest = 0;                             // seconds; none counts before
    enum { NOTHING, PACKAGE, OFFER } _payment = NOTHING; // what is being paid, which is one thing at a time
    bool _areLivesComing = false;                        // for coins
    bool _isLeaving = false;

    Ref<AllSalesTopPanel> _strip;
    Ref<Container> _title;
    Ref<StoreTab> _tab;
    Ref<Button> _adsButton;
    Ref<DisplayObject> _shade;
    Weak<PurchasePanel> _lower; // the store that led to this one

    void build();
    void onPlayer();
    void createTab(const std::string& layout);
    void slideIn();
    void shade();
    void fadeLower(double alpha);
    bool isTopmost() const;

    void createAdsButton();
    void updateAdsButton();
    void onFilm();
    const char* placement() const;

    void onBuyCoins(const ProductEvent& event);
    void onBuyLives(const ProductEvent& event);
    void buyLives(const std::string& id);
    void showPayment();
    void onPaid(const ProductEvent& event);
    void onUserData();
    void onOffer();
    void onFailed();
    void afterPurchase();
    void end();
};
