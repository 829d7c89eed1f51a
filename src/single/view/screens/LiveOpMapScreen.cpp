#include "view/screens/LiveOpMapScreen.h"

#include "controller/EventsMap.h"
#include "controller/ScreensMap.h"

static const ScreensMap::Route<LiveOpMapScreen> route{ScreensMap::LIVE_OP_MAP_SCREEN};

void LiveOpMapScreen::hide()
{
    // These wait for the map to close them.
    EventsMap::close(OpenPanelEvent::MAP_CHARACTER_PANEL.name);
    EventsMap::close(OpenPanelEvent::FLYING_ITEMS_PANEL.name);
    PlainScreen::hide();
}
