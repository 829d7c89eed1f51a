/*
 * Shows the subscription offer or the subscriber's remaining time, followed by the two sale bars,
 * as tiles in a fixed order. Events about payment, products, time, logout and language lead to
 * `update`, as do the callbacks given to the sale bars. It refreshes the texts, decides which
 * children are wanted, and adds or removes them. Removed children stay owned by the members, so a
 * later update can show them again.
 */
#include "view/map/MapOffers.h"

#include "controller/SetupMap.h"
#include "events/OpenPanelEvent.h"
#include "events/ProductEvent.h"
#include "events/SubscriptionEvent.h"
#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "managers/ToolTipManager.h"
#include "model/ProductsModel.h"
#include "model/SubscriptionModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "time/Timer.h"
#include "ui/LayoutParts.h"
#include "view/bars/ProgressiveSaleBar.h"
#include "view/bars/SpecialSaleBar.h"

namespace {

constexpr double BUTTON_GAP = 14, BUTTON_HEIGHT = 146;
constexpr double BUTTON_GAP_ON_WIDE_STAGE = -12; // the shadows of the buttons overlap

// `name` serves as the name of both the button and its layout. `tooltip` is kept as a bare pointer
// and read later by the tooltip's callback, so it must outlive the button; the callers pass string
// literals.
Ref<Button> createOfferButton(const char* name, const std::string& label, const char* tooltip,
                              EventType<OpenPanel<NoInit>> panel)
{
    const Ref<Container> shelf = make<Container>(); // a temporary parent, since `MapOffers` positions the button
    const Ref<Button> button =
        LayoutParts(*shelf, "MapScreen").button(name, name, label, [panel] { Context::dispatcher().send(panel); });
    // The text is looked up in a callback instead of being fixed here, so it can follow a change
    // of language.
    ToolTipManager::current().assignToolTip(
        ToolTip::Text([tooltip] { return LangManager::current().getLang(tooltip); }), *button, {},
        {std::string(AlignUtil::ALIGN_RIGHT_MIDDLE), Point{80, 0}});
    return button;
}

} // namespace

MapOffers::MapOffers()
    : Group(TILE_LAYOUT, BUTTON_GAP),
      _offerButton(createOfferButton("saleButton", LangManager::current().getLang("button_sale"), "tooltip_sale",
                                     OpenPanelEvent::DEAL_SUBSCRIPTION_PANEL)),
      _subscriptionButton(createOfferButton("subscriptionButton", "0", "tooltip_subscription",
                                            OpenPanelEvent::DEAL_SUBSCRIPTION_INFO_PANEL)),
      _specialSale(make<SpecialSaleBar>([this] { update(); })),
      _progressiveSale(make<ProgressiveSaleBar>([this] { update(); }))
{
    // This must exist before `update` runs at the end of the constructor, because `showTexts`
    // writes to it.
    _subscriptionTimeUnit = LayoutParts(*_subscriptionButton, "MapScreen").text("subscriptionButton.unit", "");
    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, ProductEvent::PAYMENT_SUCCESS, &MapOffers::onProductPaid);
    listen(dispatcher, ProductEvent::PRODUCTS_LOADED, &MapOffers::update);
    listen(dispatcher, SubscriptionEvent::CURRENT_TIME_UPDATE, &MapOffers::update);
    listen(dispatcher, UserEvent::USER_LOGOUT, &MapOffers::update);
    listen(dispatcher, UserEvent::LOCALE_CHANGE, &MapOffers::update);
    update();
}

void MapOffers::arrangeButtons(double maxHeight)
{
    const double gap = AlignUtil::isLandscape() ? BUTTON_GAP_ON_WIDE_STAGE : BUTTON_GAP;
    setVerticalGap(gap);
    // One gap is added to the height because n buttons have only n - 1 gaps between them. With a
    // height of 560, a gap of 14 gives 574 / 160, so 3 rows; a gap of -12 gives 548 / 134, so 4
    // rows. At least one row remains, however small the height is.
    setRequestedRows(std::max(1, static_cast<int>((maxHeight + gap) / (BUTTON_HEIGHT + gap))));
}

/// The subscription is offered to players who have never paid, up to a certain level.
bool MapOffers::isSubscriptionOffered()
{
    // The level limit is exclusive: a player whose highest completed level equals it gets no
    // offer.
    return !SetupMap::IS_BUYER && !Context::isUnidentified() &&
           ProductsModel::current().hasActiveProducts("specialOffer") &&
           UserModel::current().maxCompletedLevel() < ProductsModel::NEW_PLAYER_DEAL_BUTTON_MAX_LEVEL;
}

void MapOffers::onProductPaid()
{
    timer(100ms, &MapOffers::update); // `SetupMap::IS_BUYER`, which hides the offer, is set shortly after this event
}

void MapOffers::update()
{
    const bool isSubscriber = SubscriptionModel::current().isActive();
    showTexts();
    // The order here is the order on the screen. The first two conditions exclude each other, so
    // at most three of the four are shown.
    const std::pair<Ref<DisplayObject>, bool> all[] = {{_offerButton, !isSubscriber && isSubscriptionOffered()},
                                                       {_subscriptionButton, isSubscriber},
                                                       {_specialSale, _specialSale->isVisible()},
                                                       {_progressiveSale, _progressiveSale->isVisible()}};
    size_t place = 0;
    isUpdateBlocked = true;
    for (const auto& [button, isWanted] : all) {
        // `place` counts only wanted buttons, so hidden ones leave no hole: if just the second and
        // fourth are wanted, they get the positions 0 and 1.
        if (isWanted)
            addChildAt(button, place++);
        else
            button->removeFromParent();
    }
    // The layout was blocked while children changed, so that one `invalidate` covers the whole
    // loop.
    isUpdateBlocked = false;
    invalidate();
}

void MapOffers::showTexts()
{
    _offerButton->setLabel(LangManager::current().getLang("button_sale"));
    const SubscriptionModel& subscription = SubscriptionModel::current();
    const std::string unit = subscription.timeLabel();
    // The countdown of the last hour has no unit and is wider than a number, so it stands below the coin.
    const std::string style = unit.empty() ? "clock" : "label";
    // The style is chosen again on each update, because the label switches between a number with a
    // unit and a clock while the map is open.
    _subscriptionButton->setLabelStyle(Button::UP_STATE,
                                       LayoutManager::askStyle("MapScreen.subscriptionButton." + style));
    _subscriptionButton->setLabel(subscription.daysLeft());
    _subscriptionTimeUnit->setText(unit);
}
