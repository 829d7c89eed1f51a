/*
 * Invites the player to a live event, with the time left and, if the configuration asks for it,
 * the last level's rewards. An event whose map can't be shown, offline and without its pictures on
 * the device, gets an invisible panel that soon closes. Playing opens the event, while closing
 * tells the map to carry on.
 */
#include "view/panels/events/LiveOpsEventStartPanel.h"

#include "controller/AutoPopController.h"
#include "controller/VoiceLines.h"
#include "events/LiveOpsEvent.h"
#include "events/ScreenEvent.h"
#include "events/TutorialEvent.h"
#include "managers/LangManager.h"
#include "model/LiveOpsModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "view/panels/events/ExampleEvents.h"

static const EventsMap::Route<LiveOpsEventStartPanel> route{
    OpenPanelEvent::LIVE_OPS_EVENT_START_PANEL,
    {{"festival", {ExampleEvents::FESTIVAL_ID}, ExampleEvents::load},
     {"journey", {ExampleEvents::TRAINING_ID}, ExampleEvents::load}}};

void LiveOpsEventStartPanel::createChildren()
{
    if (!setEventOrClose(initObj.as<LiveOpInit>().eventId))
        return;
    // Remembered for onPanelOpened, so that the invisible panel doesn't speak even if the
    // connection returns in the meantime.
    _isEventUnavailable = !isAvailable();
    if (_isEventUnavailable) { // stays invisible, closes after a second and opens again later
        transition = {};
        announceContentReady();
        PopUpManager::current().transparentBackgroundScreen();
        // Goes through onCloseButton and not close, so that the map also gets its stable event.
        timer(1s, &LiveOpsEventStartPanel::onCloseButton);
        return;
    }
    // Set only after the check above, so an invisible attempt doesn't count as a shown intro.
    LiveOpsModel::current().setIntroWasShown(liveOp()->event_id);
    createViews();
    listen(*dispatcher, LiveOpsEvent::UPDATE_TIME, &LiveOpsEventStartPanel::showTimeLeft);
    listen(*dispatcher, ScreenEvent::NETWORK_STATUS_CHANGED, &LiveOpsEventStartPanel::onNetworkStatusChange);
    announceContentReady();
}

bool LiveOpsEventStartPanel::isAvailable() const
{
    return liveOp() && (Context::isOnline() || LiveOpsPictures::isMapOnDevice(*liveOp()));
}

void LiveOpsEventStartPanel::createContent(const LiveOpVO& op, const LayoutParts& parts)
{
    const LangManager& texts = LangManager::current();
    parts.text("txtEvent", texts.getLang(op.titleKey()));
    parts.text("txtDescription", texts.getLang("panel_start_liveop_event_description_" + op.localeName()));
    parts.image("timeIcon", "panels/timeSupport");
    _txtTime = parts.text("txtTime", "");
    // Fills the text at once, without waiting for the next UPDATE_TIME.
    showTimeLeft();
    // Must come before createRewards, which moves this button when there are no rewards.
    createContinueButton(parts, "playButton", texts.getLang("button_play"), [this] { onPlay(); });
    // With the setting off, an empty value is passed: the panel gets shorter and the button moves
    // up by 130. With it on, the event must have at least one level, because back() needs one.
    createRewards(
        parts, Context::config()["DISPLAY_REWARDS_IN_LIVEOPS_INTRO_PANEL"] ? op.levels().back().rewards : Value(), 130);
}

void LiveOpsEventStartPanel::showTimeLeft()
{
    if (const LiveOpVO* event = liveOp(); event && _txtTime)
        _txtTime->setText(LiveOpsModel::formatTime(event->timeToOut()));
}

void LiveOpsEventStartPanel::onPanelOpened()
{
    if (!_isEventUnavailable)
        VoiceLines::playStartCurrentSound();
    LiveOpPanel::onPanelOpened();
}

void LiveOpsEventStartPanel::onPlay()
{
    AutoPopController::current().clearPendingEvents();
    close();
    // Looked up again, since the event may be gone by the time of the press; then the panel just
    // closes.
    if (const LiveOpVO* event = liveOp())
        LiveOpsModel::current().openEvent(event->event_id);
}

void LiveOpsEventStartPanel::close(std::function<void()> onClose)
{
    // Placed in the override so that the tutorial also ends when the base class closes the panel
    // after a reload.
    dispatcher->send(TutorialEvent::CLOSE_TUTORIAL);
    Panel::close(std::move(onClose));
}

void LiveOpsEventStartPanel::onCloseButton()
{
    close();
    sendMapStableEvent();
}

void LiveOpsEventStartPanel::onNetworkStatusChange()
{
    // Losing the connection closes the panel only if the map's pictures aren't on the device;
    // regaining it changes nothing.
    if (!isAvailable())
        onCloseButton();
}
