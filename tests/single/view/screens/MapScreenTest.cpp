/*
 * Plays on the map, on the screen of worlds and on the map of an event, and checks what taps,
 * drags, rotations and the back key do there. A test usually sets the progress of the player,
 * changes the screen by an event, closes the panels that opened by themselves, and waits before it
 * touches anything; without this order, such a panel could catch the tap. Views are found again
 * after a change of the screen, because the earlier ones belong to the screen that was left. The
 * fixture runs against a server with an ad button enabled.
 */
#include "view/screens/MapScreen.h"

#include "LevelPlayer.h"
#include "Progress.h"
#include "RandomPlayer.h"
#include "codec/Json.h"
#include "controller/AutoPopController.h"
#include "events/GameInit.h"
#include "events/MapInit.h"
#include "events/PanelEvent.h"
#include "gpu/Gpu.h"
#include "managers/LangManager.h"
#include "managers/ToolTipManager.h"
#include "model/CrossPromotionModel.h"
#include "model/DealsModel.h"
#include "model/EndGameLoopModel.h"
#include "model/HitAreasModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/ProfileModel.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "text/TextField.h"
#include "ui/Panel.h"
#include "ui/TouchSheet.h"
#include "utils/AlignUtil.h"
#include "utils/DeviceUtil.h"
#include "view/map/Map.h"
#include "view/map/MapLevel.h"
#include "view/panels/events/ExampleEvents.h"

#include <fstream>

namespace {

/// Options for a server that enables the button for ads on the map.
GameServer::Options optionsWithAds()
{
    GameServer::Options options = SERVER_OPTIONS;
    options.tableChanges = *Json::read(R"({"SERVER_ADS": {"showAds": true, "triggers": [{"name": "MapAd"}]}})");
    return options;
}

struct MapScreenTest : GameTest {
    MapScreenTest() : GameTest(optionsWithAds()) {}
    static Rect boundsWithoutShadow(const Button& button)
    {
        // The bounds of a button include its shadow, which may overlap a neighbor. A button of 100
        // by 60 at (10, 10) becomes 76 by 36 at (22, 22).
        constexpr double SHADOW_WIDTH = 12;
        const Rect bounds = button.bounds(Context::stage());
        return {bounds.x + SHADOW_WIDTH, bounds.y + SHADOW_WIDTH, bounds.width - 2 * SHADOW_WIDTH,
                bounds.height - 2 * SHADOW_WIDTH};
    }
    void openScreen(const char* screen)
    {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {screen});
        // Gives the change of the screen time to finish. Panels may have opened by then, which
        // callers close themselves where they matter.
        run->play(5);
    }
};

/// An animation on the map must not block the queue of panels after the player has left the map.
TEST_F(MapScreenTest, the_queue_is_not_paused_by_a_map_that_was_closed)
{
    AutoPopController& queue = AutoPopController::current();
    Progress::winLevelsUpTo(5);
    for (int times = 0; times < 2; ++times) {
        openScreen(ScreensMap::MAP_SCREEN);
        PopUpManager::current().closeAllPanels();
        run->play(1);
        const Map& map = *MapScreen::shownMap();
        // The callback does nothing but own the result of `pauseQueue()`. The queue stays paused
        // as long as the callback holds it, so this tests that leaving the map also gives up the
        // callback of a flight that has not ended.
        map.character().fly(map.node(1), [turn = queue.pauseQueue()] {});
        run->play(0.2);
        EXPECT_TRUE(queue.isQueuePaused());
        EXPECT_FALSE(run->tap("worldsButton"));
        openScreen(ScreensMap::WORLDS_SCREEN);
        EXPECT_FALSE(queue.hasEvents());
    }
}

TEST_F(MapScreenTest, a_tooltip_tells_guests_why_they_can_not_sign_out)
{
    openScreen(ScreensMap::MAP_SCREEN);
    PopUpManager::current().closeAllPanels();
    run->play(1);
    for (const char* button : {"settingsButton", "logOutButton"}) {
        run->tap(button);
        run->play(0.5);
    }
    const DisplayObject* button = GameRun::find(Context::stage(), "logOutButton");
    ASSERT_TRUE(button);
    const auto& answer = dynamic_cast<const Container&>(*ToolTipManager::current().getToolTip(*button));
    // A tooltip exists even while it is hidden; only being on the stage proves that it is shown.
    EXPECT_TRUE(answer.stage());
    EXPECT_EQ(dynamic_cast<const TextField&>(*answer.childAt(1)).text(),
              LangManager::current().getLang("tooltip_logOut_guest"));
}

