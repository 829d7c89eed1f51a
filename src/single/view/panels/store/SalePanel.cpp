/*
 * Builds a sale panel for the first of the special offers, showing its coins or cash, its lives
 * and, if there is one, its old price struck through. `createChildren()` picks the product id
 * before it builds the views that depend on `product()`. The product may be missing and prices may
 * come later, so the old price is laid out once while building and again on each
 * `PRODUCTS_LOADED`.
 */
#include "view/panels/store/SalePanel.h"

#include "events/OpenPanelEvent.h"
#include "events/ProductEvent.h"
#include "managers/LangManager.h"
#include "model/LevelsModel.h"
#include "model/ProductsModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"

static const EventsMap::Route<SalePanel> route{OpenPanelEvent::SALE_PANEL};

void SalePanel::createChildren()
{
    const auto offers = ProductsModel::current().specialOfferProducts();
    productId = offers.empty() ? "" : offers.front()->id;
    const LangManager& texts = LangManager::current();
    createCommonChildren("SalePanel", texts.getLang("panel_sale_title"));
    const LayoutParts parts(*this, "SalePanel");
    parts.frame("holder", "panels/imagesSupportSmall");
    parts.text("txtSubtitle", texts.getLang("panel_sale_subtitle"));
    createGoods(parts);
    createBuyButton(parts, "panels/okButton");
    _txtOldPrice = parts.text("txtOldCost", "");
    _oldPriceStrikeLine = parts.image("crossedLine", "panels/bigCrossedLine");
    // Only possible here: it dereferences the old price, its strike line and the buy button, which
    // must all exist.
    showOldPrice();
    listen(*dispatcher, ProductEvent::PRODUCTS_LOADED, &SalePanel::showOldPrice);
    parts.text("txtFooter", texts.getLang("panel_sale_footer"));
    parts.mascot("mascot", "panels/mascotSale", LevelsModel::SELECTED_MAP);
    announceContentReady();
    loadPricesOrClose();
}

/// Without an old price, the new one is centered.
void SalePanel::showOldPrice()
{
    const std::string price = product() ? product()->oldPriceDisplay() : "";
    _txtOldPrice->setText(price);
    _txtOldPrice->setVisible(!price.empty());
    _oldPriceStrikeLine->setVisible(!price.empty());
    // Back to the layout's position first, since an earlier call without an old price may have
    // centered the button.
    LayoutManager::position(buyButton.get(), "SalePanel.buyButton");
    if (price.empty())
        AlignUtil::center(support, buyButton.get());
}

void SalePanel::createGoods(const LayoutParts& parts)
{
    for (const char* holder : {"currencyHolder", "livesHolder"})
        parts.image(holder, "panels/itemsSupport");
    // An award with any cash at all gets the cash icon; without a product, the coins are shown.
    const bool isCash = product() && product()->award.cash != 0;
    parts.image("currencyIcon", isCash ? "icons/cash2" : "icons/coins2");
    parts.image("livesIcon", "icons/lives2");
    createCurrencyTexts(parts, "panel_sale_coins");
    parts.text("lblLives", LangManager::current().getLang("panel_sale_lives"));
    parts.text("txtLives", product() ? livesText(*product()) : "");
    parts.image("plusSign", "panels/plus");
}
