// Tests the maps of all fifteen worlds with one player, who comes from world to world.
#include "DeviceRotation.h"
#include "LevelPlayer.h"
#include "MapFaults.h"
#include "Progress.h"
#include "app/Window.h"
#include "controller/AutoPopController.h"
#include "events/MapEvent.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "managers/LangManager.h"
#include "model/FriendsModel.h"
#include "model/LevelsModel.h"
#include "model/ProfileModel.h"
#include "model/WorldPlan.h"
#include "single/GameTest.h"
#include "text/TextField.h"
#include "time/Random.h"
#include "view/map/Map.h"
#include "view/map/MapCamera.h"
#include "view/map/MapCharacter.h"
#include "view/map/MapLevel.h"
#include "view/map/MapLevelPoi.h"
#include "view/map/MapLock.h"
#include "view/panels/story/StoryMobilePanel.h"
#include "view/screens/MapScreen.h"

namespace {

// Walks one player through the worlds and checks their maps, panels and story pages on the running
// game. The map tests first write the progress, then call openMap(), which returns once the map is
// at rest, and only then look at or touch it. The story tests mostly set the page in ProfileModel
// and open the story panel directly. Fatal checks inside helpers such as openMap() end only the
// helper, so tests wrap those calls in ASSERT_NO_FATAL_FAILURE.
struct WorldsTest : GameTest {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    // Counts the rotations of the whole test, so that successive calls of rotate() go through the
    // three moments in turn.
    int rotationCount = 0;

    /// Releases all levels, so that the maps show those of every world.
    void SetUp() override
    {
        GameTest::SetUp();
        Progress::setLastReleasedLevel();
    }
    void openMap(int world)
    {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = world}});
        run->play(4);
        // Panels are closed inside the condition because new ones may open while it is being
        // polled. The wait ends only when the right map takes touches and AutoPopController has no
        // events left.
        ASSERT_TRUE(player.playUntil([world] {
            PopUpManager::current().closeAllPanels();
            const Map* map = MapScreen::shownMap();
            return map && map->mapNo() == world && map->isTouchable() && !AutoPopController::current().hasEvents();
        }));
        run->play(1); // until the last panel has disappeared
    }
    void rotate()
    {
        // The moments are used in the order 0, 1, 2, 0 and so on. A test with four rotations per
        // zone begins its second zone with moment 1 (4 % 3), so over the zones each check meets
        // different moments.
        DeviceRotation::rotate(DeviceRotation::MOMENTS[rotationCount++ % 3]);
        run->play(2);
        // The camera has to follow the rotation first.
        ASSERT_TRUE(player.playUntil([] { return MapScreen::shownMap()->isTouchable(); }));
    }
    static void expectNoFaults(const std::vector<std::string>& faults)
    {
        EXPECT_TRUE(faults.empty()) << testing::PrintToString(faults);
    }
    // Sends the event, looks the panel up by the event's name and closes it again. A panel that
    // does not open is reported, but the remaining ones are still tried.
    template <class Init>
    void openAndClosePanel(EventType<OpenPanel<Init>> panel, const Init& init)
    {
        constexpr double FADE_SECONDS = 0.6;
        Context::dispatcher().send(panel, {.initObj = init});
        run->play(FADE_SECONDS);
        EXPECT_TRUE(PopUpManager::current().getPanel(panel.name)) << panel.name;
        PopUpManager::current().closeAllPanels();
        // The panel gets time to fade out, so that the next one does not open on top of it.
        run->play(FADE_SECONDS);
    }
    /// Holds a finger on a level or gate until its tooltip is open.
    void restFingerOn(const IMapControl& place)
    {
        MapScreen::shownMap()->camera().zoomMap(place.pos(), false);
        run->play(1);
        // The position on the stage is taken only after the camera has had a second to move, since
        // the move changes it.
        const Point middle = place.parent()->toGlobal(place.pos());
        Touches::current().begin(1, middle);
        run->play(1.5);
        // The finger is lifted where it was set down, so the touch is a long press and not a
        // swipe.
        Touches::current().end(1, middle);
        run->play(0.5);
        PopUpManager::current().closeAllPanels();
        run->play(0.5);
    }
    /// Taps the guide until he speaks. The first taps may have no effect.
    void letGuideSpeak()
    {
        const MapCharacter& guide = MapScreen::shownMap()->character();
        // At most 10 taps are made, which is 4 seconds of waiting. The guide may still be silent
        // afterwards, so callers have to ask isSpeaking() themselves.
        for (int taps = 0; taps < 10 && !guide.isSpeaking(); ++taps) {
            // The point is 50 units above the origin of his view and is worked out anew for each
            // tap, in case he or the camera has moved.
            const Point place = guide.view()->toGlobal({0, -50});
            const DisplayObject* hit = Context::stage().hitTest(place);
            // If something outside his parent lies in front, or nothing is hit, no tap is made,
            // because it would set off something else on the map.
            if (!hit || !hit->isDescendantOf(*guide.view()->parent()))
                return;
            player.tap(place);
            run->play(0.4);
        }
    }
    void openItemSlots(int zone)
    {
        for (const auto& [number, house] : MapScreen::shownMap()->pois())
            if (house->zone() == zone)
                house->asTutorialBubble();
        run->play(1);
    }
    /// Moves the camera to the item slots of each house, as when an item flies there, and checks that all slots are
    /// visible.
    void checkItemSlots(int zone)
    {
        const Map& map = *MapScreen::shownMap();
        for (const auto& [number, house] : map.pois())
            if (house->zone() == zone) {
                house->asTutorialBubble();
                map.camera().focusLater(house->pos(), house->itemSlotsBounds(), 0, 0.1);
                // The wait is longer than the 0.1 passed to focusLater(), and the viewport is read
                // only after it.
                run->play(0.2);
                const Rect window = map.sheet().viewport();
                // Joining the slots to the window leaves the window unchanged only if they lie
                // wholly inside it. With a window 100 wide, slots that end at 110 would make the
                // union 110 wide and fail.
                EXPECT_EQ(unite(window, map.layer().matrixTo(nullptr).boundsOf(house->itemSlotsBounds())), window)
                    << number;
            }
    }
    void openPanelsOf(int zone)
    {
        openAndClosePanel(OpenPanelEvent::GATE_UNLOCK_PANEL, GateInit{.lockNo = zone});
        openAndClosePanel(OpenPanelEvent::TREASURE_REWARD_PANEL, TreasureInit{.zone = zone, .chestLevel = 1});
        for (const LevelVO* house : LevelsModel::current().pois())
            if (house->zone == zone && house->order == 1)
                for (const auto panel : {OpenPanelEvent::POI_UNLOCK_PANEL, OpenPanelEvent::POI_START_PANEL,
                                         OpenPanelEvent::POI_COMPLETE_PANEL})
                    openAndClosePanel(panel, LevelInit{house->number});
    }
};

