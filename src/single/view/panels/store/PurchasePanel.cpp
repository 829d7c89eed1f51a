#include "view/panels/store/PurchasePanel.h"

#include "controller/SetupMap.h"
#include "display/Quad.h"
#include "display/Stage.h"
#include "events/AdsEvent.h"
#include "events/ComponentEvent.h"
#include "events/GainEvent.h"
#include "events/UserEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "model/AdMediationModel.h"
#include "model/DealsModel.h"
#include "model/HelpersModel.h"
#include "model/LivesModel.h"
#include "model/ProductsModel.h"
#include "model/ProfileModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "time/Clock.h"
#include "tween/Tweens.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/panels/boosters/ConfirmBuyHelperPanel.h"
#include "view/panels/store/AddCurrencyTab.h"
#include "view/panels/store/AddLivesTab.h"
#include "view/panels/store/AllSalesTopPanel.h"

#include <cmath>

namespace {

// ---- example states for `./play --open`

/// Lets the player watch ads for coins and lives, also if he has not won a level yet.
void enableExampleAds()
{
    ProfileModel::current().resetSpecialSale();
    ProfileModel::current().resetProgressiveSale();
    const auto placement = [](const char* name, int amount) {
        return Value::record(
            {{"name", name}, {"adshow", true}, {"awards", Value::list({Value::record({{"amount", amount}})})}});
    };
    const Value placements =
        Value::list({placement(AdMediationModel::AD_COINS, 30), placement(AdMediationModel::AD_LIVES, 1)});
    const Value profile = Value::record({{"placements", placements}});
    AdMediationModel::current().load(Value::record({{"userData", Value::record({{"ads_profile", profile}})}}));
}

void startProgressiveSale()
{
    DealsModel::current().loadProgressiveSaleData(
        Value::record({{"statusFlag", true}, {"saleId", "9001"}, {"progressiveSaleCooldown", 3725}}));
}

const EventsMap::Route<PurchasePanel> route{
    OpenPanelEvent::PURCHASE_PANEL,
    {{"coins", {UserModel::COINS_CURRENCY}, enableExampleAds},
     {"lives", {UserModel::LIVES}, [] { LivesModel::current().removeLife(1, false, 0, 0); }},
     {"sale", {UserModel::COINS_CURRENCY}, startProgressiveSale},
     {"deal", {UserModel::LIVES}, [] { ProfileModel::current().enableSpecialSale("8002"); }}},
    {.transition = PopUpManager::panelNoSlide}};

constexpr double STORE_SLIDE_TIME = 1;
constexpr double SPACE_FOR_AD_BUTTON = 94; // height of the ad's button and its distance from the offer, on a wide stage
constexpr double MIN_PURCHASE_INTERVAL = 2; // seconds; two quick taps on packages count as one

std::string layoutKey()
{
    return LayoutManager::keyForOrientation("PurchasePanel");
}

void showError(const char* error)
{
    Context::dispatcher().send(OpenAlertEvent::SERVER_ERROR_ALERT, {.initObj = {.error = error}});
}

} // namespace

PurchasePanel::PurchasePanel()
{
    offsets = Point();
}

void PurchasePanel::openStore(const std::string& tab)
{
    if (Context::isUnidentified() || !Context::isOnline())
        showError("alert_serverError_offline");
    else
        Context::dispatcher().send(OpenPanelEvent::PURCHASE_PANEL, {.initObj = {.tab = tab}});
}

void PurchasePanel::offerLives(const Ref<PendingAction>& pendingAction)
{
    if (!Context::isUnidentified() && ProductsModel::current().isStoreOpen())
        Context::dispatcher().send(OpenPanelEvent::PURCHASE_PANEL,
                                   {.initObj = {.tab = UserModel::LIVES, .pendingAction = pendingAction}});
    else
        ConfirmBuyHelperPanel::offerHelper(HelpersModel::REFILL_LIVES, pendingAction);
}

// ---- creation and positions of the store's views

