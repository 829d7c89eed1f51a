/*
 * Chooses the layout and subtitle for a won house and leaves building the views to PoiPanel.
 */
#include "view/panels/map/PoiCompletePanel.h"

#include "services/EventsMap.h"
#include "view/panels/map/PoiExamples.h"

static const EventsMap::Route<PoiCompletePanel> route{
    OpenPanelEvent::POI_COMPLETE_PANEL, {{"", {PoiExamples::FIRST_HOUSE}, [] { PoiExamples::giveRequiredItems(); }}}};

void PoiCompletePanel::createChildren()
{
    // The content isn't announced if createViews returns false.
    if (createViews({.layout = "PoiCompletePanel", .subtitle = "panel_completed_poi_subtitle", .isKeyWon = true}))
        announceContentReady();
}
