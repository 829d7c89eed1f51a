// Tests what happens on the map after a level was won, and what the player can do there.
#include "view/map/MapFlow.h"

#include "CoverFaults.h"
#include "DeviceRotation.h"
#include "LevelPlayer.h"
#include "MapFaults.h"
#include "MapPlayer.h"
#include "Progress.h"
#include "app/Window.h"
#include "controller/AutoPopController.h"
#include "controller/LoadController.h"
#include "events/GameInit.h"
#include "events/MapInit.h"
#include "events/OpenAlertEvent.h"
#include "events/ScreenEvent.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "managers/ToolTipManager.h"
#include "model/DialoguesModel.h"
#include "model/FriendsModel.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "model/SubscriptionModel.h"
#include "model/TreasuresModel.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
#include "services/FunnelController.h"
#include "single/GameTest.h"
#include "touch/Touches.h"
#include "ui/TouchSheet.h"
#include "view/bars/LivesBar.h"
#include "view/components/MerchantGift.h"
#include "view/map/Map.h"
#include "view/map/MapCamera.h"
#include "view/map/MapCharacter.h"
#include "view/map/MapChest.h"
#include "view/map/MapDecor.h"
#include "view/map/MapLevel.h"
#include "view/map/MapLevelPoi.h"
#include "view/map/MapLock.h"
#include "view/map/PoiToolTip.h"
#include "view/panels/events/ExampleEvents.h"
#include "view/screens/MapScreen.h"

namespace {

// Fixture for tests that win levels or set the progress directly, open the map and then act as a
// player would. Game time only advances when a test plays it, so a state can be checked between
// two steps.
struct MapFlowTest : GameTest {
    // The lambda captures the fixture and looks up run on each call. So the same player also works
    // in tests that call kill() and start() in between.
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    static UserModel& user() { return UserModel::current(); }

    // Returns as soon as the map is shown, so the rewards of the level are usually still pending
    // and the caller has to wait for them. A failed ASSERT in here ends this helper, but not the
    // test that called it.
    void win(int level)
    {
        ASSERT_TRUE(player.openLevel(level));
        ASSERT_TRUE(player.winLevel());
        ASSERT_TRUE(player.playUntil([] { return MapScreen::shownMap(); }));
    }
    // Opens the map of a world without playing a level. Tests that need a certain progress set it
    // first, so that the map is built with it.
    void openMap(int map = 1)
    {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = map}});
        // The number is compared too, because a map that was already open would satisfy the first
        // condition before the requested one has replaced it.
        ASSERT_TRUE(player.playUntil([map] { return MapScreen::shownMap() && LevelsModel::SELECTED_MAP == map; }));
        run->play(4);
    }
    /// Tells whether the map can be touched: no panel is open, and no invisible view covers the map.
    static bool isFree()
    {
        // There may be no map at all, for example during a level. The null check therefore comes
        // before the calls on the map, and the result is false in that case.
        const Map* map = MapScreen::shownMap();
        return PopUpManager::current().panelsNo() == 0 && map && map->isTouchable() && map->sheet().enabled;
    }
    /// Closes the panels of the merchant and of the daily bonus, then tells whether the map can be touched.
    static bool isFreeOfOffers()
    {
        // Both panels are closed on each call. When this function is the condition of playUntil(),
        // an offer that opens during the wait is therefore closed at the next check, and the wait
        // goes on.
        for (const std::string_view offer :
             {OpenPanelEvent::MAP_MERCHANT_PANEL.name, OpenPanelEvent::DAILY_BONUS_PANEL.name})
            EventsMap::close(offer);
        return isFree();
    }
    // Has a longer limit than the calls that rely on the default of playUntil(). The result tells
    // whether the map became free, so a test has to assert it.
    bool waitUntilFree() { return player.playUntil(isFreeOfOffers, 40); }
    /// Signs the player in and adds friends. Each entry contains a name and the level that this friend has reached.
    static void addFriends(const std::vector<std::pair<std::string, int>>& friendLevels)
    {
        // The sign-in and the token come before the list of friends is loaded.
        GameRun::command("login known");
        UserModel::current().setToken("friend");
        // The variable is const, but add() still fills the list: const applies to this handle and
        // not to the content behind it.
        const Value friends = Value::list();
        // {"ann", 20} becomes a player with the id and name "ann", the level list [20] and the
        // scores [1000]. Tests later find the view of a friend on the map by this name, so the
        // names in one test must differ.
        for (const auto& [name, level] : friendLevels)
            friends.add(Value::record({{"userId", name},
                                       {"username", name},
                                       {"levelNums", Value::list({level})},
                                       {"highScores", Value::list({1000})}}));
        FriendsModel::current().loadGameFriends(friends);
    }
};

// Follows the coins of the second level from the victory until they are shown, with a pause in the
// background in between. Then it checks that guide, arrow and level 3 agree, and that taps on the
// arrow and on the level open the same panel.
TEST_F(MapFlowTest, rewards_appear_on_the_map_and_the_next_level_can_be_opened)
{
    win(1);
    ASSERT_TRUE(waitUntilFree());
    win(2);
    EXPECT_LT(user().shownCoins(), user().coins()) << "the coins only appear when their animation ends";
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isPanelOpen("chestsPanel"); }));
    run->play(1);
    // Taken after the chests have appeared but before one is chosen, so the coins of the level are
    // still missing in this number.
    const int shownBefore = user().shownCoins();
    run->stayInBackground(40);
    run->play(1); // by now, the game has loaded the player record again
    EXPECT_EQ(user().shownCoins(), shownBefore) << "a short absence must not end the animation of the coins";
    ASSERT_TRUE(run->tap("chest2"));
    // Waiting for the paused queue shows that the rewards have begun. waitUntilFree() doesn't look
    // at the queue, so without this step it could succeed before the first animation.
    ASSERT_TRUE(player.playUntil([] { return AutoPopController::current().isQueuePaused(); }));
    ASSERT_TRUE(waitUntilFree());
    run->play(2);
    EXPECT_EQ(user().shownCoins(), user().coins());
    const Map& map = *MapScreen::shownMap();
    EXPECT_EQ(map.currentLevel()->levelNo(), 3);
    EXPECT_NEAR(map.character().view()->x(), map.node(3)->characterPos().x, 1) << "the guide must not cover the arrow";
    const double zoom = TouchSheet::SCALE;
    const Point arrow = map.layer().childByName("arrow")->bounds(Context::stage()).center();
    // The arrow and the level are tested separately, because the arrow is a view of its own in
    // front of the map. Both positions are calculated before the first tap, so the map must not
    // move in between.
    for (const Point position : {arrow, map.node(3)->toGlobal({})}) {
        player.tap(position);
        // No time passes between the two taps, so together they form a double tap. The first one
        // must open the panel, and the pair must not change the scale that was stored above.
        player.tap(position);
        run->play(1);
        EXPECT_TRUE(EventsMap::isPanelOpen("levelStarPanel"));
        // The panel has to go before the next position is tried. Otherwise the check would find
        // the old panel, even if the second tap did nothing.
        EventsMap::close("levelStarPanel");
        run->play(1);
    }
    EXPECT_EQ(TouchSheet::SCALE, zoom) << "a double tap on a level must not zoom the map";
}

TEST_F(MapFlowTest, the_first_coins_appear_without_the_sound_of_coins)
{
    ASSERT_TRUE(player.openLevel(1));
    const int before = user().coins();
    int coinSounds = 0;
    SoundsManager::current().onPlay = [&coinSounds](const std::string& id, const auto&) {
        // The comparison yields 0 or 1, so the counter grows by one for this sound and stays the
        // same for others.
        coinSounds += id == "coinsGeneral";
    };
    // Calls winLevel() directly and not win(), so that the sounds and the shown coins are checked
    // before the test waits for the map.
    ASSERT_TRUE(player.winLevel());
    SoundsManager::current().onPlay = {};
    EXPECT_GT(user().shownCoins(), before);
    EXPECT_EQ(coinSounds, 0) << "the coins of the first level have another animation, which begins with a key";
}

// Checks both sides of the moment at which a level is opened: the claimed coins are still missing
// in the bar before it and are complete right after it.
TEST_F(MapFlowTest, opening_a_level_ends_the_animation_of_claimed_coins)
{
    Progress::winLevelsUpTo(8);
    openMap();
    ASSERT_TRUE(waitUntilFree());
    // The 60 coins are added to the account first, and the alert then announces the same amount.
    // Both numbers have to match, because the check below expects exactly 60 coins to be missing
    // in the bar.
    user().earnCoins(60);
    Context::dispatcher().send(OpenAlertEvent::AWARD_COIN_ALERT, {.initObj = {.amount = 60}});
    run->play(1);
    ASSERT_TRUE(run->tap("OK"));
    // Half a second is short enough that the coins are still on their way. If they arrived sooner,
    // the next check would fail, and the test would no longer show that the change of the screen
    // ends the animation.
    run->play(0.5);
    EXPECT_EQ(user().shownCoins(), user().coins() - 60);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::GAME_SCREEN, GameInit{.level = 9}});
    // No time is played after the event, so the bar must be complete as soon as send() returns,
    // not at the end of the screen change.
    EXPECT_EQ(user().shownCoins(), user().coins());
}

/// Signing in gives the guest another id, but he is still the same player.
TEST_F(MapFlowTest, rewards_appear_on_the_map_even_if_the_player_signs_in_first)
{
    win(1);
    ASSERT_TRUE(waitUntilFree());
    win(2);
    // The difference is what the level gave but the bar doesn't show yet. With 150 coins in the
    // account and 120 in the bar, 30 coins would have to appear later.
    const int coinsWon = user().coins() - user().shownCoins(), shownBefore = user().shownCoins();
    ASSERT_GT(coinsWon, 0);
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isPanelOpen("chestsPanel"); }));
    run->play(1);
    // Keeps a copy of the id. The comparison after the sign-in proves that the player really has a
    // new one, without which the rest of the test would say nothing.
    const std::string guest = run->userId();
    CallsMap::current().loginUser();
    run->play(3);
    ASSERT_NE(run->userId(), guest);
    EXPECT_EQ(user().shownCoins(), shownBefore);
    ASSERT_TRUE(run->tap("chest2"));
    // The bar has to show exactly the old number plus the coins won at one of the checks. If it
    // jumped straight to the larger number of the account, this wait would fail.
    ASSERT_TRUE(player.playUntil([shownBefore, coinsWon] { return user().shownCoins() == shownBefore + coinsWon; }));
    EXPECT_GT(user().coins(), shownBefore + coinsWon) << "the coins of the account are shown after that";
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isPanelOpen(OpenAlertEvent::AWARD_COIN_ALERT.name); }));
}