void PurchasePanel::createChildren()
{
    sounds = {"openPurchasePanel", "closePanel"};
    const auto init = initObj.as<PurchaseInit>();
    _pendingAction = init.pendingAction;
    if (_pendingAction)
        _pendingAction->attachTo(*this);
    _isLivesTab = init.tab == UserModel::LIVES;
    _coinsBeforePurchase = UserModel::current().coins();
    createViews();
    announceContentReady();

    ProductsModel& products = ProductsModel::current();
    if (!products.paymentsServiceReady()) {
        dispatcher->send(UserEvent::SYNCHRONIZE_WITH_SERVER);
        close();
        return showError("alert_serverError_paymentsService");
    }
    if (!products.productsLoaded() && !products.productsPending())
        products.loadMobileProducts();
    slideIn();
    createModalBackground();
    if (auto* lower = PopUpManager::current().getPanel<PurchasePanel>(); lower != this)
        _storeBelow = lower;
    fadeStoreBelow(0);

    listen(*dispatcher, ProductEvent::REQUEST_PRODUCT_BUY_COINS, &PurchasePanel::onBuyCoins);
    listen(*dispatcher, ProductEvent::REQUEST_PRODUCT_BUY_LIVES, &PurchasePanel::onBuyLives);
    listen(*dispatcher, ProductEvent::PAYMENT_SUCCESS, &PurchasePanel::onPaymentSuccess);
    listen(*dispatcher, ProductEvent::PAYMENT_FAILED, &PurchasePanel::onPaymentFailed);
    listen(*dispatcher, ComponentEvent::DISABLE_ALLSALES_BUY_BUTTONS, &PurchasePanel::onTopOfferPayment);
    listen(*dispatcher, ComponentEvent::ENABLE_ALLSALES_BUY_BUTTONS, &PurchasePanel::onPaymentFailed);
    listen(*dispatcher, AdsEvent::UPDATE_ADS_READY, &PurchasePanel::updateAdsButton);
    listen(*dispatcher, UserEvent::USER_LOADED, &PurchasePanel::onUserLoaded);
}

void PurchasePanel::createViews()
{
    _layout = layoutKey();
    createFrame();
    _topOffer = addChild(make<AllSalesTopPanel>());
    createTab();
    _title = addChild(make<Container>());
    const LangManager& texts = LangManager::current();
    const auto* coins = dynamic_cast<const AddCurrencyTab*>(_tab.get());
    LayoutParts(*_title, _layout)
        .text("txtTitle", texts.getLang(!coins                  ? "purchase_panel_title_lives"
                                        : coins->sale().empty() ? "purchase_panel_title_coins"
                                                                : "panel_addCoins_title_" + coins->sale()));
    _title->setTouchable(false);
    if (_isLivesTab) // the title for coins leaves room for the guide
        AlignUtil::center(_tab, _title.get());
    closeButton = LayoutParts(*this, _layout).button("closeButton", "panels/closeButton", "", [this] { close(); });
    closeButton->addShadow();
    createAdsButton();
    if (!_frame)
        return;
    LayoutManager::position(_topOffer.get(), _layout + ".offer");
    if (!_adsButton)
        _topOffer->increaseHeight(SPACE_FOR_AD_BUTTON);
}

/// On a wide stage everything lies in one panel below an awning. On an upright one, each part has a frame of its own.
void PurchasePanel::createFrame()
{
    if (!AlignUtil::isLandscape())
        return;
    _frame = addChild(make<Container>());
    const LayoutParts parts(*_frame, _layout);
    parts.frame("frame", "panels/panelBack", LayoutManager::askRectangle("BigPanel.support.grid"));
    for (const char* half : {"awningLeft", "awningRight"})
        parts.image(half, "panels/saleCanopy");
    const Ref<Texture> pole = AssetsManager::current().getTexture("panels/awningPole");
    parts.add("pole", make<NineSlice>(pole));
}

void PurchasePanel::createTab()
{
    if (_isLivesTab)
        _tab = addChild(make<AddLivesTab>());
    else {
        const Ref<AddCurrencyTab> coins = addChild(make<AddCurrencyTab>(UserModel::COINS_CURRENCY));
        coins->showMascot();
        _tab = coins;
    }
    LayoutManager::apply(_tab.get(), _layout + (_isLivesTab ? ".livesTab" : ".currencyTab"));
}

/// The packages come from the side, everything else from above.
void PurchasePanel::slideIn()
{
    const double above = -_topOffer->height(), distance = height();
    if (_frame) {
        for (const Ref<DisplayObject>& part : children())
            if (part.get() != _tab.get())
                tweenFrom(*part, STORE_SLIDE_TIME / 2, {.y = part->y() - distance}, Ease::cubicOut);
    } else {
        for (DisplayObject* part :
             std::initializer_list<DisplayObject*>{_topOffer.get(), _title.get(), _adsButton.get()})
            if (part)
                tweenFrom(*part, STORE_SLIDE_TIME, {.y = above}, StoreTab::slideEase());
        _tab->slideIn(*closeButton, STORE_SLIDE_TIME);
    }
    _tab->showTween(STORE_SLIDE_TIME);
}

