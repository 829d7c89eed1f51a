/*
 * Tells the map to show a collected item as soon as this unseen panel begins.
 */
#include "view/panels/level/FlyingItemsPanelPanel.h"

#include "controller/EventsMap.h"
#include "events/MapEvent.h"

static const EventsMap::Route<FlyingItemsPanelPanel> route{OpenPanelEvent::FLYING_ITEMS_PANEL};

void FlyingItemsPanelPanel::begin()
{
    dispatcher->send(MapEvent::SHOW_COLLECTED_ITEM);
}