// The steps for a zone build on one another: the plain map in two positions of the device, then
// tooltips, then open item slots, and panels last. The map is opened once per zone and kept for
// all of them.
TEST_F(WorldsTest, everything_on_each_map_can_be_tapped_and_no_asset_is_missing)
{
    for (const auto& [zone, gate] : LevelsModel::current().locks()) {
        SCOPED_TRACE("zone " + std::to_string(zone));
        // With this progress the map shows everything in the zone: houses, gate, treasure and all levels.
        Progress::winLevelsUpTo(gate.maxLevel - 2);
        for (const LevelVO* house : LevelsModel::current().getLevelsByZone(zone, LevelVO::POI_LEVEL))
            UserModel::current().user()->levels.erase(house->number); // a house that was not won shows its sign
        ASSERT_NO_FATAL_FAILURE(openMap(gate.map));
        expectNoFaults(MapFaults::checkGuide());
        for (int held = 0; held < 2; ++held) {
            SCOPED_TRACE(AlignUtil::isLandscape() ? "landscape" : "portrait");
            expectNoFaults(MapFaults::checkMapFillsScreen());
            expectNoFaults(MapFaults::checkControlsAreTappable());
            // The rotation comes after the checks, so the first pass sees the map as it was opened
            // and the second sees it turned.
            rotate();
        }
        const Map& map = *MapScreen::shownMap();
        // The cast gives both elements the same type, which the braced list needs.
        for (const IMapControl* place : {map.node(gate.minLevel), static_cast<IMapControl*>(map.lock(zone))})
            restFingerOn(*place);
        openItemSlots(zone);
        // The controls are checked a second time because the open slots take up room on the map
        // and could cover some of them.
        expectNoFaults(MapFaults::checkControlsAreTappable());
        EXPECT_EQ(map.lock(zone)->asTutorialBubble().size(), 2u) << "a tutorial highlights the gate and its keys";
        rotate();
        checkItemSlots(zone);
        // Another turn follows before the panels, so they do not open in the position in which the
        // slots were checked.
        rotate();
        openPanelsOf(zone);
    }
}