/// The first level is played twice, because its repetition also gives rewards.
TEST_F(MapFlowTest, all_rewards_of_the_first_level_are_counted_on_the_map)
{
    // Level 1 belongs to the same zone in both rounds, so the zone of its treasure is looked up
    // once. The map is different after each victory and is therefore fetched again inside the
    // loop.
    const int zone = LevelsModel::current().getZone(1);
    for (int wins = 1; wins <= 2; ++wins) {
        SCOPED_TRACE(wins);
        win(1);
        run->play(4); // until the loading curtain has opened
        ASSERT_TRUE(player.playUntil(
            [this] {
                if (EventsMap::isPanelOpen("chestsPanel"))
                    run->tap("chest2");
                // Tries both buttons at each check and ignores the result, because at most moments
                // neither of them is there. This gets through the reward panels without relying on
                // their order.
                for (const char* button : {"Claim", "Continue"})
                    run->tap(button);
                // An empty queue is required as well, since between two reward panels the map can
                // be free for a moment although more are waiting.
                return isFreeOfOffers() && !AutoPopController::current().hasEvents();
            },
            60));
        run->play(2);
        EXPECT_EQ(user().shownCoins(), user().coins());
        const auto* keys =
            dynamic_cast<const TextField*>(GameRun::find(*MapScreen::shownMap()->chest(zone), "txtKeys"));
        ASSERT_TRUE(keys);
        // The text has the form "3/10", and the part before the slash is compared with the number
        // of keys that the player owns. If there were no slash, substr() would return the whole
        // text.
        EXPECT_EQ(keys->text().substr(0, keys->text().find('/')), std::to_string(user().getAllKeysByZone(zone)));
    }
}

// Looks for the reports of the start and of the end of the flight. With one of them alone, a
// flight that never ends or that wasn't announced would go unnoticed.
TEST_F(MapFlowTest, the_flight_of_the_guide_after_the_first_level_is_reported)
{
    win(1);
    run->play(12);
    for (const char* step : {FunnelController::FUNNEL_AFTER_LEVEL_X_CHAR_MOVE_START,
                             FunnelController::FUNNEL_AFTER_LEVEL_X_CHAR_MOVE_FINISHED})
        EXPECT_TRUE(FunnelController::hasSentFunnel(LangManager::current().setKeywords(step, 1))) << step;
}

/// The guide, the camera and the arrow must be at the same level.
TEST_F(MapFlowTest, the_guide_is_at_the_next_level_when_the_map_opens_again)
{
    win(1);
    run->play(4);
    ASSERT_TRUE(player.playUntil([] { return isFree() && !AutoPopController::current().hasEvents(); }));
    // Goes to another map and back, so that the position of the guide has to come from the
    // progress of the player and not from the flight that this map has just shown.
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::LIVE_OP_MAP_SCREEN});
    run->play(6);
    openMap();
    const Map& map = *MapScreen::shownMap();
    EXPECT_EQ(map.currentLevel()->levelNo(), 2);
    EXPECT_NEAR(map.character().view()->x(), map.node(2)->characterPos().x, 1);
}

/// The panel of the event opens before the guide has flown to the next level, or before the tutorial about the next
/// world.
TEST_F(MapFlowTest, the_guide_is_at_the_next_level_after_the_player_has_visited_an_event)
{
    // Set before start(), as in the other tests that need tutorials, so that the game already
    // starts with this setting.
    showsTutorials = true;
    start();
    ExampleEvents::load(); // loads the events early, so that their pictures are there in time
    const int last = LevelsModel::current().getMaxLevelForMap(1);
    // Level 12 has a successor on this map, while the last level has none. The second round
    // therefore leads to the tutorial about the next world, which is checked after the loop.
    for (const int level : {12, last}) {
        SCOPED_TRACE(level);
        Progress::winLevelsUpTo(last); // also wins all houses
        // Takes back the chosen level and those after it, so that it can be won for the first
        // time. In the round of level 12, this removes 12 up to the last level, in the other round
        // just the last one. Houses have other numbers, such as 30001, and stay won.
        for (int erasedLevel = level; erasedLevel <= last; ++erasedLevel)
            user().user()->levels.erase(erasedLevel);
        openMap();
        PopUpManager::current().closeAllPanels();
        run->play(2);
        win(level);
        ASSERT_TRUE(player.playUntil([] { return PopUpManager::current().panelsNo() > 0; }));
        PopUpManager::current().closeAllPanels(); // closes the panel with the chests
        EventsMap::current().open(OpenPanelEvent::LIVE_OPS_EVENT_START_PANEL.name, "journey");
        run->play(1);
        ASSERT_TRUE(run->tap("playButton"));
        ASSERT_TRUE(player.playUntil([] { return GameRun::screenName() == ScreensMap::LIVE_OP_MAP_SCREEN; }));
        run->play(3);
        PopUpManager::current().closeAllPanels();
        run->play(1);
        ASSERT_TRUE(run->tap("closeButton"));
        ASSERT_TRUE(player.playUntil([] { return MapScreen::shownMap(); }));
        run->play(1);
        // node() returns null for a level of another world. After the last level, there is no
        // position to compare, so the check is skipped in that round.
        if (const IMapControl* next = MapScreen::shownMap()->node(level + 1))
            EXPECT_EQ(MapScreen::shownMap()->character().view()->x(), next->characterPos().x);
    }
    EXPECT_TRUE(player.playUntil([] { return TutorialsModel::isTutorialDisplayed("finish_map_11"); }));
}

// Visits several worlds and puts one friend at the last level won and one at the next level. For
// 41, these are "f40" at level 40 and "f41" at level 41, where the arrow is too.
TEST_F(MapFlowTest, friends_do_not_cover_the_number_of_their_level_or_the_arrow)
{
    for (const int next : {41, 101, 241, 781, 1191, 1540, 1591, 2340, 2540}) {
        addFriends({{"f" + std::to_string(next - 1), next - 1}, {"f" + std::to_string(next), next}});
        Progress::winLevelsUpTo(next - 1);
        openMap(LevelsModel::current().getMap(next));
        ASSERT_TRUE(player.playUntil(isFreeOfOffers));
        // Reports the last victory, which openMap() alone doesn't do, because no level was played.
        // The arrow is expected after this event.
        Context::dispatcher().send(MapEvent::MAP_STABLE, {.levelNo = next - 1, .isCompleted = true});
        run->play(3);
        const Map& map = *MapScreen::shownMap();
        EXPECT_TRUE(map.layer().childByName("arrow")) << next;
        for (const int level : {next - 1, next}) {
            if (!map.node(level))
                continue; // this level is the last one of the previous world
            auto& levelView = dynamic_cast<Container&>(*map.node(level));
            // Moves the camera to the level first, since the search for covered parts is about
            // what the player sees there.
            map.camera().zoomMap(map.node(level)->pos(), false);
            run->play(1);
            const DisplayObject* pin = GameRun::find(levelView, "f" + std::to_string(level));
            ASSERT_TRUE(pin);
            const Rect pinBounds = pin->bounds(map.layer());
            // Measures from the middle of the lower edge of the pin, the place where it points to,
            // to a level. All positions are in the coordinates of the map layer, so the zoom has
            // no influence.
            const auto distanceTo = [&](int other) {
                return (Point{pinBounds.center().x, pinBounds.bottom()} - map.node(other)->position()).length();
            };
            // The pin must be nearer to its own level than to the neighbor, otherwise it would
            // seem to belong to that one. If the neighbor is in the previous world, there is
            // nothing to compare.
            if (const int other = level == next ? next - 1 : next; map.node(other))
                EXPECT_LT(distanceTo(level), distanceTo(other)) << level;
            // The finder returns a list of texts. Comparing it with an empty list, and not just
            // asking for its size, prints the problems found when the check fails.
            EXPECT_EQ(CoverFaults::findIn(levelView), std::vector<std::string>()) << level;
        }
    }
}

TEST_F(MapFlowTest, the_tooltip_of_a_level_points_to_it_even_at_the_edge_of_the_screen)
{
    constexpr double HALF_LEVEL_WIDTH = 60, MIN_EDGE_DISTANCE = 60;
    Progress::winLevelsUpTo(2);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    int shownToolTips = 0;
    for (int level = 1; level <= 3; ++level) {
        const DisplayObject& node = *dynamic_cast<DisplayObject*>(MapScreen::shownMap()->node(level));
        const Point position = node.toGlobal({});
        // Levels closer than 60 to the left or right edge, or beyond it, can't be touched properly
        // and are left out. The count after the loop makes sure that enough levels remain.
        if (position.x < MIN_EDGE_DISTANCE || position.x > AlignUtil::STAGE_WIDTH - MIN_EDGE_DISTANCE)
            continue;
        // The finger stays down for two seconds, because the tooltip belongs to a long touch. It
        // is released after the checks, as the tooltip is examined while the level is held.
        Touches::current().begin(1, position);
        run->play(2);
        const DisplayObject* toolTip = GameRun::find(Context::stage(), "levelToolTip");
        ASSERT_TRUE(toolTip) << level;
        EXPECT_TRUE(AlignUtil::stageRect().contains(toolTip->bounds(Context::stage()).center()));
        const Rect pointer = GameRun::find(*toolTip, "pointer")->bounds(Context::stage());
        // The pointer has to be above the level horizontally, with a tolerance of half its width,
        // even if the tooltip itself was pushed inwards at the edge of the screen.
        EXPECT_NEAR(pointer.center().x, position.x, HALF_LEVEL_WIDTH) << level;
        // Y grows downwards, so a smaller value means that the pointer is above the level and not
        // hidden under the finger.
        EXPECT_LT(pointer.center().y, position.y) << level;
        Touches::current().end(1, position);
        run->play(1);
        // Releasing the finger can leave a panel open, and this one would catch the touch of the
        // next level.
        PopUpManager::current().closeAllPanels();
        run->play(1);
        ++shownToolTips;
    }
    // At least two of the three levels must have been checked. Otherwise a map that opens at an
    // unlucky position would skip them and the test would pass without a result.
    EXPECT_GT(shownToolTips, 1);
}

