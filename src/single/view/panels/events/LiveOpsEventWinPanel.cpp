#include "view/panels/events/LiveOpsEventWinPanel.h"

#include "model/GameModel.h"
#include "services/EventsMap.h"
#include "view/panels/events/ExampleEvents.h"

static const EventsMap::Route<LiveOpsEventWinPanel> route{
    OpenPanelEvent::LIVE_OPS_EVENT_WIN_PANEL,
    {{"", {ExampleEvents::FESTIVAL_ID}, ExampleEvents::load},
     {"late", {ExampleEvents::FESTIVAL_ID, true}, ExampleEvents::load}}};

LiveOpsEventWinPanel::LiveOpsEventWinPanel()
    : LiveOpEndPanel("LiveOpsEventWinPanel", WIN_ART, "panels/levelCompletedSmPicture", "win", GameModel::END_SUCCESS,
                     "merchantWin")
{
}

/// The layout has space for the contents of the last chest. They are left out if the player has just opened that chest.
void LiveOpsEventWinPanel::createContent(const LiveOpVO& op, const LayoutParts& parts)
{
    LiveOpEndPanel::createContent(op, parts);
    if (initObj.as<LiveOpInit>().hasUnopenedChest)
        createRewards(parts, op.levels().back().rewards, 140);
    else
        reducePanelHeight(140, 140);
}

void LiveOpsEventWinPanel::onCloseButton()
{
    returnToWorldMap();
    close();
}
