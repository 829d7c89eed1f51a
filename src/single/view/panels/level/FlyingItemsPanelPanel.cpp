#include "view/panels/level/FlyingItemsPanelPanel.h"

#include "controller/EventsMap.h"
#include "events/MapEvent.h"
#include "managers/PopUpManager.h"

static const EventsMap::Route<FlyingItemsPanelPanel> route{OpenPanelEvent::FLYING_ITEMS_PANEL};

void FlyingItemsPanelPanel::createChildren()
{
    transition = {}; // it comes and goes at once
    announceContentReady();
    setTouchable(false);
    PopUpManager::current().transparentBackgroundScreen();
    dispatcher->send(MapEvent::SHOW_COLLECTED_ITEM);
}
