/*
 * Sells the first subscription product that `ProductsModel` offers. `createChildren` picks its id,
 * then builds the goods, the button and the daily benefits, and `OfferPanel` handles price and
 * payment. `layout` decides between the wide and the upright arrangement, and after each
 * positioning `removeSpaceOfMissingBenefits` shortens the upright one. The panel closes by itself
 * once a subscription is active.
 */
#include "view/panels/store/DealSubscriptionPanel.h"

#include "events/OpenPanelEvent.h"
#include "managers/LangManager.h"
#include "model/LevelsModel.h"
#include "model/ProductsModel.h"
#include "model/SubscriptionModel.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/LayoutManager.h"

#include <cmath>

static const EventsMap::Route<DealSubscriptionPanel> route{OpenPanelEvent::DEAL_SUBSCRIPTION_PANEL};

void DealSubscriptionPanel::createChildren()
{
    constexpr double SECONDS_PER_DAY = 86'400;
    const auto offers = ProductsModel::current().subscriptionProducts();
    // Without an offer the id stays empty and `product()` returns null. The panel is still built,
    // with a disabled button and without amounts.
    productId = offers.empty() ? "" : offers.front()->id;
    const LangManager& texts = LangManager::current();
    createCommonChildren(layout(), texts.getLang("panel_sub_deal_title"));
    const LayoutParts parts(*this, layout());
    parts.text("txtSubtitle", texts.getLang("panel_sub_deal_subtitle"));
    createGoods(parts);
    createBuyButton(parts, "panels/okButton");
    _benefits = parts.add(
        "everyDay", make<DealSubBenefits>("DealSubscriptionPanel_Portrait", texts.getLang("panel_sub_deal_footer")));
    _ampersand = parts.image("ampersand", "panels/ampersandBig");
    if (product()) {
        // The award is given in seconds: 2,592,000 / 86,400 = 30 days. Parts of a day are rounded,
        // so 100,000 seconds count as 1 day and take the singular text.
        const long days = std::lround(product()->award.subscription / SECONDS_PER_DAY);
        _benefits->showTimeLeft(std::to_string(days),
                                texts.getLang(days == 1 ? "panel_allsales_day" : "panel_allsales_days", ""));
    }
    // Needs `_benefits`, `_ampersand` and `buyButton`, so it comes after all of them have been
    // created.
    removeSpaceOfMissingBenefits();
    parts.mascot("mascot", "panels/mascotSale", LevelsModel::SELECTED_MAP);
    announceContentReady();
    loadPricesOrClose();
    closeWhen([] { return SubscriptionModel::current().isActive(); });
}

void DealSubscriptionPanel::onOrientationChange()
{
    LayoutManager::positionChildren(*this, layout());
    // The spare height is subtracted from the current values, so this has to follow a fresh
    // positioning. Two calls in a row would shorten the panel twice.
    removeSpaceOfMissingBenefits();
}

/// A wide panel shows the daily benefits in its right half. Without benefits it needs no such half, so the upright
/// layout is used on wide stages, too.
std::string DealSubscriptionPanel::layout() const
{
    const bool isSmall = SubscriptionModel::current().getAvailableSubscription().empty();
    return isSmall ? "DealSubscriptionPanel_Portrait" : LayoutManager::keyForOrientation("DealSubscriptionPanel");
}

/// The fewer benefits there are, the lower is the panel.
void DealSubscriptionPanel::removeSpaceOfMissingBenefits()
{
    constexpr double GAP_WITHOUT_BENEFITS = 20;
    _ampersand->setVisible(!_benefits->isEmpty());
    if (!layout().ends_with("_Portrait"))
        return;
    // Without benefits the ampersand is hidden and its height is saved as well, except for a small
    // gap. With 200 for missing benefits and an ampersand 80 high, the spare height is 200 + 80 -
    // 20 = 260.
    const double spare = _benefits->heightOfMissingBenefits() +
                         (_benefits->isEmpty() ? _ampersand->texture()->height() - GAP_WITHOUT_BENEFITS : 0);
    support->setHeight(support->height() - spare);
    buyButton->setY(buyButton->y() - spare);
}

void DealSubscriptionPanel::createGoods(const LayoutParts& parts)
{
    const bool isCash = product() && product()->award.cash != 0;
    parts.image("currencyIcon", isCash ? "icons/cash2" : "icons/coins2");
    createCurrencyTexts(parts, "panel_sub_deal_coins");
    parts.image("plusSign", "panels/plus");
    parts.image("livesIcon", "icons/lives2");
    parts.text("lblLives", LangManager::current().getLang("panel_sub_deal_lives"));
    parts.text("txtLives", product() ? livesText(*product()) : "");
}
