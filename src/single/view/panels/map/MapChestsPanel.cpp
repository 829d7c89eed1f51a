/*
 * Builds a panel with fixed texts and pictures. It reads no init data and keeps no state of its
 * own, and its button does nothing but close it.
 */
#include "view/panels/map/MapChestsPanel.h"

#include "managers/LangManager.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"

static const EventsMap::Route<MapChestsPanel> route{OpenPanelEvent::MAP_CHESTS_PANEL};

void MapChestsPanel::createChildren()
{
    const LangManager& texts = LangManager::current();
    createCommonChildren("MapChestsPanel", texts.getLang("panel_map_chests_title"));
    const LayoutParts parts(*this, "MapChestsPanel");
    parts.image("bg", "mapChestPanelBg");
    parts.text("txtSubtitle", texts.getLang("panel_map_chests_subtitle"));
    parts.button("gotItButton", "panels/playButton", texts.getLang("button_gotit"), [this] { close(); })->addShadow();
    announceContentReady();
}