/// Presses each button. Missing pictures make each test of the running game fail.
TEST_F(MapScreenTest, all_panels_of_the_map_have_their_pictures_before_the_first_victory)
{
    for (int orientation = 0; orientation < 2; ++orientation) {
        // Starts at 1 to enter the loop; the real number is known only when the map is shown.
        size_t buttonCount = 1;
        for (size_t index = 0; index < buttonCount; ++index) {
            // Each press starts from a newly opened map, since the one before may have opened a
            // panel or left the screen. The buttons are collected again for the same reason.
            openScreen(ScreensMap::MAP_SCREEN);
            PopUpManager::current().closeAllPanels();
            run->play(1);
            const auto buttons = RandomPlayer::tappableButtons();
            buttonCount = buttons.size();
            ASSERT_GT(buttonCount, 5u);
            LevelPlayer([this](double seconds) { run->play(seconds); }).tap(*buttons[index]);
            run->play(1);
        }
        Window::current().resize(Window::current().height(), Window::current().width());
    }
}

/// One finger touches a level, the other one each of the other tappable views in turn. Both orders are tested.
TEST_F(MapScreenTest, two_fingers_can_not_open_two_panels_at_the_same_time)
{
    // Counts what a touch has opened: panels that lock the background, and changes of the screen.
    // Other panels may appear without being counted.
    int opened = 0;
    EventSender& dispatcher = Context::dispatcher();
    dispatcher.addListener<PanelEvent>(PanelEvent::PANEL_OPENED, run->game, [&opened](const PanelEvent& event) {
        opened += event.panel->lockBackground ? 1 : 0;
    });
    dispatcher.addListener<ScreenEvent>(ScreenEvent::CHANGE_SCREEN, run->game,
                                        [&opened](const ScreenEvent&) { ++opened; });
    Progress::winLevelsUpTo(130);
    run->command("network off"); // so that no panel asks the player to sign in
    size_t viewCount = 1;
    // Two rounds per view: `index / 2` chooses the view and the remainder the order. Index 7
    // stands for view 3 with the places swapped, so that finger 0 touches that view and finger 1
    // the level.
    for (size_t index = 0; index < 2 * viewCount; ++index) {
        openScreen(ScreensMap::MAP_SCREEN);
        // Closes the panels at each check, as another one can open during the wait.
        const auto isFree = [] {
            PopUpManager::current().closeAllPanels();
            return MapScreen::shownMap()->isTouchable();
        };
        ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).playUntil(isFree));
        run->play(1);
        const auto tappableViews = RandomPlayer::tappableViews();
        viewCount = tappableViews.size();
        ASSERT_GT(viewCount, 10u);
        const DisplayObject &level = *GameRun::find(Context::stage(), "level130"), &other = *tappableViews[index / 2];
        SCOPED_TRACE(other.name + other.parent()->name);
        std::vector<Point> places{level.bounds(Context::stage()).center(), other.bounds(Context::stage()).center()};
        if (index % 2 != 0)
            std::swap(places[0], places[1]);
        for (const int thumb : {0, 1}) {
            Touches::current().begin(thumb, places[static_cast<size_t>(thumb)]);
            run->play(0.35);
        }
        // Opening the map was counted too, so the counter starts again right before the fingers
        // are lifted. No time passes between the two lifts, so the game gets both together.
        opened = 0;
        for (const int thumb : {0, 1})
            Touches::current().end(thumb, places[static_cast<size_t>(thumb)]);
        run->play(0.5);
        EXPECT_LE(opened, 1);
    }
}

