// From a won level back to the map.
#include "CoverFaults.h"
#include "LevelPlayer.h"
#include "MapFaults.h"
#include "MapPlayer.h"
#include "Progress.h"
#include "app/Window.h"
#include "controller/AutoPopController.h"
#include "controller/CallsMap.h"
#include "controller/EventsMap.h"
#include "controller/FunnelController.h"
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
#include "view/map/MapGuide.h"
#include "view/map/MapLevel.h"
#include "view/map/MapLevelPoi.h"
#include "view/map/MapLock.h"
#include "view/map/PoiToolTip.h"
#include "view/panels/events/ExampleEvents.h"
#include "view/screens/MapScreen.h"

namespace {

struct MapFlowTest : GameTest {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    static UserModel& user() { return UserModel::current(); }

    void win(int level)
    {
        ASSERT_TRUE(player.openLevel(level));
        ASSERT_TRUE(player.winLevel());
        ASSERT_TRUE(player.playUntil([] { return MapScreen::shownMap(); }));
    }
    void openMap(int map = 1)
    {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = map}});
        ASSERT_TRUE(player.playUntil([map] { return MapScreen::shownMap() && LevelsModel::SELECTED_MAP == map; }));
        run->play(4);
    }
    /// Nothing lies over the map, seen or unseen, and it takes taps.
    static bool isFree()
    {
        const Map* map = MapScreen::shownMap();
        return PopUpManager::current().panelsNo() == 0 && map && map->isTouchable() && map->sheet().enabled;
    }
    /// The same when somebody greets the player or has something for him.
    static bool isFreeOfOffers()
    {
        for (const std::string_view offer :
             {OpenPanelEvent::MAP_MERCHANT_PANEL.name, OpenPanelEvent::DAILY_BONUS_PANEL.name})
            EventsMap::close(offer);
        return isFree();
    }
    bool becomesFree() { return player.playUntil(isFreeOfOffers, 40); }
    /// The player is signed in, and each of them has come to a level.
    static void befriend(const std::vector<std::pair<std::string, int>>& people)
    {
        GameRun::command("login known");
        UserModel::current().setToken("friend");
        const Value friends = Value::list();
        for (const auto& [name, level] : people)
            friends.add(Value::record({{"userId", name},
                                       {"username", name},
                                       {"levelNums", Value::list({level})},
                                       {"highScores", Value::list({1000})}}));
        FriendsModel::current().loadGameFriends(friends);
    }
};

TEST_F(MapFlowTest, what_a_victory_brings_lands_and_the_player_can_go_on)
{
    win(1);
    ASSERT_TRUE(becomesFree());
    win(2);
    EXPECT_LT(user().shownCoins(), user().coins()) << "they are still to land";
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isOpen("chestsPanel"); }));
    run->play(1);
    const int shown = user().shownCoins();
    run->sleep(40);
    run->play(1); // the server has told his coins anew
    EXPECT_EQ(user().shownCoins(), shown) << "he has only looked elsewhere, and they still land one by one";
    ASSERT_TRUE(run->tap("chest2"));
    ASSERT_TRUE(player.playUntil([] { return AutoPopController::current().isTurnTaken(); }));
    ASSERT_TRUE(becomesFree());
    run->play(2);
    EXPECT_EQ(user().shownCoins(), user().coins());
    const Map& map = *MapScreen::shownMap();
    EXPECT_EQ(map.currentLevel()->levelNo(), 3);
    EXPECT_NEAR(map.character().view()->x(), map.node(3)->characterPos().x, 1) << "where he hides no arrow";
    const double zoom = TouchSheet::SCALE;
    const Point arrow = map.layer().childByName("arrow")->bounds(Context::stage()).center();
    for (const Point place : {arrow, map.node(3)->toGlobal({})}) {
        player.tap(place);
        player.tap(place);
        run->play(1);
        EXPECT_TRUE(EventsMap::isOpen("levelStarPanel"));
        EventsMap::close("levelStarPanel");
        run->play(1);
    }
    EXPECT_EQ(TouchSheet::SCALE, zoom) << "a double tap is none on the ground";
}

TEST_F(MapFlowTest, the_first_coins_are_heard_when_they_are_seen)
{
    ASSERT_TRUE(player.openLevel(1));
    const int before = user().coins();
    int clinks = 0;
    SoundsManager::current().onPlay = [&clinks](const std::string& id, const auto&) { clinks += id == "coinsGeneral"; };
    ASSERT_TRUE(player.winLevel());
    SoundsManager::current().onPlay = {};
    EXPECT_GT(user().shownCoins(), before);
    EXPECT_EQ(clinks, 0) << "the key turns into them";
}

TEST_F(MapFlowTest, whoever_goes_on_has_at_once_what_he_has_just_claimed)
{
    Progress::reach(8);
    openMap();
    ASSERT_TRUE(becomesFree());
    user().earnCoins(60);
    Context::dispatcher().send(OpenAlertEvent::AWARD_COIN_ALERT, {.initObj = {.amount = 60}});
    run->play(1);
    ASSERT_TRUE(run->tap("OK"));
    run->play(0.5);
    EXPECT_EQ(user().shownCoins(), user().coins() - 60);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::GAME_SCREEN, GameInit{.level = 9}});
    EXPECT_EQ(user().shownCoins(), user().coins());
}

/// He is the same player, by another name.
TEST_F(MapFlowTest, what_a_victory_brings_lands_also_for_somebody_who_signs_in_first)
{
    win(1);
    ASSERT_TRUE(becomesFree());
    win(2);
    const int won = user().coins() - user().shownCoins(), shown = user().shownCoins();
    ASSERT_GT(won, 0);
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isOpen("chestsPanel"); }));
    run->play(1);
    const std::string guest = run->user();
    CallsMap::current().loginUser();
    run->play(3);
    ASSERT_NE(run->user(), guest);
    EXPECT_EQ(user().shownCoins(), shown);
    ASSERT_TRUE(run->tap("chest2"));
    ASSERT_TRUE(player.playUntil([shown, won] { return user().shownCoins() == shown + won; }));
    EXPECT_GT(user().coins(), shown + won) << "what the account brings is told next";
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isOpen(OpenAlertEvent::AWARD_COIN_ALERT.name); }));
}

/// Also when he plays the first level again before the second one.
TEST_F(MapFlowTest, all_that_the_first_level_brings_is_counted_on_the_map)
{
    const int zone = LevelsModel::current().getZone(1);
    for (int wins = 1; wins <= 2; ++wins) {
        SCOPED_TRACE(wins);
        win(1);
        run->play(4); // the curtain is up
        ASSERT_TRUE(player.playUntil(
            [this] {
                if (EventsMap::isOpen("chestsPanel"))
                    run->tap("chest2");
                for (const char* button : {"Claim", "Continue"})
                    run->tap(button);
                return isFreeOfOffers() && !AutoPopController::current().hasEvents();
            },
            60));
        run->play(2);
        EXPECT_EQ(user().shownCoins(), user().coins());
        const auto* keys =
            dynamic_cast<const TextField*>(GameRun::find(*MapScreen::shownMap()->chest(zone), "txtKeys"));
        ASSERT_TRUE(keys);
        EXPECT_EQ(keys->text().substr(0, keys->text().find('/')), std::to_string(user().getAllKeysByZone(zone)));
    }
}

