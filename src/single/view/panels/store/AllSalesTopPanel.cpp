/*
 * Shows one offer with its title, goods, price and countdown, and starts its purchase.
 * updateViewWithData first has checkMode choose the mode and product id, then empties _content and
 * builds it anew, while the frame, title and buy button from createFrame stay. Ticks of the sales
 * refresh the countdown, and when it reaches zero a rebuild is scheduled, which may bring another
 * offer. During a payment, _isPaying and _paymentDotsTimer keep showPrice from enabling or
 * relabelling the button. Component events pass the locking and unlocking on to listeners outside
 * this panel.
 */
#include "view/panels/store/AllSalesTopPanel.h"

#include "events/ComponentEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/ProfileEvent.h"
#include "managers/LangManager.h"
#include "model/DealsModel.h"
#include "model/ProductsModel.h"
#include "model/ProfileModel.h"
#include "services/Context.h"
#include "tween/Tween.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/StringUtil.h"

namespace {

constexpr const char* FIRST_PURCHASE_OFFER_ID = "6001"; // for players who have not bought anything yet
constexpr Color GOLD = 0xffc640; // turns the cream skin of the buy button into the gold of all other prices
constexpr int SECONDS_PER_MINUTE = 60, SECONDS_PER_HOUR = 60 * SECONDS_PER_MINUTE,
              SECONDS_PER_DAY = 24 * SECONDS_PER_HOUR, SECONDS_PER_WEEK = 7 * SECONDS_PER_DAY;

LayoutParts layoutPartsOf(Container& view)
{
    return LayoutParts(view, LayoutManager::keyForOrientation("PurchasePanel"));
}

/// The duration of the unlimited lives in an offer, such as "2 hours". Returns "" if the offer has lives of another
/// type ("slot" or "refil").
std::string unlimitedLivesText(const ProductVO::Award& award)
{
    const LangManager& texts = LangManager::current();
    // Seconds are converted to the largest fitting unit, whereas the units below are shown as
    // given: 7200 "sec" becomes 2 hours, but 120 "minutes" stays 120 minutes.
    if (award.lives == "sec")
        return AllSalesTopPanel::getTimeLabel(award.interval);
    // The units must match the product data exactly. Note that "minutes" is plural and the others
    // are singular, while the text keys are all singular and get their "s" below.
    constexpr std::pair<const char*, const char*> KEYS[] = {{"minutes", "panel_allsales_minute"},
                                                            {"hour", "panel_allsales_hour"},
                                                            {"day", "panel_allsales_day"},
                                                            {"week", "panel_allsales_week"}};
    for (const auto& [unit, key] : KEYS)
        if (award.lives == unit)
            return texts.getLang(std::string(key) + (award.interval == 1 ? "" : "s"), award.interval);
    return "";
}

} // namespace

std::string AllSalesTopPanel::getTimeLabel(int seconds)
{
    const LangManager& texts = LangManager::current();
    // Must be ordered from the longest to the shortest, because the loop takes the first unit that
    // fits at least once.
    constexpr std::pair<int, const char*> UNITS[] = {{SECONDS_PER_WEEK, "week"},
                                                     {SECONDS_PER_DAY, "day"},
                                                     {SECONDS_PER_HOUR, "hour"},
                                                     {SECONDS_PER_MINUTE, "minute"},
                                                     {1, "second"}};
    // The division drops the remainder, so 5400 seconds are shown as 1 hour and 172800 as 2 days.
    for (const auto& [length, name] : UNITS)
        if (const int count = seconds / length; count > 0)
            return texts.getLang("panel_allsales_" + std::string(name) + (count == 1 ? "" : "s"), count);
    // Reached when no unit fits, which means zero or a negative number of seconds.
    return texts.getLang("panel_allsales_seconds", 0);
}

AllSalesTopPanel::AllSalesTopPanel()
{
    // The frame comes first, since updateViewWithData fills the title, container and button made
    // there.
    createFrame(layoutPartsOf(*this));
    updateViewWithData();
    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, ProductEvent::PAYMENT_SUCCESS, &AllSalesTopPanel::onPaymentSuccess);
    listen(dispatcher, ProductEvent::PAYMENT_FAILED, &AllSalesTopPanel::onPaymentFailed);
    listen(dispatcher, ProductEvent::PRODUCTS_LOADED, &AllSalesTopPanel::showPrice);
    // Both ticks lead to the same method, which picks the sale by _mode. A tick of the other sale
    // just writes the current time again.
    listen(dispatcher, ProfileEvent::SALE_COOLDOWN_TICK, &AllSalesTopPanel::showTimeLeft);
    listen(dispatcher, ProfileEvent::PROGRESSIVE_SALE_COOLDOWN_TICK, &AllSalesTopPanel::showTimeLeft);
}