/// Compares the texture memory on the map before and after the player has visited another screen.
TEST_F(MapScreenTest, screens_unload_their_textures)
{
    // Drawing a picture loads the textures to the graphics card.
    const auto drawPicture = [this] { (void)run->application.picture(); };
    const auto megabytesOnMap = [&] {
        openScreen(ScreensMap::MAP_SCREEN);
        drawPicture();
        return Gpu::current().textureBytes() / 1'000'000.;
    };
    drawPicture();
    const double before = megabytesOnMap();
    const std::pair<const char*, InitObject> screens[] = {{ScreensMap::WORLDS_SCREEN, {}},
                                                          {ScreensMap::START_SCREEN, {}},
                                                          {ScreensMap::GAME_SCREEN, GameInit{.level = 1}}};
    for (const auto& [screen, init] : screens) {
        // `openScreen` passes no init object, which the game screen needs for its level.
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {screen, init});
        run->play(8);
        drawPicture();
        // Each result is compared with the first one, so small losses add up: 0.4 megabytes lost
        // per screen would pass twice and fail at 1.2.
        EXPECT_LE(megabytesOnMap(), before + 1) << screen;
    }
}

TEST_F(MapScreenTest, buttons_do_not_overlap_on_any_screen)
{
    Progress::winLevelsUpTo(12);
    EndGameLoopModel::current().loadData(Value::record({{"seed", 1}, {"active", true}, {"current_level", 3}}));
    ExampleEvents::load();
    openScreen(ScreensMap::MAP_SCREEN);
    PopUpManager::current().closeAllPanels();
    // Loads offers that make optional buttons appear. The buttons must be present, since a missing
    // one can't overlap another; the counts below check this.
    CrossPromotionModel::current().readGames(R"({"more_games": [{"game_name": "a"}]})");
    ProfileModel::current().enableSpecialSale("8002");
    DealsModel::current().loadProgressiveSaleData(
        Value::record({{"statusFlag", true}, {"saleId", "9001"}, {"progressiveSaleCooldown", 3600}}));
    for (const auto& [width, height] : {std::pair(540, 960), {960, 540}, {570, 540}}) {
        SCOPED_TRACE(width);
        Window::current().resize(width, height);
        run->play(3);
        std::vector<std::pair<const Button*, Rect>> buttons;
        for (const Button* button : RandomPlayer::tappableButtons())
            buttons.emplace_back(button, boundsWithoutShadow(*button));
        const auto count = [&buttons](const char* name) { // number of tappable buttons with this name
            return std::ranges::count_if(buttons, [name](const auto& entry) { return entry.first->name == name; });
        };
        EXPECT_GE(count("saleButton"), 3);
        for (const char* name : {"moreGamesButton", "eglButton", "mapAdButton", "trainingButton"})
            EXPECT_EQ(count(name), 1) << name;
        const Rect adButton =
            boundsWithoutShadow(dynamic_cast<const Button&>(*GameRun::find(Context::stage(), "mapAdButton")));
        // The button lies completely on the stage if cutting it by the stage changes nothing.
        EXPECT_EQ(intersect(adButton, AlignUtil::stageRect()), adButton);
        for (const auto& [one, bounds] : buttons)
            for (const auto& [other, otherBounds] : buttons)
                EXPECT_TRUE(one == other || intersect(bounds, otherBounds).isEmpty())
                    << one->name << " " << other->name;
    }
}

TEST_F(MapScreenTest, taps_on_the_bottom_bar_do_not_reach_the_map)
{
    constexpr int GRID_STEP = 8;
    openScreen(ScreensMap::MAP_SCREEN);
    PopUpManager::current().closeAllPanels();
    run->play(1);
    const auto shape = HitAreasModel::current().getHitArea("mapBottomBar");
    for (const char* orientation : {"upright", "wide"}) {
        const Rect bar = GameRun::find(Context::stage(), "bottomBarSupport")->bounds(Context::stage());
        int places = 0, onMap = 0;
        for (int y = 0; y < shape->height(); y += GRID_STEP)
            for (int x = 0; x < shape->width(); x += GRID_STEP) {
                // A place in the shape is used as the distance from the corner of the bar, so (16,
                // 8) is tested 16 to the right of the corner and 8 below it.
                const DisplayObject* hit = Context::stage().hitTest({bar.x + x, bar.y + y});
                if (!hit || !shape->isOpaque(x, y))
                    continue;
                ++places;
                onMap += hit->isDescendantOf(*MapScreen::mapTouchSheet()) ? 1 : 0;
            }
        // Keeps the next check from passing with hardly any place examined.
        EXPECT_GT(places, 100) << orientation;
        EXPECT_EQ(onMap, 0) << orientation;
        Window::current().resize(Window::current().height(), Window::current().width());
        run->play(3);
    }
}