TEST_F(WorldsTest, nothing_covers_the_next_step_after_a_victory)
{
    int speeches = 0;
    // Three places in each zone are tried: near its start, in its middle and near its gate. For
    // levels 21 to 40 these are 23, 30 and 38.
    for (const auto& [zone, gate] : LevelsModel::current().locks())
        for (const int won : {gate.minLevel + 2, (gate.minLevel + gate.maxLevel) / 2, gate.maxLevel - 2}) {
            SCOPED_TRACE(won);
            Progress::winLevelsUpTo(won);
            ASSERT_NO_FATAL_FAILURE(openMap(gate.map));
            // The event tells the map that the level has just been completed, since no level is
            // really played here.
            Context::dispatcher().send(MapEvent::MAP_STABLE, {.levelNo = won, .isCompleted = true});
            run->play(2);
            for (int held = 0; held < 2; ++held) {
                SCOPED_TRACE(AlignUtil::isLandscape() ? "landscape" : "portrait");
                letGuideSpeak();
                speeches += MapScreen::shownMap()->character().isSpeaking();
                // The check runs before and after the turn, so a speech bubble that covers the
                // next step only in its new layout is found too.
                expectNoFaults(MapFaults::checkNextStep());
                rotate();
                expectNoFaults(MapFaults::checkNextStep());
            }
        }
    // A zone adds at most 6 speeches, from 3 victories in 2 positions, so the test needs at least
    // 34 zones to pass. Without this line it would also pass if the guide never spoke.
    EXPECT_GT(speeches, 200) << "in most cases the guide must be visible and speak";
}

/// There is a friend at every level.
TEST_F(WorldsTest, no_friends_picture_covers_the_number_of_a_level)
{
    // FACE_AREA is measured in the pin's own coordinates and NUMBER_AREA in those of a level.
    constexpr Rect FACE_AREA{14, 8, 64, 70}, NUMBER_AREA{-30, -18, 60, 36};
    constexpr Point PIN_TIP_POSITION{46, 96};
    constexpr double MAX_COVERED = 0.25, BUTTON_RADIUS = 50; // radius of a level's button with its stars
    GameRun::command("login known");
    UserModel::current().setToken("friend");
    // The limit on shown friends is raised to the number of levels, as the test needs a pin at
    // each of them.
    Context::config().set("MOBILE_MAX_FRIENDS_SHOW", UserModel::lastReleasedLevel());
    const Value friends = Value::list();
    for (int level = 1; level <= UserModel::lastReleasedLevel(); ++level)
        friends.add(Value::record({{"userId", "f" + std::to_string(level)},
                                   {"username", "friend"},
                                   {"levelNums", Value::list({level})},
                                   {"highScores", Value::list({1000})}}));
    FriendsModel::current().loadGameFriends(friends);
    for (int world = 1; world <= WorldPlan::WORLD_COUNT; ++world) {
        // All levels of the world are won before its map is opened.
        Progress::winLevelsUpTo(LevelsModel::current().getMaxLevelForMap(world));
        ASSERT_NO_FATAL_FAILURE(openMap(world));
        const auto& levels = MapScreen::shownMap()->levels();
        for (const auto& [number, level] : levels) {
            const DisplayObject* pin = GameRun::find(*level, "friend");
            ASSERT_TRUE(pin) << number;
            // The pin's matrix is applied first and the level's second. This brings the face into
            // the coordinates shared by all levels, where it can be compared with their numbers.
            const Rect face = (level->matrix() * pin->matrix()).boundsOf(FACE_AREA);
            const Point tip = level->matrix() * (pin->matrix() * PIN_TIP_POSITION);
            for (const auto& [other, near] : levels) {
                // The number area measures 60 * 36 = 2160, so a face may cover less than 540 of
                // it. The level's own number is included in this check.
                EXPECT_LT(intersect(face, near->matrix().boundsOf(NUMBER_AREA)).area() / NUMBER_AREA.area(),
                          MAX_COVERED)
                    << number << "'s friend covers " << other;
                // The tip may be close to its own level, but it must be more than 50 units from
                // the centre of any other, or the friend would seem to stand there.
                EXPECT_TRUE(near == level || (tip - near->position()).length() > BUTTON_RADIUS)
                    << number << "'s friend points at " << other;
            }
        }
    }
}

