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
#include "view/map/OccupiedAreas.h"
#include "view/panels/events/ExampleEvents.h"
#include "view/panels/friends/FriendsExample.h"
#include "view/panels/merchant/MerchantExample.h"
#include "view/screens/MapScreen.h"

namespace {

struct MapOverlapsTest : GameTest {
    /// Opens the map in a window of this size and closes all panels.
    void openMap(int width, int height)
    {
        Window::current().resize(width, height);
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
        run->play(8);
        PopUpManager::current().closeAllPanels();
        run->play(2);
    }
    /// Adds one to three friends at each of these levels.
    static void addFriends(const std::vector<int>& levels)
    {
        const Value friends = Value::list();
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

/// Friends are shown at the last levels, and the merchant's parcels with their remaining time at the next ones. At a
/// few levels there is not enough space for everything. `KELMARA_ROAD=1` checks every level instead of each 47th.
TEST_F(MapOverlapsTest, friends_parcel_times_and_the_arrow_do_not_overlap)
{
    GameRun::command("login known");
    UserModel::current().setToken("friend");
    // Known overlaps: the width of the window, and the next level.
    const std::set<std::pair<int, int>> KNOWN{{720, 1079}, {720, 1126},  {720, 1361},  {1560, 92},
                                              {1560, 186}, {1560, 1079}, {1560, 1361}, {1560, 1737}};
    std::vector<std::string> faults;
    for (const auto& [width, height] : {std::pair{720, 1560}, {1560, 720}}) {
        Window::current().resize(width, height);
        for (int next = 45; next + 20 < UserModel::lastReleasedLevel();
             next += numberFromEnvironment("KELMARA_ROAD", 47)) {
            Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::START_SCREEN});
            run->play(1);
            Map::savedState.change() = {};
            UserModel::current().user()->levels.clear();
            Progress::winLevelsUpTo(next - 1);
            addFriends({next - 1, next});
            MerchantExample::startEvent(next, next % 3); // the merchant came some levels earlier
            MapMerchantModel::current().setIntroWasShown();
            Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN,
                                       {ScreensMap::MAP_SCREEN, MapInit{.mapNo = LevelsModel::current().getMap(next)}});
            for (int moments = 0; moments < 12; ++moments) {
                run->play(0.5);
                PopUpManager::current().closeAllPanels();
            }
            ASSERT_TRUE(MapScreen::shownMap());
            for (const std::string& fault : MapFaults::checkOverlaps())
                if (!KNOWN.contains({width, next}))
                    faults.push_back("at level " + std::to_string(next) + " " + fault);
        }
    }
    EXPECT_EQ(faults, std::vector<std::string>());
}

/// At the first level of a world, there is also a parcel and the button that leads back to the previous world.
TEST_F(MapOverlapsTest, the_arrow_to_a_new_world_is_not_covered)
{
    for (const auto& [won, openedParcels] : {std::pair{100, 1}, {780, 0}}) {
        Progress::winLevelsUpTo(won);
        MerchantExample::startEvent(won, openedParcels);
        MapMerchantModel::current().setIntroWasShown();
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN,
                                   {ScreensMap::MAP_SCREEN, MapInit{.mapNo = LevelsModel::current().getMap(won + 1)}});
        for (int panels = 0; panels < 8; ++panels) {
            run->play(1);
            PopUpManager::current().closeAllPanels();
        }
        Context::dispatcher().send(MapEvent::MAP_STABLE, {.levelNo = won, .isCompleted = true});
        run->play(2);
        ASSERT_TRUE(GameRun::isOnScreen("arrow")) << won;
        for (const std::string& fault : MapFaults::checkOverlaps())
            EXPECT_FALSE(fault.ends_with("of the arrow")) << "after level " << won << " " << fault;
    }
}

