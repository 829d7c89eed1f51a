// Checks in some situations that no view covers texts and buttons. `Shots.cpp` makes pictures of all panels and
// screens, but not of these situations.
#include "CoverFaults.h"
#include "LevelPlayer.h"
#include "Progress.h"
#include "controller/AutoPopController.h"
#include "events/GameEvent.h"
#include "events/ScreenEvent.h"
#include "model/DealsModel.h"
#include "model/GameModel.h"
#include "model/SubscriptionModel.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "ui/TouchSheet.h"
#include "view/map/Map.h"
#include "view/map/MoreLevels.h"
#include "view/screens/GameScreen.h"
#include "view/screens/MapScreen.h"

namespace {

// Runs the game against a local server in a window of the size given by the parameter. The order
// of the members matters: `run` uses the server's address and the folder, and `player` lets time
// pass through `run`.
struct CoveredViewsTest : testing::TestWithParam<Device> {
    const TestFolder folder;
    GameServer server{SERVER_OPTIONS};
    GameRun run{server.address(), folder, GetParam()};
    LevelPlayer player{[this](double seconds) { run.play(seconds); }};

    void SetUp() override
    {
        run.play(6);
        run.loadPanelAssets();
        // Makes level 41 the next one to play, which the first test relies on.
        Progress::winLevelsUpTo(40);
        SetupMap::FIRST_RUN = false;
    }
    // Looks at whatever is on the screen now, and reports each fault on its own instead of
    // stopping at the first. `moment` tells in the message which situation it was.
    static void expectNothingCovered(const std::string& moment)
    {
        for (const std::string& fault : CoverFaults::find())
            ADD_FAILURE() << moment << ": " << fault;
    }
    // Opens the level and cuts its clock down until the offer of extra time appears.
    void checkLevelWithLittleTime(int level)
    {
        constexpr int SECONDS_LEFT = 28;
        ASSERT_TRUE(player.openLevel(level));
        // The event carries a difference, not a new time: with 100 seconds left it sends -72, so
        // that 28 remain.
        Context::dispatcher().send(GameEvent::CHECK_EXTRA_TIME,
                                   {.seconds = SECONDS_LEFT - GameModel::current().timeLeft()});
        run.play(2);
        // Without this, the check could pass simply because the offer never came up. A failed
        // `ASSERT` leaves only this helper, so the caller goes on with its next situation.
        ASSERT_TRUE(run.isOnScreen("userBalance") && run.isOnScreen("+120 s"));
        expectNothingCovered("level " + std::to_string(level));
    }
    /// Taps a button of the purchase panel. Checks the panel that shows the reward, and the purchase panel after the
    /// reward's panel has closed.
    void checkPurchase(const char* tab, const char* button)
    {
        EventsMap::current().open(OpenPanelEvent::PURCHASE_PANEL.name, tab);
        run.play(2);
        ASSERT_TRUE(run.tap(button));
        ASSERT_TRUE(player.playUntil([] { return EventsMap::isPanelOpen("gainPanel"); }));
        // The reward's panel is checked shortly after it has opened, and the view behind it 1.5
        // seconds later, when it has gone.
        run.play(0.4);
        expectNothingCovered(button);
        run.play(1.5);
        expectNothingCovered(std::string("after ") + button);
        // The next purchase opens its own tab and needs a screen without panels.
        PopUpManager::current().closeAllPanels();
        run.play(1);
    }
};

TEST_P(CoveredViewsTest, texts_and_buttons_are_not_covered)
{
    constexpr int LEVEL = 41, HOUSE = 30016;
    for (const int level : {LEVEL, HOUSE})
        checkLevelWithLittleTime(level);
    checkPurchase("coins", "buy1001");
    checkPurchase("lives", "ads1Btn");
    EventsMap::current().open(OpenPanelEvent::STORY_PANEL.name, "again");
    run.play(3);
    // Goes back from page 3 to page 1 with two taps. The check after the loop is thus for the
    // first page.
    for (int page = 3; page > 1; --page) {
        ASSERT_TRUE(run.tap("previousButton"));
        run.play(1);
    }
    ASSERT_TRUE(run.isOnScreen("nextButton"));
    expectNothingCovered("the story");
}

TEST_P(CoveredViewsTest, the_settings_are_not_covered_in_a_level_and_on_a_map)
{
    ASSERT_TRUE(player.openLevel(3));
    // The first pass runs in the level and ends by changing to the map, where the second pass
    // finds the same button.
    for (const char* place : {"level", "map"}) {
        run.play(2);
        ASSERT_TRUE(run.tap("settingsButton")) << place;
        run.play(1);
        ASSERT_TRUE(run.isOnScreen("soundButton")) << place;
        // Searches only the opened bar, not the whole screen.
        for (const std::string& fault :
             CoverFaults::findIn(*ScreensManager::current().currentScreen()->childByName("settingsBar")))
            ADD_FAILURE() << place << ": " << fault;
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
        run.play(6);
        // Closes what has popped up by itself on the map, as it could lie over the settings button
        // in the next pass.
        PopUpManager::current().closeAllPanels();
    }
}

/// The screen is as full as possible: the buttons for the subscription, a sale and the login are visible.
TEST_P(CoveredViewsTest, the_sign_after_the_last_level_and_the_guide_do_not_cover_each_other)
{
    // Comes first, because the next line reads the last released level to know how far to play.
    Progress::setLastReleasedLevel();
    Progress::winLevelsUpTo(UserModel::lastReleasedLevel());
    // Subscription and sale are set before the map opens, so that it starts with their buttons.
    SubscriptionModel::current().setActive(Value::record({{"expire", 500'000}, {"cooldown", 3600}, {"gifts", 2}}));
    DealsModel::current().loadProgressiveSaleData(
        Value::record({{"statusFlag", true}, {"saleId", "9001"}, {"progressiveSaleCooldown", 3725}}));
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    run.play(4);
    // Closing one panel can make room for the next, so all are closed again at each step until the
    // map takes touches and no event is waiting.
    ASSERT_TRUE(player.playUntil([] {
        PopUpManager::current().closeAllPanels();
        return MapScreen::shownMap()->isTouchable() &&
               !AutoPopController::current().hasEvents(); // then the daily gift has also appeared
    }));
    run.play(2);
    for (const char* button : {"fbEarnButton", "subscriptionButton", "saleButton"})
        EXPECT_TRUE(run.isOnScreen(button)) << button;
    expectNothingCovered("the last map");
    const Map& map = *MapScreen::shownMap();
    ASSERT_TRUE(map.moreLevelsSign());
    const Rect window = map.sheet().viewport();
    // The union equals the window only if the sign lies wholly inside. A sign that reached 10
    // beyond the right edge would make the union 10 wider.
    EXPECT_EQ(unite(window, map.moreLevelsSign()->bounds(Context::stage())), window);
    EXPECT_EQ(unite(window, map.character().view()->bounds(Context::stage())), window)
        << "the guide is partly outside the window";
    // The point is given in the guide's own coordinates and converted, as the place on the screen
    // differs with the device.
    player.tap(map.character().view()->toGlobal({0, -50}));
    run.play(0.5);
    EXPECT_TRUE(run.isOnScreen("dialogue"));
    // Checked a second time, since the guide's dialogue is now open as well.
    for (const std::string& fault : CoverFaults::findIn(*map.moreLevelsSign()))
        ADD_FAILURE() << fault;
}

// Each test runs once per size: a tall and a wide phone, a tablet, and two windows that are almost
// square, where little room is left on either side.
INSTANTIATE_TEST_SUITE_P(devices, CoveredViewsTest,
                         testing::Values(Device{540, 1170}, Device{1170, 540}, Device{1024, 768}, Device{540, 600},
                                         Device{600, 540}),
                         [](const auto& device) {
                             // GoogleTest allows only letters, digits and underscores in these
                             // names and needs them to be unique; 540 by 1170 becomes
                             // "on_540x1170".
                             return "on_" + std::to_string(device.param.width) + "x" +
                                    std::to_string(device.param.height);
                         });

} // namespace
