#include "view/panels/store/OfferPanel.h"

#include "controller/Context.h"
#include "events/OpenAlertEvent.h"
#include "events/ProductEvent.h"
#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "model/ProductsModel.h"
#include "ui/Parts.h"
#include "utils/DisplayUtil.h"
#include "utils/StringUtil.h"
#include "view/panels/store/GainPanel.h"

#include <algorithm>

const ProductVO* OfferPanel::product() const
{
    return productId.empty() ? nullptr : ProductsModel::current().getProductById(productId);
}

void OfferPanel::createCurrency(const Parts& parts, const std::string& coinsLabel) const
{
    const ProductVO::Award award = product() ? product()->award : ProductVO::Award();
    const bool isCash = award.cash != 0;
    parts.text("lblCurrency", LangManager::current().getLang(isCash ? "panel_sale_cash" : coinsLabel));
    parts.text("txtCurrency", !product() ? ""
                              : isCash   ? std::to_string(award.cash)
                                         : StringUtil::addDigitSeparators(int64_t{award.coins}));
}

std::string OfferPanel::livesText(const ProductVO& product)
{
    struct Unit {
        std::string_view lives; // as an award names it
        int seconds;
        std::string text; // its key, without the "s" of several
    };
    static const Unit UNITS[] = {{"week", 604'800, "panel_allsales_week"},
                                 {"day", 86'400, "panel_allsales_day"},
                                 {"hour", 3600, "panel_allsales_hour"},
                                 {"minutes", 60, "panel_allsales_minute"},
                                 {"sec", 1, "panel_allsales_second"}};
    const LangManager& texts = LangManager::current();
    const auto given = std::ranges::find(UNITS, product.award.lives, &Unit::lives);
    if (given == std::end(UNITS))
        return texts.getLang(product.locale);
    const int64_t seconds = int64_t{given->seconds} * product.award.interval;
    const auto largest = std::ranges::find_if(UNITS, [&](const Unit& unit) { return seconds % unit.seconds == 0; });
    const int64_t count = seconds / largest->seconds;
    return texts.getLang(largest->text + (count == 1 ? "" : "s"), count);
}

void OfferPanel::createBuyButton(const Parts& parts, const std::string& texture)
{
    buyButton = parts.button("buyButton", texture, product() ? product()->priceDisplay : " ", [this] { buy(); });
    buyButton->setEnabled(product() != nullptr);
    buyButton->setPrice(buyButton->label());
    listen(*dispatcher, ProductEvent::PRODUCTS_LOADED, &OfferPanel::showPrice); // now it is the device's own
    listen(*dispatcher, ProductEvent::PAYMENT_SUCCESS, &OfferPanel::showGain);
    listen(*dispatcher, ProductEvent::PAYMENT_SUCCESS, &OfferPanel::onPaid);
    listen(*dispatcher, ProductEvent::PAYMENT_FAILED, &OfferPanel::endPayment);
}

void OfferPanel::showPrice()
{
    if (!product() || _payment.isRunning())
        return;
    buyButton->setLabel(product()->priceDisplay);
    buyButton->setPrice(product()->priceDisplay);
}

void OfferPanel::checkStore()
{
    ProductsModel& products = ProductsModel::current();
    if (!products.paymentsServiceReady()) {
        dispatcher->send(UserEvent::CATCH_UP);
        close();
        dispatcher->send(OpenAlertEvent::SERVER_ERROR_ALERT,
                         {.initObj = {.error = "alert_serverError_paymentsService"}});
    } else if (!products.productsLoaded() && !products.productsPending()) {
        products.loadMobileProducts();
    }
}

void OfferPanel::buy()
{
    if (!Context::isOnline())
        return dispatcher->send(OpenAlertEvent::SERVER_ERROR_ALERT,
                                {.initObj = {.error = "alert_serverError_offline"}});
    if (!product())
        return;
    buyButton->setEnabled(false);
    buyButton->setLabel("");
    _payment = DisplayUtil::loadingPoints(*buyButton->labelField());
    ProductsModel::current().purchaseProduct(productId);
}

void OfferPanel::showGain(const ProductEvent& event)
{
    if (event.productId == productId)
        GainPanel::showBought(productId);
}

void OfferPanel::endPayment()
{
    _payment.stop();
    buyButton->setEnabled(product() != nullptr);
    showPrice();
}
