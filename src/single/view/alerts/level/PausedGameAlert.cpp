/*
 * Shows a sleeping mascot and a single button to resume. The button does nothing but close the
 * alert, and it serves as the closeButton of the base class.
 */
#include "view/alerts/level/PausedGameAlert.h"

#include "managers/LangManager.h"
#include "model/LevelsModel.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/LayoutManager.h"

static const EventsMap::Route<PausedGameAlert> route{OpenAlertEvent::PAUSED_GAME_ALERT};

void PausedGameAlert::createChildren()
{
    const LangManager& texts = LangManager::current();
    const LayoutParts parts(*this, "PausedGameAlert");
    parts.image("puff1", "panels/puff1");
    parts.image("puff2", "panels/puff2");
    support = parts.frame("support", "panels/panelBack", LayoutManager::askRectangle("PausedGameAlert.support.grid"));
    parts.mascot("guide", "mascotSleep", LevelsModel::SELECTED_MAP);
    // The title, its style and the button are set before OAlert::createChildren runs, so that the
    // base class finds them.
    title = texts.getLang("alert_paused_title");
    titleStyle = LayoutManager::askStyle("PausedGameAlert.titleStyle");
    closeButton =
        parts.button("resumeButton", "panels/resumeButton", texts.getLang("button_resume"), [this] { close(); });
    OAlert::createChildren();
}