/// The tool that creates the maps uses the whole free area for guides, parcels and arrows.
TEST_F(MapOverlapsTest, the_free_area_of_a_map_is_not_covered_by_bars_at_the_edges_of_the_map)
{
    Progress::winLevelsUpTo(40);
    MerchantExample::startAfterWonLevels(1);
    EndGameLoopModel::current().loadData(Value::record({{"seed", 1}, {"active", true}, {"current_level", 3}}));
    for (const auto& [width, height] : {std::pair{720, 1560}, {1560, 720}, {1600, 1200}}) {
        SCOPED_TRACE(std::to_string(width) + "x" + std::to_string(height));
        openMap(width, height);
        const Map& map = *MapScreen::shownMap();
        for (const Point end : {Point{1, 1}, {-1, 1}, {1, -1}, {-1, -1}}) {
            map.sheet().scroll(end * 1e5);
            const Rect freeArea =
                map.matrixTo(&Context::stage()).boundsOf(OccupiedAreas::areaBetweenBars(map.localBounds()));
            const Point corner{end.x > 0 ? freeArea.x : freeArea.right(), end.y > 0 ? freeArea.y : freeArea.bottom()};
            constexpr double SHADOW_WIDTH = 17; // width of the shadows around buttons, which also take touches
            for (const double distance : {SHADOW_WIDTH, 40.0, 80.0, 120.0, 160.0, 200.0, 240.0})
                for (const Point offset : {Point{distance, SHADOW_WIDTH}, {SHADOW_WIDTH, distance}}) {
                    const Point position{corner.x + end.x * offset.x, corner.y + end.y * offset.y};
                    const DisplayObject* hit = Context::stage().hitTest(position);
                    EXPECT_TRUE(hit && hit->isDescendantOf(map.sheet()))
                        << (hit ? hit->name : "nothing") << " at " << position.x << "," << position.y;
                }
        }
    }
}

TEST_F(MapOverlapsTest, all_event_buttons_can_be_tapped_and_fit_between_the_bars)
{
    constexpr double MIN_BUTTON_WIDTH = 85; // stage units; narrower buttons would be hard to tap
    Progress::winLevelsUpTo(40);
    EndGameLoopModel::current().loadData(Value::record({{"seed", 1}, {"active", true}, {"current_level", 3}}));
    CrossPromotionModel::current().readGames(R"({"more_games": [{"game_name": "a"}]})");
    ExampleEvents::load();
    FriendsExample::signIn(); // these friends have also sent gifts
    for (const auto& [width, height] : {std::pair{1560, 720}, {1024, 768}, {720, 1280}}) {
        SCOPED_TRACE(std::to_string(width) + "x" + std::to_string(height));
        openMap(width, height);
        // as if the player had closed the panel of a level
        Context::dispatcher().send(MapEvent::MAP_STABLE, {.levelNo = 41, .fromStartPanel = true});
        run->play(1);
        EXPECT_TRUE(GameRun::isOnScreen("moreGamesButton"));
        const double top = MapScreen::mapTouchSheet()->viewport().y;
        for (const char* event : {"festival1", "training", "cave_reset", "sky_reset", "cart_reset"}) {
            const DisplayObject* button = GameRun::find(Context::stage(), std::string(event) + "Button");
            ASSERT_TRUE(button) << event;
            EXPECT_GE(button->bounds(Context::stage()).y, top) << event;
            EXPECT_GT(button->bounds(Context::stage()).width, MIN_BUTTON_WIDTH) << event;
        }
        EXPECT_EQ(CoverFaults::find(), std::vector<std::string>());
        const DisplayObject* arrow = GameRun::find(Context::stage(), "eglArrow");
        ASSERT_TRUE(arrow);
        const Container& screen = *arrow->parent();
        const Container* bar = GameRun::find(Context::stage(), "giftsButton")->parent();
        EXPECT_LT(screen.indexOf(*arrow), screen.indexOf(*bar)) << "the arrow must not cover the number of gifts";
    }
}

} // namespace