TEST_F(WorldsTest, a_level_and_a_house_of_each_world_can_be_won)
{
    Random::current().seed(1); // in some deals the pairs run out before the goal is reached
    const LevelsModel& levels = LevelsModel::current();
    const std::vector<const LevelVO*> houses = levels.pois();
    for (const auto& [zone, gate] : levels.locks()) {
        // A zone is skipped if the next one is on the same map. The first call guards the second:
        // after the last zone there is no next lock, and that zone is tested.
        if (levels.getLock(zone + 1) && levels.getLock(zone + 1)->map == gate.map)
            continue; // only the last zone of each world is tested
        SCOPED_TRACE("world " + std::to_string(gate.map));
        Progress::winLevelsUpTo(gate.maxLevel - 2);
        // The result is used without a check, so each tested zone must have a house.
        const auto house = std::ranges::find_if(houses, [zone](const LevelVO* each) { return each->zone == zone; });
        // The level comes first because it is the next one after the progress set above: with a
        // maxLevel of 40, level 39 follows 38 won ones.
        for (const int level : {gate.maxLevel - 1, (*house)->number}) {
            EXPECT_TRUE(player.openLevel(level)) << level;
            EXPECT_TRUE(player.winLevel()) << level;
            EXPECT_TRUE(UserModel::current().isLevelFinished(level)) << level;
            run->play(5); // panels that open on the map
        }
    }
}

/// The story's page has a picture of its own, and the map of the new world opens behind it.
TEST_F(WorldsTest, each_new_world_begins_with_its_story_once)
{
    for (int world = 2; world <= WorldPlan::WORLD_COUNT; ++world) {
        SCOPED_TRACE("world " + std::to_string(world));
        // The progress reaches one level into the new world: with 100 levels before it, 101 are
        // won.
        Progress::winLevelsUpTo(WorldPlan::levelsBefore(world) + 1);
        // The player has to stand on the map before, because the story is expected on the way from
        // there to the new world.
        ASSERT_NO_FATAL_FAILURE(openMap(world - 1));
        Map::openWorld(world);
        run->play(4);
        const auto* story = PopUpManager::current().getPanel<StoryMobilePanel>();
        ASSERT_TRUE(story);
        EXPECT_EQ(story->currentStory(), LevelsModel::current().getStoryNo(world, 1));
        EXPECT_TRUE(AssetsManager::current().hasTexture("story" + std::to_string(story->currentStory())));
        ASSERT_TRUE(run->tap("closeButton"));
        ASSERT_TRUE(
            player.playUntil([world] { return MapScreen::shownMap() && MapScreen::shownMap()->mapNo() == world; }));

        // The same way is taken a second time with nothing reset, so only the story seen above can
        // make the difference.
        ASSERT_NO_FATAL_FAILURE(openMap(world - 1));
        Map::openWorld(world);
        run->play(4);
        EXPECT_FALSE(PopUpManager::current().getPanel<StoryMobilePanel>()) << "the player has already seen the story";
        EXPECT_EQ(MapScreen::shownMap()->mapNo(), world);
    }
}

TEST_F(WorldsTest, arrows_on_the_map_lead_to_the_worlds_before_and_after)
{
    for (int world = 2; world <= WorldPlan::WORLD_COUNT; ++world) {
        Progress::winLevelsUpTo(WorldPlan::levelsBefore(world) + 1);
        // The story of this world is marked as seen, or its panel would open on the way there, as
        // the test before expects.
        ASSERT_TRUE(ProfileModel::current().setStory(LevelsModel::current().getStoryNo(world, 1)));
        ASSERT_NO_FATAL_FAILURE(openMap(world));
        EXPECT_FALSE(run->isOnScreen("nextMapButton")) << "the next world is still closed";
        // The two steps form a round trip: from world 5 the first arrow leads to 4, and from there
        // the second leads back to 5. The order can't be changed, because the way from 5 to 6 is
        // still closed.
        for (const auto& [arrow, leadsTo] : {std::pair("previousMapButton", world - 1), {"nextMapButton", world}}) {
            // The map is fetched in each round, since the tap of the round before has replaced it.
            const Map& map = *MapScreen::shownMap();
            const DisplayObject* button = GameRun::find(map, arrow);
            ASSERT_TRUE(button) << arrow << " of " << map.mapNo();
            // The camera is centred on the arrow first, as it may lie outside the visible part of
            // the map.
            map.camera().zoomMap(button->bounds(map.layer()).center(), false);
            run->play(1);
            EXPECT_TRUE(run->tap(arrow)) << arrow << " of " << map.mapNo();
            run->play(6);
            PopUpManager::current().closeAllPanels();
            run->play(1);
            ASSERT_TRUE(MapScreen::shownMap());
            // A wrong map ends the test, because the next arrow has to be looked for on this one.
            ASSERT_EQ(MapScreen::shownMap()->mapNo(), leadsTo);
        }
    }
}