TEST_F(MapFlowTest, the_way_of_the_guide_after_the_first_levels_is_reported)
{
    win(1);
    run->play(12);
    for (const char* step : {FunnelController::FUNNEL_AFTER_LEVEL_X_CHAR_MOVE_START,
                             FunnelController::FUNNEL_AFTER_LEVEL_X_CHAR_MOVE_FINISHED})
        EXPECT_TRUE(FunnelController::hasSentFunnel(LangManager::current().setKeywords(step, 1))) << step;
}

/// The bird, the camera and the arrow agree where he goes on.
TEST_F(MapFlowTest, whoever_comes_back_from_elsewhere_stands_at_the_next_level)
{
    win(1);
    run->play(4);
    ASSERT_TRUE(player.playUntil([] { return isFree() && !AutoPopController::current().hasEvents(); }));
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::LIVE_OP_MAP_SCREEN});
    run->play(6);
    openMap();
    const Map& map = *MapScreen::shownMap();
    EXPECT_EQ(map.currentLevel()->levelNo(), 2);
    EXPECT_NEAR(map.character().view()->x(), map.node(2)->characterPos().x, 1);
}

/// Its panel comes before the guide has flown on, and before he tells what lies behind the last level of a world.
TEST_F(MapFlowTest, whoever_begins_an_event_after_a_victory_comes_back_to_the_way_on)
{
    isTaught = true;
    start();
    ExampleEvents::load(); // their pictures come meanwhile
    const int last = LevelsModel::current().getMaxLevelForMap(1);
    for (const int level : {12, last}) {
        SCOPED_TRACE(level);
        Progress::reach(last); // with all houses
        for (int after = level; after <= last; ++after)
            user().user()->levels.erase(after);
        openMap();
        PopUpManager::current().closeAllPanels();
        run->play(2);
        win(level);
        ASSERT_TRUE(player.playUntil([] { return PopUpManager::current().panelsNo() > 0; }));
        PopUpManager::current().closeAllPanels(); // his chests
        EventsMap::current().open(OpenPanelEvent::LIVE_OPS_EVENT_START_PANEL.name, "journey");
        run->play(1);
        ASSERT_TRUE(run->tap("playButton"));
        ASSERT_TRUE(player.playUntil([] { return GameRun::screen() == ScreensMap::LIVE_OP_MAP_SCREEN; }));
        run->play(3);
        PopUpManager::current().closeAllPanels();
        run->play(1);
        ASSERT_TRUE(run->tap("closeButton"));
        ASSERT_TRUE(player.playUntil([] { return MapScreen::shownMap(); }));
        run->play(1);
        if (const IMapControl* next = MapScreen::shownMap()->node(level + 1))
            EXPECT_EQ(MapScreen::shownMap()->character().view()->x(), next->characterPos().x);
    }
    EXPECT_TRUE(player.playUntil([] { return TutorialsModel::isTutorialDisplayed("finish_map_11"); }));
}

TEST_F(MapFlowTest, friends_stand_beside_numbers_and_the_arrow)
{
    for (const int next : {41, 101, 241, 781, 1191, 1540, 1591, 2340, 2540}) {
        befriend({{"f" + std::to_string(next - 1), next - 1}, {"f" + std::to_string(next), next}});
        Progress::reach(next - 1);
        openMap(LevelsModel::current().getMap(next));
        ASSERT_TRUE(player.playUntil(isFreeOfOffers));
        Context::dispatcher().send(MapEvent::MAP_STABLE, {.levelNo = next - 1, .isCompleted = true});
        run->play(3);
        const Map& map = *MapScreen::shownMap();
        EXPECT_TRUE(map.layer().childByName("arrow")) << next;
        for (const int level : {next - 1, next}) {
            if (!map.node(level))
                continue; // the last one of another world
            auto& place = dynamic_cast<Container&>(*map.node(level));
            const DisplayObject* pin = GameRun::find(place, "f" + std::to_string(level));
            ASSERT_TRUE(pin);
            const Rect room = pin->bounds(map.layer());
            const auto distanceTo = [&](int other) {
                return (Point{room.center().x, room.bottom()} - map.node(other)->position()).length();
            };
            if (const int other = level == next ? next - 1 : next; map.node(other))
                EXPECT_LT(distanceTo(level), distanceTo(other)) << level;
            EXPECT_EQ(CoverFaults::findIn(place), std::vector<std::string>()) << level;
        }
    }
}

TEST_F(MapFlowTest, what_a_finger_reads_of_a_level_points_at_it_also_at_the_edge)
{
    constexpr double HALF_LEVEL = 60, CORNER = 60;
    Progress::reach(2);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    int read = 0;
    for (int level = 1; level <= 3; ++level) {
        const DisplayObject& node = *dynamic_cast<DisplayObject*>(MapScreen::shownMap()->node(level));
        const Point place = node.toGlobal({});
        if (place.x < CORNER || place.x > AlignUtil::STAGE_WIDTH - CORNER)
            continue;
        Touches::current().begin(1, place);
        run->play(2);
        const DisplayObject* toolTip = GameRun::find(Context::stage(), "levelToolTip");
        ASSERT_TRUE(toolTip) << level;
        EXPECT_TRUE(AlignUtil::stageRect().contains(toolTip->bounds(Context::stage()).center()));
        const Rect pointer = GameRun::find(*toolTip, "pointer")->bounds(Context::stage());
        EXPECT_NEAR(pointer.center().x, place.x, HALF_LEVEL) << level;
        EXPECT_LT(pointer.center().y, place.y) << level;
        Touches::current().end(1, place);
        run->play(1);
        PopUpManager::current().closeAllPanels();
        run->play(1);
        ++read;
    }
    EXPECT_GT(read, 1);
}

/// As long as he has not moved the map, the way on comes back into view.
TEST_F(MapFlowTest, who_looks_elsewhere_on_the_map_still_does_on_a_turned_device)
{
    constexpr int LEVEL = 130;
    Progress::reach(LEVEL);
    start();
    openMap(LevelsModel::current().getMap(LEVEL));
    ASSERT_TRUE(becomesFree());
    ASSERT_TRUE(player.playUntil([] { return GameRun::sees("arrow"); }));
    const TouchSheet& sheet = MapScreen::shownMap()->sheet();
    const Point finger = sheet.viewport().center(), before = sheet.getMapPos().middle;
    for (int drag = 0; drag < 6; ++drag) {
        Touches::current().begin(1, finger);
        for (int step = 1; step <= 10; ++step) {
            run->play(0.02);
            Touches::current().move(1, finger + Point{30.0 * step, 0});
        }
        Touches::current().end(1, finger);
        run->play(1);
    }
    const Point chosen = sheet.getMapPos().middle;
    ASSERT_GT((chosen - before).length(), 500);
    for (int turns = 0; turns < 3; ++turns) {
        Window::current().resize(Window::current().height(), Window::current().width());
        run->play(1);
        GameRun::command("leave");
        GameRun::command("return");
        run->play(1);
        EXPECT_LT((sheet.getMapPos().middle - chosen).length(), 5) << turns;
    }
}

