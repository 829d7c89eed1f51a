// Measures how long it takes to open common panels for the first time, when all their views are created and most
// letters are drawn. The limit is one frame of a phone that is four times slower than a developer's machine.
#include "Bench.h"
#include "GameScene.h"
#include "Progress.h"
#include "events/MapInit.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "managers/PopUpManager.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "services/ScreensMap.h"

int main()
{
    setenv("GALLIUM_NOOP", "1", 1);
    GameScene scene;
    Progress::winLevelsUpTo(20);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
    scene.player.play(8);
    scene.showFrame();
    return Bench::countWorstFrame(
        {"panels", "instructions in the worst frame", 4 * GameScene::INSTRUCTIONS_PER_MS}, [&] {
            for (const std::string_view panel :
                 {OpenPanelEvent::PURCHASE_PANEL.name, OpenPanelEvent::LEVEL_START_PANEL.name,
                  OpenPanelEvent::MAP_MERCHANT_PANEL.name, OpenPanelEvent::CHESTS_PANEL.name,
                  OpenPanelEvent::LEVEL_END_PANEL.name, OpenPanelEvent::DAILY_BONUS_PANEL.name}) {
                PopUpManager::current().closeAllPanels();
                scene.playFrames(1, "before " + std::string(panel));
                EventsMap::current().open(panel, EventsMap::panelExamples(panel).front().name);
                scene.playFrames(1, std::string(panel));
            }
        });
}