/// After a rotation, the map only moves to the next level if the player hasn't dragged or zoomed the map.
TEST_F(MapFlowTest, a_dragged_and_zoomed_map_keeps_its_position_after_a_rotation)
{
    constexpr int LEVEL = 130;
    Progress::winLevelsUpTo(LEVEL);
    start();
    openMap(LevelsModel::current().getMap(LEVEL));
    ASSERT_TRUE(waitUntilFree());
    ASSERT_TRUE(player.playUntil([] { return GameRun::isOnScreen("arrow"); }));
    TouchSheet& sheet = MapScreen::shownMap()->sheet();
    // The touch position is the middle of the visible part of the map, where no bar takes the
    // touch. The old center of the map is stored to prove later that the drags had an effect.
    const Point finger = sheet.viewport().center(), before = sheet.getMapPos().center;
    // Each drag moves the finger by ten steps of 30, so 300 in total, and begins at the same point
    // again. Six drags ask for 1800, more than one movement across the screen could give.
    for (int drag = 0; drag < 6; ++drag) {
        Touches::current().begin(1, finger);
        for (int step = 1; step <= 10; ++step) {
            run->play(0.02);
            Touches::current().move(1, finger + Point{30.0 * step, 0});
        }
        Touches::current().end(1, finger);
        run->play(1);
    }
    sheet.onZoom(0.2);
    const TouchSheet::MapPos chosen = sheet.getMapPos();
    // The map stops at its edges, so the distance really covered can be less than the 1800
    // requested. More than 500 is needed, or else a map that jumps back to the level could hardly
    // be told from one that stays.
    ASSERT_GT((chosen.center - before).length(), 500);
    for (const DeviceRotation::RotationMoment moment : DeviceRotation::MOMENTS) {
        DeviceRotation::rotate(moment);
        run->play(2);
        // Compares with the position chosen before the first rotation, not with the previous one.
        // Small deviations of several rotations can therefore not add up unnoticed.
        EXPECT_LT((sheet.getMapPos().center - chosen.center).length(), 5) << moment;
        EXPECT_NEAR(sheet.getMapPos().zoom, chosen.zoom, 0.01) << moment;
    }
}

