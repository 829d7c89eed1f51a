// While the map is open, a gate opens, the network fails, the player signs in or out, or uses another device. The map
// has to show the same as one that is opened after that.
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
#include "single/MapContents.h"
#include "single/OtherDevice.h"

namespace {

struct OpenMapTest : GameTest {
    static constexpr int LEVELS_BEFORE_GATE = 20;
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    /// Signs in and wins all levels before the first gate but one, and its houses but one.
    void SetUp() override
    {
        GameTest::SetUp();
        CallsMap::current().loginUser();
        run->play(4);
        const auto win = [](int level) {
            CallsMap::current().saveUserData({.levelNo = level, .score = 5000, .stars = 1});
        };
        for (int level = 1; level < LEVELS_BEFORE_GATE; ++level)
            win(level);
        for (const int house : {LevelsModel::FIRST_POI_LEVEL_NO, LevelsModel::SECOND_POI_LEVEL_NO}) {
            win(house);
            ItemsModel::current().addItem(ItemsModel::KEY, 1,
                                          std::to_string(LevelsModel::current().getPoiLevel(house)));
        }
        run->play(1);
        start();
    }
    /// What is shown while the settings are open. Their panel is kept until the player leaves the map.
    ScreenContents::List settingsContents() const
    {
        run->tap("settingsButton");
        run->play(1);
        const ScreenContents::List contents = ScreenContents::find();
        run->tap("settingsButton");
        run->play(1);
        return contents;
    }
    /// Wins a level, opens a chest and buys another one.
    void openTwoChests()
    {
        ASSERT_TRUE(player.openLevel(12));
        ASSERT_TRUE(player.winLevel());
        ASSERT_TRUE(player.playUntil([] { return EventsMap::isPanelOpen(OpenPanelEvent::CHESTS_PANEL.name); }));
        run->play(2);
        GameRun::setCoins(1000);
        for (const char* chest : {"chest1", "chest2"}) {
            ASSERT_TRUE(run->tap(chest));
            run->play(4);
        }
        EXPECT_EQ(ItemsModel::current().collectedAmountForLevel(12), 2);
    }
    void playLastHouse()
    {
        ASSERT_TRUE(player.openLevel(LevelsModel::THIRD_POI_LEVEL_NO));
        ASSERT_TRUE(player.winLevel());
    }
};

TEST_F(OpenMapTest, an_open_map_shows_the_same_as_a_new_one)
{
    const OtherDevice ada{server, "ada"};
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"a life from a friend", [&] { ada.sendLife(GameRun::userId()), run->suspend(660); }},
        {"a victory on the tablet", [this] { OtherDevice{server}.winLevel(LEVELS_BEFORE_GATE), run->suspend(660); }},
        {"two chests", [this] { openTwoChests(); }},
        {"an open gate", [this] { playLastHouse(); }},
        {"no network", [this] { run->command("network off"); }},
        {"network", [this] { run->command("network on"); }},
        {"signed out", [] { CallsMap::current().logoutUser(); }},
        {"signed in", [] { CallsMap::current().loginUser(); }},
        {"another language", [] { UserModel::current().setLocale("de"); }},
    };
    server.createPlayer(ada.friendId);
    ScreenContents::List before = mapContents(*run);
    for (const auto& [name, change] : changes) {
        SCOPED_TRACE(name);
        ASSERT_NO_FATAL_FAILURE(change());
        run->play(3);
        const ScreenContents::List open = mapContents(*run);
        EXPECT_NE(open, std::exchange(before, open));
        EXPECT_EQ(differencesAfter(run, [this] { rotateAndRotateBack(*run); }), ScreenContents::List()) << "rotated";
        const ScreenContents::List settings = settingsContents();
        EXPECT_EQ(differencesAfter(run, reopenMap), ScreenContents::List()) << "opened again";
        EXPECT_EQ(ScreenContents::compare(settings, settingsContents()), ScreenContents::List()) << "settings";
    }
}

} // namespace
