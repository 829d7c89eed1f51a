#include "view/screens/MapScreen.h"

#include "controller/AutoPopController.h"
#include "controller/Context.h"
#include "controller/EventsMap.h"
#include "controller/ScreensMap.h"
#include "events/GameInit.h"
#include "events/ScreenEvent.h"
#include "model/GameModel.h"
#include "model/UserModel.h"
#include "tween/Tween.h"
#include "utils/DisplayUtil.h"

static const ScreensMap::Route<MapScreen> route{ScreensMap::MAP_SCREEN};

/// As long as there is no map to walk on, the way leads to the next level: by itself after a level, else by a tap.
void MapScreen::show(const InitObject& init)
{
    PlainScreen::show(init);
    GameModel::current().setMapStarted(true);
    if (AutoPopController::current().gameEndData())
        later(1, &MapScreen::goOn);
    else
        DisplayUtil::addTouchAction(*childAt(0), {.onRelease = [this](Point) { goOn(); }});
}

void MapScreen::goOn()
{
    const int level = UserModel::current().nextLevel();
    GameModel::current().setTasksForLevel(level);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN,
                               {ScreensMap::GAME_SCREEN, GameInit{.level = level, .mode = LevelVO::NORMAL}});
}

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