TEST_F(MapFlowTest, what_a_finger_reads_of_a_level_hides_it_nowhere)
{
    constexpr int LEVEL = 40;
    Progress::reach(LEVEL);
    Window::current().resize(1560, 720);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    const Map& map = *MapScreen::shownMap();
    const DisplayObject& node = *dynamic_cast<const DisplayObject*>(map.node(LEVEL));
    for (const double height : {150, 250, 350, 450, 550}) {
        map.sheet().scroll({0, height - node.toGlobal({}).y});
        run->play(1);
        const Point place = node.toGlobal({});
        ASSERT_NEAR(place.y, height, 5);
        Touches::current().begin(1, place);
        run->play(2);
        const DisplayObject* toolTip = GameRun::find(Context::stage(), "levelToolTip");
        ASSERT_TRUE(toolTip) << height;
        EXPECT_FALSE(toolTip->bounds(Context::stage()).contains(place)) << height;
        Touches::current().end(1, place);
        run->play(1);
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

TEST_F(MapFlowTest, a_tap_on_a_grey_house_tells_its_name_and_what_opens_it)
{
    constexpr int NEXT_ZONE = 2;
    Progress::reach(12);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    const LevelVO& house = *LevelsModel::current().getLevelsByZone(NEXT_ZONE, "poi").front();
    MapLevelPoi& node = *MapScreen::shownMap()->poi(house.number);
    ASSERT_EQ(node.state(), MapLevelPoi::State::LOCKED);
    MapScreen::shownMap()->camera().focus(house.number);
    run->play(2);
    const DisplayObject* tooltip = ToolTipManager::current().getToolTip(*node.childAt(0));
    ASSERT_TRUE(tooltip);
    EXPECT_FALSE(tooltip->parent());
    player.tap(node.bounds(Context::stage()).center());
    run->play(0.5);
    EXPECT_TRUE(tooltip->parent());
    const auto& text = dynamic_cast<const TextField&>(*dynamic_cast<const Container&>(*tooltip).childAt(1));
    EXPECT_EQ(text.text(),
              LangManager::current().getLang("poi" + std::to_string(house.level)) + "\nUnlocks at level 21");
}

TEST_F(MapFlowTest, the_guide_waits_where_he_is_while_the_player_only_looks_at_other_levels)
{
    Progress::reach(14);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    const Map& map = *MapScreen::shownMap();
    const Rect place = map.character().room();
    for (const int level : {13, 12, 15}) {
        while (!player.tapPlace(*map.node(level)))
            run->play(0.5);
        run->play(1);
        ASSERT_TRUE(EventsMap::isOpen(OpenPanelEvent::LEVEL_START_PANEL.name)) << level;
        ASSERT_TRUE(run->tap("closeButton"));
        run->play(2);
        EXPECT_EQ(map.character().room(), place) << level;
        EXPECT_EQ(map.currentLevel()->levelNo(), 15);
    }
}

/// Something has just been brought to the houses beside him.
TEST_F(MapFlowTest, his_words_cover_no_things_of_a_house)
{
    int speeches = 0;
    for (int won = 3; won < 100; won += 6) {
        Progress::reach(won);
        openMap(LevelsModel::current().getMap(won + 1));
        ASSERT_TRUE(player.playUntil(isFreeOfOffers));
        const Map& map = *MapScreen::shownMap();
        for (const auto& [number, house] : map.pois())
            if (house->zone() == LevelsModel::current().getZone(won + 1))
                house->asTutorialBubble(); // shows them
        run->play(1);
        player.tap(map.character().view()->toGlobal({0, -50}));
        run->play(0.5);
        const DisplayObject* speech = GameRun::find(Context::stage(), "dialogue");
        speeches += speech != nullptr;
        const Rect words = speech ? speech->bounds(map.layer()) : Rect();
        for (const auto& [number, house] : map.pois())
            EXPECT_TRUE(intersect(words, house->slots()).isEmpty()) << number << " after " << won;
    }
    EXPECT_GT(speeches, 8);
}

/// Every newcomer meets him there. What the first house needs hangs near him.
TEST_F(MapFlowTest, his_bubble_hangs_at_his_head_beside_the_first_house)
{
    Progress::reach(2);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    Map& map = *MapScreen::shownMap();
    map.pois().begin()->second->asTutorialBubble();  // shows it
    map.camera().zoomMap(map.node(3)->pos(), false); // as after a victory
    run->play(1);
    player.tap(map.character().view()->toGlobal({0, -50}));
    run->play(0.5);
    const DisplayObject* speech = GameRun::find(Context::stage(), "dialogue");
    ASSERT_TRUE(speech);
    const Point head = map.character().view()->toGlobal({0, -115});
    EXPECT_LT(std::abs(speech->bounds(Context::stage()).bottom() - head.y), 50);
}

/// With each turn of the device it looks for a better place.
TEST_F(MapFlowTest, an_arrow_that_stays_where_it_is_does_not_blink)
{
    Progress::reach(8);
    SetupMap::FIRST_RUN = false;
    openMap();
    const auto arrow = [] { return MapScreen::shownMap()->layer().childByName("arrow"); };
    ASSERT_TRUE(player.playUntil([&arrow] { return isFreeOfOffers() && arrow(); }));
    run->play(1);
    const Weak<const DisplayObject> before = arrow();
    Window::current().resize(Window::current().height(), Window::current().width());
    run->play(0.1);
    EXPECT_TRUE(before);
    EXPECT_EQ(arrow(), before.get());
}

TEST_F(MapFlowTest, what_he_has_said_he_says_once)
{
    Progress::reach(33);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    const MapCharacter& guide = MapScreen::shownMap()->character();
    while (!guide.isSpeaking()) {
        player.tap(guide.view()->toGlobal({0, -50}));
        run->play(0.5);
    }
    const auto turn = [this] {
        Window::current().resize(Window::current().height(), Window::current().width());
        run->play(0.1);
    };
    turn();
    EXPECT_TRUE(guide.isSpeaking()) << "he has not done yet";
    ASSERT_TRUE(player.playUntil([&guide] { return !guide.isSpeaking(); }, 20));
    turn();
    EXPECT_FALSE(guide.isSpeaking());
    EXPECT_FALSE(GameRun::find(Context::stage(), "dialogue"));
}

TEST_F(MapFlowTest, a_tap_on_a_grey_gate_shows_its_keys)
{
    Progress::reach(12);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    MapLock& gate = *MapScreen::shownMap()->lock(2);
    ASSERT_EQ(gate.state(), MapLock::State::CLOSED);
    MapScreen::shownMap()->camera().zoomMap(gate.pos(), false);
    run->play(1);
    player.tap(gate.bounds(Context::stage()).center());
    run->play(0.5);
    const auto* keys = dynamic_cast<const GateToolTip*>(ToolTipManager::current().getToolTip(*gate.childAt(0)));
    ASSERT_TRUE(keys);
    EXPECT_TRUE(keys->parent());
    EXPECT_TRUE(isFree()) << "no panel opens";
}

/// The gate and the house stand below the upper bar, or further down.
TEST_F(MapFlowTest, what_tells_of_a_closed_place_covers_no_bar_and_points_at_it)
{
    constexpr double HALF_GATE = 60;
    Progress::reach(12);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    const Map& map = *MapScreen::shownMap();
    const LevelVO& house = *LevelsModel::current().getLevelsByZone(2, "poi").front();
    for (const IMapControl* place : {map.node(house.number), static_cast<IMapControl*>(map.lock(2))})
        for (const double height : {160, 240, 500}) {
            SCOPED_TRACE(place->name + " at " + std::to_string(height));
            const DisplayObject& button = *place->childAt(0);
            const auto middle = [&button] { return button.bounds(Context::stage()).center(); };
            map.sheet().scroll(Point{AlignUtil::STAGE_WIDTH / 2, height} - middle());
            run->play(1);
            player.tap(middle());
            run->play(0.5);
            const DisplayObject* tip = ToolTipManager::current().getToolTip(button);
            ASSERT_TRUE(tip && tip->parent());
            EXPECT_GE(tip->bounds(Context::stage()).y, map.sheet().viewport().y);
            if (const DisplayObject* pointer = GameRun::find(*tip, "pointer"))
                EXPECT_NEAR(pointer->bounds(Context::stage()).center().x, middle().x, HALF_GATE);
            run->play(4);
        }
}

TEST_F(MapFlowTest, only_a_friend_in_front_has_a_heart_until_they_spread)
{
    befriend({{"ann", 20}, {"ben", 20}});
    Progress::reach(20);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    const auto& level = dynamic_cast<const Container&>(*MapScreen::shownMap()->node(20));
    const auto hearts = [&level] {
        return std::ranges::count_if(std::array{"ann", "ben"}, [&level](const char* name) {
            const DisplayObject* one = GameRun::find(level, name);
            return one && GameRun::find(*one, "sendLifeButton");
        });
    };
    EXPECT_EQ(hearts(), 1);
    const DisplayObject* front = GameRun::find(level, "ann");
    if (!front->isTouchable())
        front = GameRun::find(level, "ben");
    player.tap(*GameRun::find(*front, "sendLifeButton"));
    run->play(1);
    EXPECT_EQ(hearts(), 1) << "they have spread, and the other one can be given a life";
}

/// Beside a chest, too.
TEST_F(MapFlowTest, nothing_hides_friends_who_have_spread)
{
    constexpr Rect FACE{19, 15, 54, 54};
    constexpr double RIM = 24;
    befriend({{"ann", 12}, {"ben", 12}, {"cem", 12}, {"dan", 11}});
    Progress::reach(12);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    const Map& map = *MapScreen::shownMap();
    for (const int levelNo : {11, 12}) {
        const auto& level = dynamic_cast<const Container&>(*map.node(levelNo));
        map.sheet().scroll(AlignUtil::screenCenter() - level.toGlobal({}));
        run->play(1);
        const auto friends = std::ranges::find_if(
            level.children(), [](const auto& child) { return dynamic_cast<const MapFriends*>(child.get()); });
        const auto& all = dynamic_cast<const Container&>(**friends);
        ASSERT_EQ(all.childCount(), levelNo == 12 ? 3 : 1);
        player.tap(all.children().back()->toGlobal(FACE.center()));
        run->play(1);
        for (const auto& one : all.children())
            for (const Point side : {Point{-RIM, 0}, {RIM, 0}, {0, -RIM}}) {
                const DisplayObject* hit = Context::stage().hitTest(one->toGlobal(FACE.center() + side));
                EXPECT_TRUE(hit && hit->isInside(*one)) << one->name;
            }
    }
}

/// As a newcomer comes to his first house: its last item has just landed.
TEST_F(MapFlowTest, the_house_that_the_arrow_points_at_opens)
{
    constexpr int LAST_LEVEL = 3, HOUSE = 30001;
    win(1);
    for (int level = 2; level <= LAST_LEVEL; ++level) {
        ASSERT_TRUE(becomesFree());
        win(level);
        ASSERT_TRUE(player.playUntil([] { return EventsMap::isOpen("chestsPanel"); }));
        run->play(1);
        EXPECT_FALSE(MapScreen::shownMap()->poi(HOUSE)->childByName("sign")) << "it tells what is in the chest";
        ASSERT_TRUE(run->tap("chest2"));
        ASSERT_TRUE(player.playUntil([this] {
            for (const char* button : {"Claim", "Continue"})
                run->tap(button);
            return isFree();
        }));
    }
    run->play(5);
    const Map& map = *MapScreen::shownMap();
    ASSERT_EQ(map.guide().nextStep(), HOUSE);
    EXPECT_TRUE(map.poi(HOUSE)->childByName("sign"));
    EXPECT_TRUE(MapFaults::ofNextStep().empty());
    player.tap(map.node(HOUSE)->bounds(Context::stage()).center());
    run->play(1);
    EXPECT_TRUE(EventsMap::isOpen(OpenPanelEvent::POI_START_PANEL.name));
}

TEST_F(MapFlowTest, the_next_house_that_is_ready_opens_while_the_guide_still_flies_there)
{
    AutoPopController::current().setRules({}); // nobody offers anything
    Progress::reach(16);
    for (const int house : {LevelsModel::FIRST_HOUSE, LevelsModel::SECOND_HOUSE})
        user().user()->levels.erase(house);
    openMap();
    win(LevelsModel::FIRST_HOUSE);
    ASSERT_TRUE(player.playUntil([] { return AutoPopController::current().hasEvents(); }));
    ASSERT_TRUE(player.playUntil([this] {
        if (const Button* button = MapPlayer::mainButton())
            player.tap(*button);
        return isFree() && !AutoPopController::current().hasEvents();
    }));
    const Map& map = *MapScreen::shownMap();
    ASSERT_EQ(map.guide().nextStep(), LevelsModel::SECOND_HOUSE);
    const Point guide = map.character().view()->position();
    run->play(0.2);
    EXPECT_GT((map.character().view()->position() - guide).length(), 10) << "he is on his way";
    player.tap(map.node(LevelsModel::SECOND_HOUSE)->bounds(Context::stage()).center());
    run->play(1);
    EXPECT_TRUE(EventsMap::isOpen(OpenPanelEvent::POI_START_PANEL.name));
}

/// After a level that is played again.
TEST_F(MapFlowTest, the_guide_speaks_when_all_has_landed_and_the_camera_rests)
{
    constexpr int LEVEL = 33;
    Progress::reach(LEVEL - 1);
    for (int wins = 0; wins < 2; ++wins) {
        win(LEVEL);
        ASSERT_TRUE(player.playUntil([] { return EventsMap::isOpen("chestsPanel"); }));
        run->play(1);
        ASSERT_TRUE(run->tap("chest" + std::to_string(wins + 1)));
        ASSERT_TRUE(player.playUntil([this] {
            for (const char* button : {"Claim", "Continue"})
                run->tap(button);
            return AutoPopController::current().isTurnTaken();
        }));
    }
    Map& map = *MapScreen::shownMap();
    const MapCharacter& guide = map.character();
    for (double time = 0; time < 15; time += 0.1) {
        map.camera().zoomMap(map.node(1)->pos(), false); // away from him
        run->play(0.1);
        EventsMap::close(OpenPanelEvent::DAILY_BONUS_PANEL.name);
        if (guide.isPlayingEndLevelEmotions())
            DialoguesModel::current().chargeDialogue(DialoguesModel::DIALOGUE_IDLE_LEVEL);
        ASSERT_FALSE(guide.isSpeaking()) << "nobody sees him, " << time;
    }
    map.camera().zoomMap(guide.room().center(), true);
    ASSERT_TRUE(player.playUntil([&guide] { return guide.isSpeaking(); }, 3));
    EXPECT_TRUE(isFree());
    EXPECT_EQ(user().shownCoins(), user().coins());
    const Point place = guide.view()->toGlobal({});
    run->play(4);
    EXPECT_LT((guide.view()->toGlobal({}) - place).length(), 1);
}

/// Also the coins for its stars.
TEST_F(MapFlowTest, a_won_level_names_all_coins_that_it_brings)
{
    constexpr int LEVEL = 5;
    Progress::reach(LEVEL - 1);
    const int before = user().coins();
    win(LEVEL);
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isOpen("chestsPanel"); }));
    run->play(1);
    ASSERT_TRUE(run->tap("chest1"));
    ASSERT_TRUE(player.playUntil([this] {
        run->tap("Claim");
        return EventsMap::isOpen("levelEndPanel");
    }));
    int named = 0;
    for (const char* sum : {"txtCoins", "txtStarsPrize"}) {
        const auto* text = dynamic_cast<const TextField*>(GameRun::find(Context::stage(), sum));
        ASSERT_TRUE(text) << sum;
        named += std::stoi(text->text());
    }
    EXPECT_EQ(named, user().coins() - before);
}

