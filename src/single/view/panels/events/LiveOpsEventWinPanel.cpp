#include "view/panels/events/LiveOpsEventWinPanel.h"

#include "controller/EventsMap.h"
#include "model/GameModel.h"
#include "view/panels/events/ExampleEvents.h"

static const EventsMap::Route<LiveOpsEventWinPanel> route{
    OpenPanelEvent::LIVE_OPS_EVENT_WIN_PANEL,
    {{"", {ExampleEvents::FESTIVAL}, ExampleEvents::load},
     {"late", {ExampleEvents::FESTIVAL, true}, ExampleEvents::load}}};

LiveOpsEventWinPanel::LiveOpsEventWinPanel()
    : LiveOpEndPanel("LiveOpsEventWinPanel", WIN_ART, "panels/levelCompletedSmPicture", "win", GameModel::END_SUCCESS,
                     "merchantWin")
{
}

/// Whoever has just opened the last chest needs no row for what was in it, for which the layout has room.
void LiveOpsEventWinPanel::createContent(const LiveOpVO& op, const Parts& parts)
{
    LiveOpEndPanel::createContent(op, parts);
    if (initObj.as<LiveOpInit>().showsChest)
        createRewards(parts, op.levels().back().rewards, 140);
    else
        makeShorter(140, 140);
}

void LiveOpsEventWinPanel::onCloseButton()
{
    leaveEvent();
    close();
}
