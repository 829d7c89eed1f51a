#include "view/screens/LiveOpMapScreen.h"

#include "controller/EventsMap.h"

void LiveOpMapScreen::hide()
{
    // These wait for the map to close them.
    EventsMap::close(OpenPanelEvent::MAP_CHARACTER_PANEL.name);
    EventsMap::close(OpenPanelEvent::FLYING_ITEMS_PANEL.name);
    PlainScreen::hide();
}