TEST_F(MapFlowTest, the_tooltip_of_a_level_never_covers_the_level)
{
    constexpr int LEVEL = 40;
    Progress::winLevelsUpTo(LEVEL);
    // A wide and low window leaves little space above and below a level, which makes it hard to
    // place the tooltip.
    Window::current().resize(1560, 720);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    const Map& map = *MapScreen::shownMap();
    const DisplayObject& node = *dynamic_cast<const DisplayObject*>(map.node(LEVEL));
    for (const double height : {150, 250, 350, 450, 550}) {
        // scroll() gets the missing distance: a level at y = 500 has to move by -350 to reach 150.
        // Zoom and horizontal position stay as they are.
        map.sheet().scroll({0, height - node.toGlobal({}).y});
        run->play(1);
        const Point position = node.toGlobal({});
        // The map can't scroll beyond its edges. This makes sure that the level really is at the
        // intended height, since otherwise several rounds could test the same place.
        ASSERT_NEAR(position.y, height, 5);
        Touches::current().begin(1, position);
        run->play(2);
        const DisplayObject* toolTip = GameRun::find(Context::stage(), "levelToolTip");
        ASSERT_TRUE(toolTip) << height;
        // The point under the finger must stay free. The tooltip may be above, below or beside the
        // level, so the test doesn't demand a side.
        EXPECT_FALSE(toolTip->bounds(Context::stage()).contains(position)) << height;
        Touches::current().end(1, position);
        run->play(1);
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

TEST_F(MapFlowTest, a_tap_on_a_locked_house_shows_its_name_and_what_opens_it)
{
    constexpr int NEXT_ZONE = 2;
    Progress::winLevelsUpTo(12);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    // Takes the first house of the zone behind the gate. With 12 levels won, that zone isn't open
    // yet, which the state of the node confirms below.
    const LevelVO& house = *LevelsModel::current().getLevelsByZone(NEXT_ZONE, "poi").front();
    MapLevelPoi& node = *MapScreen::shownMap()->poi(house.number);
    ASSERT_EQ(node.state(), MapLevelPoi::State::LOCKED);
    MapScreen::shownMap()->camera().focus(house.number);
    run->play(2);
    // The tooltip is registered for the first child of the house, not for the house itself. It
    // exists before the tap, but has no parent as long as it isn't displayed.
    const DisplayObject* tooltip = ToolTipManager::current().getToolTip(*node.childAt(0));
    ASSERT_TRUE(tooltip);
    EXPECT_FALSE(tooltip->parent());
    player.tap(node.bounds(Context::stage()).center());
    run->play(0.5);
    EXPECT_TRUE(tooltip->parent());
    // The text field is the second child of the tooltip. A change of the order of its children
    // would make this cast throw, which ends the test with an error.
    const auto& text = dynamic_cast<const TextField&>(*dynamic_cast<const Container&>(*tooltip).childAt(1));
    EXPECT_EQ(text.text(),
              LangManager::current().getLang("poi" + std::to_string(house.level)) + "\nUnlocks at level 21");
}

TEST_F(MapFlowTest, the_guide_does_not_move_when_the_player_opens_the_panels_of_other_levels)
{
    Progress::winLevelsUpTo(14);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    const Map& map = *MapScreen::shownMap();
    // The area is compared exactly after each panel, so even a small step of the guide would be
    // noticed.
    const Rect boundsBefore = map.character().occupiedArea();
    for (const int level : {13, 12, 15}) {
        // tapOnMap() can fail while the level can't be reached yet. The loop tries again every
        // half second until the tap has worked.
        while (!player.tapOnMap(*map.node(level)))
            run->play(0.5);
        run->play(1);
        ASSERT_TRUE(EventsMap::isPanelOpen(OpenPanelEvent::LEVEL_START_PANEL.name)) << level;
        ASSERT_TRUE(run->tap("closeButton"));
        run->play(2);
        EXPECT_EQ(map.character().occupiedArea(), boundsBefore) << level;
        // With 14 levels won, the next level is 15. It must remain the current one, although the
        // panels of 13 and 12 were opened before it.
        EXPECT_EQ(map.currentLevel()->levelNo(), 15);
    }
}

/// The houses near the guide show their items.
TEST_F(MapFlowTest, the_speech_bubble_covers_no_items_of_houses)
{
    int bubbleCount = 0;
    // Checks 17 places, after the levels 3, 9, 15 and so on up to 99, so that houses in several
    // zones and on both sides of the guide have their turn.
    for (int won = 3; won < 100; won += 6) {
        Progress::winLevelsUpTo(won);
        openMap(LevelsModel::current().getMap(won + 1));
        ASSERT_TRUE(player.playUntil(isFreeOfOffers));
        const Map& map = *MapScreen::shownMap();
        // Only the houses in the zone of the next level get their items shown, since these are the
        // ones that the guide can stand next to. Below, the items of all houses on the map are
        // compared.
        for (const auto& [number, house] : map.pois())
            if (house->zone() == LevelsModel::current().getZone(won + 1))
                house->asTutorialBubble(); // also shows the items of the house
        run->play(1);
        // The origin of the guide is at his feet, so the tap goes 50 above it to hit his body.
        player.tap(map.character().view()->toGlobal({0, -50}));
        run->play(0.5);
        const DisplayObject* bubble = GameRun::find(Context::stage(), "dialogue");
        bubbleCount += bubble != nullptr;
        // The guide may have nothing to say. An empty rectangle then stands for the bubble, so the
        // comparison can't fail, and such a round proves nothing.
        const Rect bubbleBounds = bubble ? bubble->bounds(map.layer()) : Rect();
        for (const auto& [number, house] : map.pois())
            EXPECT_TRUE(intersect(bubbleBounds, house->itemSlotsBounds()).isEmpty()) << number << " after " << won;
    }
    // More than half of the 17 rounds must have shown a bubble, because rounds without one pass in
    // any case.
    EXPECT_GT(bubbleCount, 8);
}

/// Every new player sees the guide at level 3, near the items that the first house needs.
TEST_F(MapFlowTest, the_speech_bubble_is_near_the_head_of_the_guide_at_the_first_house)
{
    Progress::winLevelsUpTo(2);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    Map& map = *MapScreen::shownMap();
    map.pois().begin()->second->asTutorialBubble();  // also shows the items of the house
    map.camera().zoomMap(map.node(3)->pos(), false); // as after a victory
    run->play(1);
    player.tap(map.character().view()->toGlobal({0, -50}));
    run->play(0.5);
    const DisplayObject* bubble = GameRun::find(Context::stage(), "dialogue");
    ASSERT_TRUE(bubble);
    // The head is about 115 above the origin of the guide. The lower edge of the bubble may be up
    // to 50 above or below this point.
    const Point head = map.character().view()->toGlobal({0, -115});
    EXPECT_LT(std::abs(bubble->bounds(Context::stage()).bottom() - head.y), 50);
}

/// After each rotation, the arrow searches for a free position again.
TEST_F(MapFlowTest, the_arrow_does_not_flicker_if_it_keeps_its_position_after_a_rotation)
{
    Progress::winLevelsUpTo(8);
    // The flag is static and can still have the value of an earlier map, so it is set here to get
    // the behavior of a later visit.
    SetupMap::FIRST_RUN = false;
    openMap();
    const auto arrow = [] { return MapScreen::shownMap()->layer().childByName("arrow"); };
    ASSERT_TRUE(player.playUntil([&arrow] { return isFreeOfOffers() && arrow(); }));
    run->play(1);
    // A weak reference doesn't keep the arrow alive. It becomes empty if the rotation deletes the
    // arrow, even if a new one with the same name takes its place.
    const Weak<const DisplayObject> before = arrow();
    Window::current().resize(Window::current().height(), Window::current().width());
    // Just a tenth of a second passes, so an arrow that disappears and comes back later would be
    // noticed as well.
    run->play(0.1);
    EXPECT_TRUE(before);
    // The old arrow may still exist but no longer be the one on the map. So the arrow that is
    // found by its name must also be the same object.
    EXPECT_EQ(arrow(), before.get());
}

TEST_F(MapFlowTest, a_text_of_the_guide_is_not_repeated_after_a_rotation)
{
    Progress::winLevelsUpTo(33);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    const MapCharacter& guide = MapScreen::shownMap()->character();
    // Not each tap makes the guide speak, so the tap is repeated. The pause of half a second lets
    // a text begin before the next check.
    while (!guide.isSpeaking()) {
        player.tap(guide.view()->toGlobal({0, -50}));
        run->play(0.5);
    }
    // Swapping width and height is what a rotation does to the window. Calling it twice returns to
    // the first orientation.
    const auto rotate = [this] {
        Window::current().resize(Window::current().height(), Window::current().width());
        run->play(0.1);
    };
    rotate();
    EXPECT_TRUE(guide.isSpeaking()) << "the text is still visible after a rotation";
    // Waits until the text ends by itself. The second rotation then has no text to keep, so any
    // text visible after it would be a repetition.
    ASSERT_TRUE(player.playUntil([&guide] { return !guide.isSpeaking(); }, 20));
    rotate();
    EXPECT_FALSE(guide.isSpeaking());
    EXPECT_FALSE(GameRun::find(Context::stage(), "dialogue"));
}

TEST_F(MapFlowTest, a_tap_on_a_locked_gate_shows_its_keys)
{
    Progress::winLevelsUpTo(12);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    // Gate 2 is not the next one to open at this progress. The check of its state makes sure that
    // a tap can only explain the gate and not open it.
    MapLock& gate = *MapScreen::shownMap()->lock(2);
    ASSERT_EQ(gate.state(), MapLock::State::CLOSED);
    MapScreen::shownMap()->camera().zoomMap(gate.pos(), false);
    run->play(1);
    player.tap(gate.bounds(Context::stage()).center());
    run->play(0.5);
    // The tooltip is registered for the first child of the gate. The cast yields null for another
    // kind of tooltip, so the ASSERT also checks that it is the one with the keys.
    const auto* keys = dynamic_cast<const GateToolTip*>(ToolTipManager::current().getToolTip(*gate.childAt(0)));
    ASSERT_TRUE(keys);
    EXPECT_TRUE(keys->parent());
    EXPECT_TRUE(isFree()) << "no panel may open";
}

/// Tests a locked gate and a locked house at different heights, also just below the bar at the top.
TEST_F(MapFlowTest, the_tooltip_of_a_locked_gate_or_house_covers_no_bar_and_points_to_it)
{
    constexpr double HALF_GATE_WIDTH = 60;
    Progress::winLevelsUpTo(12);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    const Map& map = *MapScreen::shownMap();
    const LevelVO& house = *LevelsModel::current().getLevelsByZone(2, "poi").front();
    // Both elements of the list need the same type. node() returns the common base class, but
    // lock() returns a gate, so that pointer is converted explicitly.
    for (const IMapControl* place : {map.node(house.number), static_cast<IMapControl*>(map.lock(2))})
        for (const double height : {160, 240, 500}) {
            SCOPED_TRACE(place->name + " at " + std::to_string(height));
            const DisplayObject& button = *place->childAt(0);
            const auto center = [&button] { return button.bounds(Context::stage()).center(); };
            // Moves the center of the button to the middle of the screen at the requested height:
            // the target minus the current center is the distance to scroll.
            map.sheet().scroll(Point{AlignUtil::STAGE_WIDTH / 2, height} - center());
            run->play(1);
            player.tap(center());
            run->play(0.5);
            const DisplayObject* tip = ToolTipManager::current().getToolTip(button);
            ASSERT_TRUE(tip && tip->parent());
            // The viewport begins below the bar at the top. A tooltip whose upper edge is higher
            // than that would cover the bar, which is most likely at the height of 160.
            EXPECT_GE(tip->bounds(Context::stage()).y, map.sheet().viewport().y);
            if (const DisplayObject* pointer = GameRun::find(*tip, "pointer"))
                EXPECT_NEAR(pointer->bounds(Context::stage()).center().x, center().x, HALF_GATE_WIDTH);
            // Gives the tooltip time to disappear. If it were still visible in the next round, the
            // check of its parent would say nothing about the new tap.
            run->play(4);
        }
}

TEST_F(MapFlowTest, only_the_friend_in_front_has_a_button_to_send_a_life)
{
    addFriends({{"ann", 20}, {"ben", 20}});
    Progress::winLevelsUpTo(20);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    const auto& level = dynamic_cast<const Container&>(*MapScreen::shownMap()->node(20));
    // Counts the friends whose view contains the button. A friend whose view can't be found counts
    // as one without a button.
    const auto buttonCount = [&level] {
        return std::ranges::count_if(std::array{"ann", "ben"}, [&level](const char* name) {
            const DisplayObject* friendView = GameRun::find(level, name);
            return friendView && GameRun::find(*friendView, "sendLifeButton");
        });
    };
    EXPECT_EQ(buttonCount(), 1);
    // Which of the two friends is in front isn't fixed. The one that can be touched is taken, and
    // if this isn't Ann, it has to be Ben.
    const DisplayObject* front = GameRun::find(level, "ann");
    if (!front->isTouchable())
        front = GameRun::find(level, "ben");
    player.tap(*GameRun::find(*front, "sendLifeButton"));
    run->play(1);
    EXPECT_EQ(buttonCount(), 1) << "the friends are side by side now, and the other one can get a life";
}

/// Levels 11 and 12 have different numbers of friends, and other views such as chests are nearby.
TEST_F(MapFlowTest, friends_are_not_covered_after_they_have_moved_apart)
{
    // The picture is the part of the view that has to stay visible. Its center is at (46, 42), so
    // the points that are tested below are (22, 42), (70, 42) and (46, 18) in the coordinates of
    // each friend.
    constexpr Rect PICTURE_AREA{19, 15, 54, 54};
    constexpr double PICTURE_RADIUS = 24;
    addFriends({{"ann", 12}, {"ben", 12}, {"cem", 12}, {"dan", 11}});
    Progress::winLevelsUpTo(12);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    const Map& map = *MapScreen::shownMap();
    for (const int levelNo : {11, 12}) {
        const auto& level = dynamic_cast<const Container&>(*map.node(levelNo));
        // Brings the level to the middle of the screen, so that neither the bars nor the edges of
        // the screen influence the test of the hits.
        map.sheet().scroll(AlignUtil::screenCenter() - level.toGlobal({}));
        run->play(1);
        const auto friends = std::ranges::find_if(
            level.children(), [](const auto& child) { return dynamic_cast<const MapFriends*>(child.get()); });
        const auto& friendViews = dynamic_cast<const Container&>(**friends);
        ASSERT_EQ(friendViews.childCount(), levelNo == 12 ? 3 : 1);
        // The last child is drawn in front of the others, so it is the one that a finger would
        // touch. The tap makes the friends move apart if there are several.
        player.tap(friendViews.children().back()->toGlobal(PICTURE_AREA.center()));
        run->play(1);
        for (const auto& friendView : friendViews.children())
            for (const Point side : {Point{-PICTURE_RADIUS, 0}, {PICTURE_RADIUS, 0}, {0, -PICTURE_RADIUS}}) {
                // Asks the whole stage and not just the friends, so that a chest or another view
                // in front of the picture is found too. The point below the center isn't tested.
                const DisplayObject* hit = Context::stage().hitTest(friendView->toGlobal(PICTURE_AREA.center() + side));
                EXPECT_TRUE(hit && hit->isDescendantOf(*friendView)) << friendView->name;
            }
    }
}

/// The first house opens when its last item has arrived, as for every new player.
TEST_F(MapFlowTest, a_tap_opens_the_house_to_which_the_arrow_points)
{
    constexpr int LAST_LEVEL = 3, HOUSE = 30001;
    win(1);
    // Level 1 is won before the loop. The levels 2 and 3 then each bring a chest panel, and the
    // house can open after the last one.
    for (int level = 2; level <= LAST_LEVEL; ++level) {
        ASSERT_TRUE(waitUntilFree());
        win(level);
        ASSERT_TRUE(player.playUntil([] { return EventsMap::isPanelOpen("chestsPanel"); }));
        run->play(1);
        // At this moment, the level is won but no chest is chosen, so the map must not yet look as
        // if the item had arrived.
        EXPECT_FALSE(MapScreen::shownMap()->poi(HOUSE)->childByName("sign"))
            << "the sign would reveal which item is in the chest";
        ASSERT_TRUE(run->tap("chest2"));
        ASSERT_TRUE(player.playUntil([this] {
            for (const char* button : {"Claim", "Continue"})
                run->tap(button);
            return isFree();
        }));
    }
    run->play(5);
    const Map& map = *MapScreen::shownMap();
    // With the items complete, the house comes before level 4. The sign and the tap below are only
    // meaningful if the house really is the next step.
    ASSERT_EQ(map.flow().nextLevelNo(), HOUSE);
    EXPECT_TRUE(map.poi(HOUSE)->childByName("sign"));
    EXPECT_TRUE(MapFaults::checkNextStep().empty());
    player.tap(map.node(HOUSE)->bounds(Context::stage()).center());
    run->play(1);
    EXPECT_TRUE(EventsMap::isPanelOpen(OpenPanelEvent::POI_START_PANEL.name));
}

TEST_F(MapFlowTest, a_house_can_be_opened_while_the_guide_is_flying_to_it)
{
    AutoPopController::current().setOfferRules({}); // so that no offers open
    Progress::winLevelsUpTo(16);
    // winLevelsUpTo() also wins the houses, so the first two are taken back. The first one is then
    // played, and the second one becomes the next step.
    for (const int house : {LevelsModel::FIRST_POI_LEVEL_NO, LevelsModel::SECOND_POI_LEVEL_NO})
        user().user()->levels.erase(house);
    openMap();
    win(LevelsModel::FIRST_POI_LEVEL_NO);
    // Waits until the queue has something to show. Otherwise the next wait, which ends when the
    // queue is empty, could succeed before the rewards have begun.
    ASSERT_TRUE(player.playUntil([] { return AutoPopController::current().hasEvents(); }));
    ASSERT_TRUE(player.playUntil([this] {
        if (const Button* button = MapPlayer::mainButton())
            player.tap(*button);
        return isFree() && !AutoPopController::current().hasEvents();
    }));
    const Map& map = *MapScreen::shownMap();
    ASSERT_EQ(map.flow().nextLevelNo(), LevelsModel::SECOND_POI_LEVEL_NO);
    const Point guide = map.character().view()->position();
    run->play(0.2);
    // Proves that the guide is still on his way when the tap follows. If he had already arrived,
    // the test would only show that a waiting house opens.
    EXPECT_GT((map.character().view()->position() - guide).length(), 10) << "the guide is flying";
    player.tap(map.node(LevelsModel::SECOND_POI_LEVEL_NO)->bounds(Context::stage()).center());
    run->play(1);
    EXPECT_TRUE(EventsMap::isPanelOpen(OpenPanelEvent::POI_START_PANEL.name));
}

/// The level is played twice, because the guide only speaks after its repetition.
TEST_F(MapFlowTest, the_guide_speaks_only_when_all_animations_have_ended_and_he_is_visible)
{
    constexpr int LEVEL = 33;
    Progress::winLevelsUpTo(LEVEL - 1);
    for (int wins = 0; wins < 2; ++wins) {
        win(LEVEL);
        ASSERT_TRUE(player.playUntil([] { return EventsMap::isPanelOpen("chestsPanel"); }));
        run->play(1);
        // The first round opens "chest1" and the second one "chest2", as wins counts from 0.
        ASSERT_TRUE(run->tap("chest" + std::to_string(wins + 1)));
        ASSERT_TRUE(player.playUntil([this] {
            for (const char* button : {"Claim", "Continue"})
                run->tap(button);
            return AutoPopController::current().isQueuePaused();
        }));
    }
    Map& map = *MapScreen::shownMap();
    const MapCharacter& guide = map.character();
    // Watches the guide for 15 seconds in steps of a tenth. The camera is put back to level 1 in
    // each step, because the game may want to move it to the guide by itself.
    for (double time = 0; time < 15; time += 0.1) {
        map.camera().zoomMap(map.node(1)->pos(), false); // moves the camera away from the guide
        run->play(0.1);
        EventsMap::close(OpenPanelEvent::DAILY_BONUS_PANEL.name);
        // Gives the guide something to say while he still shows his feelings about the level. He
        // would use it at once if he didn't wait for his animations and for the camera.
        if (guide.isPlayingEndLevelEmotions())
            DialoguesModel::current().chargeDialogue(DialoguesModel::DIALOGUE_IDLE_LEVEL);
        ASSERT_FALSE(guide.isSpeaking()) << "the guide is outside the screen, " << time;
    }
    // Now the camera goes to the guide, and the text that was held back has to appear within a
    // short time.
    map.camera().zoomMap(guide.occupiedArea().center(), true);
    ASSERT_TRUE(player.playUntil([&guide] { return guide.isSpeaking(); }, 3));
    EXPECT_TRUE(isFree());
    EXPECT_EQ(user().shownCoins(), user().coins());
    // The position on the screen changes if either the guide or the camera moves. One comparison
    // after four seconds therefore covers both.
    const Point position = guide.view()->toGlobal({});
    run->play(4);
    EXPECT_LT((guide.view()->toGlobal({}) - position).length(), 1);
}

/// The sum includes the coins for new stars.
TEST_F(MapFlowTest, the_panel_after_a_level_shows_all_coins_that_it_gave)
{
    constexpr int LEVEL = 5;
    Progress::winLevelsUpTo(LEVEL - 1);
    // Stored before the level starts, so that the difference at the end contains each coin that
    // the level gave, including those from the chest.
    const int before = user().coins();
    win(LEVEL);
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isPanelOpen("chestsPanel"); }));
    run->play(1);
    ASSERT_TRUE(run->tap("chest1"));
    ASSERT_TRUE(player.playUntil([this] {
        run->tap("Claim");
        return EventsMap::isPanelOpen("levelEndPanel");
    }));
    // The panel shows the coins of the level and those for stars in two separate fields. Their sum
    // is compared with the account, so neither may be missing or counted in both.
    int coinSum = 0;
    for (const char* sum : {"txtCoins", "txtStarsPrize"}) {
        const auto* text = dynamic_cast<const TextField*>(GameRun::find(Context::stage(), sum));
        ASSERT_TRUE(text) << sum;
        coinSum += std::stoi(text->text());
    }
    EXPECT_EQ(coinSum, user().coins() - before);
}

