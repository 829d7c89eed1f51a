/*
 * Handles price and payment for panels that sell one product. The product is looked up by
 * `productId` at each use, so a null result has to be expected at any time. A subclass sets the id
 * first, then creates the button, which also registers the listeners, and at last calls
 * `loadPricesOrClose`. A tap starts the dots and the purchase; success closes the panel by
 * default, and failure brings the price back.
 */
#include "view/panels/store/OfferPanel.h"

#include "events/OpenAlertEvent.h"
#include "events/ProductEvent.h"
#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "model/ProductsModel.h"
#include "services/Context.h"
#include "systems/lives/LifeCounter.h"
#include "ui/LayoutParts.h"
#include "utils/DisplayUtil.h"
#include "utils/StringUtil.h"

#include <utility>

const ProductVO* OfferPanel::product() const
{
    return productId.empty() ? nullptr : ProductsModel::current().getProductById(productId);
}

void OfferPanel::createCurrencyTexts(const LayoutParts& parts, const std::string& coinsLabel) const
{
    // Without a product an empty award is used, so the label falls back to the one for coins and
    // the amount stays blank.
    const ProductVO::Award award = product() ? product()->award : ProductVO::Award();
    const bool isCash = award.cash != 0;
    parts.text("lblCurrency", LangManager::current().getLang(isCash ? "panel_sale_cash" : coinsLabel));
    parts.text("txtCurrency", !product() ? ""
                              : isCash   ? std::to_string(award.cash)
                                         : StringUtil::addDigitSeparators(int64_t{award.coins}));
}

std::string OfferPanel::livesText(const ProductVO& product)
{
    const LangManager& texts = LangManager::current();
    // Unit times count: "hour" with an interval of 3 gives 3 * 3600 = 10,800 seconds.
    const int64_t seconds = int64_t{LifeCounter::secondsOfUnit(product.award.lives)} * product.award.interval;
    // The units as awards name them, and the keys of their texts in the singular.
    constexpr std::pair<const char*, const char*> UNITS[] = {{"week", "panel_allsales_week"},
                                                             {"day", "panel_allsales_day"},
                                                             {"hour", "panel_allsales_hour"},
                                                             {"minutes", "panel_allsales_minute"},
                                                             {"sec", "panel_allsales_second"}};
    // Goes from the largest unit to the smallest and takes the first that divides the time without
    // a remainder. 10,800 seconds are "3 hours" and 168 hours become 1 week, but 5400 seconds are
    // 90 minutes, since one hour would leave 1800. A time of 0 matches no unit and leads to the
    // product's own text.
    for (const auto& [unit, text] : UNITS)
        if (const int64_t count = seconds / LifeCounter::secondsOfUnit(unit);
            count > 0 && seconds % LifeCounter::secondsOfUnit(unit) == 0)
            return texts.getLang(std::string(text) + (count == 1 ? "" : "s"), count);
    return texts.getLang(product.locale);
}

void OfferPanel::createBuyButton(const LayoutParts& parts, const std::string& texture)
{
    buyButton = parts.button("buyButton", texture, product() ? product()->priceDisplay : " ", [this] { buyProduct(); });
    buyButton->setEnabled(product() && product()->active);
    buyButton->setPrice(buyButton->label());
    // Compares the award and not the price: a new price is simply shown on the button, but other
    // goods would no longer match what the panel displays. A product that disappears closes the
    // panel, too.
    if (product())
        closeWhen([this, award = product()->award] { return !product() || product()->award != award; });
    // From this event on, the price comes from the device's store.
    listen(*dispatcher, ProductEvent::PRODUCTS_LOADED, &OfferPanel::showPrice);
    listen(*dispatcher, ProductEvent::PRODUCTS_FAILED, &OfferPanel::schedulePaymentServiceCheck);
    listen(*dispatcher, ProductEvent::PAYMENT_SUCCESS, &OfferPanel::onPaymentSuccess);
    listen(*dispatcher, ProductEvent::PAYMENT_FAILED, &OfferPanel::stopPaymentProgress);
}

void OfferPanel::showPrice()
{
    // While a payment is running, the label belongs to the dots, and enabling the button would
    // allow a second purchase.
    if (!product() || _paymentDotsTimer.isRunning())
        return;
    buyButton->setEnabled(product()->active);
    buyButton->setLabel(product()->priceDisplay);
    buyButton->setPrice(product()->priceDisplay);
}

void OfferPanel::loadPricesOrClose()
{
    ProductsModel& products = ProductsModel::current();
    // This is checked again at each retry, so the panel can also close later, when the service has
    // become unavailable.
    if (!products.paymentsServiceReady()) {
        dispatcher->send(UserEvent::SYNCHRONIZE_WITH_SERVER);
        close();
        dispatcher->send(OpenAlertEvent::SERVER_ERROR_ALERT,
                         {.initObj = {.error = "alert_serverError_paymentsService"}});
    } else if (!products.productsLoaded() && !products.productsPending()) {
        products.loadMobileProducts();
    }
}

/// Asks the store for its prices again after a while.
void OfferPanel::schedulePaymentServiceCheck()
{
    constexpr double PAYMENT_SERVICE_CHECK_INTERVAL = 5;
    // Several failures within the interval lead to one retry. If that fails too, its event
    // schedules the next one.
    if (!isCallScheduled(&OfferPanel::loadPricesOrClose))
        later(PAYMENT_SERVICE_CHECK_INTERVAL, &OfferPanel::loadPricesOrClose);
}

void OfferPanel::buyProduct()
{
    if (!Context::isOnline())
        return dispatcher->send(OpenAlertEvent::SERVER_ERROR_ALERT,
                                {.initObj = {.error = "alert_serverError_offline"}});
    if (!product())
        return;
    // Disabled before the purchase begins, so that a second tap can't start another payment.
    buyButton->setEnabled(false);
    buyButton->setLabel("");
    _paymentDotsTimer = DisplayUtil::loadingPoints(*buyButton->labelField());
    ProductsModel::current().purchaseProduct(productId);
}

void OfferPanel::stopPaymentProgress()
{
    // The timer has to stop first, because `showPrice` does nothing while it is running.
    _paymentDotsTimer.stop();
    showPrice();
}