/// The page after a world's last gate is followed by the last page, a postcard, without a tap.
TEST_F(WorldsTest, the_story_of_each_world_goes_on_to_its_last_page)
{
    for (int world = 1; world <= WorldPlan::WORLD_COUNT; ++world) {
        SCOPED_TRACE("world " + std::to_string(world));
        const int postcard = WorldPlan::getWorld(world).lastStoryPage;
        // The world and the page are both set before the event, so that the panel finds them when
        // it opens.
        LevelsModel::SELECTED_MAP = world;
        ASSERT_TRUE(ProfileModel::current().setStory(postcard - 1));
        bool isRead = false;
        Context::dispatcher().send(OpenPanelEvent::STORY_PANEL,
                                   {.initObj = {.callBack = [&isRead] { isRead = true; }}});
        run->play(2);
        const auto* story = PopUpManager::current().getPanel<StoryMobilePanel>();
        ASSERT_TRUE(story);
        EXPECT_EQ(story->currentStory(), postcard - 1);
        // Nothing is tapped in these 17 seconds, so only the panel itself can turn the page.
        run->play(17);
        // The pointer is compared before it is used again: if the panel had closed meanwhile,
        // story would no longer be valid.
        ASSERT_EQ(PopUpManager::current().getPanel<StoryMobilePanel>(), story);
        EXPECT_EQ(story->currentStory(), postcard);
        EXPECT_EQ(ProfileModel::current().storyNo(), postcard) << "the next world's story was not seen yet";
        ASSERT_TRUE(run->tap("closeButton"));
        run->play(2);
        // The callback is expected after the panel was closed. It writes to isRead by reference,
        // so the panel must be finished before this round ends.
        EXPECT_TRUE(isRead);
    }
}

/// Picture and text are side by side in landscape, and one above the other in portrait.
TEST_F(WorldsTest, a_page_of_the_story_fills_the_screen)
{
    SetupMap::FIRST_RUN = false;
    ASSERT_TRUE(ProfileModel::current().setStory(1));
    Context::dispatcher().send(OpenPanelEvent::STORY_PANEL, {.initObj = {.callBack = [] {}}});
    run->play(2);
    const auto* story = PopUpManager::current().getPanel<StoryMobilePanel>();
    ASSERT_TRUE(story);
    // The sizes go back and forth between portrait and landscape in two proportions. The last
    // equals the first, which shows whether the layout finds its way back after the others.
    constexpr Point SCREEN_SIZES[] = {{540, 960}, {1024, 768}, {768, 1024}, {960, 540}, {540, 960}};
    for (const Point& screen : SCREEN_SIZES) {
        Window::current().resize(static_cast<int>(screen.x), static_cast<int>(screen.y));
        run->play(1);
        const Rect stage = AlignUtil::stageRect();
        const Rect picture = story->childByName("picture")->bounds(Context::stage());
        const auto& words = static_cast<const TextField&>(*story->childByName("txtStory"));
        // Both rectangles are brought into stage coordinates, so they can be intersected and
        // compared with the stage.
        const Rect text = words.matrixTo(&Context::stage()).boundsOf(words.textBounds());
        const Rect hidden = intersect(picture, text);
        SCOPED_TRACE(testing::PrintToString(screen.x));
        // On a stage of 540 by 960, the picture has to take up more than 171,072 of the 518,400
        // square units.
        EXPECT_GT(picture.width * picture.height, 0.33 * stage.width * stage.height);
        // A small overlap is allowed: the picture's bounds may reach over less than 15% of the
        // text's area.
        EXPECT_LT(hidden.width * hidden.height, 0.15 * text.width * text.height);
        EXPECT_TRUE(text.x >= 0 && text.y >= 0 && text.right() <= stage.width && text.bottom() <= stage.height);
    }
}