/// The items of this house are shown high above it, and a window in landscape has little space.
TEST_F(MapFlowTest, a_house_and_its_items_are_visible_when_an_item_arrives)
{
    constexpr int LEVEL = 103;
    Window::current().resize(1280, 800);
    Progress::winLevelsUpTo(LEVEL - 1);
    win(LEVEL);
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isPanelOpen("chestsPanel"); }));
    run->play(1);
    ASSERT_TRUE(run->tap("chest1"));
    // Searches the layer of the map anew on each call and returns null if no items are shown. The
    // return type is written out, because the two return statements have different types.
    const auto itemsView = []() -> const DisplayObject* {
        for (const Ref<DisplayObject>& child : MapScreen::shownMap()->layer().children())
            if (dynamic_cast<const PoiToolTip*>(child.get()))
                return child.get();
        return nullptr;
    };
    ASSERT_TRUE(player.playUntil([&] {
        for (const char* button : {"Claim", "Continue"})
            run->tap(button);
        return itemsView() != nullptr;
    }));
    const Rect window = MapScreen::mapTouchSheet()->viewport();
    // The union of two rectangles equals the first one exactly if the second one lies inside it.
    // So this waits until the items are completely within the visible part of the map.
    EXPECT_TRUE(player.playUntil(
        [&] { return itemsView() && unite(window, itemsView()->bounds(Context::stage())) == window; }));
}

/// Counts the items from the first chest and from bought chests. In one case, the player record is loaded again in
/// between.
TEST_F(MapFlowTest, the_keys_of_all_chests_are_counted_on_the_map)
{
    for (const bool isReloaded : {false, true}) {
        SCOPED_TRACE(isReloaded ? "player record loaded again" : "without a new player record");
        // Each round has a level of its own, because it needs a first victory. The zone is derived
        // from that level, since the keys are counted for each zone.
        const int level = isReloaded ? 14 : 13, zone = LevelsModel::current().getZone(level);
        Progress::winLevelsUpTo(level - 1);
        const int before = user().getAllKeysByZone(zone);
        win(level);
        ASSERT_TRUE(player.playUntil([] { return EventsMap::isPanelOpen("chestsPanel"); }));
        run->play(1);
        ASSERT_TRUE(run->tap("chest1"));
        run->play(7);
        ASSERT_TRUE(run->tap("chest2"));
        run->play(1);
        // The second chest was opened one second before, so its key is still being shown when the
        // new record is requested. This is when a key could be counted twice or not at all.
        if (isReloaded)
            LoadController::current().loadInitEndpoint();
        run->play(7);
        run->tap("Claim");
        ASSERT_TRUE(player.playUntil([] { return EventsMap::isPanelOpen("levelEndPanel"); }));
        run->play(2);
        ASSERT_TRUE(run->tap("Continue"));
        ASSERT_TRUE(player.playUntil(isFreeOfOffers));
        run->play(2);
        const auto* keys =
            dynamic_cast<const TextField*>(GameRun::find(*MapScreen::shownMap()->chest(zone), "txtKeys"));
        ASSERT_TRUE(keys);
        // Two chests were opened, so the number grows by two: with 5 keys before, the player has
        // 7, and the treasure on the map must show "7/" and its target.
        EXPECT_EQ(user().getAllKeysByZone(zone), before + 2);
        EXPECT_EQ(keys->text().substr(0, keys->text().find('/')), std::to_string(before + 2));
    }
}

TEST_F(MapFlowTest, coins_fly_to_the_bar_even_if_the_device_is_rotated_meanwhile)
{
    win(1);
    ASSERT_TRUE(waitUntilFree());
    win(2);
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isPanelOpen("chestsPanel"); }));
    run->play(1);
    ASSERT_TRUE(run->tap("chest2"));
    // Looks for the view on each call, since it disappears at the end of the animation. A stored
    // pointer would then no longer be valid.
    const auto flyingCoins = [] { return GameRun::find(Context::stage(), "flyingCoins"); };
    ASSERT_TRUE(player.playUntil([&flyingCoins] { return flyingCoins() != nullptr; }));
    run->play(0.5);
    Window::current().resize(Window::current().height(), Window::current().width());
    run->play(0.1);
    ASSERT_TRUE(flyingCoins());
    const auto centerOf = [](const char* symbol) {
        return GameRun::find(Context::stage(), symbol)->bounds(Context::stage()).center();
    };
    // Compares the origin of the animation, not the single coins, with the symbol in the bar. This
    // origin is their target, so it has to follow the bar to its new place.
    EXPECT_LT((flyingCoins()->toGlobal({}) - centerOf("coinsSymbol")).length(), 1);
    // The position for flying lives is kept separately from the symbol, so it is checked here as
    // well, although no life flies in this test.
    EXPECT_LT((LivesBar::iconPosition() - centerOf("lifeSymbol")).length(), 1);
    run->play(3);
    EXPECT_EQ(user().shownCoins(), user().coins());
    EXPECT_FALSE(flyingCoins()) << "the view of the animation must be deleted";
}

TEST_F(MapFlowTest, coins_are_not_lost_if_the_game_is_killed_during_their_animation)
{
    win(1);
    win(2);
    const int coins = user().coins();
    // The game stops right after the second victory, without waiting for the rewards. After the
    // restart, no animation is left that could add the coins to the bar, so they must be there
    // from the beginning.
    kill();
    start();
    EXPECT_EQ(user().coins(), coins);
    EXPECT_EQ(user().shownCoins(), coins);
}

