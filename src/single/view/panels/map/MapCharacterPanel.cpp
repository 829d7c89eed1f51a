/*
 * Forwards the move it was opened with to the map, choosing between the live-ops event and the
 * ordinary one.
 */
#include "view/panels/map/MapCharacterPanel.h"

#include "controller/EventsMap.h"
#include "events/MapEvent.h"

static const EventsMap::Route<MapCharacterPanel> route{OpenPanelEvent::MAP_CHARACTER_PANEL};

void MapCharacterPanel::begin()
{
    const auto move = initObj.as<MapCharacterInit>();
    dispatcher->send(move.isLiveOp ? MapEvent::LIVE_OPS_MAP_CHARACTER : MapEvent::MAP_CHARACTER, move);
}