/// Darkens the whole stage behind the store, wherever the store is.
void PurchasePanel::createModalBackground()
{
    constexpr double BACKGROUND_ALPHA = 0.7;
    _modalBackground = addChildAt(make<Quad>(1, 1, PopUpManager::BACKGROUND_SCREEN_COLOR), 0);
    _modalBackground->setAlpha(BACKGROUND_ALPHA);
    _modalBackground->setPosition(-x() / scaleX(), -y() / scaleY());
    _modalBackground->setScaleX(AlignUtil::STAGE_WIDTH / scaleX());
    _modalBackground->setScaleY(AlignUtil::STAGE_HEIGHT / scaleY());
}

void PurchasePanel::recreateViews()
{
    for (const Ref<DisplayObject>& child : std::vector(children()))
        child->dispose();
    _frame = nullptr;
    _adsButton = nullptr;
    _modalBackground = nullptr;
    createViews();
    showPaymentProgress();
}

/// Builds the store again, since this player may see other products and prices.
void PurchasePanel::onUserLoaded()
{
    recreateViews();
    onResize();
}

/// The modal background is removed first, because it must not count for the size of the store.
void PurchasePanel::onResize()
{
    if (_layout != layoutKey())
        recreateViews();
    if (_modalBackground)
        _modalBackground->dispose();
    PopUpManager::current().positionPanel(*this);
    createModalBackground();
}

/// Hides the store below this one, or shows it again. Otherwise it would be visible between the packages of this one.
/// Does nothing if the lower store is closing, too.
void PurchasePanel::fadeStoreBelow(double alpha)
{
    if (_storeBelow && PopUpManager::current().getPanel<PurchasePanel>() == _storeBelow.get())
        _storeBelow->tween(*_storeBelow.get(), PopUpManager::TRANSITION_DURATION, {.alpha = alpha});
}

/// An alert over a store can lead to a second store above the first one. Only the upper store handles purchases.
bool PurchasePanel::isTopmostStore() const
{
    return PopUpManager::current().getTopPanel<PurchasePanel>() == this;
}

// ---- the button for an ad that brings coins or lives

const char* PurchasePanel::adPlacement() const
{
    return _isLivesTab ? AdMediationModel::AD_LIVES : AdMediationModel::AD_COINS;
}

void PurchasePanel::createAdsButton()
{
    const AdPlacementVO* offer = AdMediationModel::current().getItem(adPlacement());
    if (!offer || (_isLivesTab && LivesModel::current().hasMaximumLives()))
        return;
    const std::string label = _isLivesTab ? LangManager::current().getLang("button_free")
                                          : std::to_string(AdMediationModel::getCoins(*offer));
    _adsButton =
        LayoutParts(*this, _layout).button("ads1Btn", _isLivesTab ? "ads5Button" : "ads1Button", label, [this] {
            onWatchAd();
        });
    _adsButton->setPrice(Button::AD_PRICE);
    updateAdsButton();
}

void PurchasePanel::updateAdsButton()
{
    if (!_adsButton)
        return;
    _adsButton->setEnabled(AdMediationModel::current().isReady(adPlacement()));
    if (_adsButton->isEnabled())
        _adsButton->setVisible(true);
}

void PurchasePanel::onWatchAd()
{
    const AdPlacementVO* offer = AdMediationModel::current().getItem(adPlacement());
    const int amount = offer ? AdMediationModel::getCoins(*offer) : 0;
    dispatcher->send(OpenPanelEvent::REWARDED_AD_PANEL,
                     {.initObj = {.placement = adPlacement(), .onAdClosed = [store = Weak(this), amount] {
                                      if (!store || !store->_adsButton)
                                          return;
                                      store->_adsButton->setVisible(false);
                                      store->updateAdsButton();
                                      store->dispatcher->send(
                                          OpenPanelEvent::GAIN_PANEL,
                                          {.initObj = {store->_isLivesTab ? "bars/life" : "bars/coin", amount}});
                                  }}});
}

// ---- purchases: packages of coins are paid for with money, lives with coins

void PurchasePanel::onBuyCoins(const ProductEvent& event)
{
    const double now = Clock::current().seconds();
    if (!isTopmostStore() || now < _nextPurchaseAllowedTime)
        return;
    _nextPurchaseAllowedTime = now + MIN_PURCHASE_INTERVAL;
    if (!Context::isOnline())
        return showError("alert_serverError_offline");
    _requestedProductId = event.productId;
    _payment = PACKAGE;
    showPaymentProgress();
    if (PAYMENT_TIMEOUT > 0)
        later(PAYMENT_TIMEOUT, &PurchasePanel::onPaymentFailed);
    ProductsModel::current().purchaseProduct(_requestedProductId);
}

/// Called when the offer at the top is being paid. That offer shows the payment itself.
void PurchasePanel::onTopOfferPayment()
{
    if (!isTopmostStore())
        return;
    _payment = OFFER;
    _tab->setPurchaseAllowed(false);
}

