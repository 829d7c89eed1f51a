/*
 * Builds the panel of a limited-time offer and keeps its countdown current. `createChildren` runs
 * the steps that such offers share, while subclasses supply the sale id, the frames, the details
 * and the remaining time. A profile event without time left closes the panel, and so does a
 * successful payment for this product.
 */
#include "view/panels/store/TimedOfferPanel.h"

#include "events/PanelEvent.h"
#include "events/ProductEvent.h"
#include "events/ProfileEvent.h"
#include "managers/LangManager.h"
#include "model/LevelsModel.h"
#include "ui/LayoutParts.h"
#include "utils/LayoutManager.h"

void TimedOfferPanel::createChildren()
{
    productId = saleId();
    const std::string layout = LayoutManager::keyForOrientation(_appearance.layout);
    createCommonChildren(layout, LangManager::current().getLang(_appearance.title));
    const LayoutParts parts(*this, layout);
    createGoodsFrames(parts);
    createGoods(parts);
    createBuyButton(parts, "panels/specialBuyButton");
    // `createDiscountLabel` dereferences the product unchecked, so it must not run without one.
    if (product())
        createDiscountLabel(parts);
    createOfferDetails(parts);
    // Must be set before `showTimeLeft`, which fills in the text.
    _txtTimer = parts.text("txtTimer", "");
    showTimeLeft();
    announceContentReady();
    loadPricesOrClose();
}

void TimedOfferPanel::onOrientationChange()
{
    // Moves the existing children to the layout of the new orientation; none are created again, so
    // `_txtTimer` stays valid.
    LayoutManager::positionChildren(*this, LayoutManager::keyForOrientation(_appearance.layout));
}

void TimedOfferPanel::createGoods(const LayoutParts& parts)
{
    const LangManager& texts = LangManager::current();
    for (const char* slot : {"support1", "support2"})
        parts.image(slot, "panels/itemsSupport");
    parts.image("currencyIcon", "icons/coinsBigIcon");
    parts.image("livesIcon", "icons/livesBigIcon");
    parts.image("plusSign", "panels/plus");
    parts.mascot("mascot", _appearance.mascot, LevelsModel::SELECTED_MAP);
    createCurrencyTexts(parts, "panel_sale_coins");
    parts.text("lblLives", texts.getLang("panel_sale_lives"));
    // Without a product the field still exists, but stays empty.
    parts.text("txtLives", product() ? livesLabel(*product()) : "");
}

void TimedOfferPanel::createDiscountLabel(const LayoutParts& parts) const
{
    const LangManager& texts = LangManager::current();
    parts.image("arrow", "panels/dealArrowSupport");
    parts.text("txtPercent", texts.getLang("panel_deals_percent", {std::to_string(product()->priceCut)}));
    parts.text("txtLabel", texts.getLang("panel_deals_arrow_label"));
}

void TimedOfferPanel::showTimeLeft()
{
    _txtTimer->setText(timeLeft());
}

/// Closes the panel when the offer has ended. A payment that has begun by then still counts.
void TimedOfferPanel::onTimeUpdate(const ProfileEvent& event)
{
    showTimeLeft();
    // A cooldown of exactly 0 already counts as ended.
    if (event.cooldown <= 0)
        close();
}

void TimedOfferPanel::onPaymentSuccess(const ProductEvent& event)
{
    // A payment for another product only stops the progress, and the panel stays open.
    if (!product() || event.productId != productId)
        return stopPaymentProgress();
    close();
}
