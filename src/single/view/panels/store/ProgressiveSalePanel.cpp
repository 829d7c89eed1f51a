/*
 * Fills `TimedOfferPanel` with a sale of coins, lives and boosters. The product's id comes from
 * `DealsModel`, the countdown from `ProfileModel`, and both are asked anew at each call. The
 * frames are created before the offer's details, because the row of boosters is centered on
 * `_shelf`, which `createGoodsFrames` sets.
 */
#include "view/panels/store/ProgressiveSalePanel.h"

#include "events/OpenPanelEvent.h"
#include "events/ProfileEvent.h"
#include "managers/LangManager.h"
#include "model/DealsModel.h"
#include "model/ProfileModel.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/StringUtil.h"
#include "view/components/SaleHelperItem.h"

static const EventsMap::Route<ProgressiveSalePanel> route{
    OpenPanelEvent::PROGRESSIVE_SALE_PANEL,
    {{"", {}, [] {
          DealsModel::current().loadProgressiveSaleData(
              Value::record({{"statusFlag", true}, {"saleId", "9001"}, {"progressiveSaleCooldown", 3725}}));
      }}}};

ProgressiveSalePanel::ProgressiveSalePanel()
    : TimedOfferPanel(
          {.layout = "ProgressiveSalePanel", .title = "panel_progressiveSale_title", .mascot = "panels/mascotS"})
{
}

std::string ProgressiveSalePanel::saleId() const
{
    return DealsModel::current().progressiveSaleId();
}

void ProgressiveSalePanel::createGoodsFrames(const LayoutParts& parts)
{
    for (const char* holder : {"holder1", "holder2"})
        parts.frame(holder);
    _shelf = parts.frame("holder3");
    for (const char* rays : {"rays1", "rays2"})
        parts.image(rays, "panels/rays");
}

void ProgressiveSalePanel::createOfferDetails(const LayoutParts& parts)
{
    parts.image("ampersand", "panels/ampersand");
    // The row is created just for an existing product, with one item for each kind of booster in
    // the order of the award.
    if (product()) {
        _boosters = parts.row("helpersGroup");
        for (const ProductVO::Helper& helper : product()->award.helpers)
            _boosters->addChild(make<SaleHelperItem>(helper.helper, helper.amount));
    }
    // Has to wait until the items are in the row, since they determine its size.
    centerBoosters();
    listen(*dispatcher, ProfileEvent::PROGRESSIVE_SALE_COOLDOWN_TICK, &ProgressiveSalePanel::onTimeUpdate);
}

void ProgressiveSalePanel::onOrientationChange()
{
    // The base class comes first: the boosters are centered on the place that the shelf has in the
    // new layout.
    TimedOfferPanel::onOrientationChange();
    centerBoosters();
}

void ProgressiveSalePanel::centerBoosters()
{
    AlignUtil::centerMiddle(_shelf, _boosters.get());
}

std::string ProgressiveSalePanel::livesLabel(const ProductVO& product) const
{
    const ProductVO::Award& award = product.award;
    // Hours are kept as hours here: an interval of 24 reads as 24 hours, while `livesText` would
    // turn it into 1 day. Other units take the common way.
    if (award.lives != "hour")
        return livesText(product);
    return LangManager::current().getLang(award.interval == 1 ? "text_hour" : "text_hours", award.interval);
}

std::string ProgressiveSalePanel::timeLeft() const
{
    const auto sale = ProfileModel::current().progressiveSale();
    // The time is inserted into a translated sentence. Once the sale is gone, it shows zero.
    return LangManager::current().getLang("panel_progressiveSale_timeout",
                                          StringUtil::formatTime(sale ? sale->secondsLeft() : 0));
}