/// Shows the payment that is running and disables all other purchases.
void PurchasePanel::showPaymentProgress()
{
    _tab->setTouchable(!_isBuyingLives);
    if (_isBuyingLives) {
        _tab->setPurchaseAllowed(false);
        _tab->showPaymentProgress(_requestedProductId);
    }
    if (_payment == NOTHING)
        return;
    _tab->setPurchaseAllowed(false);
    if (_payment == OFFER)
        return _topOffer->showPaymentProgress();
    _tab->showPaymentProgress(_requestedProductId);
    _topOffer->disableBuyButtons();
}

void PurchasePanel::onPaymentFailed()
{
    cancelLater(&PurchasePanel::onPaymentFailed);
    _payment = NOTHING;
    _tab->setPurchaseAllowed(true);
    _topOffer->enableBuyButtons();
}

/// Lives are paid for with coins. If the player has too few, he gets the lives as soon as he has enough, unless he has
/// closed the store.
void PurchasePanel::onBuyLives(const ProductEvent& event)
{
    if (!isTopmostStore())
        return;
    if (!Context::isOnline())
        return showError("alert_serverError_offline");
    buyLives(event.productId);
}

/// The store stays open until the lives have arrived. A player who had to buy coins first may have got lives with them,
/// and needs no more.
void PurchasePanel::buyLives(const std::string& id)
{
    const ProductVO* product = ProductsModel::current().getProductById(id);
    if (!product || _isCloseRequested || _isBuyingLives)
        return;
    if (!LivesModel::current().isPackageUseful(id))
        return close();
    const int price = static_cast<int>(std::ceil(product->price));
    const auto wait = [id, price, store = Weak(this)] {
        UserModel::waitForCoins(
            {id, price, UserModel::COINS_CURRENCY},
            [store, id, price] { // `price` is what the player has read
                if (const ProductVO* now = ProductsModel::current().getProductById(id);
                    store && now && now->price <= price)
                    store->buyLives(id);
            },
            [id] { return LivesModel::current().isPackageUseful(id); });
    };
    if (price > UserModel::current().coins())
        return wait();
    _isBuyingLives = true;
    _requestedProductId = id;
    showPaymentProgress();
    LivesModel::current().buyLives(
        id,
        [store = Weak(this)] {
            if (store)
                store->close();
        },
        [store = Weak(this), wait, price] {
            if (!store)
                return;
            store->_isBuyingLives = false;
            store->_tab->setPurchaseAllowed(true);
            store->_tab->update();
            store->showPaymentProgress();
            if (price > UserModel::current().coins())
                wait();
            else
                showError("alert_serverError_offline");
        });
}

// ---- after a payment: new offers, and closing the store

/// A store with lives ignores payments in the store above it, which only bring the coins for the lives.
void PurchasePanel::onPaymentSuccess(const ProductEvent& event)
{
    if (_isLivesTab && _payment == NOTHING)
        return;
    if (event.productId != _requestedProductId)
        _requestedProductId.clear();
    if (UserModel::current().coins() > _coinsBeforePurchase)
        startSalesAfterPurchase();
    else
        listen(*dispatcher, UserEvent::USER_DATA_CHANGE, &PurchasePanel::onUserDataChange);
    closeAfterPurchase();
}

/// If the player still has too few coins for what he wanted, he is offered another package.
void PurchasePanel::closeAfterPurchase()
{
    if (!_isLivesTab && !_isCloseRequested && _pendingAction && !_pendingAction->canRun())
        dispatcher->send(OpenAlertEvent::NO_CURRENCY_ALERT,
                         {.initObj = {_pendingAction->purchase.currency, _pendingAction}});
    close();
}

void PurchasePanel::onUserDataChange()
{
    if (UserModel::current().coins() <= _coinsBeforePurchase)
        return;
    unlisten(*dispatcher, UserEvent::USER_DATA_CHANGE, &PurchasePanel::onUserDataChange);
    startSalesAfterPurchase();
}

void PurchasePanel::startSalesAfterPurchase()
{
    ProductsModel& products = ProductsModel::current();
    if (const ProductVO* deal =
            ProductsModel::DEAL_ENABLED ? products.getDealByTrigger(_requestedProductId) : nullptr) {
        ProfileModel::current().enableSpecialSale(deal->id);
        products.showDealPanel();
    }
    DealsModel::current().getProgressiveSale();
}

void PurchasePanel::close(std::function<void()> onClose)
{
    if (std::exchange(_isCloseRequested, true))
        return;
    fadeStoreBelow(1);
    _tab->flatten();
    Panel::close(std::move(onClose));
}

void PurchasePanel::dispose()
{
    if (!_isCloseRequested)
        fadeStoreBelow(1);
    Panel::dispose();
}