void AllSalesTopPanel::createFrame(const LayoutParts& parts)
{
    const bool isWide = AlignUtil::isLandscape();
    parts.image("glow", "panels/shopBackGlow")->setTouchable(false);
    _background = parts.frame("support", isWide ? "panels/purchaseTabSupport" : "panels/panelShopBack",
                              LayoutManager::askRectangle(parts.key("support.grid")));
    _rays = parts.image("glow2", isWide ? "rays" : "glow2");
    parts.image("lavri1", "lavri");
    parts.image("lavri2", "lavri");
    _txtTitle = parts.text("txtSpecialTitle", "");
    // Added before the button, so that the button's touch area lies above the goods and receives
    // their taps.
    _content = addChild(make<Container>());
    _buyButton = parts.button("specialButton", "panels/cancelButton", LangManager::current().getLang("button_buy"),
                              [this] { onBuy(); });
    // The cast to a reference throws std::bad_cast if the button's support isn't an Image, so a
    // skin of another type can't be used here without changing this line.
    dynamic_cast<Image&>(*_buyButton->support()).setColor(GOLD);
    // Starts with a size of 1 by 1 and gets its real bounds in createAward. At index 0 it lies
    // below the button's other parts.
    _goodsTouchArea = _buyButton->container().addChildAt(make<Quad>(1, 1, 0), 0);
    _goodsTouchArea->setAlpha(0);
}

void AllSalesTopPanel::increaseHeight(double height)
{
    _background->setHeight(_background->height() + height);
    // The window grows only at its lower edge, so its middle moves by half of the added height: 60
    // more moves these parts down by 30. The touch area follows because it is a child of the
    // button's container.
    for (DisplayObject* part : std::initializer_list<DisplayObject*>{_rays.get(), _content.get(), _buyButton.get()})
        part->setY(part->y() + height / 2);
}

void AllSalesTopPanel::checkMode()
{
    const ProfileModel& profile = ProfileModel::current();
    if (profile.isDeal()) {
        _mode = Mode::SPECIAL_SALE;
        // Relies on isDeal being true only while specialSale has a value, as the result is
        // dereferenced without a check.
        _productId = profile.specialSale()->saleId;
    } else if (DealsModel::PROGRESSIVE_SALE_ENABLED && profile.isProgressiveSale()) {
        _mode = Mode::PROGRESSIVE_SALE;
        _productId = DealsModel::current().progressiveSaleId();
    } else {
        // There may be no featured product, in which case the offer for a first purchase is used.
        const ProductVO* featured = ProductsModel::current().getCurrentFeaturedProduct();
        _mode = Mode::NORMAL;
        _productId = featured ? featured->id : FIRST_PURCHASE_OFFER_ID;
    }
}

void AllSalesTopPanel::updateViewWithData()
{
    checkMode();
    // Loops over a copy of the list, because disposing of a child may change the container's own
    // list. The copied references also keep the children alive meanwhile.
    for (const Ref<DisplayObject>& child : std::vector(_content->children()))
        child->dispose();
    // The old text was one of the children just disposed of. A null pointer tells showTimeLeft
    // that there is no countdown, which remains so in normal mode.
    _txtTimer = nullptr;
    const LangManager& texts = LangManager::current();
    // Null if the model doesn't know the id. The view is then built with "000" for the amounts,
    // and the button is disabled.
    const ProductVO* product = ProductsModel::current().getProductById(_productId);
    const LayoutParts parts = layoutPartsOf(*_content);
    createAward(parts, product ? &product->award : nullptr);
    if (_mode == Mode::PROGRESSIVE_SALE) {
        parts.button("progSaleButton", "progSaleButton", texts.getLang("panel_allsales_limited_time"), {});
        if (product)
            createHelpers(parts, product->award.helpers);
    }
    if (_mode != Mode::NORMAL)
        _txtTimer = parts.text("txtExclusiveTimer", "");
    _txtTitle->setText(texts.getLang(_mode == Mode::SPECIAL_SALE       ? "panel_allsales_exclusive_title"
                                     : _mode == Mode::PROGRESSIVE_SALE ? "panel_allsales_progressive_title"
                                                                       : "panel_allsales_regular_title"));
    // These two come last, since they write into the button and the timer text prepared above.
    showPrice();
    showTimeLeft();
}

