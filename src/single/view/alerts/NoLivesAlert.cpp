/*
 * Adapts `NoLifeAlert` to lives and adds a button for watching an ad. The button exists only if
 * the ad model has an item for this placement, and it is visible only while an ad is ready, so the
 * background changes its size with it. After a refusal at most one other offer opens, and an ad
 * trigger is sent in either case.
 */
#include "view/alerts/NoLivesAlert.h"

#include "events/AdEvent.h"
#include "events/AdsEvent.h"
#include "events/ProductEvent.h"
#include "managers/LangManager.h"
#include "model/AdMediationModel.h"
#include "model/AdsModel.h"
#include "model/CrossPromotionModel.h"
#include "model/DealsModel.h"
#include "model/LivesModel.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "view/panels/store/PurchasePanel.h"

static const EventsMap::Route<NoLivesAlert> route{
    OpenAlertEvent::NO_LIVES_ALERT,
    {{""},
     {"film", {}, [] {
          // The record is nested as `userData`, `ads_profile`, `placements`. Its single placement
          // has the same name that `createExtraOffers` asks for.
          const Value placement = Value::record({{"name", AdMediationModel::AD_NO_LIVES}});
          const Value profile = Value::record({{"placements", Value::list({placement})}});
          AdMediationModel::current().load(Value::record({{"userData", Value::record({{"ads_profile", profile}})}}));
      }}}};

NoLivesAlert::NoLivesAlert()
    : NoLifeAlert({.layout = "NoLivesAlert",
                   .textKeyPrefix = "alert_noLives",
                   .icon = "panels/brokenLife",
                   .buyButtonLayoutKey = "addLivesButton",
                   .buyButtonLabel = "button_addLives"})
{
}

void NoLivesAlert::createExtraOffers()
{
    // Without an item `_adsButton` stays null. `onAdsReady` uses it unchecked, so it may only be
    // called or registered below this point.
    if (!AdMediationModel::current().getItem(AdMediationModel::AD_NO_LIVES))
        return;
    _adsButton =
        LayoutParts(*this, "NoLivesAlert")
            .button("adsButton", "ads4Button", LangManager::current().getLang("button_free"), [this] { onWatchAd(); });
    _adsButton->setPrice(Button::AD_PRICE);
    // The button starts hidden to match the frame's first size. `onAdsReady` then acts only if an
    // ad is ready: true differs from false, so it shows the button and resizes the background.
    _adsButton->setVisible(false);
    onAdsReady();
    listen(*dispatcher, AdsEvent::UPDATE_ADS_READY, &NoLivesAlert::onAdsReady);
}

void NoLivesAlert::onAdsReady()
{
    const bool isReady = AdMediationModel::current().isReady(AdMediationModel::AD_NO_LIVES);
    // Events that change nothing end here, without another resize.
    if (isReady == _adsButton->isVisible())
        return;
    _adsButton->setVisible(isReady);
    resizeBackground(isReady ? "NoLivesAlert.supportWithFilm" : "NoLivesAlert.support");
}

void NoLivesAlert::onWatchAd()
{
    // The alert may be gone before the ad panel closes, for example because a life has arrived
    // meanwhile. The callback therefore holds a weak reference and tests it.
    dispatcher->send(OpenPanelEvent::REWARDED_AD_PANEL,
                     {.initObj = {.placement = AdMediationModel::AD_NO_LIVES, .onAdClosed = [alert = Weak(this)] {
                                      if (alert)
                                          alert->close();
                                  }}});
}

bool NoLivesAlert::hasLivesOrEnergy() const
{
    return LivesModel::current().fullLives() > 0;
}

void NoLivesAlert::offerLivesOrEnergy(const Ref<PendingAction>& level)
{
    PurchasePanel::offerLives(level);
}

void NoLivesAlert::onCancelled()
{
    const DealsModel& deals = DealsModel::current();
    const char* slot = CrossPromotionModel::OUT_OF_LIVES_SLOT;
    // The sale goes first; the other games are offered only if there is no sale or its conditions
    // aren't met.
    if (!deals.progressiveSaleId().empty() && deals.areConditionsMet())
        dispatcher->send(ProductEvent::PROGRESSIVE_SALE_ENABLE);
    else if (CrossPromotionModel::current().hasPromoGames(slot))
        dispatcher->send(OpenPanelEvent::CROSS_PROMOTION_PANEL, {.initObj = {.slot = slot}});
    dispatcher->send(AdEvent::TRIGGER_AD, {.trigger = AdsModel::REJECT_LIVES_BUYING_TRIGGER});
}
