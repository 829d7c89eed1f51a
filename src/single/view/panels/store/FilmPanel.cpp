#include "view/panels/store/FilmPanel.h"

#include "controller/Context.h"
#include "controller/EventsMap.h"
#include "events/OpenAlertEvent.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "model/AdMediationModel.h"
#include "native/DebugCommands.h"
#include "ui/Parts.h"
#include "utils/DisplayUtil.h"

static const EventsMap::Route<FilmPanel> route{
    OpenPanelEvent::FILM_PANEL,
    {{"",
      {.placement = AdMediationModel::AD_COINS},
      [] {
          const Value film = Value::record({{"name", AdMediationModel::AD_COINS}, {"adshow", true}});
          const Value profile = Value::record({{"placements", Value::list({film})}});
          AdMediationModel::current().load(Value::record({{"userData", Value::record({{"ads_profile", profile}})}}));
          DebugCommands::current().run("consent silent");
      }}},
    {.transition = [] { return PanelTransition(); }}}; // no closing animation, since the reward's begins at once

void FilmPanel::createChildren()
{
    constexpr double SHOW_DELAY = 0.7;                 // seconds
    if (PopUpManager::current().getPanel<FilmPanel>()) // another finger has opened this panel already
        return Panel::close();
    if (!canCome()) {
        tellFailure();
        return Panel::close();
    }
    sounds.emplace();
    const LangManager& texts = LangManager::current();
    createCommonChildren("ConnectingPanel", texts.getLang("panel_connecting_title"));
    _points = DisplayUtil::loadingPoints(*txtTitle);
    Parts(*this, "ConnectingPanel").text("txtBody", texts.getLang("panel_connecting_body"));
    closeButton->setTouchable(false);
    for (const Ref<DisplayObject>& child : children())
        child->setAlpha(0);
    later(SHOW_DELAY, &FilmPanel::show);
    announceContentReady();
    ask();
}

/// Some placements give their reward without an ad, and so also offline.
bool FilmPanel::canCome() const
{
    const AdPlacementVO* placement = AdMediationModel::current().getItem(initObj.as<FilmInit>().placement);
    return Context::isOnline() || !placement || !placement->adshow;
}

void FilmPanel::tellFailure()
{
    dispatcher->send(
        OpenAlertEvent::SERVER_ERROR_ALERT,
        {.initObj = {.error = Context::isOnline() ? "alert_serverError_film" : "alert_serverError_offline"}});
}

void FilmPanel::show()
{
    constexpr double FADE_TIME = 0.2;
    for (const Ref<DisplayObject>& child : children())
        tween(*child, FADE_TIME, {.alpha = 1});
    later(FADE_TIME, [this] { closeButton->setTouchable(true); });
    updateCross();
    repeat(100ms, &FilmPanel::updateCross);
}

void FilmPanel::updateCross()
{
    closeButton->setVisible(!AdMediationModel::current().isFilmComing());
}

void FilmPanel::ask()
{
    const auto init = initObj.as<FilmInit>();
    const auto leave = [panel = Weak(this)] {
        if (panel)
            panel->close();
    };
    AdMediationModel& ads = AdMediationModel::current();
    _hasAsked = true;
    ads.showAdsAndGetAward(
        init.placement,
        [leave, onSeen = init.onSeen] {
            leave();
            if (onSeen)
                onSeen();
        },
        [panel = Weak(this)] {
            if (panel)
                panel->onEnd();
        },
        init.onEarned);
}

/// If the player has closed the panel himself, he gets no error message.
void FilmPanel::onEnd()
{
    if (_hasAsked && AdMediationModel::current().hasFilmFailed())
        tellFailure(); // before this panel closes, so that a level stays paused
    close();
}

/// If the ad has not ended yet, the player no longer waits for it.
void FilmPanel::dispose()
{
    if (std::exchange(_hasAsked, false))
        AdMediationModel::current().leaveFilm();
    Panel::dispose();
}
