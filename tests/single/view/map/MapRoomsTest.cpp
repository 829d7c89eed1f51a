/*
 * Checks that the things shown on the map leave each other and the bars enough room, on stages of
 * several sizes. The tests fill the shared models with progress, friends and events, then open the
 * map screen, let the game play and close the panels that come up. Only then do they inspect the
 * result, through lists of faults, hit tests or bounds in stage units. The order matters, because
 * the map is opened with the state that the models have by then.
 */
#include "view/map/MapRooms.h"

#include "CoverFaults.h"
#include "LevelPlayer.h"
#include "MapFaults.h"
#include "Progress.h"
#include "app/Window.h"
#include "events/MapEvent.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "model/CrossPromotionModel.h"
#include "model/EndGameLoopModel.h"
#include "model/FriendsModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/MapMerchantModel.h"
#include "single/GameTest.h"
#include "single/Setting.h"
#include "ui/TouchSheet.h"
#include "view/map/Map.h"
#include "view/panels/events/ExampleEvents.h"
#include "view/panels/friends/FriendsExample.h"
#include "view/panels/merchant/MerchantExample.h"
#include "view/screens/MapScreen.h"

namespace {

struct MapRoomsTest : GameTest {
    /// On a stage of that size, with nothing above it.
    void openMap(int width, int height)
    {
        Window::current().resize(width, height);
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
        run->play(8);
        // Panels get time to open before they are closed, and the second wait lets the map settle
        // without them.
        PopUpManager::current().closeAllPanels();
        run->play(2);
    }
    /// One to three have come to each of these levels.
    static void befriend(const std::vector<int>& levels)
    {
        const Value friends = Value::list();
        // The remainder varies the size of the groups: level 45 gets one friend, 46 two and 47
        // three. The names join level and index, such as 46.0 and 46.1, so no two friends share an
        // id if the levels differ.
        for (const int level : levels)
            for (int i = 0; i <= level % 3; ++i) {
                const std::string name = std::to_string(level) + "." + std::to_string(i);
                friends.add(Value::record({{"userId", name},
                                           {"username", name},
                                           {"levelNums", Value::list({level})},
                                           {"highScores", Value::list({1000})}}));
            }
        FriendsModel::current().loadGameFriends(friends);
    }
};

/// Friends stand at the last levels, and the merchant's parcels at the next ones. At a few places there is no room for
/// all. KELMARA_ROAD=1 looks at each level of the road.
TEST_F(MapRoomsTest, friends_times_and_the_arrow_keep_clear_of_all_else)
{
    GameRun::command("login known");
    UserModel::current().setToken("friend");
    // Known exceptions: the width of the stage, and the next level.
    const std::set<std::pair<int, int>> KNOWN{{720, 1079}, {720, 1126},  {720, 1361},  {1560, 92},
                                              {1560, 186}, {1560, 1079}, {1560, 1361}, {1560, 1737}};
    // Faults are gathered over all sizes and levels and compared once at the end, so that a single
    // run lists all of them.
    std::vector<std::string> faults;
    for (const auto& [width, height] : {std::pair{720, 1560}, {1560, 720}}) {
        Window::current().resize(width, height);
        // By default this visits 45, 92, 139 and so on, and stops 20 levels before the last
        // released one. The known exceptions all lie on these steps, for example 1079 = 45 + 22 ×
        // 47, so a smaller step can report levels that are not listed there. The step must be
        // positive for the loop to end.
        for (int next = 45; next + 20 < UserModel::releasedLevels(); next += setting("KELMARA_ROAD", 47)) {
            Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::START_SCREEN});
            run->play(1);
            // The models outlive a round, so what the previous level left behind is emptied while
            // the start screen is shown, before the map is opened again.
            Map::memory.change() = {};
            UserModel::current().user()->levels.clear();
            Progress::reach(next - 1);
            befriend({next - 1, next});
            // The remainder takes turns between the three cases: 0 for level 45, 2 for 92, 1 for
            // 139.
            MerchantExample::arrive(next, next % 3); // he began some levels before
            MapMerchantModel::current().setIntroWasShown();
            Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN,
                                       {ScreensMap::MAP_SCREEN, MapInit{.mapNo = LevelsModel::current().getMap(next)}});
            // Closing one panel can make way for the next, hence twelve short waits with a closing
            // after each instead of one long wait.
            for (int moments = 0; moments < 12; ++moments) {
                run->play(0.5);
                PopUpManager::current().closeAllPanels();
            }
            ASSERT_TRUE(MapScreen::shownMap());
            for (const std::string& fault : MapFaults::ofRooms())
                if (!KNOWN.contains({width, next}))
                    faults.push_back("at level " + std::to_string(next) + " " + fault);
        }
    }
    EXPECT_EQ(faults, std::vector<std::string>());
}

