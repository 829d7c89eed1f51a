// How long a player waits from the last pair of a level to the first pair of the next one.
#include "LevelPlayer.h"
#include "MapPlayer.h"
#include "Progress.h"
#include "events/MapInit.h"
#include "events/OpenAlertEvent.h"
#include "events/ScreenEvent.h"
#include "model/GameModel.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "time/Random.h"
#include "utils/AlignUtil.h"
#include "view/game/FlowersTime.h"
#include "view/screens/GameScreen.h"

#include <numeric>

namespace {

struct PlayerCase {
    const char* name;
    bool isHasty;             // catches the flowers that fall after a victory, and taps away panels that wait for a tap
    double maxAverageSeconds; // seconds that the wait may take on average
};
constexpr PlayerCase PLAYERS[] = {{"taps_at_once", true, 37}, {"lets_the_flowers_fall", false, 46.5}};

struct TimeBetweenLevelsTest : GameTest, testing::WithParamInterface<PlayerCase> {
    LevelPlayer levelPlayer{[this](double seconds) { play(seconds); }};
    std::vector<double> waitSeconds; // one for each level and the next one
    double now = 0, lastPairTime = 0;
    bool isWaiting = false;
    int tiles = 0; // tiles that were left on the board at the last check

    void play(double seconds)
    {
        constexpr double STEP_SECONDS = 0.05;
        for (; seconds > 1e-6; seconds -= STEP_SECONDS) {
            run->play(std::min(seconds, STEP_SECONDS));
            now += std::min(seconds, STEP_SECONDS);
            updateWaits();
        }
    }
    void updateWaits()
    {
        const GameModel& game = GameModel::current();
        if (!game.playing)
            return;
        const bool isDone = game.checkTaskDone(false);
        if (!isWaiting && isDone) {
            lastPairTime = now;
            isWaiting = true;
        } else if (isWaiting && !isDone && game.tilesLeft() < tiles) {
            waitSeconds.push_back(now - lastPairTime);
            isWaiting = false;
        }
        tiles = game.tilesLeft();
    }

    /// A falling flower that is visible and was not caught yet, or null.
    static const Container* findFlower()
    {
        if (GameRun::screenName() != ScreensMap::GAME_SCREEN)
            return nullptr;
        for (const Ref<DisplayObject>& view : LevelPlayer::gameScreen().children())
            if (const auto* bonus = dynamic_cast<const FlowersTime*>(view.get()))
                for (const Ref<DisplayObject>& child : bonus->children())
                    if (const auto* flower = dynamic_cast<const Container*>(child.get());
                        flower && dynamic_cast<const Image*>(flower->childAt(0)) && flower->childAt(0)->isVisible() &&
                        AlignUtil::stageRect().contains(flower->position()))
                        return flower;
        return nullptr;
    }
    bool skipAnimation()
    {
        const Container* flower = findFlower();
        const bool isChest =
            EventsMap::isPanelOpen(OpenPanelEvent::TREASURE_REWARD_PANEL.name) && !MapPlayer::mainButton();
        if (!flower && !isChest && !EventsMap::isPanelOpen(OpenAlertEvent::LEVEL_GOAL_ALERT.name))
            return false;
        play(0.1);
        levelPlayer.tap(flower ? flower->position() : AlignUtil::screenCenter());
        return true;
    }
};

TEST_P(TimeBetweenLevelsTest, the_wait_between_two_levels_is_short)
{
    constexpr size_t LEVELS = 8;
    MapPlayer player([this](double seconds) { play(seconds); });
    Progress::winLevelsUpTo(30);
    Random::current().seed(1);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
    while (waitSeconds.size() < LEVELS && now < 3600)
        if (!GetParam().isHasty || !skipAnimation())
            player.step();
    ASSERT_EQ(waitSeconds.size(), LEVELS) << player.log();
    const double average = std::accumulate(waitSeconds.begin(), waitSeconds.end(), 0.0) / LEVELS;
    EXPECT_LT(average, GetParam().maxAverageSeconds) << testing::PrintToString(waitSeconds);
    RecordProperty("seconds", std::to_string(average));
}

INSTANTIATE_TEST_SUITE_P(Players, TimeBetweenLevelsTest, testing::ValuesIn(PLAYERS),
                         [](const testing::TestParamInfo<PlayerCase>& player) { return player.param.name; });

} // namespace
