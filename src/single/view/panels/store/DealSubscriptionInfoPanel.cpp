/*
 * Builds the panel once in `createChildren`, then refreshes the remaining time on each
 * `CURRENT_TIME_UPDATE`. `showTimeLeft` reads `SubscriptionModel` anew at each call and closes the
 * panel as soon as the subscription is no longer active.
 */
#include "view/panels/store/DealSubscriptionInfoPanel.h"

#include "events/OpenPanelEvent.h"
#include "events/SubscriptionEvent.h"
#include "managers/LangManager.h"
#include "model/LevelsModel.h"
#include "model/SubscriptionModel.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"

static const EventsMap::Route<DealSubscriptionInfoPanel> route{
    OpenPanelEvent::DEAL_SUBSCRIPTION_INFO_PANEL,
    {{"", {}, [] {
          SubscriptionModel::current().setActive(Value::record({{"expire", 500'000}, {"cooldown", 1}}));
      }}}};

void DealSubscriptionInfoPanel::createChildren()
{
    const LangManager& texts = LangManager::current();
    createCommonChildren("DealSubscriptionInfoPanel", texts.getLang("panel_sub_deal_info_title"));
    const LayoutParts parts(*this, "DealSubscriptionInfoPanel");
    const Ref<Button> okButton =
        parts.button("okButton", "panels/okButton", texts.getLang("button_gotit"), [this] { close(); });
    _benefits =
        addChild(make<DealSubBenefits>("DealSubscriptionInfoPanel", texts.getLang("panel_sub_deal_info_footer")));
    // The panel and its button give up the same height, so the button keeps its distance from the
    // lower edge. If 120 are missing, a height of 500 becomes 380 and a button at 430 moves to
    // 310.
    support->setHeight(support->height() - _benefits->heightOfMissingBenefits());
    okButton->setY(okButton->y() - _benefits->heightOfMissingBenefits());
    parts.mascot("mascot", "panels/mascotSale", LevelsModel::SELECTED_MAP);
    announceContentReady();
    // Called once directly, so that the time is there before the first event comes.
    showTimeLeft();
    listen(*dispatcher, SubscriptionEvent::CURRENT_TIME_UPDATE, &DealSubscriptionInfoPanel::showTimeLeft);
}

void DealSubscriptionInfoPanel::showTimeLeft()
{
    const SubscriptionModel& subscription = SubscriptionModel::current();
    _benefits->showTimeLeft(subscription.daysLeft(), subscription.timeLabel());
    if (!subscription.isActive())
        close();
}
