/*
 * Supplies the end panel with the art, texts and voice lines for an event that has run out of
 * time, and reports the event as ended without a win. Continue and close both take the player to
 * the world map.
 */
#include "view/panels/events/LiveOpsEventFailPanel.h"

#include "events/TutorialEvent.h"
#include "model/GameModel.h"
#include "model/LiveOpsModel.h"
#include "services/EventsMap.h"
#include "view/panels/events/ExampleEvents.h"

static const EventsMap::Route<LiveOpsEventFailPanel> route{OpenPanelEvent::LIVE_OPS_EVENT_FAIL_PANEL,
                                                           {{"", {ExampleEvents::FESTIVAL_ID}, ExampleEvents::load}}};

LiveOpsEventFailPanel::LiveOpsEventFailPanel()
    : LiveOpEndPanel("LiveOpsEventFailPanel", FAIL_ART, "panels/levelFailedSmPicture", "fail", GameModel::END_TIMEOUT,
                     "merchantFail2")
{
}

void LiveOpsEventFailPanel::createChildren()
{
    LiveOpEndPanel::createChildren();
    // The base method may have closed the panel for lack of an event, so there may be no id to
    // report.
    if (liveOp())
        LiveOpsModel::current().sendStat(liveOp()->event_id, "end", false);
}

void LiveOpsEventFailPanel::onCloseButton()
{
    close();
    dispatcher->send(TutorialEvent::CLOSE_TUTORIAL);
    // The offer of the next level is closed too, before the player leaves the event's map.
    EventsMap::close(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL.name);
    returnToWorldMap();
}
