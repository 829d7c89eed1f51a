// Who has played for years, with friends and family who have, waits no longer than a newcomer: the worst frame of each
// part of an evening. What arrives while the clock is held counts as one: at the start all files, music included, and
// with news from the server a write of the store, which has a frame of its own in the game. So these may take more than
// the one frame of a slow phone that all else in play takes.
#include "Veteran.h"

#include "controller/Context.h"
#include "controller/ScreensMap.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "events/UserEvent.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/GameModel.h"

namespace {

void playOn()
{
    GameScene scene(Veteran::place());
    Bench::endFrame("the window");
    const auto play = [&](double seconds, const std::string& what) {
        for (; seconds > 1e-6; seconds -= GameScene::FRAME) {
            const bool isCovered = what != "start" && ScreensManager::current().isChanging();
            scene.playFrames(GameScene::FRAME, isCovered ? "curtain, " + what : what);
        }
    };
    play(6, "start");
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    play(4, "play: map");
    PopUpManager::current().closeAllPanels();
    UserModel::current().pay(10);
    play(0.2, "play: purchase");
    Context::dispatcher().send(UserEvent::OUT_OF_DATE);
    play(1, "news");
    Context::dispatcher().send(OpenPanelEvent::GIFTS_PANEL);
    play(1, "play: gifts");
    PopUpManager::current().closeAllPanels();
    LevelPlayer player([&](double seconds) { play(seconds, "play: level"); });
    player.openLevel(Veteran::LEVELS + 1);
    GameModel::current().endGame(GameModel::END_SUCCESS);
    play(5, "play: victory");
}

} // namespace

int main()
{
    setenv("GALLIUM_NOOP", "1", 1);
    if (!Bench::isCounting())
        Veteran::make();
    const auto figure = [](const char* name, double milliseconds) {
        return Bench::Figure{name, "instructions in the worst frame", milliseconds * GameScene::MILLISECOND};
    };
    const int result = Bench::countWorstFrames({{"start", figure("veteran's start", 17)},
                                                {"curtain", figure("veteran below the curtain", 12)},
                                                {"news", figure("news for a veteran", 6)},
                                                {"play", figure("veteran in play", 4)}},
                                               playOn);
    if (!Bench::isCounting())
        Veteran::end();
    return result;
}
