#include "view/panels/events/LiveOpsEventWinPanel.h"

#include "controller/EventsMap.h"
#include "model/GameModel.h"
#include "view/panels/events/ExampleEvents.h"

static const EventsMap::Route<LiveOpsEventWinPanel> route{OpenPanelEvent::LIVE_OPS_EVENT_WIN_PANEL,
                                                          {{"", {ExampleEvents::FESTIVAL}, ExampleEvents::load}}};

LiveOpsEventWinPanel::LiveOpsEventWinPanel()
    : LiveOpEndPanel("LiveOpsEventWinPanel", WIN_ART, "panels/levelCompletedSmPicture", "win", GameModel::END_SUCCESS,
                     "merchantWin")
{
}

/// It needs no row for rewards, for which its layout has room.
void LiveOpsEventWinPanel::createContent(const LiveOpVO& op, const Parts& parts)
{
    LiveOpEndPanel::createContent(op, parts);
    makeShorter(140, 140);
}

void LiveOpsEventWinPanel::onCloseButton()
{
    leaveEvent();
    close();
}