TEST_F(MapFlowTest, a_daily_gift_that_arrived_during_a_level_is_shown_on_the_map)
{
    Progress::winLevelsUpTo(20);
    SubscriptionModel& subscription = SubscriptionModel::current();
    ASSERT_TRUE(player.openLevel(21));
    // Two gifts and no waiting time mean that a gift is due. The second record has one gift less
    // and a new waiting time, so the step from 2 to 1 is the arrival of a gift.
    subscription.setActive(Value::record({{"expire", 500'000}, {"cooldown", 0}, {"gifts", 2}}));
    run->play(0.1);
    // as if the server had sent the subscription again
    subscription.setActive(Value::record({{"expire", 500'000}, {"cooldown", 80'000}, {"gifts", 1}}));
    // Confirms that the gift waits to be shown while the level is still running, which is the
    // situation that this test is about.
    ASSERT_TRUE(subscription.showAwarding);
    // otherwise the server would correct the subscription, which only exists in this test
    run->command("network off");
    ASSERT_TRUE(player.winLevel());
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isPanelOpen("chestsPanel"); }));
    // Closes the chests without choosing one, as the gift and not the reward of the level is
    // tested.
    PopUpManager::current().closeAllPanels();
    // The flag is cleared when the map presents the gift, so the wait covers the whole way until
    // then and needs a longer limit.
    ASSERT_TRUE(player.playUntil([&] { return !subscription.showAwarding; }, 40));
    ASSERT_TRUE(waitUntilFree());
    run->play(5);
    EXPECT_EQ(user().shownCoins(), user().coins());
    // After the gift, no life may remain that waits for an animation. Otherwise the bar would keep
    // showing too few of them.
    EXPECT_FALSE(LivesModel::current().hasLivesToLand());
}

/// For example, the gate may already be open when a key arrives.
TEST_F(MapFlowTest, the_animation_of_an_unneeded_item_ends_immediately)
{
    Progress::winLevelsUpTo(8);
    openMap();
    Map& map = *MapScreen::shownMap();
    // The list names the base class, because a gate and a house are different types and the
    // compiler couldn't derive a common one.
    for (IMapControl* place :
         std::initializer_list<IMapControl*>{map.currentLock(), map.poi(LevelsModel::SECOND_POI_LEVEL_NO)}) {
        ASSERT_TRUE(place);
        bool hasEnded = false;
        // The reference keeps the icon object alive, so that the test can still ask whether the
        // game has disposed of it after the animation.
        const Ref<DisplayObject> icon = map.layer().addChild(make<Quad>(10, 10, 0));
        // The item "99" isn't one that these places ask for. The callback must still come, because
        // whoever waits for the end of the animation would otherwise be stuck.
        place->startItemsFlying(icon, "99", 1, 0.1, [&hasEnded](bool) { hasEnded = true; });
        run->play(1);
        EXPECT_TRUE(hasEnded && icon->isDisposed());
    }
}

/// The flying key fades in where the map already shows a key. Only then is the old one deleted.
TEST_F(MapFlowTest, keys_start_flying_at_their_visible_position)
{
    Progress::winLevelsUpTo(13);
    openMap();
    const Map& map = *MapScreen::shownMap();
    const Ref<Image> key = map.layer().addChild(make<Image>(AssetsManager::current().getTexture("mapChestKey")));
    key->setScale(0.5);
    // The pivot is moved to the middle, so the comparison of the bounds also covers an image that
    // isn't placed by its upper left corner.
    AlignUtil::pivotCenter(key.get());
    const Rect boundsBefore = key->bounds();
    map.chest(LevelsModel::current().getZone(14))->startItemsFlying(key, "", 1, 0.5, {});
    // A new child is added at the end of the layer, in front of the others. It has to begin with
    // the size and position of the old key, or the key would seem to jump.
    EXPECT_EQ(map.layer().childAt(map.layer().childCount() - 1)->bounds(), boundsBefore);
    // Right after the start, both keys exist. The old one may only go when the new one can be
    // seen, so it is still there now and gone after 0.2 seconds.
    EXPECT_FALSE(key->isDisposed());
    run->play(0.2);
    EXPECT_TRUE(key->isDisposed());
}

/// A new player record can arrive while other rewards of the level are still flying.
TEST_F(MapFlowTest, keys_in_a_treasure_stay_counted_after_a_new_player_record)
{
    Progress::winLevelsUpTo(13);
    openMap();
    win(14);
    const int zone = LevelsModel::current().getZone(14);
    const auto areAllCounted = [zone] {
        const MapChest& chest = *MapScreen::shownMap()->chest(zone);
        const auto* count = dynamic_cast<const TextField*>(GameRun::find(chest, "txtKeys"));
        // The slash is part of the comparison, so that 1 key doesn't match a text such as "12/20".
        return count && count->text().starts_with(std::to_string(user().getAllKeysByZone(zone)) + "/");
    };
    // The key of the level just won is still missing here. Without this check, the wait below
    // could end at once and the test would cover no flight.
    ASSERT_FALSE(areAllCounted());
    ASSERT_TRUE(player.playUntil([&] {
        if (const Button* button = MapPlayer::mainButton())
            player.tap(*button);
        return areAllCounted();
    }));
    // Reports a new record after the key has arrived but perhaps before the other rewards have.
    // The treasure must not fall back to the smaller number.
    Context::dispatcher().send(UserEvent::USER_LOADED);
    run->play(1);
    EXPECT_TRUE(areAllCounted());
}

/// The parameter is the number of levels after which the merchant comes. Then the player wins two more.
struct ParcelTimesTest : MapFlowTest, testing::WithParamInterface<int> {
    // Builds the progress with calls to the server and starts the game again, so that it loads
    // this progress as for a returning player. Then it wins the two levels after the given number
    // and closes the panels that follow.
    void SetUp() override
    {
        MapFlowTest::SetUp();
        const int levelsBefore = GetParam();
        for (int level = 1; level <= levelsBefore; ++level)
            CallsMap::current().saveUserData({.levelNo = level, .score = 500, .stars = 1});
        // Adds the first house of each zone before the one that the player reaches, together with
        // its key. Without them, the gates between the zones would still be waiting for keys.
        for (const LevelVO* house : LevelsModel::current().pois())
            if (house->order == 1 && house->zone < LevelsModel::current().getZone(levelsBefore + 2)) {
                CallsMap::current().saveUserData({.levelNo = house->number, .score = 500, .stars = 1});
                ItemsModel::current().addItem(ItemsModel::KEY, 1, std::to_string(house->level));
            }
        run->play(1);
        start();
        AutoPopController::current().setOfferRules({}); // so that no offers open
        ASSERT_TRUE(run->tap("Just play"));
        MapPlayer panelReader([this](double seconds) { run->play(seconds); });
        const auto closePanels = [&] {
            run->play(5); // waits for the loading curtain and the panels after it
            return player.playUntil(
                [&panelReader] {
                    // The reader only acts when a panel is open, so it doesn't tap the map itself
                    // and can't start a level by accident.
                    if (PopUpManager::current().panelsNo() > 0)
                        panelReader.step();
                    return isFree();
                },
                60);
        };
        // With the parameter 281, these are the levels 282 and 283. The panels are closed before
        // each of them, because they would cover the map.
        for (const int level : {levelsBefore + 1, levelsBefore + 2}) {
            ASSERT_TRUE(closePanels());
            win(level);
        }
        ASSERT_TRUE(closePanels());
        run->play(2);
    }
    // Collects the places of the buttons on the parcels, which show the times. They are measured
    // in the layer of the map, so a movement of the camera doesn't change them.
    static std::vector<Rect> timeBounds()
    {
        std::vector<Rect> places;
        const Map& map = *MapScreen::shownMap();
        for (const auto& [number, level] : map.levels())
            if (const auto* parcel = dynamic_cast<const MerchantGift*>(level->childAt(0)))
                for (const Ref<DisplayObject>& part : parcel->children())
                    if (dynamic_cast<const Button*>(part.get()))
                        places.push_back(part->bounds(map.layer()));
        return places;
    }
};

/// Items of a house are visible near the parcels.
TEST_P(ParcelTimesTest, the_times_of_parcels_do_not_overlap_with_the_items_of_a_house)
{
    const std::vector<Rect> before = timeBounds();
    // Checks that all three parcels with their times are on the map. If they were missing, the
    // loop below would compare nothing.
    EXPECT_EQ(before.size(), 3u);
    Map& map = *MapScreen::shownMap();
    for (const Ref<DisplayObject>& child : map.layer().children())
        if (dynamic_cast<const PoiToolTip*>(child.get()))
            for (const Rect& time : before)
                EXPECT_TRUE(intersect(time, child->bounds(map.layer())).isEmpty());
    // Updates the map as after a new record. The parcels must find the same places again and not
    // wander with each update.
    map.update(false);
    EXPECT_EQ(timeBounds(), before);
}

// The numbers lead to different parts of the map: after 281, 365 and 413 levels won, the player
// also wins 282 and 283, 366 and 367, or 414 and 415.
INSTANTIATE_TEST_SUITE_P(After, ParcelTimesTest, testing::Values(281, 365, 413));

TEST_F(MapFlowTest, a_tap_opens_a_gate_even_if_its_keys_are_shown_in_front_of_it)
{
    Progress::winLevelsUpTo(8);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    Map& map = *MapScreen::shownMap();
    MapLock& gate = *map.currentLock();
    map.camera().zoomMap(gate.pos(), false);
    // Counts the views with keys in the layer of the map. Zero, one or several are possible, so
    // the number also shows whether an old view was left behind.
    const auto keys = [&map] {
        return std::ranges::count_if(map.layer().children(), [](const auto& child) {
            return dynamic_cast<const GateToolTip*>(child.get()) != nullptr;
        });
    };
    gate.startItemsFlying(map.layer().addChild(make<Quad>(10, 10, 0)), "99", 1, 0.1, {});
    run->play(2);
    // Ends the flight explicitly, after which exactly one view with keys has to stay in front of
    // the gate.
    gate.finishItemsFlying();
    ASSERT_EQ(keys(), 1);
    // The point is 20 above the position of the gate, where the keys cover it. The tap has to go
    // through to the gate or be passed on by the keys.
    player.tap(map.layer().toGlobal(gate.pos() - Point{0, 20}));
    run->play(1);
    EXPECT_TRUE(EventsMap::isPanelOpen(OpenPanelEvent::GATE_UNLOCK_PANEL.name));
    EXPECT_EQ(keys(), 0);
}

/// The gate must open before the story or a panel appears. The decoration behind the gate gets its colors at the same
/// time.
TEST_F(MapFlowTest, the_last_key_fits_its_slot_and_the_opening_of_the_gate_is_visible)
{
    constexpr double SLOT_SIZE = 70;
    // Saves the levels one by one instead of calling winLevelsUpTo(), which would also win the
    // third house. That house has to stay open, since its victory brings the last key.
    for (int level = 1; level <= LevelsModel::LAST_LEVEL_BEFORE_FIRST_GATE; ++level)
        user().saveUserScore(GameModel::END_SUCCESS, {.levelNo = level, .score = 500, .stars = 1});
    for (const int house : {LevelsModel::FIRST_POI_LEVEL_NO, LevelsModel::SECOND_POI_LEVEL_NO})
        user().saveUserScore(GameModel::END_SUCCESS, {.levelNo = house, .score = 500, .stars = 1});
    openMap();
    win(LevelsModel::THIRD_POI_LEVEL_NO);
    const Map& map = *MapScreen::shownMap();
    const Ref<Texture> key = AssetsManager::current().getTexture("items/key3");
    double keyWidth = 0;
    int gateSounds = 0;
    SoundsManager::current().onPlay = [&](const std::string& id, const auto&) {
        // Counts the sound only while the panel of the gate is closed. A gate that opens behind
        // the panel is thus not counted, and the player wouldn't see it either.
        gateSounds += id == "unlockGate" && !EventsMap::isPanelOpen(OpenPanelEvent::GATE_UNLOCK_PANEL.name);
    };
    // The decoration of zone 2 is grey as long as it has a filter. One grey piece is enough for
    // the result to be true.
    const auto isLandGrey = [&map] {
        return std::ranges::any_of(map.layer().children(), [](const Ref<DisplayObject>& child) {
            const auto* land = dynamic_cast<const MapDecor*>(child.get());
            return land && land->zone() == 2 && land->filter();
        });
    };
    ASSERT_TRUE(player.playUntil(
        [&] {
            // Checked at each step of the wait, so the land must not get its colors before the
            // gate opens.
            EXPECT_TRUE(isLandGrey());
            if (const Button* button = MapPlayer::mainButton())
                player.tap(*button);
            // Remembers the width of the flying key at each check. The last value before the gate
            // opens is its size when it arrives at the slot.
            for (const Ref<DisplayObject>& child : map.layer().children())
                if (const auto* image = dynamic_cast<const Image*>(child.get()); image && image->texture() == key)
                    keyWidth = image->width();
            return map.lock(1)->isOpened();
        },
        60));
    // A fifth of 70 is 14, so a key between 56 and 84 wide is accepted.
    EXPECT_NEAR(keyWidth, SLOT_SIZE, SLOT_SIZE / 5);
    EXPECT_EQ(gateSounds, 0) << "the modal background of the panel is still visible";
    // Follows the order of the steps: after half a second, the sound has come and the colors are
    // still incomplete, and after a full second, they are complete.
    run->play(0.5);
    EXPECT_EQ(gateSounds, 1) << "the gate opens with a sound";
    EXPECT_TRUE(isLandGrey()) << "the colors are still fading in";
    SoundsManager::current().onPlay = {};
    run->play(0.5);
    EXPECT_FALSE(isLandGrey());
    EXPECT_TRUE(PopUpManager::current().panelsNo() == 0 && !ScreensManager::current().isChanging());
}

TEST_F(MapFlowTest, the_next_treasure_falls_from_above_to_the_position_of_the_last_one)
{
    Progress::winLevelsUpTo(8);
    openMap();
    MapChest& chest = *MapScreen::shownMap()->chest(1);
    // The treasure and the view inside it have separate positions. Only the view falls, while the
    // treasure itself must stay at its place on the map.
    const Point ground = chest.position(), place = chest.chestView()->position();
    bool hasEnded = false;
    chest.startNextLevel([&hasEnded] { hasEnded = true; });
    run->play(0.6);
    EXPECT_TRUE(chest.isVisible());
    EXPECT_EQ(chest.position(), ground);
    // Y grows downwards, so the chest is more than 100 above its final place at this time.
    EXPECT_LT(chest.chestView()->y(), place.y - 100);
    // An update in the middle of the fall must neither stop the animation nor leave the chest at a
    // wrong place. Its callback must still be called.
    MapScreen::shownMap()->update(false); // as after a new player record
    run->play(5);
    EXPECT_TRUE(hasEnded);
    EXPECT_EQ(chest.chestView()->position(), place);
}

TEST_F(MapFlowTest, a_full_treasure_can_be_opened_once_even_after_a_restart)
{
    Progress::winLevelsUpTo(8);
    const TreasuresModel& treasures = TreasuresModel::current();
    // This is a copy, so its number of keys and its level can still be used after the restart.
    const ZoneTreasureLevelVO chest = *treasures.getTreasureByZoneAndKeys(1, user().getAllKeysByZone(1));
    const std::string item = LevelsModel::current().getLevel(1)->items.front().front().text();
    // Each key is collected with the number of another level, beginning after those already won,
    // until the treasure is full. If 8 of 10 keys were there, the levels 9 and 10 would add the
    // rest.
    for (int level = 9; user().getAllKeysByZone(1) < chest.keys; ++level)
        treasures.collectItem(item, level);
    ASSERT_EQ(treasures.zonesWithFullTreasure(), std::vector{1});
    run->play(0.1);
    kill();
    start();
    ASSERT_EQ(treasures.current().zonesWithFullTreasure(), std::vector{1})
        << "a restart must not lose the full treasure";
    // The first call gives the reward and returns true. The second one must return false, so that
    // the same treasure can't be claimed twice.
    EXPECT_TRUE(TreasuresModel::current().reward(1, chest.level));
    EXPECT_FALSE(TreasuresModel::current().reward(1, chest.level));
    EXPECT_TRUE(TreasuresModel::current().zonesWithFullTreasure().empty());
}

/// The player taps the next level while the camera moves to the treasure.
TEST_F(MapFlowTest, a_full_treasure_opens_before_the_player_can_open_a_level)
{
    constexpr int LEVEL = 30;
    Progress::winLevelsUpTo(LEVEL);
    AutoPopController::current().setOfferRules({}); // so that no offers open
    openMap();
    ASSERT_TRUE(waitUntilFree());
    const TreasuresModel& treasures = TreasuresModel::current();
    // Collects the items of the following levels without playing them, until the first treasure is
    // full.
    for (int level = LEVEL + 1; treasures.zonesWithFullTreasure().empty(); ++level)
        for (const auto& item : LevelsModel::current().getLevel(level)->items)
            treasures.collectItem(item.front().text(), level);
    const Map& map = *MapScreen::shownMap();
    map.camera().zoomMap(map.node(1)->pos(), false);
    run->play(1);
    // The camera must have a way to go, because the test is about taps during its movement. If the
    // treasure were already visible, the panel would open without that phase.
    ASSERT_TRUE(map.sheet().haveToMove(map.chest(treasures.zonesWithFullTreasure().front())->pos()));
    Context::dispatcher().send(MapEvent::CHECK_AWARD_CHEST);
    ASSERT_TRUE(player.playUntil([&] {
        // Taps at each check without letting time pass for the tap, so that there is hardly a
        // moment at which a level could be opened unnoticed. The position is calculated anew, as
        // the camera moves.
        player.tapImmediately(map.node(LEVEL + 1)->toGlobal({}));
        return PopUpManager::current().panelsNo() > 0;
    }));
    EXPECT_TRUE(EventsMap::isPanelOpen(OpenPanelEvent::TREASURE_REWARD_PANEL.name));
    run->play(2);
    // The map is blocked during the movement. It has to be released afterwards, or the player
    // would be stuck once the panel is closed.
    EXPECT_TRUE(map.isTouchable());
}

/// If the guide leaves the screen, the treasure opens before he arrives.
TEST_F(MapFlowTest, a_full_treasure_opens_after_the_visible_part_of_the_guides_flight)
{
    constexpr int LEVEL = 30;
    Progress::winLevelsUpTo(LEVEL);
    AutoPopController& queue = AutoPopController::current();
    queue.setOfferRules({}); // so that no offers open
    openMap();
    ASSERT_TRUE(waitUntilFree());
    const Map& map = *MapScreen::shownMap();
    const IMapControl& next = *map.node(LEVEL + 1);
    TreasuresModel& treasures = TreasuresModel::current();
    for (int level = LEVEL + 1; treasures.zonesWithFullTreasure().empty(); ++level)
        for (const auto& item : LevelsModel::current().getLevel(level)->items)
            treasures.collectItem(item.front().text(), level);
    // Puts the guide back to level 28, scrolls so that level 31 is at the given distance from the
    // middle of the screen, and starts a flight. The result is the time for which the queue stays
    // paused, at most about 5 seconds.
    const auto measureDelay = [&](Point offset) {
        map.character().toControl(map.node(LEVEL - 2));
        map.sheet().scroll(AlignUtil::screenCenter() + offset - next.toGlobal({}));
        Context::dispatcher().send(MapEvent::MAP_CHARACTER,
                                   {LEVEL, true, MapCharacterInit::FLY, MapCharacterInit::CALLBACK_AT_ANIMATION_START});
        double seconds = 0;
        for (; queue.isQueuePaused() && seconds < 5; seconds += 0.1)
            run->play(0.1);
        // Lets the flight and the panel come to an end before the next measurement puts the guide
        // back.
        run->play(3);
        return seconds;
    };
    // The guide stands beside the level, to the right or to the left. The sign tells the side, so
    // that the next measurement can push him across the nearer edge.
    const double side = next.characterPos().x > next.pos().x ? 1 : -1;
    EXPECT_GT(measureDelay({}), 1.5);
    // The level itself is 5 inside the edge of the screen, and the guide lands beyond it. So the
    // wait is shorter than for a flight that is visible to its end.
    EXPECT_LT(measureDelay({side * (AlignUtil::STAGE_WIDTH / 2 - 5), 0}), 1.5) << "the guide lands outside the screen";
    // Two screen heights away, the flight can't be seen at its destination, and the queue must
    // continue almost at once.
    EXPECT_LT(measureDelay({0, 2 * AlignUtil::STAGE_HEIGHT}), 0.3);
}

TEST_F(MapFlowTest, no_panel_opens_automatically_above_a_level_that_has_just_started)
{
    Progress::winLevelsUpTo(8);
    const std::string item = LevelsModel::current().getLevel(1)->items.front().front().text();
    for (int level = 9; TreasuresModel::current().zonesWithFullTreasure().empty(); ++level)
        TreasuresModel::current().collectItem(item, level);
    // Loads the pictures of the panels in advance. Otherwise the loading could delay a panel, and
    // the moments chosen below would miss it.
    run->loadPanelAssets();
    // The level is opened at different times after the queue has started, from the same moment up
    // to 1.2 seconds later. This covers the phases before, during and after the movement to the
    // treasure.
    for (const double seconds : {0.0, 0.3, 0.6, 0.9, 1.2}) {
        SCOPED_TRACE(seconds);
        openMap();
        PopUpManager::current().closeAllPanels();
        run->play(1);
        AutoPopController::current().showAutoPopElements();
        run->play(seconds);
        ASSERT_TRUE(player.openLevel(3));
        EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
    }
}

TEST_F(MapFlowTest, the_map_can_be_dragged_without_opening_a_level)
{
    AutoPopController::current().setOfferRules({}); // so that no offers open
    Progress::winLevelsUpTo(30);
    openMap();
    ASSERT_TRUE(waitUntilFree());
    const Point before = MapScreen::shownMap()->node(30)->toGlobal({});
    Touches::current().begin(1, {300, 500});
    // Moves the finger in 16 steps from 500 to 800, with a short time after each, so that the map
    // sees a drag and not a jump.
    for (int y = 500; y <= 800; y += 20) {
        Touches::current().move(1, {300, static_cast<double>(y)});
        run->play(0.02);
    }
    Touches::current().end(1, {300, 800});
    run->play(1);
    const Point after = MapScreen::shownMap()->node(30)->toGlobal({});
    // The finger moved by 300, but the map may reach its edge, so more than 100 is enough.
    EXPECT_GT(after.y, before.y + 100);
    EXPECT_FALSE(EventsMap::isPanelOpen("levelStarPanel"));
}

TEST_F(MapFlowTest, the_map_can_be_touched_as_soon_as_it_has_opened)
{
    AutoPopController::current().setOfferRules({}); // so that no offers open
    Progress::winLevelsUpTo(16);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    ASSERT_TRUE(player.playUntil([] { return GameRun::screenName() == ScreensMap::MAP_SCREEN; }));
    // The screen already has its name while the change is still running. So the end of the change
    // is awaited separately, and the map must be free a tenth of a second later.
    ASSERT_TRUE(player.playUntil([] { return !ScreensManager::current().isChanging(); }));
    run->play(0.1);
    EXPECT_TRUE(isFree());
}

TEST_F(MapFlowTest, the_last_treasure_of_a_world_opens_before_the_tutorial_about_the_next_world)
{
    showsTutorials = true;
    start();
    AutoPopController::current().setOfferRules({});
    const int last = LevelsModel::current().getMaxLevelForMap(1), zone = LevelsModel::current().getZone(last);
    // Wins one level more and takes it back, so that the last level of the first world is complete
    // and the next world has not been started.
    Progress::winLevelsUpTo(last + 1);
    user().user()->levels.erase(last + 1);
    ASSERT_TRUE(user().isMapFinished(1));
    const int level = TreasuresModel::current().getTreasureByZone(zone)->treasures.back().level;
    // The chest is stored under its zone and its level, joined by an underscore: "5_3" would be
    // the third level in zone 5.
    ItemsModel::current().addItemWithoutServerCall(ItemsModel::CHEST, 1,
                                                   std::to_string(zone) + "_" + std::to_string(level));
    openMap();
    Context::dispatcher().send(MapEvent::MAP_STABLE);
    // Watches up to 10 seconds in small steps, so that a tutorial that is shown briefly before the
    // treasure would be found too.
    for (int times = 0; times < 100 && !EventsMap::isPanelOpen("treasureRewardPanel"); ++times) {
        ASSERT_FALSE(TutorialsModel::isTutorialDisplayed("finish_map_11"));
        run->play(0.1);
    }
    run->play(2);
    player.tap(Point{100, 900});
    run->play(3);
    ASSERT_TRUE(run->tap("claimButton"));
    bool isShown = false;
    for (int drags = 0; drags < 20; ++drags) { // drags the map while the camera is moving back
        Touches::current().begin(1, {300, 500});
        for (double distance = 0; distance <= 200; distance += 50) {
            // The finger moves diagonally while the camera moves by itself. After each step, the
            // map has to fill the screen, so neither movement may pull it beyond its edge.
            Touches::current().move(1, {300 + distance, 500 + distance});
            run->play(0.02);
            ASSERT_TRUE(MapFaults::checkMapFillsScreen().empty()) << MapFaults::checkMapFillsScreen().front();
        }
        Touches::current().end(1, {500, 700});
        run->play(0.1);
        // Remembers whether the tutorial was seen, because one of the following drags could
        // already close it.
        isShown = isShown || TutorialsModel::isTutorialDisplayed("finish_map_11");
    }
    ASSERT_TRUE(player.playUntil([&] { return isShown || TutorialsModel::isTutorialDisplayed("finish_map_11"); }));
    run->play(3);
    EXPECT_FALSE(EventsMap::isPanelOpen("treasureRewardPanel"));
}

TEST_F(MapFlowTest, no_offer_opens_above_the_tutorial_about_the_next_world)
{
    showsTutorials = true;
    start();
    Progress::winLevelsUpTo(LevelsModel::current().getMaxLevelForMap(1) + 1);
    // Level 1 of the next world is taken back, so that the game still has a reason to show the way
    // there.
    user().user()->levels.erase(LevelsModel::current().getMaxLevelForMap(1) + 1);
    openMap();
    AutoPopController& queue = AutoPopController::current();
    queue.setOfferRules(Value::record({{"coinsPanel", Value::record({{"showAfterMaxLevel", 1}})}}));
    EventsMap::current().open("mapChestsPanel"); // replaces the story, after which the tutorial opens
    run->play(1);
    queue.showAutoPopElements();
    // The offer is already waiting in the queue when the move to the next world is requested. Both
    // then compete for the map as soon as the panel is closed.
    MapScreen::shownMap()->flow().checkMoveToNextMap();
    PopUpManager::current().closeAllPanels();
    const auto isTutorialShown = [] { return TutorialsModel::isTutorialDisplayed("finish_map_11"); };
    for (int times = 0; times < 60 && !isTutorialShown(); ++times) {
        run->play(0.1);
        // After about three seconds, the offer must be open, and it is closed here. The tutorial
        // may come only after that.
        if (times == 30) {
            EXPECT_TRUE(EventsMap::isPanelOpen("purchasePanel"));
            PopUpManager::current().closeAllPanels();
        }
    }
    EXPECT_TRUE(isTutorialShown());
    run->play(2);
    // Two more seconds would be enough for another offer to open above the tutorial, so both are
    // checked again.
    EXPECT_TRUE(isTutorialShown());
    EXPECT_FALSE(EventsMap::isPanelOpen("purchasePanel"));
}

/// After a treasure was claimed, the camera would move back. It must stay if the game highlights levels.
TEST_F(MapFlowTest, the_camera_stays_at_highlighted_levels)
{
    Progress::winLevelsUpTo(30);
    openMap();
    ASSERT_TRUE(waitUntilFree());
    const auto levelPosition = [] { return MapScreen::shownMap()->node(12)->toGlobal({}); };
    Context::dispatcher().send(MapEvent::SET_FOCUS_AND_HIGHLIGHT, {.levelNos = {12}});
    // Asks for the treasures right after the highlight, while the camera may still be moving to
    // level 12. The second request comes when it has arrived.
    Context::dispatcher().send(MapEvent::CHECK_AWARD_CHEST);
    run->play(2);
    const Point highlightedPosition = levelPosition();
    EXPECT_TRUE(AlignUtil::stageRect().contains(highlightedPosition));
    Context::dispatcher().send(MapEvent::CHECK_AWARD_CHEST);
    run->play(3);
    EXPECT_LT((levelPosition() - highlightedPosition).length(), 1);
    // The highlighted level must also react to a tap. After its panel is closed, the map has to
    // become free again, so the highlight may not leave it blocked.
    player.tap(highlightedPosition);
    run->play(1);
    EXPECT_TRUE(EventsMap::isPanelOpen("levelStarPanel"));
    EventsMap::close("levelStarPanel");
    EXPECT_TRUE(waitUntilFree());
}

TEST_F(MapFlowTest, the_arrow_is_hidden_while_other_levels_are_highlighted)
{
    Progress::winLevelsUpTo(6);
    openMap();
    ASSERT_TRUE(waitUntilFree());
    const auto hasArrow = [] { return MapScreen::shownMap()->layer().childByName("arrow") != nullptr; };
    // Reports level 6 as completed, so that the arrow appears at the next level. The test needs it
    // to be visible before the highlight hides it.
    Context::dispatcher().send(MapEvent::MAP_STABLE, {.levelNo = 6, .isCompleted = true});
    ASSERT_TRUE(player.playUntil(hasArrow));
    run->play(1);
    Context::dispatcher().send(MapEvent::SET_FOCUS_AND_HIGHLIGHT, {.levelNos = {6}});
    for (double time = 0; time < 2; time += 0.1) {
        // The first check happens before any time is played, so the arrow must disappear with the
        // event and not fade out later.
        EXPECT_FALSE(hasArrow()) << time;
        run->play(0.1);
    }
    // Taps beside the highlighted level to end the highlight. The arrow must come back after that,
    // as the next level hasn't changed.
    for (int taps = 0; taps < 2; ++taps) {
        player.tap(Point{AlignUtil::STAGE_WIDTH - 50, 400});
        run->play(1);
    }
    EXPECT_TRUE(hasArrow());
}

/// The speech bubble would cover some of the highlighted levels.
TEST_F(MapFlowTest, the_guide_stops_speaking_when_levels_are_highlighted)
{
    Progress::winLevelsUpTo(12);
    openMap();
    ASSERT_TRUE(waitUntilFree());
    const MapCharacter& guide = MapScreen::shownMap()->character();
    // Taps the guide at each check until he speaks, since a tap doesn't always bring a text.
    ASSERT_TRUE(player.playUntil([&] {
        if (!guide.isSpeaking())
            player.tap(guide.view()->toGlobal({0, -50}));
        return guide.isSpeaking();
    }));
    Context::dispatcher().send(MapEvent::SET_FOCUS_AND_HIGHLIGHT, {.levelNos = {12, 11, 10}});
    for (double time = 0; time < 4; time += 0.1) {
        // Starts to check before any time has passed, so the guide has to be silent at once, and
        // he must not begin a new text during the four seconds.
        ASSERT_FALSE(guide.isSpeaking()) << time;
        run->play(0.1);
    }
}

TEST_F(MapFlowTest, highlighted_levels_stay_highlighted_and_visible_after_a_rotation)
{
    Progress::winLevelsUpTo(30);
    openMap();
    ASSERT_TRUE(waitUntilFree());
    // A level counts as highlighted if it is on the screen and a touch at its position reaches it,
    // while a touch at level 15 reaches no part of the map.
    const auto expectHighlight = [] {
        const Map& map = *MapScreen::shownMap();
        const Point level = map.node(12)->toGlobal({});
        EXPECT_TRUE(AlignUtil::stageRect().contains(level));
        const DisplayObject* hit = Context::stage().hitTest(level);
        EXPECT_TRUE(hit && hit->isDescendantOf(*map.node(12)));
        const DisplayObject* otherHit = Context::stage().hitTest(map.node(15)->toGlobal({}));
        // Both no hit and a hit on the view that covers the map are fine here. Only a hit on
        // something inside the map would mean that other levels can still be touched.
        EXPECT_FALSE(otherHit && otherHit->isDescendantOf(map));
    };
    // The first round rotates before the highlight has appeared, and the second one while it is
    // visible. In both cases, it has to be there after each rotation.
    for (const double secondsBeforeRotation : {0.1, 2.0}) { // the highlight appears after half a second
        SCOPED_TRACE(secondsBeforeRotation);
        Context::dispatcher().send(MapEvent::SET_FOCUS_AND_HIGHLIGHT, {.levelNos = {12, 13}});
        run->play(secondsBeforeRotation);
        for (const DeviceRotation::RotationMoment moment : DeviceRotation::MOMENTS) {
            SCOPED_TRACE(moment);
            DeviceRotation::rotate(moment);
            run->play(3);
            expectHighlight();
        }
    }
    player.tap(MapScreen::shownMap()->node(12)->toGlobal({}));
    run->play(1);
    EXPECT_TRUE(EventsMap::isPanelOpen("levelStarPanel"));
}

} // namespace
