#include "view/panels/store/RewardedAdPanel.h"

#include "events/OpenAlertEvent.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "model/AdMediationModel.h"
#include "native/DebugCommands.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/DisplayUtil.h"

static const EventsMap::Route<RewardedAdPanel> route{
    OpenPanelEvent::REWARDED_AD_PANEL,
    {{"",
      {.placement = AdMediationModel::AD_COINS},
      [] {
          const Value placement = Value::record({{"name", AdMediationModel::AD_COINS}, {"adshow", true}});
          const Value profile = Value::record({{"placements", Value::list({placement})}});
          AdMediationModel::current().load(Value::record({{"userData", Value::record({{"ads_profile", profile}})}}));
          DebugCommands::current().run("consent silent");
      }}},
    {.transition = [] { return PanelTransition(); }}}; // no closing animation, since the reward's begins at once

void RewardedAdPanel::createChildren()
{
    constexpr double PANEL_FADE_IN_DELAY = 0.7;              // the panel only appears if the ad takes longer to start
    if (PopUpManager::current().getPanel<RewardedAdPanel>()) // another finger has opened this panel already
        return Panel::close();
    if (!canShowAd()) {
        showError();
        return Panel::close();
    }
    sounds.emplace();
    const LangManager& texts = LangManager::current();
    const LayoutParts parts(*this, "ConnectingPanel");
    parts.image("kel", "panels/levelStartPicture1");
    createCommonChildren("ConnectingPanel", texts.getLang("panel_connecting_title"));
    _titleDotsTimer = DisplayUtil::loadingPoints(*txtTitle);
    parts.text("txtBody", texts.getLang("panel_connecting_body"));
    closeButton->setTouchable(false);
    for (const Ref<DisplayObject>& child : children())
        child->setAlpha(0);
    later(PANEL_FADE_IN_DELAY, &RewardedAdPanel::fadeIn);
    announceContentReady();
    requestAd();
}

/// Some placements give their reward without an ad, and so also offline.
bool RewardedAdPanel::canShowAd() const
{
    const AdPlacementVO* placement = AdMediationModel::current().getItem(initObj.as<RewardedAdInit>().placement);
    return Context::isOnline() || !placement || !placement->adshow;
}

void RewardedAdPanel::showError()
{
    dispatcher->send(
        OpenAlertEvent::SERVER_ERROR_ALERT,
        {.initObj = {.error = Context::isOnline() ? "alert_serverError_film" : "alert_serverError_offline"}});
}

void RewardedAdPanel::fadeIn()
{
    constexpr double FADE_TIME = 0.2;
    for (const Ref<DisplayObject>& child : children())
        tween(*child, FADE_TIME, {.alpha = 1});
    later(FADE_TIME, [this] { closeButton->setTouchable(true); });
    updateCloseButton();
    repeat(100ms, &RewardedAdPanel::updateCloseButton);
}

void RewardedAdPanel::updateCloseButton()
{
    closeButton->setVisible(!AdMediationModel::current().isWaitingForAdToAppear());
}

void RewardedAdPanel::requestAd()
{
    const auto init = initObj.as<RewardedAdInit>();
    const auto leave = [panel = Weak(this)] {
        if (panel)
            panel->close();
    };
    AdMediationModel& ads = AdMediationModel::current();
    _isAdRequested = true;
    ads.showAdsAndGetAward(
        init.placement,
        [leave, onSeen = init.onAdClosed] {
            leave();
            if (onSeen)
                onSeen();
        },
        [panel = Weak(this)] {
            if (panel)
                panel->onAdEnded();
        },
        init.onRewardEarned);
}

/// Shows an error message if the ad has failed, unless the player has closed the panel himself (`_isAdRequested` is
/// false then).
void RewardedAdPanel::onAdEnded()
{
    if (_isAdRequested && AdMediationModel::current().hasAdFailed())
        showError(); // before this panel closes, so that a level stays paused
    close();
}

/// If the ad has not ended yet, the player no longer waits for it.
void RewardedAdPanel::dispose()
{
    if (std::exchange(_isAdRequested, false))
        AdMediationModel::current().stopWaitingForAd();
    Panel::dispose();
}
