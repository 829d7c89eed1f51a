// Moments that no picture of a panel or a screen shows.
#include "CoverFaults.h"
#include "LevelPlayer.h"
#include "Progress.h"
#include "controller/AutoPopController.h"
#include "controller/EventsMap.h"
#include "events/GameEvent.h"
#include "events/ScreenEvent.h"
#include "model/DealsModel.h"
#include "model/GameModel.h"
#include "model/SubscriptionModel.h"
#include "single/GameTest.h"
#include "ui/TouchSheet.h"
#include "view/map/Map.h"
#include "view/map/MoreLevels.h"
#include "view/screens/GameScreen.h"
#include "view/screens/MapScreen.h"

namespace {

// Starts a whole game with its own folder and server for each test and device. Members are
// destroyed in reverse order, so `run` ends before the server and the folder that it was given.
struct CoversTest : testing::TestWithParam<Device> {
    const TestFolder folder;
    GameServer server{SERVER};
    GameRun run{server.address(), folder, GetParam()};
    LevelPlayer player{[this](double seconds) { run.play(seconds); }};

    // The wait lets the game start up before panels are loaded and progress is changed.
    void SetUp() override
    {
        run.play(6);
        run.loadPanels();
        Progress::reach(40);
        SetupMap::FIRST_RUN = false;
    }
    // Adds one failure per fault and carries on, so a single run lists all that is wrong at this
    // moment.
    static void expectNone(const std::string& moment)
    {
        for (const std::string& fault : CoverFaults::find())
            ADD_FAILURE() << moment << ": " << fault;
    }
    // Brings a level to the point where more time is offered for sale, then looks for covered
    // views.
    void lookAtLittleTime(int level)
    {
        constexpr int LITTLE_TIME = 28;
        ASSERT_TRUE(player.openLevel(level));
        // `seconds` is added to the clock, hence the subtraction: if 60 are left, -32 is sent and
        // 28 remain.
        Context::dispatcher().send(GameEvent::CHECK_EXTRA_TIME,
                                   {.seconds = LITTLE_TIME - GameModel::current().timeLeft()});
        run.play(2);
        // Makes sure that balance and offer are really there, since a screen without them would
        // tell nothing about them.
        ASSERT_TRUE(run.sees("userBalance") && run.sees("+120 s"));
        expectNone("level " + std::to_string(level));
    }
    /// What it has brought, then what is offered next.
    void lookAtGain(const char* tab, const char* button)
    {
        EventsMap::current().open(OpenPanelEvent::PURCHASE_PANEL.name, tab);
        run.play(2);
        ASSERT_TRUE(run.tap(button));
        // Waits for the panel itself rather than a fixed time, because the gain comes only after
        // the purchase has gone through.
        ASSERT_TRUE(player.playUntil([] { return EventsMap::isOpen("gainPanel"); }));
        run.play(0.4);
        expectNone(button);
        // Long enough for the gain's panel to give way to what is offered next.
        run.play(1.5);
        expectNone(std::string("after ") + button);
        // Leaves no panel behind for the call that follows.
        PopUpManager::current().closeAllPanels();
        run.play(1);
    }
};

TEST_P(CoversTest, nothing_lies_over_what_one_reads_or_taps)
{
    // `SetUp` has reached level 40, so 41 is the next in line; the other number is a house, which
    // is opened in the same way.
    constexpr int LEVEL = 41, HOUSE = 30016;
    for (const int level : {LEVEL, HOUSE})
        lookAtLittleTime(level);
    lookAtGain("coins", "buy1001");
    lookAtGain("lives", "ads1Btn");
    EventsMap::current().open(OpenPanelEvent::STORY_PANEL.name, "again");
    run.play(3);
    // Two taps, at page 3 and page 2, lead to page 1, where there must be a button to go forward
    // again.
    for (int page = 3; page > 1; --page) {
        ASSERT_TRUE(run.tap("previousButton"));
        run.play(1);
    }
    ASSERT_TRUE(run.sees("nextButton"));
    expectNone("the story");
}

TEST_P(CoversTest, the_settings_can_be_read_in_a_level_and_on_a_map)
{
    ASSERT_TRUE(player.openLevel(3));
    // `place` only names the pass in messages. What really moves from the level to the map is the
    // change of screens at the end of the first pass.
    for (const char* place : {"level", "map"}) {
        run.play(2);
        ASSERT_TRUE(run.tap("settingsButton")) << place;
        run.play(1);
        ASSERT_TRUE(run.sees("soundButton")) << place;
        // Limited to the bar with the settings, so faults elsewhere on the screen don't count
        // here.
        for (const std::string& fault :
             CoverFaults::findIn(*ScreensManager::current().currentScreen()->childByName("settingsBar")))
            ADD_FAILURE() << place << ": " << fault;
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
        // Gives the map time to appear and to open its own panels, which the next line then
        // closes.
        run.play(6);
        PopUpManager::current().closeAllPanels();
    }
}

/// To a subscriber, who also has a sale, and is asked to sign in.
TEST_P(CoversTest, the_sign_behind_the_last_level_can_be_read_beside_the_guide)
{
    // Has to precede `reach`, whose argument depends on what is released.
    Progress::release();
    Progress::reach(UserModel::releasedLevels());
    // Set while the map isn't open yet, so that it is laid out with the extra buttons from the
    // beginning.
    SubscriptionModel::current().setActive(Value::record({{"expire", 500'000}, {"cooldown", 3600}, {"gifts", 2}}));
    DealsModel::current().loadProgressiveSaleData(
        Value::record({{"statusFlag", true}, {"saleId", "9001"}, {"progressiveSaleCooldown", 3725}}));
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    run.play(4);
    // The condition also acts: it closes panels each time it is asked, because waiting events may
    // open further ones.
    ASSERT_TRUE(player.playUntil([] {
        PopUpManager::current().closeAllPanels();
        return MapScreen::shownMap()->isTouchable() &&
               !AutoPopController::current().hasEvents(); // the gift of the day has landed
    }));
    run.play(2);
    // Confirms that the screen is as crowded as intended before anything is concluded from the
    // search below.
    for (const char* button : {"fbEarnButton", "subscriptionButton", "saleButton"})
        EXPECT_TRUE(run.sees(button)) << button;
    expectNone("the last map");
    const Map& map = *MapScreen::shownMap();
    ASSERT_TRUE(map.moreLevels());
    // Both bounds below are taken relative to the stage, so that they can be compared with this
    // window.
    const Rect window = map.sheet().viewport();
    // `unite` returns the window unchanged only when the sign doesn't stick out on any side.
    EXPECT_EQ(unite(window, map.moreLevels()->bounds(Context::stage())), window);
    EXPECT_EQ(unite(window, map.character().view()->bounds(Context::stage())), window) << "the guide is cut in half";
    // Taps the guide at a point slightly off its origin, converted from its own coordinates to
    // those of the screen.
    player.tap(map.character().view()->toGlobal({0, -50}));
    run.play(0.5);
    EXPECT_TRUE(run.sees("dialogue"));
    // With the dialogue open, the sign must still be free; other views aren't examined again.
    for (const std::string& fault : CoverFaults::findIn(*map.moreLevels()))
        ADD_FAILURE() << fault;
}

// One tall, one wide and one 4:3 window, as the layout depends on the shape.
INSTANTIATE_TEST_SUITE_P(devices, CoversTest, testing::Values(Device{540, 1170}, Device{1170, 540}, Device{1024, 768}),
                         [](const auto& device) {
                             // The names become part of the test names, so they have to differ and
                             // may hold only letters, digits and underscores.
                             return "on_" + std::to_string(device.param.width) + "x" +
                                    std::to_string(device.param.height);
                         });

} // namespace