/// Shows coins and lives side by side. A progressive sale also has boosters, which need the lower half of the window.
void AllSalesTopPanel::createAward(const LayoutParts& parts, const ProductVO::Award* award)
{
    const bool hasBoosters = _mode == Mode::PROGRESSIVE_SALE;
    const Ref<NineSlice> window =
        parts.frame(hasBoosters ? "exclusiveSupport" : "specialSupport", "panels/imagesSupportSmall");
    // Measured in the coordinates of the button's container, because the touch area is a child of
    // it.
    const Rect goods = window->bounds(_buyButton->container());
    _goodsTouchArea->setPosition(goods.x, goods.y);
    _goodsTouchArea->setWidth(goods.width);
    // The container's origin is at y = 0, so a window starting at -200 gives a height of 200. This
    // requires the window to start above that origin, otherwise the height would be negative.
    _goodsTouchArea->setHeight(-goods.y); // the area reaches down to the button
    if (_mode == Mode::NORMAL) {
        parts.image("coinsIconBack", "panels/itemsSupport");
        parts.image("livesIconBack", "panels/itemsSupport");
    }
    // With boosters the same parts take their places from the "withBoosters" group of the layout.
    // Their names stay the same, so showOnlyCoins finds them in each mode.
    const LayoutParts row = hasBoosters ? LayoutParts(*_content, parts.key("withBoosters")) : parts;
    row.image("coinsIcon", "icons/coins2");
    row.image("plusIcon", "panels/plus");
    row.image("livesIcon", "icons/lives2");
    row.text("txtCoinsCount", award ? StringUtil::addDigitSeparators(int64_t{award->coins}) : "000");
    row.text("txtLivesCount", award ? unlimitedLivesText(*award) : "000");
    if (!hasBoosters) {
        const LangManager& texts = LangManager::current();
        parts.text("txtCoinsLabel", texts.getLang("panel_sale_coins"));
        parts.text("txtLivesLabel", texts.getLang("panel_sale_lives"));
    }
    // Without award data the placeholders for both goods stay. Only a known award without
    // unlimited lives drops the lives.
    if (award && unlimitedLivesText(*award).empty())
        showOnlyCoins(*window);
}

/// For an offer without lives: the coins stand in the middle of the window.
void AllSalesTopPanel::showOnlyCoins(const DisplayObject& window)
{
    // Some of these parts exist only in certain modes, such as livesIconBack in normal mode and
    // the labels outside a progressive sale, hence the check for each.
    for (const char* name : {"plusIcon", "livesIcon", "livesIconBack", "txtLivesCount", "txtLivesLabel"})
        if (DisplayObject* part = _content->childByName(name))
            part->dispose();
    std::vector<DisplayObject*> coins;
    for (const char* name : {"coinsIcon", "txtCoinsCount", "txtCoinsLabel"})
        if (DisplayObject* part = _content->childByName(name))
            coins.push_back(part);
    // The coin parts move together as one group, so the distances between them stay. With the
    // window's center at 300 and the group's at 220, each part moves by 80. The list has at least
    // the icon and the count, which createAward makes in every mode.
    const double distance = window.bounds().center().x - AlignUtil::getMultiBounds(coins)->center().x;
    for (DisplayObject* part : coins)
        part->setX(part->x() + distance);
}

