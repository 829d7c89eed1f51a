#include "view/screens/MapScreen.h"

#include "controller/AutoPopController.h"
#include "controller/EventsMap.h"
#include "controller/ScreensMap.h"

static const ScreensMap::Route<MapScreen> route{ScreensMap::MAP_SCREEN};

void MapScreen::hide()
{
    AutoPopController& autoPop = AutoPopController::current();
    autoPop.clearGameEndData();
    autoPop.clearJustLaunched();
    autoPop.clearPendingEvents();
    // These wait for the map to close them.
    EventsMap::close(OpenPanelEvent::MAP_CHARACTER_PANEL.name);
    EventsMap::close(OpenPanelEvent::FLYING_ITEMS_PANEL.name);
    PlainScreen::hide();
}