/// Its box of slots hangs high above the house, where it hides nothing; a stage that is held wide shows little more.
TEST_F(MapFlowTest, a_house_is_seen_to_get_what_a_level_brought)
{
    constexpr int LEVEL = 103;
    Window::current().resize(1280, 800);
    Progress::reach(LEVEL - 1);
    win(LEVEL);
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isOpen("chestsPanel"); }));
    run->play(1);
    ASSERT_TRUE(run->tap("chest1"));
    const auto box = []() -> const DisplayObject* {
        for (const Ref<DisplayObject>& child : MapScreen::shownMap()->layer().children())
            if (dynamic_cast<const PoiToolTip*>(child.get()))
                return child.get();
        return nullptr;
    };
    ASSERT_TRUE(player.playUntil([&] {
        for (const char* button : {"Claim", "Continue"})
            run->tap(button);
        return box() != nullptr;
    }));
    const Rect window = MapScreen::mapTouchSheet()->viewport();
    EXPECT_TRUE(player.playUntil([&] { return box() && unite(window, box()->bounds(Context::stage())) == window; }));
}

/// From the level's one and from those that were bought; also when the player's record comes anew in between.
TEST_F(MapFlowTest, all_that_the_chests_gave_is_counted_on_the_map)
{
    for (const bool isLoadedAnew : {false, true}) {
        SCOPED_TRACE(isLoadedAnew ? "loaded anew" : "as ever");
        const int level = isLoadedAnew ? 14 : 13, zone = LevelsModel::current().getZone(level);
        Progress::reach(level - 1);
        const int before = user().getAllKeysByZone(zone);
        win(level);
        ASSERT_TRUE(player.playUntil([] { return EventsMap::isOpen("chestsPanel"); }));
        run->play(1);
        ASSERT_TRUE(run->tap("chest1"));
        run->play(7);
        ASSERT_TRUE(run->tap("chest2"));
        run->play(1);
        if (isLoadedAnew)
            LoadController::current().loadInitEndpoint();
        run->play(7);
        run->tap("Claim");
        ASSERT_TRUE(player.playUntil([] { return EventsMap::isOpen("levelEndPanel"); }));
        run->play(2);
        ASSERT_TRUE(run->tap("Continue"));
        ASSERT_TRUE(player.playUntil(isFreeOfOffers));
        run->play(2);
        const auto* keys =
            dynamic_cast<const TextField*>(GameRun::find(*MapScreen::shownMap()->chest(zone), "txtKeys"));
        ASSERT_TRUE(keys);
        EXPECT_EQ(user().getAllKeysByZone(zone), before + 2);
        EXPECT_EQ(keys->text().substr(0, keys->text().find('/')), std::to_string(before + 2));
    }
}