TEST_F(MapScreenTest, a_notch_reduces_the_height_of_the_map_only_in_portrait)
{
    // Writes the device file before `start()` so that the new game finds it. Each call starts its
    // own game, so the order in which the two sides of a comparison are evaluated does not matter.
    const auto mapTop = [this](const std::string& model, int width, int height) {
        std::ofstream(folder.path() + "/device.json") << R"({"model": ")" << model << R"("})";
        start();
        Window::current().resize(width, height);
        openScreen(ScreensMap::MAP_SCREEN);
        return MapScreen::mapTouchSheet()->viewport().y;
    };
    // In portrait the map must begin lower by the offset, in landscape at the same height.
    EXPECT_EQ(mapTop("iPhone 14", 390, 844), mapTop("any", 390, 780) + DeviceUtil::IPHONE_X_OFFSET);
    EXPECT_EQ(mapTop("iPhone 14", 844, 390), mapTop("any", 780, 390));
}

TEST_F(MapScreenTest, offers_are_translated_when_the_language_changes)
{
    Progress::winLevelsUpTo(12);
    openScreen(ScreensMap::MAP_SCREEN);
    PopUpManager::current().closeAllPanels();
    run->play(1);
    EXPECT_TRUE(run->isOnScreen("Offer"));
    UserModel::current().setLocale("de");
    run->play(0.1);
    EXPECT_TRUE(run->isOnScreen("Angebot"));
    EXPECT_FALSE(run->isOnScreen("Offer"));
}

TEST_F(MapScreenTest, the_sign_about_new_levels_is_always_shown_after_the_last_level)
{
    const int last = UserModel::lastReleasedLevel();
    Progress::winLevelsUpTo(last);
    for (int times = 0; times < 2; ++times) {
        openScreen(ScreensMap::MAP_SCREEN);
        EXPECT_TRUE(run->isOnScreen("moreLevels")) << times;
        openScreen(ScreensMap::WORLDS_SCREEN);
    }
}

TEST_F(MapScreenTest, a_tap_on_a_locked_world_shows_when_it_opens)
{
    Progress::winLevelsUpTo(30);
    openScreen(ScreensMap::WORLDS_SCREEN);
    const auto* world = dynamic_cast<const Container*>(GameRun::find(Context::stage(), "world2"));
    ASSERT_TRUE(world);
    // The tooltip belongs to the first child of the world, not to the world itself. It is looked
    // up before the tap and exists while hidden; `parent()` tells whether it is shown.
    const auto* toolTip = dynamic_cast<const Container*>(ToolTipManager::current().getToolTip(*world->childAt(0)));
    ASSERT_TRUE(toolTip);
    run->tap("world2");
    run->play(0.5);
    EXPECT_TRUE(toolTip->parent());
    EXPECT_EQ(GameRun::screenName(), ScreensMap::WORLDS_SCREEN);
    // If the last level of the first world were 40, the text would have to name 41.
    const int last = LevelsModel::current().getMaxLevelForMap(1);
    EXPECT_EQ(dynamic_cast<const TextField&>(*toolTip->childAt(1)).text(),
              "Unlocks at level " + std::to_string(last + 1));
    Point finger = world->bounds(Context::stage()).center();
    Touches::current().begin(1, finger);
    run->play(0.05);
    // Stores the new place too, so that the finger is lifted where it was moved to.
    Touches::current().move(1, finger = finger - Point{0, 100});
    run->play(0.5);
    EXPECT_FALSE(toolTip->parent()) << "the tooltip disappears when the worlds are scrolled";
    Touches::current().end(1, finger);
}