TEST_F(WorldsTest, no_page_of_the_story_is_turned_before_it_is_read)
{
    constexpr double WORDS_PER_SECOND = 3; // reading speed
    SetupMap::FIRST_RUN = false;
    for (int world = 1; world <= WorldPlan::WORLD_COUNT; ++world) {
        SCOPED_TRACE("world " + std::to_string(world));
        const int postcard = WorldPlan::getWorld(world).lastStoryPage;
        LevelsModel::SELECTED_MAP = world;
        ASSERT_TRUE(ProfileModel::current().setStory(postcard - 1));
        Context::dispatcher().send(OpenPanelEvent::STORY_PANEL, {.initObj = {.callBack = [] {}}});
        run->play(1);
        const auto* story = PopUpManager::current().getPanel<StoryMobilePanel>();
        ASSERT_TRUE(story);
        player.tap(AlignUtil::screenCenter()); // shows the whole text at once
        const std::string text =
            LangManager::current().getLang("story" + LevelsModel::current().getStoryInfo(postcard - 1));
        // The number of spaces plus one is taken as the number of words. A text with 29 spaces
        // counts as 30 words and must stay for 10 seconds.
        run->play(static_cast<double>(std::ranges::count(text, ' ') + 1) / WORDS_PER_SECOND);
        EXPECT_EQ(story->currentStory(), postcard - 1) << text;
        // The text is already complete, so unlike the tap before, this one turns the page.
        player.tap(AlignUtil::screenCenter());
        run->play(1);
        EXPECT_EQ(story->currentStory(), postcard) << "a tap turns the page";

        ASSERT_TRUE(run->tap("previousButton"));
        // Another test expects a page to turn by itself within 19 seconds, so 30 are enough to
        // show that this one stays.
        run->play(30);
        EXPECT_EQ(story->currentStory(), postcard - 1) << "a page must stay if the player has turned back to it";
        ASSERT_TRUE(run->tap("closeButton"));
        run->play(2);
    }
}

TEST_F(WorldsTest, double_taps_skip_no_page_of_the_story)
{
    SetupMap::FIRST_RUN = false;
    // From here on each player.tap() is a double tap.
    LevelPlayer::TAPS_PER_TARGET = 2;
    const WorldPlan::World world = WorldPlan::getWorld(2);
    LevelsModel::SELECTED_MAP = 2;
    for (const int page :
         {world.lastStoryPage - 2, world.lastStoryPage - 1}) { // the second of these is followed by another page
        SCOPED_TRACE(page);
        ASSERT_TRUE(ProfileModel::current().setStory(page));
        Context::dispatcher().send(OpenPanelEvent::STORY_PANEL, {.initObj = {.callBack = [] {}}});
        run->play(3); // until the loading curtain has opened
        player.tap(AlignUtil::screenCenter());
        run->play(2);
        const auto* story = PopUpManager::current().getPanel<StoryMobilePanel>();
        ASSERT_TRUE(story);
        // A single tap would complete the text and the next would turn the page. Both taps
        // together must do no more than the first.
        EXPECT_EQ(story->currentStory(), page);
        ASSERT_TRUE(run->tap("closeButton"));
        run->play(2);
    }
}

/// A short swipe must do nothing.
TEST_F(WorldsTest, a_long_swipe_turns_a_page_of_the_story)
{
    Progress::winLevelsUpTo(130);
    ASSERT_NO_FATAL_FAILURE(openMap(1));
    ASSERT_TRUE(run->tap("storyButton"));
    run->play(3); // until the loading curtain has opened
    // Moves the finger by step 8 times within 0.16 seconds and returns the page shown a second
    // later, or 0 if no story is open. A step of 20 makes a swipe of 160 units, a step of 10 one
    // of 80.
    const auto swipe = [this](double step) {
        Point finger = AlignUtil::screenCenter();
        Touches::current().begin(1, finger);
        for (int steps = 0; steps < 8; ++steps, run->play(0.02))
            Touches::current().move(1, finger = finger + Point{step, 0});
        Touches::current().end(1, finger);
        run->play(1);
        const auto* story = PopUpManager::current().getPanel<StoryMobilePanel>();
        return story ? story->currentStory() : 0;
    };
    // The calls build on one another, so their order matters: a swipe to the right goes back and
    // one to the left goes on. The pages are 1, 2, 2, 3 and 2, where the first call finds no page
    // to go back to and the third is too short.
    EXPECT_EQ(swipe(20), 1) << "this is the first page";
    EXPECT_EQ(swipe(-20), 2);
    EXPECT_EQ(swipe(-10), 2);
    EXPECT_EQ(swipe(-20), 3);
    EXPECT_EQ(swipe(20), 2);
}

} // namespace