TEST_F(MapFlowTest, coins_land_in_the_bar_also_when_the_device_is_turned_meanwhile)
{
    win(1);
    ASSERT_TRUE(becomesFree());
    win(2);
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isOpen("chestsPanel"); }));
    run->play(1);
    ASSERT_TRUE(run->tap("chest2"));
    const auto flight = [] { return GameRun::find(Context::stage(), "flyingCoins"); };
    ASSERT_TRUE(player.playUntil([&flight] { return flight() != nullptr; }));
    run->play(0.5);
    Window::current().resize(Window::current().height(), Window::current().width());
    run->play(0.1);
    ASSERT_TRUE(flight());
    const auto middleOf = [](const char* symbol) {
        return GameRun::find(Context::stage(), symbol)->bounds(Context::stage()).center();
    };
    EXPECT_LT((flight()->toGlobal({}) - middleOf("coinsSymbol")).length(), 1);
    EXPECT_LT((LivesBar::place() - middleOf("lifeSymbol")).length(), 1);
    run->play(3);
    EXPECT_EQ(user().shownCoins(), user().coins());
    EXPECT_FALSE(flight()) << "nothing stays behind";
}

TEST_F(MapFlowTest, coins_are_there_at_once_whatever_is_still_flying)
{
    win(1);
    win(2);
    const int coins = user().coins();
    kill();
    start();
    EXPECT_EQ(user().coins(), coins);
    EXPECT_EQ(user().shownCoins(), coins);
}

