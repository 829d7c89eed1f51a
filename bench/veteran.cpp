// Measures the most expensive frame in each part of a session of a player with thousands of levels and many friends.
// The limit for play is one frame of a slow phone. Other parts have higher limits because the benchmark's clock stands
// still within a frame, so that one frame does what takes several in the real game: at the start the loading of all
// files, and after the arrival of a new player record the writing of the player's data.
#include "Veteran.h"

#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "events/UserEvent.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/GameModel.h"
#include "services/Context.h"
#include "services/ScreensMap.h"

namespace {

void playSession()
{
    GameScene scene(Veteran::folders());
    Bench::recordFrame("the window");
    const auto play = [&](double seconds, const std::string& what) {
        for (; seconds > 1e-6; seconds -= GameScene::FRAME_SECONDS) {
            const bool isCovered = what != "start" && ScreensManager::current().isChanging();
            scene.playFrames(GameScene::FRAME_SECONDS, isCovered ? "curtain, " + what : what);
        }
    };
    play(6, "start");
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    play(4, "play: map");
    PopUpManager::current().closeAllPanels();
    UserModel::current().pay(10);
    play(0.2, "play: purchase");
    Context::dispatcher().send(UserEvent::PLAYER_RECORD_OUTDATED);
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
    if (!Bench::isUnderValgrind())
        Veteran::create();
    const auto figure = [](const char* name, double milliseconds) {
        return Bench::Metric{name, "instructions in the worst frame", milliseconds * GameScene::INSTRUCTIONS_PER_MS};
    };
    const int result = Bench::countWorstFrames({{"start", figure("veteran's start", 17)},
                                                {"curtain", figure("veteran below the curtain", 12)},
                                                {"news", figure("news for a veteran", 6)},
                                                {"play", figure("veteran in play", 4)}},
                                               playSession);
    if (!Bench::isUnderValgrind())
        Veteran::removeFolders();
    return result;
}
