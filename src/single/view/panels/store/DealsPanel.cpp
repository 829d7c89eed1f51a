/*
 * Supplies what is special about this sale to the common `TimedOfferPanel`: the names of layout,
 * title and mascot, the sale's id, the frames, the texts and the countdown. Id and remaining time
 * are both read from `ProfileModel` at each call, so nothing about the sale is stored here.
 */
#include "view/panels/store/DealsPanel.h"

#include "events/OpenPanelEvent.h"
#include "events/ProfileEvent.h"
#include "managers/LangManager.h"
#include "model/ProfileModel.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/LayoutManager.h"
#include "utils/StringUtil.h"

static const EventsMap::Route<DealsPanel> route{OpenPanelEvent::DEALS_PANEL,
                                                {{"", {}, [] { ProfileModel::current().enableSpecialSale("8002"); }}}};

DealsPanel::DealsPanel()
    : TimedOfferPanel({.layout = "DealsPanel", .title = "panel_deals_title", .mascot = "panels/mascot"})
{
}

std::string DealsPanel::saleId() const
{
    const auto sale = ProfileModel::current().specialSale();
    // An empty id means that no special sale is running.
    return sale ? sale->saleId : "";
}

void DealsPanel::createGoodsFrames(const LayoutParts& parts)
{
    parts.frame("holder3", "panels/purchaseTabSupport", LayoutManager::askRectangle(parts.key("holder3.grid")));
    for (const char* rays : {"rays1", "rays2"})
        parts.image(rays, "panels/rays");
    for (const char* holder : {"holder1", "holder2"})
        parts.frame(holder);
}

void DealsPanel::createOfferDetails(const LayoutParts& parts)
{
    const LangManager& texts = LangManager::current();
    parts.text("txtBody", texts.getLang("panel_deals_body"));
    parts.text("txtFooter", texts.getLang("panel_deals_footer"));
    // The model's tick drives the countdown, so the panel needs no timer of its own.
    listen(*dispatcher, ProfileEvent::SALE_COOLDOWN_TICK, &DealsPanel::onTimeUpdate);
}

std::string DealsPanel::timeLeft() const
{
    const auto sale = ProfileModel::current().specialSale();
    // A sale that has ended meanwhile is shown as zero seconds instead of being dereferenced.
    return StringUtil::formatTime(sale ? sale->secondsLeft() : 0);
}