/// A parcel lies beside the first level of a world, and the way back, too.
TEST_F(MapRoomsTest, no_button_hides_the_arrow_to_a_new_world)
{
    for (const auto& [won, served] : {std::pair{100, 1}, {780, 0}}) {
        Progress::reach(won);
        MerchantExample::arrive(won, served);
        MapMerchantModel::current().setIntroWasShown();
        // Opens the map of the level after the last one won, here 101 or 781, which is where the
        // arrow has to be seen.
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN,
                                   {ScreensMap::MAP_SCREEN, MapInit{.mapNo = LevelsModel::current().getMap(won + 1)}});
        for (int panels = 0; panels < 8; ++panels) {
            run->play(1);
            PopUpManager::current().closeAllPanels();
        }
        // Sent by hand once the panels are gone, to report the won level as completed on a map at
        // rest.
        Context::dispatcher().send(MapEvent::MAP_STABLE, {.levelNo = won, .isCompleted = true});
        run->play(2);
        // If the arrow were missing, there could be no fault about it and the loop below would
        // prove nothing.
        ASSERT_TRUE(GameRun::sees("arrow")) << won;
        // Only faults that end with the arrow count here; other overlaps on these maps are left to
        // the test above.
        for (const std::string& fault : MapFaults::ofRooms())
            EXPECT_FALSE(fault.ends_with("of the arrow")) << "after level " << won << " " << fault;
    }
}

/// The maps' compiler puts guides, parcels and arrows there, up to the last unit.
TEST_F(MapRoomsTest, no_bar_covers_what_is_told_to_be_free_when_the_map_is_dragged_to_its_ends)
{
    Progress::reach(40);
    MerchantExample::prepare(1);
    EndGameLoopModel::current().loadData(Value::record({{"seed", 1}, {"active", true}, {"current_level", 3}}));
    for (const auto& [width, height] : {std::pair{720, 1560}, {1560, 720}, {1600, 1200}}) {
        SCOPED_TRACE(std::to_string(width) + "x" + std::to_string(height));
        openMap(width, height);
        const Map& map = *MapScreen::shownMap();
        for (const Point end : {Point{1, 1}, {-1, 1}, {1, -1}, {-1, -1}}) {
            // The distance is far larger than a map, so the sheet ends up in the corner that the
            // signs of the point select.
            map.sheet().scroll(end * 1e5);
            // Has to be computed after scrolling, since the matrix to the stage changes with the
            // position of the sheet.
            const Rect free = map.matrixTo(&Context::stage()).around(MapRooms::betweenBars(map.ownBounds()));
            // A map dragged to the right shows its left edge, so a positive direction selects the
            // left or upper side of the free area. The same signs then lead inwards: for -1, 1 the
            // corner is the upper right one, and the probes go left and down from it.
            const Point corner{end.x > 0 ? free.x : free.right(), end.y > 0 ? free.y : free.bottom()};
            constexpr double SHADOW = 17; // around buttons, which takes their taps; the map moves by whole units
            // Probes both edges that meet in the corner, 17 units inside of them and up to 240
            // units away from the corner.
            for (const double along : {SHADOW, 40.0, 80.0, 120.0, 160.0, 200.0, 240.0})
                for (const Point way : {Point{along, SHADOW}, {SHADOW, along}}) {
                    const Point place{corner.x + end.x * way.x, corner.y + end.y * way.y};
                    const DisplayObject* hit = Context::stage().hitTest(place);
                    // A bar above the map would be hit in place of the sheet's content. Hitting
                    // nothing at all fails as well.
                    EXPECT_TRUE(hit && hit->isInside(map.sheet()))
                        << (hit ? hit->name : "nothing") << " at " << place.x << "," << place.y;
                }
        }
    }
}

TEST_F(MapRoomsTest, however_many_events_run_each_button_can_be_tapped_between_the_bars)
{
    constexpr double LEAST = 90; // of a finger's room
    Progress::reach(40);
    EndGameLoopModel::current().loadData(Value::record({{"seed", 1}, {"active", true}, {"current_level", 3}}));
    CrossPromotionModel::current().readGames(R"({"more_games": [{"game_name": "a"}]})");
    ExampleEvents::load();
    FriendsExample::signIn(); // and have sent gifts
    for (const auto& [width, height] : {std::pair{1560, 720}, {1024, 768}, {720, 1280}}) {
        SCOPED_TRACE(std::to_string(width) + "x" + std::to_string(height));
        openMap(width, height);
        Context::dispatcher().send(MapEvent::MAP_STABLE, {.levelNo = 41, .fromStartPanel = true}); // he turns back
        run->play(1);
        EXPECT_TRUE(GameRun::sees("moreGamesButton"));
        // The upper edge of the area in which the map is visible; a button that starts higher
        // would reach into the bar.
        const double top = MapScreen::mapTouchSheet()->viewport().y;
        for (const char* event : {"festival1", "training", "cave_reset", "sky_reset", "cart_reset"}) {
            const DisplayObject* button = GameRun::find(Context::stage(), std::string(event) + "Button");
            // Stops the test here, as the bounds of a missing button cannot be read.
            ASSERT_TRUE(button) << event;
            EXPECT_GE(button->bounds(Context::stage()).y, top) << event;
            EXPECT_GT(button->bounds(Context::stage()).width, LEAST) << event;
        }
        EXPECT_EQ(CoverFaults::find(), std::vector<std::string>());
        const DisplayObject* arrow = GameRun::find(Context::stage(), "eglArrow");
        ASSERT_TRUE(arrow);
        const Container& screen = *arrow->parent();
        const Container* bar = GameRun::find(Context::stage(), "giftsButton")->parent();
        // Children with a higher index are drawn later, so the bar has to come after the arrow.
        // The comparison needs the bar to be a direct child of the same container as the arrow.
        EXPECT_LT(screen.indexOf(*arrow), screen.indexOf(*bar)) << "it would hide the number of gifts";
    }
}

} // namespace
