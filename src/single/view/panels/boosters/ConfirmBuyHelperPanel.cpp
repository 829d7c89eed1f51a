/*
 * Builds the dialog that offers one booster, either for use, when the player owns some, or for
 * sale. offerHelper packs the price and a callback that uses the booster into the init object;
 * createChildren unpacks it, looks the booster up again and chooses between a continue button and
 * a buy button. Both buttons lead to onConfirm, which runs the callback and lets its result decide
 * whether the panel closes. The energy refill can also get an ad button, whose path goes past that
 * callback and uses the refill directly.
 */
#include "view/panels/boosters/ConfirmBuyHelperPanel.h"

#include "events/AdsEvent.h"
#include "managers/LangManager.h"
#include "model/AdMediationModel.h"
#include "model/HelpersModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/LayoutManager.h"
#include "utils/LogUtil.h"
#include "view/game/systems/HelpersSystem.h"

namespace {

const EventsMap::Route<ConfirmBuyHelperPanel> route{
    OpenPanelEvent::CONFIRM_BUY_HELPER_PANEL,
    {{"buy", {.name = HelpersModel::REFILL_LIVES}},
     {"free", {.name = HelpersModel::REFILL_ENERGY}},
     {"owned", {.name = HelpersModel::CLOCK}, [] {
          // Awards a clock only at amount 0, so opening this example repeatedly doesn't pile
          // clocks up. A positive amount is what makes createChildren show the title for use and
          // the continue button.
          if (HelpersModel::current().getAmount(HelpersModel::CLOCK) == 0)
              HelpersModel::current().awardHelper(HelpersModel::CLOCK, 1);
      }}}};

// Added to the position from the layout: an icon at (100, 50) ends up at (110, 40), to the right
// and higher.
constexpr Point BOMB_ICON_OFFSET{10, -10}; // its icon has a spark at one side, so it would not look centred

} // namespace

void ConfirmBuyHelperPanel::offerHelper(const std::string& helper, const Ref<PendingAction>& pendingAction)
{
    // For an unknown name nothing is sent, so no panel opens. The callback captures the name by
    // value, because it runs long after this call and the reference may be gone by then.
    if (const HelperVO* record = HelpersModel::current().getHelper(helper))
        Context::dispatcher().send(
            OpenPanelEvent::CONFIRM_BUY_HELPER_PANEL,
            {.initObj = {.name = helper,
                         .cost = record->cost,
                         .currency = record->currency,
                         .callback = [helper] { return HelpersModel::current().useHelper(helper); },
                         .pendingAction = pendingAction}});
}

void ConfirmBuyHelperPanel::createChildren()
{
    _init = initObj.as<ConfirmBuyInit>();
    const HelperVO* helper = HelpersModel::current().getHelper(_init.name);
    // Checked before anything is drawn, since the title, the picture and the price all need the
    // record.
    if (!helper) {
        LogUtil::log("There is no booster", _init.name);
        return Panel::close();
    }
    if (_init.pendingAction)
        _init.pendingAction->attachTo(*this);
    const LangManager& texts = LangManager::current();
    const LayoutParts parts(*this, "ConfirmBuyPanel");
    // INFINITY_TIME is offered for sale even if the amount is positive. A clock with amount 2 gets
    // the continue button, with amount 0 the buy button.
    const bool isOwned = helper->amount > 0 && helper->name != HelpersModel::INFINITY_TIME;
    createCommonChildren("ConfirmBuyPanel",
                         texts.getLang(isOwned ? "panel_confirmBuy_title_use" : "panel_confirmBuy_title_buy",
                                       texts.getLang("helper_" + helper->name)));
    const Ref<Image> icon = createPicture(parts, "helpers/" + _init.name + "Icon");
    if (_init.name == HelpersModel::BOMB)
        icon->setPosition(icon->position() + BOMB_ICON_OFFSET);
    parts.text("txtDescription", description(*helper));
    if (isOwned)
        parts.button("continueButton", "panels/okButton", texts.getLang("button_continue"), [this] { onConfirm(); });
    else
        createBuyButtons(parts, *helper);
    closeWhen([name = _init.name] { return HelpersModel::isRefillUseless(name); });
    announceContentReady();
}

std::string ConfirmBuyHelperPanel::description(const HelperVO& helper) const
{
    const LangManager& texts = LangManager::current();
    const std::string key = "helper_" + helper.name + "_descr";
    // The refill of lives has no description, so its text field stays empty.
    if (helper.name == HelpersModel::REFILL_LIVES)
        return "";
    // These texts take a number: the record's extra time here, the tuned seconds for the lamp
    // below. All others are looked up without one.
    if (helper.name == HelpersModel::EXTRA_TIME || helper.name == HelpersModel::CLOCK)
        return texts.getLang(key, helper.extraTime());
    return helper.name == HelpersModel::LAMP ? texts.getLang(key, HelpersSystem::TUNING->lampSeconds)
                                             : texts.getLang(key);
}

void ConfirmBuyHelperPanel::createBuyButtons(const LayoutParts& parts, const HelperVO& helper)
{
    // Must come before createAdButton, which lays out _purchaseButton again and would find it null
    // otherwise.
    _purchaseButton = ConfirmBuyPanel::createBuyButton(parts, helper.cost, helper.currency, [this] { onConfirm(); });
    if (helper.name == HelpersModel::REFILL_ENERGY &&
        AdMediationModel::current().getItem(AdMediationModel::AD_REFILL_ENERGY))
        createAdButton(parts);
}

void ConfirmBuyHelperPanel::createAdButton(const LayoutParts& parts)
{
    // The purchase button moves to the layout entry it has when an ad button stands beside it; its
    // price and symbol are children of its container and go along.
    LayoutManager::apply(_purchaseButton.get(), parts.key("adsHelperButton"));
    _adsButton =
        parts.button("adsButton", "ads4Button", LangManager::current().getLang("button_free"), [this] { onWatchAd(); });
    _adsButton->setPrice(Button::AD_PRICE);
    // Called once by hand to set the initial state, as the event below only brings later changes.
    onAdsReady();
    listen(*dispatcher, AdsEvent::UPDATE_ADS_READY, &ConfirmBuyHelperPanel::onAdsReady);
}

void ConfirmBuyHelperPanel::onAdsReady()
{
    _adsButton->setEnabled(AdMediationModel::current().isReady(AdMediationModel::AD_REFILL_ENERGY));
}

/// Refills the energy even if the player has closed this panel during the ad.
void ConfirmBuyHelperPanel::onWatchAd()
{
    dispatcher->send(OpenPanelEvent::REWARDED_AD_PANEL,
                     {.initObj = {.placement = AdMediationModel::AD_REFILL_ENERGY, .onAdClosed = [panel = Weak(this)] {
                                      HelpersModel::current().useHelper(HelpersModel::REFILL_ENERGY);
                                      // The callback holds the panel weakly, so it must test the
                                      // pointer before closing; the refill above needs no panel.
                                      if (panel)
                                          panel->close();
                                  }}});
}

/// If the player has too few coins, the store is offered and this panel stays open.
void ConfirmBuyHelperPanel::onConfirm()
{
    // A missing callback counts as success, so the panel just closes, as it does for the example
    // routes, which set none.
    if (!_init.callback || _init.callback())
        close();
}