void AllSalesTopPanel::createHelpers(const LayoutParts& parts, const std::vector<ProductVO::Helper>& helpers)
{
    constexpr double HELPER_GAP = 10;
    double x = 0;
    for (size_t i = 0; i < helpers.size(); ++i) {
        const Ref<Image> slot = parts.image("helperIconBack", "panels/itemsSupport");
        const double step = slot->width() + HELPER_GAP;
        // Done in the first round because the slot's width is known only once a slot exists. For
        // three helpers and slots 90 wide, the step is 100 and the offsets are 45 - 150 = -105,
        // then -5 and 95.
        if (i == 0)
            x = slot->width() / 2 - static_cast<double>(helpers.size()) * step / 2;
        // The parts of all helpers share the same layout places and names, so they are shifted
        // through the returned references and not looked up by name.
        for (const Ref<DisplayObject>& part : std::initializer_list<Ref<DisplayObject>>{
                 slot, parts.fittedImage("helperIcon", "helpers/" + helpers[i].helper + "SmallIcon"),
                 parts.text("txtHelperCount", "x" + std::to_string(helpers[i].amount))})
            part->setX(part->x() + x);
        x += step;
    }
}

void AllSalesTopPanel::showPrice()
{
    const ProductVO* product = ProductsModel::current().getProductById(_productId);
    _buyButton->setPrice(_productId + (product ? product->priceDisplay : ""));
    // While the payment dots are running they own the label, so a price that arrives then must not
    // overwrite them.
    if (product && !_paymentDotsTimer.isRunning())
        _buyButton->setLabel(product->priceDisplay);
    // Products may be loaded again in the middle of a payment. The check of _isPaying keeps the
    // button disabled then.
    _buyButton->setEnabled(product && product->active && !_isPaying);
}

int AllSalesTopPanel::secondsLeft() const
{
    const ProfileModel& profile = ProfileModel::current();
    const std::optional<SaleVO> sale = _mode == Mode::SPECIAL_SALE ? profile.specialSale() : profile.progressiveSale();
    // A sale that no longer exists counts as 0 seconds, which makes showTimeLeft schedule a
    // rebuild.
    return sale ? sale->secondsLeft() : 0;
}

void AllSalesTopPanel::showTimeLeft()
{
    if (!_txtTimer)
        return;
    const int seconds = secondsLeft();
    _txtTimer->setText(LangManager::current().getLang("panel_allsales_timer_label", StringUtil::formatTime(seconds)));
    // The rebuild is delayed because updateViewWithData itself calls this method: a direct call
    // would recurse for as long as the time is zero. The check keeps several ticks at zero from
    // scheduling it more than once.
    if (seconds == 0 && !isCallScheduled(&AllSalesTopPanel::updateViewWithData))
        later(1, &AllSalesTopPanel::updateViewWithData);
}

void AllSalesTopPanel::enableBuyButtons()
{
    // Both payment states have to be cleared before showPrice, which would otherwise keep the
    // button disabled and leave its label alone.
    _isPaying = false;
    _paymentDotsTimer.stop();
    showPrice();
}

void AllSalesTopPanel::disableBuyButtons()
{
    // The price stays on the button. Only showPaymentProgress replaces it with dots.
    _isPaying = true;
    _buyButton->setEnabled(false);
}

void AllSalesTopPanel::showPaymentProgress()
{
    disableBuyButtons();
    _buyButton->setLabel("");
    _paymentDotsTimer = DisplayUtil::loadingPoints(*_buyButton->labelField());
}

void AllSalesTopPanel::onBuy()
{
    EventSender& dispatcher = Context::dispatcher();
    if (!Context::isOnline())
        return dispatcher.send(OpenAlertEvent::SERVER_ERROR_ALERT, {.initObj = {.error = "alert_serverError_offline"}});
    // Leaves before anything is locked, since no purchase starts that could later report a result
    // and unlock the buttons.
    if (!ProductsModel::current().getProductById(_productId))
        return;
    // The lock and the dots come before the purchase call. If the call reported a failure at once,
    // onPaymentFailed would have to find them in place, or the buttons would be locked after the
    // failure and stay so.
    showPaymentProgress();
    dispatcher.send(ComponentEvent::DISABLE_ALLSALES_BUY_BUTTONS);
    ProductsModel::current().purchaseProduct(_productId);
}

/// The next offer depends on what the player bought last.
void AllSalesTopPanel::onPaymentSuccess(const ProductEvent& event)
{
    ProfileModel::current().lastuserPurchasePackageId = event.productId;
}

void AllSalesTopPanel::onPaymentFailed()
{
    // The failed product isn't compared with _productId, so a failed payment for another package
    // unlocks this button, too.
    enableBuyButtons();
    Context::dispatcher().send(ComponentEvent::ENABLE_ALLSALES_BUY_BUTTONS);
}