TEST_F(MapFlowTest, a_daily_gift_that_came_in_a_level_falls_onto_the_map_after_it)
{
    Progress::reach(20);
    SubscriptionModel& subscription = SubscriptionModel::current();
    ASSERT_TRUE(player.openLevel(21));
    subscription.setActive(Value::record({{"expire", 500'000}, {"cooldown", 0}, {"gifts", 2}}));
    run->play(0.1);
    subscription.setActive(Value::record({{"expire", 500'000}, {"cooldown", 80'000}, {"gifts", 1}})); // told anew
    ASSERT_TRUE(subscription.showAwarding);
    run->command("network off"); // the server would know nothing of all this
    ASSERT_TRUE(player.winLevel());
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isOpen("chestsPanel"); }));
    PopUpManager::current().closeAllPanels();
    ASSERT_TRUE(player.playUntil([&] { return !subscription.showAwarding; }, 40));
    ASSERT_TRUE(becomesFree());
    run->play(5);
    EXPECT_EQ(user().shownCoins(), user().coins());
    EXPECT_FALSE(LivesModel::current().areLivesUnderWay());
}

/// The gate before which a house was won may have been opened by then.
TEST_F(MapFlowTest, the_map_does_not_wait_for_a_thing_that_nobody_asks_for)
{
    Progress::reach(8);
    openMap();
    Map& map = *MapScreen::shownMap();
    for (IMapControl* place :
         std::initializer_list<IMapControl*>{map.currentLock(), map.poi(LevelsModel::SECOND_HOUSE)}) {
        ASSERT_TRUE(place);
        bool hasLanded = false;
        const Ref<DisplayObject> icon = map.layer().addChild(make<Quad>(10, 10, 0));
        place->startItemsFlying(icon, "99", 1, 0.1, [&hasLanded](bool) { hasLanded = true; });
        run->play(1);
        EXPECT_TRUE(hasLanded && icon->isDisposed());
    }
}

/// Little by little, so the one that has hopped there goes later.
TEST_F(MapFlowTest, keys_set_out_to_their_chest_from_where_they_were_seen)
{
    Progress::reach(13);
    openMap();
    const Map& map = *MapScreen::shownMap();
    const Ref<Image> key = map.layer().addChild(make<Image>(AssetsManager::current().getTexture("mapChestKey")));
    key->setScale(0.5);
    AlignUtil::pivotCenter(key.get());
    const Rect seen = key->bounds();
    map.chest(LevelsModel::current().getZone(14))->startItemsFlying(key, "", 1, 0.5, {});
    EXPECT_EQ(map.layer().childAt(map.layer().childCount() - 1)->bounds(), seen);
    EXPECT_FALSE(key->isDisposed());
    run->play(0.2);
    EXPECT_TRUE(key->isDisposed());
}

/// The player has looked away while the level's other things still fly, so his record comes anew.
TEST_F(MapFlowTest, keys_that_have_landed_in_a_treasure_stay_counted)
{
    Progress::reach(13);
    openMap();
    win(14);
    const int zone = LevelsModel::current().getZone(14);
    const auto areAllCounted = [zone] {
        const MapChest& chest = *MapScreen::shownMap()->chest(zone);
        const auto* count = dynamic_cast<const TextField*>(GameRun::find(chest, "txtKeys"));
        return count && count->text().starts_with(std::to_string(user().getAllKeysByZone(zone)) + "/");
    };
    ASSERT_FALSE(areAllCounted());
    ASSERT_TRUE(player.playUntil([&] {
        if (const Button* button = MapPlayer::mainButton())
            player.tap(*button);
        return areAllCounted();
    }));
    Context::dispatcher().send(UserEvent::USER_LOADED);
    run->play(1);
    EXPECT_TRUE(areAllCounted());
}

/// The merchant comes after so many levels, and two more are won.
struct MerchantsTimeTest : MapFlowTest, testing::WithParamInterface<int> {
    void SetUp() override
    {
        MapFlowTest::SetUp();
        const int met = GetParam();
        for (int level = 1; level <= met; ++level)
            CallsMap::current().saveUserData({.levelNo = level, .score = 500, .stars = 1});
        for (const LevelVO* house : LevelsModel::current().pois())
            if (house->order == 1 && house->zone < LevelsModel::current().getZone(met + 2)) {
                CallsMap::current().saveUserData({.levelNo = house->number, .score = 500, .stars = 1});
                ItemsModel::current().addItem(ItemsModel::KEY, 1, std::to_string(house->level));
            }
        run->play(1);
        start();
        AutoPopController::current().setRules({}); // nobody offers anything
        ASSERT_TRUE(run->tap("Just play"));
        MapPlayer reader([this](double seconds) { run->play(seconds); });
        const auto goOn = [&] {
            run->play(5); // the curtain, and what comes then
            return player.playUntil(
                [&reader] {
                    if (PopUpManager::current().panelsNo() > 0)
                        reader.step();
                    return isFree();
                },
                60);
        };
        for (const int level : {met + 1, met + 2}) {
            ASSERT_TRUE(goOn());
            win(level);
        }
        ASSERT_TRUE(goOn());
        run->play(2);
    }
    static std::vector<Rect> times()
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

/// Which has just got the last thing that it lacked, or shows what it still lacks.
TEST_P(MerchantsTimeTest, it_is_told_beside_what_a_house_says)
{
    const std::vector<Rect> before = times();
    EXPECT_EQ(before.size(), 3u);
    Map& map = *MapScreen::shownMap();
    for (const Ref<DisplayObject>& child : map.layer().children())
        if (dynamic_cast<const PoiToolTip*>(child.get()))
            for (const Rect& time : before)
                EXPECT_TRUE(intersect(time, child->bounds(map.layer())).isEmpty());
    map.update(false);
    EXPECT_EQ(times(), before);
}

INSTANTIATE_TEST_SUITE_P(After, MerchantsTimeTest, testing::Values(281, 365, 413));

TEST_F(MapFlowTest, one_tap_opens_a_gate_before_which_its_keys_hang)
{
    Progress::reach(8);
    openMap();
    ASSERT_TRUE(player.playUntil(isFreeOfOffers));
    Map& map = *MapScreen::shownMap();
    MapLock& gate = *map.currentLock();
    map.camera().zoomMap(gate.pos(), false);
    const auto keys = [&map] {
        return std::ranges::count_if(map.layer().children(), [](const auto& child) {
            return dynamic_cast<const GateToolTip*>(child.get()) != nullptr;
        });
    };
    gate.startItemsFlying(map.layer().addChild(make<Quad>(10, 10, 0)), "99", 1, 0.1, {});
    run->play(2);
    gate.finishItemsFlying();
    ASSERT_EQ(keys(), 1);
    player.tap(map.layer().toGlobal(gate.pos() - Point{0, 20}));
    run->play(1);
    EXPECT_TRUE(EventsMap::isOpen(OpenPanelEvent::GATE_UNLOCK_PANEL.name));
    EXPECT_EQ(keys(), 0);
}

/// Before the story or anything else comes. The land behind it gets its colours with the doorway.
TEST_F(MapFlowTest, the_last_key_lands_in_its_place_and_the_gate_is_seen_to_open)
{
    constexpr double SLOT = 70;
    for (int level = 1; level <= LevelsModel::LAST_BEFORE_GATE; ++level)
        user().saveUserScore(GameModel::END_SUCCESS, {.levelNo = level, .score = 500, .stars = 1});
    for (const int house : {LevelsModel::FIRST_HOUSE, LevelsModel::SECOND_HOUSE})
        user().saveUserScore(GameModel::END_SUCCESS, {.levelNo = house, .score = 500, .stars = 1});
    openMap();
    win(LevelsModel::THIRD_HOUSE);
    const Map& map = *MapScreen::shownMap();
    const Ref<Texture> key = AssetsManager::current().getTexture("items/key3");
    double landed = 0;
    int opened = 0;
    SoundsManager::current().onPlay = [&](const std::string& id, const auto&) {
        opened += id == "unlockGate" && !EventsMap::isOpen(OpenPanelEvent::GATE_UNLOCK_PANEL.name);
    };
    const auto isLandGrey = [&map] {
        return std::ranges::any_of(map.layer().children(), [](const Ref<DisplayObject>& child) {
            const auto* land = dynamic_cast<const MapDecor*>(child.get());
            return land && land->zone() == 2 && land->filter();
        });
    };
    ASSERT_TRUE(player.playUntil(
        [&] {
            EXPECT_TRUE(isLandGrey());
            if (const Button* button = MapPlayer::mainButton())
                player.tap(*button);
            for (const Ref<DisplayObject>& child : map.layer().children())
                if (const auto* image = dynamic_cast<const Image*>(child.get()); image && image->texture() == key)
                    landed = image->width();
            return map.lock(1)->isOpened();
        },
        60));
    EXPECT_NEAR(landed, SLOT, SLOT / 5);
    EXPECT_EQ(opened, 0) << "the panel's shade has not gone yet";
    run->play(0.5);
    EXPECT_EQ(opened, 1) << "it is heard, too";
    EXPECT_TRUE(isLandGrey()) << "a little";
    SoundsManager::current().onPlay = {};
    run->play(0.5);
    EXPECT_FALSE(isLandGrey());
    EXPECT_TRUE(PopUpManager::current().panelsNo() == 0 && !ScreensManager::current().isChanging());
}

TEST_F(MapFlowTest, the_next_treasure_falls_onto_the_ground_that_lies_there)
{
    Progress::reach(8);
    openMap();
    MapChest& chest = *MapScreen::shownMap()->chest(1);
    const Point ground = chest.position(), place = chest.chestView()->position();
    bool hasLanded = false;
    chest.startNextLevel([&hasLanded] { hasLanded = true; });
    run->play(0.6);
    EXPECT_TRUE(chest.isVisible());
    EXPECT_EQ(chest.position(), ground);
    EXPECT_LT(chest.chestView()->y(), place.y - 100);
    MapScreen::shownMap()->update(false); // the player's record comes anew
    run->play(5);
    EXPECT_TRUE(hasLanded);
    EXPECT_EQ(chest.chestView()->position(), place);
}

TEST_F(MapFlowTest, a_full_treasure_is_opened_once)
{
    Progress::reach(8);
    const TreasuresModel& treasures = TreasuresModel::current();
    const ZoneTreasureLevelVO chest = *treasures.getTreasureByZoneAndKeys(1, user().getAllKeysByZone(1));
    const std::string item = LevelsModel::current().getLevel(1)->items.front().front().text();
    for (int level = 9; user().getAllKeysByZone(1) < chest.keys; ++level)
        treasures.collect(item, level);
    ASSERT_EQ(treasures.waitingZones(), std::vector{1});
    run->play(0.1);
    kill();
    start();
    ASSERT_EQ(treasures.current().waitingZones(), std::vector{1}) << "it waits whatever happens";
    EXPECT_TRUE(TreasuresModel::current().reward(1, chest.level));
    EXPECT_FALSE(TreasuresModel::current().reward(1, chest.level));
    EXPECT_TRUE(TreasuresModel::current().waitingZones().empty());
}

/// He taps the next level while the camera is on its way to the chest.
TEST_F(MapFlowTest, a_full_treasure_opens_before_the_quickest_player_is_away)
{
    constexpr int LEVEL = 30;
    Progress::reach(LEVEL);
    AutoPopController::current().setRules({}); // nobody offers anything
    openMap();
    ASSERT_TRUE(becomesFree());
    const TreasuresModel& treasures = TreasuresModel::current();
    for (int level = LEVEL + 1; treasures.waitingZones().empty(); ++level)
        for (const auto& item : LevelsModel::current().getLevel(level)->items)
            treasures.collect(item.front().text(), level);
    const Map& map = *MapScreen::shownMap();
    map.camera().zoomMap(map.node(1)->pos(), false);
    run->play(1);
    ASSERT_TRUE(map.sheet().haveToMove(map.chest(treasures.waitingZones().front())->pos()));
    Context::dispatcher().send(MapEvent::CHECK_AWARD_CHEST);
    ASSERT_TRUE(player.playUntil([&] {
        player.tapAtOnce(map.node(LEVEL + 1)->toGlobal({}));
        return PopUpManager::current().panelsNo() > 0;
    }));
    EXPECT_TRUE(EventsMap::isOpen(OpenPanelEvent::TREASURE_REWARD_PANEL.name));
    run->play(2);
    EXPECT_TRUE(map.isTouchable());
}

/// Nobody waits for a guide who flies out of the picture.
TEST_F(MapFlowTest, a_full_treasure_waits_for_the_guide_as_long_as_his_flight_is_seen)
{
    constexpr int LEVEL = 30;
    Progress::reach(LEVEL);
    AutoPopController& queue = AutoPopController::current();
    queue.setRules({}); // nobody offers anything
    openMap();
    ASSERT_TRUE(becomesFree());
    const Map& map = *MapScreen::shownMap();
    const IMapControl& next = *map.node(LEVEL + 1);
    TreasuresModel& treasures = TreasuresModel::current();
    for (int level = LEVEL + 1; treasures.waitingZones().empty(); ++level)
        for (const auto& item : LevelsModel::current().getLevel(level)->items)
            treasures.collect(item.front().text(), level);
    const auto secondsOfWait = [&](Point aside) {
        map.character().toControl(map.node(LEVEL - 2));
        map.sheet().scroll(AlignUtil::screenCenter() + aside - next.toGlobal({}));
        Context::dispatcher().send(MapEvent::MAP_CHARACTER,
                                   {LEVEL, true, MapCharacterInit::FLY, MapCharacterInit::AT_ONCE});
        double seconds = 0;
        for (; queue.isTurnTaken() && seconds < 5; seconds += 0.1)
            run->play(0.1);
        run->play(3);
        return seconds;
    };
    const double side = next.characterPos().x > next.pos().x ? 1 : -1;
    EXPECT_GT(secondsOfWait({}), 1.5);
    EXPECT_LT(secondsOfWait({side * (AlignUtil::STAGE_WIDTH / 2 - 5), 0}), 1.5) << "he lands beside what is seen";
    EXPECT_LT(secondsOfWait({0, 2 * AlignUtil::STAGE_HEIGHT}), 0.3);
}

TEST_F(MapFlowTest, nothing_opens_by_itself_above_a_level_that_was_just_begun)
{
    Progress::reach(8);
    const std::string item = LevelsModel::current().getLevel(1)->items.front().front().text();
    for (int level = 9; TreasuresModel::current().waitingZones().empty(); ++level)
        TreasuresModel::current().collect(item, level);
    run->loadPanels();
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

TEST_F(MapFlowTest, the_map_is_dragged_and_remembered)
{
    AutoPopController::current().setRules({}); // nobody offers anything
    Progress::reach(30);
    openMap();
    ASSERT_TRUE(becomesFree());
    const Point before = MapScreen::shownMap()->node(30)->toGlobal({});
    Touches::current().begin(1, {300, 500});
    for (int y = 500; y <= 800; y += 20) {
        Touches::current().move(1, {300, static_cast<double>(y)});
        run->play(0.02);
    }
    Touches::current().end(1, {300, 800});
    run->play(1);
    const Point after = MapScreen::shownMap()->node(30)->toGlobal({});
    EXPECT_GT(after.y, before.y + 100);
    EXPECT_FALSE(EventsMap::isOpen("levelStarPanel"));
}

TEST_F(MapFlowTest, a_map_that_stands_still_takes_taps)
{
    AutoPopController::current().setRules({}); // nobody offers anything
    Progress::reach(16);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    ASSERT_TRUE(player.playUntil([] { return GameRun::screen() == ScreensMap::MAP_SCREEN; }));
    ASSERT_TRUE(player.playUntil([] { return !ScreensManager::current().isChanging(); }));
    run->play(0.1);
    EXPECT_TRUE(isFree());
}

TEST_F(MapFlowTest, the_last_treasure_of_a_world_is_opened_before_the_way_to_the_next_one_is_shown)
{
    isTaught = true;
    start();
    AutoPopController::current().setRules({});
    const int last = LevelsModel::current().getMaxLevelForMap(1), zone = LevelsModel::current().getZone(last);
    Progress::reach(last + 1);
    user().user()->levels.erase(last + 1);
    ASSERT_TRUE(user().isMapFinished(1));
    const int level = TreasuresModel::current().getTreasureByZone(zone)->treasures.back().level;
    ItemsModel::current().addItemLocally(ItemsModel::CHEST, 1, std::to_string(zone) + "_" + std::to_string(level));
    openMap();
    Context::dispatcher().send(MapEvent::MAP_STABLE);
    for (int times = 0; times < 100 && !EventsMap::isOpen("treasureRewardPanel"); ++times) {
        ASSERT_FALSE(TutorialsModel::isTutorialDisplayed("finish_map_11"));
        run->play(0.1);
    }
    run->play(2);
    player.tap(Point{100, 900});
    run->play(3);
    ASSERT_TRUE(run->tap("claimButton"));
    bool isShown = false;
    for (int throws = 0; throws < 20; ++throws) { // while the camera comes back
        Touches::current().begin(1, {300, 500});
        for (double way = 0; way <= 200; way += 50) {
            Touches::current().move(1, {300 + way, 500 + way});
            run->play(0.02);
            ASSERT_TRUE(MapFaults::ofGround().empty()) << MapFaults::ofGround().front();
        }
        Touches::current().end(1, {500, 700});
        run->play(0.1);
        isShown = isShown || TutorialsModel::isTutorialDisplayed("finish_map_11");
    }
    ASSERT_TRUE(player.playUntil([&] { return isShown || TutorialsModel::isTutorialDisplayed("finish_map_11"); }));
    run->play(3);
    EXPECT_FALSE(EventsMap::isOpen("treasureRewardPanel"));
}

TEST_F(MapFlowTest, no_offer_opens_above_the_hint_at_the_end_of_a_world)
{
    isTaught = true;
    start();
    Progress::reach(LevelsModel::current().getMaxLevelForMap(1) + 1);
    user().user()->levels.erase(LevelsModel::current().getMaxLevelForMap(1) + 1);
    openMap();
    AutoPopController& queue = AutoPopController::current();
    queue.setRules(Value::record({{"coinsPanel", Value::record({{"showAfterMaxLevel", 1}})}}));
    EventsMap::current().open("mapChestsPanel"); // stands for the story, which leads on when it ends
    run->play(1);
    queue.showAutoPopElements();
    MapScreen::shownMap()->guide().checkMoveToNextMap();
    PopUpManager::current().closeAllPanels();
    const auto isHinted = [] { return TutorialsModel::isTutorialDisplayed("finish_map_11"); };
    for (int times = 0; times < 60 && !isHinted(); ++times) {
        run->play(0.1);
        if (times == 30) {
            EXPECT_TRUE(EventsMap::isOpen("purchasePanel"));
            PopUpManager::current().closeAllPanels();
        }
    }
    EXPECT_TRUE(isHinted());
    run->play(2);
    EXPECT_TRUE(isHinted());
    EXPECT_FALSE(EventsMap::isOpen("purchasePanel"));
}

/// A treasure was claimed, and the player is quicker than the next chest, after which the camera leaves.
TEST_F(MapFlowTest, the_camera_stays_while_the_player_is_shown_where_to_look)
{
    Progress::reach(30);
    openMap();
    ASSERT_TRUE(becomesFree());
    const auto place = [] { return MapScreen::shownMap()->node(12)->toGlobal({}); };
    Context::dispatcher().send(MapEvent::SET_FOCUS_AND_HIGHLIGHT, {.levelNos = {12}});
    Context::dispatcher().send(MapEvent::CHECK_AWARD_CHEST);
    run->play(2);
    const Point lit = place();
    EXPECT_TRUE(AlignUtil::stageRect().contains(lit));
    Context::dispatcher().send(MapEvent::CHECK_AWARD_CHEST);
    run->play(3);
    EXPECT_LT((place() - lit).length(), 1);
    player.tap(lit);
    run->play(1);
    EXPECT_TRUE(EventsMap::isOpen("levelStarPanel"));
    EventsMap::close("levelStarPanel");
    EXPECT_TRUE(becomesFree());
}

TEST_F(MapFlowTest, the_arrow_hides_while_the_player_is_shown_other_levels)
{
    Progress::reach(6);
    openMap();
    ASSERT_TRUE(becomesFree());
    const auto hasArrow = [] { return MapScreen::shownMap()->layer().childByName("arrow") != nullptr; };
    Context::dispatcher().send(MapEvent::MAP_STABLE, {.levelNo = 6, .isCompleted = true});
    ASSERT_TRUE(player.playUntil(hasArrow));
    run->play(1);
    Context::dispatcher().send(MapEvent::SET_FOCUS_AND_HIGHLIGHT, {.levelNos = {6}});
    for (double time = 0; time < 2; time += 0.1) {
        EXPECT_FALSE(hasArrow()) << time;
        run->play(0.1);
    }
    for (int taps = 0; taps < 2; ++taps) {
        player.tap(Point{AlignUtil::STAGE_WIDTH - 50, 400});
        run->play(1);
    }
    EXPECT_TRUE(hasArrow());
}

/// His bubble would cover some of them.
TEST_F(MapFlowTest, the_guide_falls_silent_when_the_player_is_shown_where_to_look)
{
    Progress::reach(12);
    openMap();
    ASSERT_TRUE(becomesFree());
    const MapCharacter& guide = MapScreen::shownMap()->character();
    ASSERT_TRUE(player.playUntil([&] {
        if (!guide.isSpeaking())
            player.tap(guide.view()->toGlobal({0, -50}));
        return guide.isSpeaking();
    }));
    Context::dispatcher().send(MapEvent::SET_FOCUS_AND_HIGHLIGHT, {.levelNos = {12, 11, 10}});
    for (double time = 0; time < 4; time += 0.1) {
        ASSERT_FALSE(guide.isSpeaking()) << time;
        run->play(0.1);
    }
}

TEST_F(MapFlowTest, a_turn_keeps_the_place_and_what_is_shown_there)
{
    Progress::reach(30);
    openMap();
    ASSERT_TRUE(becomesFree());
    Context::dispatcher().send(MapEvent::SET_FOCUS_AND_HIGHLIGHT, {.levelNos = {12, 13}});
    run->play(2);
    const auto expectLight = [] {
        const Map& map = *MapScreen::shownMap();
        const Point level = map.node(12)->toGlobal({});
        const DisplayObject* hit = Context::stage().hitTest(level);
        EXPECT_TRUE(hit && hit->isInside(*map.node(12)));
        const DisplayObject* dark = Context::stage().hitTest(map.node(15)->toGlobal({}));
        EXPECT_FALSE(dark && dark->isInside(map));
    };
    for (int turns = 0; turns < 3; ++turns) {
        SCOPED_TRACE(turns);
        expectLight();
        Window::current().resize(Window::current().height(), Window::current().width());
        run->play(3);
    }
    player.tap(MapScreen::shownMap()->node(12)->toGlobal({}));
    run->play(1);
    EXPECT_TRUE(EventsMap::isOpen("levelStarPanel"));
}

} // namespace
