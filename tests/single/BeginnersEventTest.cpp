// Beginners can play a level of a live event and return to the map afterwards.
#include "LevelPlayer.h"
#include "controller/AutoPopController.h"
#include "events/ScreenEvent.h"
#include "model/GameModel.h"
#include "model/LiveOpsModel.h"
#include "services/CallsMap.h"
#include "single/GameTest.h"
#include "time/Random.h"
#include "view/map/Map.h"
#include "view/panels/events/ExampleEvents.h"
#include "view/screens/GameScreen.h"
#include "view/screens/MapScreen.h"

namespace {

// Plays an event level twice in one game, first with the event still on, then with it taken away
// once play has ended. The models open and start the event directly, while the tiles are taken
// through the player. Each pass must leave the map shown, idle and touchable, since the next one
// starts from there.
struct BeginnersEventTest : GameTest, testing::WithParamInterface<int> {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    static bool isIdle()
    {
        return PopUpManager::current().panelsNo() == 0 && !AutoPopController::current().hasEvents() &&
               !ScreensManager::current().isChanging();
    }
};

TEST_P(BeginnersEventTest, the_map_can_be_used_after_an_event_level)
{
    for (int level = 1; level <= GetParam(); ++level)
        CallsMap::current().saveUserData({.levelNo = level, .score = 5000, .stars = 1});
    run->play(1);
    start();
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    run->play(6);
    PopUpManager::current().closeAllPanels();
    run->play(2);
    for (const bool hasEnded : {false, true}) {
        SCOPED_TRACE(hasEnded ? "the event ends during its level" : "");
        ExampleEvents::startEvent(ExampleEvents::SKY_ID, 2);
        LiveOpsModel::current().openEvent(ExampleEvents::SKY_ID);
        run->play(6);
        // Seeded in both passes right before the level is generated, so that each draws the same
        // random numbers.
        Random::current().seed(1);
        LiveOpsModel::current().generateCurrentLevel();
        LiveOpsModel::current().runEvent();
        ASSERT_TRUE(player.playUntil([] { return LevelPlayer::board() && LevelPlayer::gameScreen().isGameActive(); }));
        ASSERT_TRUE(player.takeAllTiles());
        if (hasEnded) {
            run->play(1);
            ASSERT_TRUE(player.playUntil([] { return !GameModel::current().playing; }));
            // The empty list is loaded only after play has stopped, so the way back, not the
            // level, has to do without the event.
            LiveOpsModel::current().loadData(Value::record({{"liveOps", Value::list()}}));
        }
        ASSERT_TRUE(player.playUntil([] { return GameRun::screenName() != ScreensMap::GAME_SCREEN; }));
        run->play(5);
        ASSERT_TRUE(player.playUntil(isIdle, 40));
        // Only while the event is on does it take this tap to reach the map; otherwise the game
        // must get there by itself.
        if (!hasEnded) {
            EXPECT_TRUE(run->tap("closeButton"));
            run->play(6);
        }
        EXPECT_EQ(GameRun::screenName(), ScreensMap::MAP_SCREEN);
        ASSERT_TRUE(player.playUntil(isIdle, 40));
        EXPECT_TRUE(MapScreen::shownMap()->isTouchable());
    }
}

// Range leaves out its end, so 0, 1, 2 and 3 levels are won before.
INSTANTIATE_TEST_SUITE_P(Won, BeginnersEventTest, testing::Range(0, 4));

} // namespace