TEST_F(MapScreenTest, dragging_and_zooming_the_map_open_no_panel)
{
    constexpr int DRAG_STEPS = 8;
    constexpr double SLOW_FRAME_SECONDS =
        0.2; // seconds per frame, so that the fingers are lifted before the next frame
    constexpr Point FINGER_DISTANCE{60, 0};
    // Goes past the end of the first world so that its map has the button to another one.
    Progress::winLevelsUpTo(LevelsModel::current().getMaxLevelForMap(1) + 5);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
    run->play(8);
    PopUpManager::current().closeAllPanels();
    run->play(1);
    const auto moveFinger = [this](int finger, Point from, Point distance) {
        // The 60 units are covered in 8 steps of 7.5. They take 8 times 0.02, or 0.16 seconds,
        // which is less than one slow frame of 0.2; so the finger can be lifted before the game
        // has seen the whole drag.
        for (int step = 1; step <= DRAG_STEPS; ++step) {
            Touches::current().move(finger, from + distance * (1.0 / DRAG_STEPS * step));
            run->play(0.02);
        }
        Touches::current().end(finger, from + distance);
        run->play(0.02);
    };
    const Map& map = *MapScreen::shownMap();
    std::vector<DisplayObject*> views;
    for (const auto& [number, level] : map.levels())
        if (number % 5 == 0)
            views.push_back(level.get());
    const size_t levels = views.size();
    for (const Ref<DisplayObject>& child : map.layer().parent()->children())
        if (dynamic_cast<const Button*>(child.get()))
            views.push_back(child.get());
    ASSERT_GT(views.size(), levels) << "the map must have a button that leads to another world";
    for (const DisplayObject* view : views)
        for (const auto& [isPinch, frame] :
             {std::pair(false, 0.0), {true, 0.0}, {false, SLOW_FRAME_SECONDS}, {true, SLOW_FRAME_SECONDS}}) {
            run->application.setFrameDuration(frame);
            // Brings the view into reach first; its position on the stage is valid only after this
            // movement.
            map.sheet().autoZoom(view->bounds(map).center());
            run->play(1);
            const Point position = view->bounds(Context::stage()).center();
            // If a bar lay above the view, the touch would not reach the map and the test would
            // prove nothing.
            ASSERT_TRUE(Context::stage().hitTest(position)->isDescendantOf(map));
            Touches::current().begin(1, position);
            if (isPinch)
                Touches::current().begin(2, position + FINGER_DISTANCE);
            // Three slow frames, so that the game has noticed the fingers before they move.
            run->play(3 * SLOW_FRAME_SECONDS);
            if (isPinch) {
                // The second finger goes from 60 to 120 units away from the first, which doubles
                // their distance and so zooms the map.
                moveFinger(2, position + FINGER_DISTANCE, FINGER_DISTANCE);
                Touches::current().end(1, position);
            } else {
                moveFinger(1, position, FINGER_DISTANCE);
            }
            run->play(1);
            ASSERT_EQ(PopUpManager::current().panelsNo(), 0) << view->name << (isPinch ? " zoomed" : " dragged");
            ASSERT_EQ(MapScreen::shownMap(), &map) << view->name << (isPinch ? " zoomed" : " dragged");
        }
}

TEST_F(MapScreenTest, the_back_key_closes_the_map_of_an_event)
{
    ExampleEvents::startEvent(ExampleEvents::CAVE_ID, 3);
    LiveOpsModel::current().openEvent(ExampleEvents::CAVE_ID);
    run->play(5);
    PopUpManager::current().closeAllPanels();
    run->play(1);
    ASSERT_EQ(GameRun::screenName(), ScreensMap::LIVE_OP_MAP_SCREEN);
    // No time passes between the two presses, so the second one comes before any animation could
    // run. It must not disturb the way to the map.
    GameRun::command("back");
    GameRun::command("back");
    run->play(8);
    EXPECT_EQ(GameRun::screenName(), ScreensMap::MAP_SCREEN);
}

TEST_F(MapScreenTest, the_back_key_closes_the_worlds_screen)
{
    Progress::winLevelsUpTo(100);
    // otherwise the story of the second world opens
    ProfileModel::current().setStory(LevelsModel::current().getStoryNo(2, 1));
    openScreen(ScreensMap::WORLDS_SCREEN);
    PopUpManager::current().closeAllPanels();
    run->play(1);
    // As in the test above, the second press follows at once; the eight seconds after it leave
    // room for the change of the screen.
    GameRun::command("back");
    GameRun::command("back");
    run->play(8);
    EXPECT_EQ(ScreensManager::current().currentScreenName(), ScreensMap::MAP_SCREEN);
}

} // namespace
