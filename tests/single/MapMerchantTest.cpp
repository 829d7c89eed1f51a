// The merchant on the map of the running game. The player wins all of his parcels or misses some, and the game is
// killed in between.
#include "LevelPlayer.h"
#include "MapFaults.h"
#include "Progress.h"
#include "events/LiveOpsEvent.h"
#include "events/MapInit.h"
#include "events/OpenPanelEvent.h"
#include "events/PanelEvent.h"
#include "events/ScreenEvent.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/FriendsModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/MapMerchantModel.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "single/PlayerSummary.h"
#include "single/Setting.h"
#include "text/TextField.h"
#include "ui/TouchSheet.h"
#include "utils/AlignUtil.h"
#include "view/components/MerchantGift.h"
#include "view/components/MerchantMascot.h"
#include "view/map/Map.h"
#include "view/map/MapCamera.h"
#include "view/map/MapLevel.h"
#include "view/map/OccupiedAreas.h"
#include "view/panels/merchant/MapMerchantRewardPanel.h"
#include "view/screens/MapScreen.h"

#include <random>

namespace {

/// The merchant comes after level 12. He has parcels for every third level after that: 15, 18 and 21.
constexpr int LAST_WON_LEVEL = 12, MERCHANT_LEVELS = 9;
// Seconds, like now and the argument of GameRun::suspend(). Only Device takes milliseconds.
constexpr int64_t DAY = 86'400;

// The fixture for all merchant tests. The server lives for the whole test, while run is replaced
// at each start, so what a new run knows comes from the server or from the device's folder.
// Members are destroyed in reverse order: the game ends first, then the server, and the folders go
// last, when nothing uses them any more.
struct MapMerchantTest : testing::Test {
    TestFolder folder, tablet;
    bool usesFirstDevice = true; // false while the player uses the tablet
    std::unique_ptr<GameServer> server;
    std::unique_ptr<GameRun> run;
    // The time in seconds that is carried from one run to the next. start() moves it forward and
    // writes it to serverTime, and play() reads it back.
    int64_t now = 1'700'000'000;

    // The scores are sent through CallsMap, which needs a running game, so the game starts once
    // before they are saved and once more to begin with them loaded. Each test then begins with
    // levels 1 to 12 won and a freshly started game in which new events have not been looked for
    // yet.
    void SetUp() override
    {
        server = std::make_unique<GameServer>(optionsWithEvent("merchant"));
        start();
        for (int level = 1; level <= LAST_WON_LEVEL; ++level)
            CallsMap::current().saveUserData({.levelNo = level, .score = 500, .stars = 1});
        // Gives the saved scores time to reach the server before the next start destroys this
        // game.
        run->play(1);
        start();
    }
    // Restarts the game on the current device, with the clock moved forward by the given seconds.
    // Every restart in the tests goes through here, so a test switches devices by changing
    // usesFirstDevice first. Panel assets are loaded explicitly, after the game has had six
    // seconds to start.
    void start(int64_t later = 0)
    {
        now += later;
        // The old game must be gone before the new one is built. The assignment below would
        // otherwise create the second game while the first still exists.
        run.reset();
        // The server's clock and the device's clock show the same moment, here 1'700'000'000
        // seconds and 1'700'000'000'000 milliseconds. A difference would shift the merchant's
        // remaining time.
        serverTime = now;
        run =
            std::make_unique<GameRun>(server->address(), usesFirstDevice ? folder : tablet, Device{.time = now * 1000});
        play(6);
        run->loadPanelAssets();
    }
    // Tests use this instead of run->play(), so that now follows the played time and a later
    // start() does not turn the clock back.
    void play(double seconds)
    {
        run->play(seconds);
        now = serverTime;
    }
    /// Looks for new events and opens their panels, as the game does when it opens the map.
    void openNewEvents()
    {
        // The events come with a response, so a second of play has to pass before the start events
        // are read. Each of these is a function that opens the panel of its event.
        Context::dispatcher().send(LiveOpsEvent::CHECK_NEW_EVENTS);
        play(1);
        for (const auto& open : LiveOpsModel::current().getStartEvents())
            open();
        EventsMap::close(OpenPanelEvent::LIVE_OPS_EVENT_START_PANEL.name); // another event may begin, too
        play(1);
    }
    /// Opens the map and continues after the merchant's first panel, which opens by itself.
    void openMapWithMerchant()
    {
        // Because of its ASSERT macros this returns nothing, and a fatal failure ends only this
        // method. A test that must not continue without the merchant wraps the call in
        // ASSERT_NO_FATAL_FAILURE.
        Context::dispatcher().send(LiveOpsEvent::CHECK_NEW_EVENTS);
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
        play(8);
        // Other panels may come first. They are closed in up to five rounds, at most ten more
        // seconds, and the condition is tested before each round so that the merchant's own panel
        // is not closed with them.
        for (int others = 0; others < 5 && !isOpen("mapMerchantPanel"); ++others) {
            PopUpManager::current().closeAllPanels();
            play(2);
        }
        ASSERT_TRUE(isOpen("mapMerchantPanel"));
        // The level of the first parcel, three after the merchant's start: 15 if he came after
        // level 12.
        const int first = merchant().getGiftLevel(1);
        EXPECT_FALSE(MapScreen::shownMap()->levels().at(first)->isVisible())
            << "parcels are hidden until the merchant has explained them";
        ASSERT_TRUE(run->tap("Continue"));
    }
    static bool isOpen(std::string_view name) { return PopUpManager::current().getPanel(name) != nullptr; }
    static MapMerchantModel& merchant() { return MapMerchantModel::current(); }
    static int coins() { return UserModel::current().coins(); }
    // Reads the server's own record, so that comparing it with coins() shows whether device and
    // server agree.
    int64_t coinsAtServer() const { return server->playerRecord(GameRun::userId())["userData"]["coins"].integer(); }

    /// Wins the level and reports it as the end of a level does. True if it brings a parcel.
    bool win(int level)
    {
        // The merchant has to know of the level before its score is saved, and hears of the
        // victory after it. The parcel is only earned here, not opened: it stays the unopened one
        // until a test opens it. Repeated levels and levels between two parcels therefore return
        // false.
        merchant().startGame(level);
        UserModel& user = UserModel::current();
        user.saveUserScore("endSuccess", {.levelNo = level, .score = 500, .stars = 1});
        merchant().endGame(level, true, false);
        play(0.5);
        return merchant().unopenedParcelLevel() == level;
    }
    /// The covered part (0 to 1) of the label that shows how long the merchant stays. Level buttons and the screen's
    /// bars can cover it.
    static double coveredPartOfTime(const Map& map, const MerchantGift& parcel)
    {
        // Each level button counts as a square of 80 by 80 around its position, in the coordinates
        // of the map's layer.
        constexpr double HALF_LEVEL_SIZE = 40;
        const auto time = std::ranges::find_if(
            parcel.children(), [](const auto& child) { return dynamic_cast<const Button*>(child.get()); });
        const Rect place = (*time)->bounds(map.layer());
        // Starts with the part of the label between the screen's bars and takes away what each
        // level covers. For a label of 2000 units, of which a bar covers 100 and a level 300, 1600
        // stay free and the result is 1 - 1600 / 2000 = 0.2. Where two squares overlap on the
        // label, the shared part counts twice, so the result is an upper estimate.
        double free = intersect(place, OccupiedAreas::areaBetweenBars(map.transformedBounds({}))).area();
        for (const auto& [number, level] : map.levels())
            free -= intersect(place, {level->x() - HALF_LEVEL_SIZE, level->y() - HALF_LEVEL_SIZE, 2 * HALF_LEVEL_SIZE,
                                      2 * HALF_LEVEL_SIZE})
                        .area();
        return 1 - free / place.area();
    }
    /// Checks that the first parcel falls into view, and that the camera then shows the next level. True if the parcel
    /// is still visible by then.
    bool isFirstParcelStillVisible(int won)
    {
        // The window gets its landscape size before the map opens, so that the camera plans its
        // way for that size. The parcel is checked as soon as it has landed, and the arrow five
        // seconds later, when the camera has moved on.
        constexpr double SECONDS_TO_LAND = 1.6;
        Progress::winLevelsUpTo(won);
        Window::current().resize(1560, 720);
        openMapWithMerchant();
        const Map& map = *MapScreen::shownMap();
        // A view is seen only if it lies completely in the window: joining the two rectangles must
        // then give the window again. A missing view counts as not seen, so a missing arrow fails
        // the check instead of crashing.
        const auto isSeen = [window = map.sheet().viewport()](const DisplayObject* view) {
            return view && unite(window, view->bounds(Context::stage())) == window;
        };
        // A level holds its parcel as its first child. The other tests rely on this place, too.
        const DisplayObject* parcel = map.levels().at(won + 3)->childAt(0);
        play(SECONDS_TO_LAND);
        EXPECT_TRUE(dynamic_cast<const MerchantGift*>(parcel) && isSeen(parcel));
        play(5);
        EXPECT_TRUE(isSeen(map.layer().childByName("arrow")));
        return isSeen(parcel);
    }
    void openParcel(int level)
    {
        // Goes through the reward panel as a player does: the parcel appears, is opened, and its
        // content is claimed. The pauses cover the animations, since the Claim button can only be
        // tapped after the parcel has opened.
        Context::dispatcher().send(OpenPanelEvent::MAP_MERCHANT_REWARD_PANEL, {.initObj = {level}});
        play(4); // without an open map the parcel appears in the panel at once
        PopUpManager::current().getPanel<MapMerchantRewardPanel>()->openParcel();
        play(2.5);
        ASSERT_TRUE(run->tap("Claim"));
        play(1);
    }
};

TEST_F(MapMerchantTest, all_parcels_can_be_won)
{
    openNewEvents();
    EXPECT_EQ(merchant().merchantLevel(), LAST_WON_LEVEL);
    ASSERT_TRUE(isOpen("mapMerchantPanel"));
    // The panel stays due while it is open. Only Continue settles it, which the check after the
    // tap confirms.
    EXPECT_TRUE(merchant().willStartMerchantPanel());
    ASSERT_TRUE(run->tap("Continue"));
    play(1);
    EXPECT_FALSE(merchant().willStartMerchantPanel());

    EXPECT_FALSE(win(LAST_WON_LEVEL)) << "a repeated level has no parcel";
    // One of the three parcels holds a single undo. The total is compared after the loop, so it
    // does not matter which one.
    const int undos = HelpersModel::current().getAmount("undo");
    for (int level = LAST_WON_LEVEL + 1; level <= LAST_WON_LEVEL + MERCHANT_LEVELS; ++level) {
        SCOPED_TRACE(level);
        // Counts the victories since the merchant came. At level 16 it is 4, so one parcel has
        // been passed (4 / 3) and one of three steps towards the next is done (4 % 3).
        const int done = level - LAST_WON_LEVEL;
        ASSERT_EQ(win(level), done % 3 == 0);
        EXPECT_EQ(merchant().getTimeLabel(), "3 days") << "victories do not change how long the merchant stays";
        if (done % 3 == 0)
            openParcel(level);
        EXPECT_EQ(coins(), coinsAtServer());
        // After the ninth victory there is no further parcel to make progress towards, so the loop
        // ends before the progress is checked.
        if (done == MERCHANT_LEVELS)
            break;
        EXPECT_EQ(merchant().passedRewards(), done / 3);
        EXPECT_EQ(merchant().progress(), done % 3);
        EXPECT_EQ(merchant().progressTotal(), 3);
    }
    EXPECT_EQ(HelpersModel::current().getAmount("undo"), undos + 1);
    // Claiming the last parcel opens this panel without further action, and Continue ends the
    // event. The restart afterwards shows that neither the coins nor the merchant come a second
    // time.
    ASSERT_TRUE(isOpen("mapMerchantWin"));
    ASSERT_TRUE(run->tap("Continue"));
    play(1);
    EXPECT_EQ(merchant().activeEvent(), nullptr);
    const int all = coins();
    start();
    openNewEvents();
    EXPECT_EQ(coins(), all);
    EXPECT_FALSE(isOpen("mapMerchantPanel")) << "the merchant only comes again in another week";
}

TEST_F(MapMerchantTest, restarts_neither_lose_nor_repeat_a_parcel)
{
    openNewEvents();
    start(); // before the merchant's first panel is closed
    EXPECT_EQ(merchant().merchantLevel(), LAST_WON_LEVEL);
    for (int level = LAST_WON_LEVEL + 1; level <= LAST_WON_LEVEL + MERCHANT_LEVELS; ++level) {
        const int before = coins();
        // Empty for levels without a parcel, which then have to bring at least nothing.
        const auto reward = merchant().getLevelReward(level);
        const bool hasParcel = win(level); // the stars may bring coins, too
        const int all = coins();
        EXPECT_GE(all, before + (reward ? reward->coins : 0))
            << "the player gets the coins before the parcel is opened";
        // On parcel levels the game is stopped while the reward panel is open but the parcel is
        // still closed. The last level is left out, because the state after the loop needs a
        // merchant who has finished without any closing panel.
        if (hasParcel && level < LAST_WON_LEVEL + MERCHANT_LEVELS) {
            Context::dispatcher().send(OpenPanelEvent::MAP_MERCHANT_REWARD_PANEL, {.initObj = {level}});
            play(2);
        }
        start();
        EXPECT_EQ(coins(), all);
        EXPECT_EQ(coins(), coinsAtServer());
    }
    // Opening the last panel is enough to remove the merchant. It is not tapped before the
    // restart, and still he must not come back.
    EXPECT_TRUE(merchant().isMerchantFinishedButNotRemoved()) << "the merchant's last panel has not opened yet";
    Context::dispatcher().send(OpenPanelEvent::MAP_MERCHANT_WIN);
    play(1);
    start();
    EXPECT_EQ(merchant().activeEvent(), nullptr);
    EXPECT_FALSE(merchant().isMerchantFinishedButNotRemoved());
}

TEST_F(MapMerchantTest, parcels_wait_for_the_first_panel_after_a_restart)
{
    // The restart comes while the first panel is open. The actual checks are in
    // openMapWithMerchant(): the panel opens again, and the first parcel is hidden until then.
    openNewEvents();
    start();
    ASSERT_NO_FATAL_FAILURE(openMapWithMerchant());
}

/// The server's response, with which the merchant comes, arrives late.
TEST_F(MapMerchantTest, parcels_keep_their_levels_if_the_merchant_comes_during_a_level)
{
    LevelPlayer player([this](double seconds) { play(seconds); });
    // Level 13 is already being played when the merchant arrives, and it is won afterwards. A
    // start level worked out anew from the progress would move from 12 to 13 on a restart, and the
    // first parcel from 15 to 16.
    ASSERT_TRUE(player.openLevel(LAST_WON_LEVEL + 1));
    ASSERT_FALSE(merchant().isActivated());
    Context::dispatcher().send(LiveOpsEvent::CHECK_NEW_EVENTS);
    play(1);
    ASSERT_TRUE(merchant().isActivated());
    ASSERT_TRUE(player.winLevel());
    const int first = merchant().getGiftLevel(1);
    start();
    EXPECT_EQ(merchant().getGiftLevel(1), first);
}

/// The game is killed before the level has ended, while the tiles of the last pair still fly.
TEST_F(MapMerchantTest, a_parcel_is_received_if_the_game_is_killed_after_the_last_pair)
{
    openNewEvents();
    ASSERT_TRUE(run->tap("Continue"));
    play(1);
    win(LAST_WON_LEVEL + 1);
    win(LAST_WON_LEVEL + 2);
    // The coins are counted after the two earlier victories, so that the expected sum contains
    // only what level 15 brings: the parcel, the chest and the prize for the stars.
    const int level = LAST_WON_LEVEL + 3, before = coins(), parcel = merchant().getLevelReward(level)->coins;
    constexpr int CHEST = 15; // coins in the level's chest
    ASSERT_GT(parcel, 0);
    LevelPlayer player([this](double seconds) { play(seconds); });
    ASSERT_TRUE(player.openLevel(level));
    ASSERT_TRUE(player.takeAllTiles());
    // The level still counts as running, so its regular end has not happened yet when the game is
    // killed. The reward has to survive without it.
    ASSERT_TRUE(GameModel::current().playing);
    for (int times = 0; times < 2; ++times) { // the second start must not give the parcel again
        GameRun::kill(run, folder);
        start();
        // The number of stars depends on how the level was played, so the prize is looked up
        // instead of being a fixed number.
        const int stars = UserModel::current().getLevelStars(level);
        EXPECT_EQ(coins(), before + parcel + CHEST + UserModel::getStarsPrize(stars)) << times;
        EXPECT_EQ(coins(), coinsAtServer());
    }
}

/// The game is killed while the parcel waits for a tap.
TEST_F(MapMerchantTest, a_parcel_comes_again_until_it_is_opened)
{
    openNewEvents();
    ASSERT_TRUE(run->tap("Continue"));
    play(1);
    const int level = merchant().getGiftLevel(1);
    for (int next = LAST_WON_LEVEL + 1; next <= level; ++next)
        win(next);
    // Starts the game, opens the map and tells whether the reward panel has opened by itself.
    const auto comes = [this] {
        start();
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
        play(10);
        return isOpen("mapMerchantRewardPanel");
    };
    // Seeing the panel does not use up the parcel: it has to come again after each kill.
    for (int times = 0; times < 2; ++times) {
        EXPECT_TRUE(comes()) << times;
        GameRun::kill(run, folder);
    }
    ASSERT_TRUE(comes());
    // The parcel is opened but Claim is not tapped. Opening alone must end the waiting, so the
    // panel does not come after the last kill.
    PopUpManager::current().getPanel<MapMerchantRewardPanel>()->openParcel();
    play(1);
    GameRun::kill(run, folder);
    EXPECT_FALSE(comes());
}

/// The game is suspended during the level that brings the parcel, until the merchant's time is over.
TEST_F(MapMerchantTest, a_late_parcel_is_shown_before_the_merchant_leaves)
{
    openMapWithMerchant();
    win(LAST_WON_LEVEL + 1);
    win(LAST_WON_LEVEL + 2);
    LevelPlayer player([this](double seconds) { play(seconds); });
    ASSERT_TRUE(player.openLevel(LAST_WON_LEVEL + 3));
    // Eight days are longer than the merchant stays, so his time runs out while level 15 is still
    // open.
    run->suspend(8 * DAY);
    std::vector<std::string> seen;
    // Records the merchant's panels in the order in which they open. Panels of other events are
    // ignored, because they may come in between.
    Context::dispatcher().addListener<PanelEvent>(PanelEvent::PANEL_OPENED, run->game, [&](const PanelEvent& event) {
        if (event.panel->name.starts_with("mapMerchant"))
            seen.push_back(event.panel->name);
    });
    ASSERT_TRUE(player.winLevel());
    // Plays through whatever opens, for 36 seconds. If the reward panel is there without a Claim
    // button, its parcel is opened. In all other rounds Continue is tapped, and if there is none,
    // all panels are closed.
    for (int panels = 0; panels < 12; ++panels, play(3))
        if (auto* parcel = PopUpManager::current().getPanel<MapMerchantRewardPanel>(); parcel && !run->tap("Claim"))
            parcel->openParcel();
        else if (!run->tap("Continue"))
            PopUpManager::current().closeAllPanels();
    // The parcel comes first, then the farewell of the merchant whose time is over, and then the
    // first panel of the next one.
    EXPECT_EQ(seen, (std::vector<std::string>{"mapMerchantRewardPanel", "mapMerchantFail", "mapMerchantPanel"}));
}

/// The phone is held in landscape, where the screen shows only a low part of the map.
TEST_F(MapMerchantTest, the_first_parcel_stays_visible_beside_the_next_level)
{
    // The first parcel is at level 31 and the arrow at level 29. Both fit into the window
    // together.
    EXPECT_TRUE(isFirstParcelStillVisible(28));
}

TEST_F(MapMerchantTest, the_first_parcel_is_shown_before_the_next_level_if_they_are_far_apart)
{
    // Here the parcel is at level 42 and the next level is 40. The helper still checks that each
    // is seen in its turn, but the parcel is out of view once the camera has reached the arrow.
    EXPECT_FALSE(isFirstParcelStillVisible(39));
}

TEST_F(MapMerchantTest, a_dragged_map_stays_where_it_is_while_parcels_fall)
{
    Progress::winLevelsUpTo(39);
    ASSERT_NO_FATAL_FAILURE(openMapWithMerchant());
    // Shorter than the 1.6 seconds that a parcel needs to land, so the drag begins while the
    // parcels still fall.
    play(1.2);
    const Point from = AlignUtil::screenCenter();
    Touches::current().begin(1, from);
    // Twenty steps of 10 units move the finger by 200 in 0.4 seconds. One large jump would not
    // resemble a drag.
    for (int step = 1; step <= 20; ++step) {
        Touches::current().move(1, from + Point{10.0 * step, 0});
        play(0.02);
    }
    play(0.2); // the finger rests, so that the map does not glide on
    Touches::current().end(1, from + Point{200, 0});
    const Point dragged = MapScreen::shownMap()->position();
    play(5);
    // Allows a small settling movement, a tenth of the dragged distance. A camera that went on to
    // the next level would move the map further.
    EXPECT_LT((MapScreen::shownMap()->position() - dragged).length(), 20);
}

TEST_F(MapMerchantTest, a_friends_picture_is_beside_the_parcel_of_its_level)
{
    // Level 44 has the first parcel and is also the friend's level, so both want the place beside
    // the same button.
    constexpr int WON_LEVELS = 41, NEXT = WON_LEVELS + 3;
    Progress::winLevelsUpTo(WON_LEVELS);
    ASSERT_NO_FATAL_FAILURE(openMapWithMerchant());
    play(5);
    GameRun::command("login known");
    UserModel::current().setToken("friend");
    FriendsModel::current().loadGameFriends(Value::list({Value::record({{"userId", "f"},
                                                                        {"username", "friend"},
                                                                        {"levelNums", Value::list({NEXT})},
                                                                        {"highScores", Value::list({1000})}})}));
    // Wins levels 42 and 43, so that level 44 is the next one. The map is updated afterwards
    // because friends and progress have changed since it was opened.
    for (int level = WON_LEVELS + 1; level < NEXT; ++level)
        win(level);
    Map& map = *MapScreen::shownMap();
    map.update();
    const MapLevel& level = *map.levels().at(NEXT);
    const DisplayObject *parcel = level.childAt(0), *pin = GameRun::find(level, "friend");
    ASSERT_TRUE(dynamic_cast<const MerchantGift*>(parcel) && pin);
    // The overlap is measured against the picture's area, not the parcel's: at most a fifth of the
    // picture may be hidden.
    EXPECT_LT(intersect(parcel->bounds(), pin->bounds()).area() / pin->bounds().area(), 0.2);
}

TEST_F(MapMerchantTest, parcels_stay_on_the_map_until_they_are_opened)
{
    ASSERT_NO_FATAL_FAILURE(openMapWithMerchant());
    play(5);
    // Leaves the map and comes back, to show that parcels do not depend on the first visit. The
    // loop plays before it asks, so that the screen change can begin.
    for (const char* screen : {ScreensMap::WORLDS_SCREEN, ScreensMap::MAP_SCREEN}) {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {screen});
        do
            play(0.1);
        while (ScreensManager::current().isChanging());
    }
    const std::string first = "level" + std::to_string(LAST_WON_LEVEL + 3);
    // A parcel counts only when it is fully shown. One that is still fading has an alpha below 1,
    // and a level whose first child is something else has none.
    const auto hasGift = [](int level) {
        const auto* gift = dynamic_cast<MerchantGift*>(MapScreen::shownMap()->levels().at(level)->childAt(0));
        return gift && gift->isVisible() && gift->alpha() == 1;
    };
    for (int level = LAST_WON_LEVEL + 1; level <= LAST_WON_LEVEL + MERCHANT_LEVELS; ++level)
        EXPECT_EQ(hasGift(level), (level - LAST_WON_LEVEL) % 3 == 0) << level;
    // Level 15 is visible because of its parcel, but levels 13 and 14 have not been won.
    run->tap(first);
    play(1);
    EXPECT_FALSE(isOpen("levelStarPanel")) << "the level can't be played yet";
    PopUpManager::current().closeAllPanels();

    const Map& map = *MapScreen::shownMap();
    // The camera is put at level 4, away from where it will be sent. After 0.03 seconds level 12
    // may have moved by less than 200 units: a glide has barely begun by then, while a jump would
    // already be complete.
    map.camera().zoomMap(map.node(LAST_WON_LEVEL - 8)->pos(), false);
    const Point before = map.node(LAST_WON_LEVEL)->toGlobal({});
    map.camera().setFocusTo(true);
    play(0.03);
    EXPECT_LT((map.node(LAST_WON_LEVEL)->toGlobal({}) - before).length(), 200)
        << "the camera only jumps before the merchant's first panel";
    play(1);

    for (int level = LAST_WON_LEVEL + 1; level <= LAST_WON_LEVEL + 3; ++level)
        win(level);
    MapScreen::shownMap()->update();
    // Winning does not take the parcel from the map. Only opening it does, as the check after
    // openParcel() shows.
    EXPECT_TRUE(hasGift(LAST_WON_LEVEL + 3));
    openParcel(LAST_WON_LEVEL + 3);
    EXPECT_FALSE(hasGift(LAST_WON_LEVEL + 3));

    // Ends the visit directly instead of waiting for days. Level 18 was shown only for its parcel,
    // so it disappears together with it.
    merchant().onEventTimeOut(merchant().getEventId());
    play(1);
    EXPECT_FALSE(hasGift(LAST_WON_LEVEL + 6));
    EXPECT_FALSE(MapScreen::shownMap()->levels().at(LAST_WON_LEVEL + 6)->isVisible());
}

/// The map places the arrow several times while the parcels fall, but must not replace it.
TEST_F(MapMerchantTest, the_arrow_to_the_next_level_stays_when_the_merchant_comes)
{
    Progress::winLevelsUpTo(40);
    openMapWithMerchant();
    const DisplayObject* arrow = MapScreen::shownMap()->layer().childByName("arrow");
    ASSERT_TRUE(arrow);
    // Compares the pointer itself every tenth of a second for four seconds. A new arrow at the
    // same place would look the same but fail here.
    for (int moment = 0; moment < 40; ++moment, play(0.1))
        ASSERT_EQ(MapScreen::shownMap()->layer().childByName("arrow"), arrow) << moment;
}

TEST_F(MapMerchantTest, the_last_panel_opens_once_after_an_absence)
{
    openMapWithMerchant();
    for (int level = LAST_WON_LEVEL + 1; level <= LAST_WON_LEVEL + MERCHANT_LEVELS; ++level)
        win(level);
    int goodbyes = 0;
    // Counts how often the last panel opens. Each time, the displayed coins must already equal the
    // real ones, so the panel may not open while coins still fly.
    Context::dispatcher().addListener<PanelEvent>(PanelEvent::PANEL_OPENED, run->game, [&](const PanelEvent& event) {
        if (event.panel->name != OpenPanelEvent::MAP_MERCHANT_WIN.name)
            return;
        ++goodbyes;
        EXPECT_EQ(UserModel::current().shownCoins(), UserModel::current().coins()) << "the coins have landed";
    });
    Context::dispatcher().send(OpenPanelEvent::MAP_MERCHANT_REWARD_PANEL,
                               {.initObj = {LAST_WON_LEVEL + MERCHANT_LEVELS}});
    play(4);
    // Eleven minutes away with the reward panel open. Returning must not queue the last panel a
    // second time.
    run->suspend(660);
    play(4);
    PopUpManager::current().getPanel<MapMerchantRewardPanel>()->openParcel();
    play(2.5);
    ASSERT_TRUE(run->tap("Claim"));
    // Closes whatever is open, several times, so that a second farewell waiting behind another
    // panel would get its turn and be counted.
    for (int panels = 0; panels < 4; ++panels) {
        play(3);
        PopUpManager::current().closeAllPanels();
    }
    EXPECT_EQ(goodbyes, 1);
}

TEST_F(MapMerchantTest, a_start_panel_shows_the_merchant_only_if_his_assets_are_loaded)
{
    openNewEvents();
    ASSERT_TRUE(run->tap("Continue"));
    // The order matters: the assets are there after start(), and once removed they are not loaded
    // again in this test.
    for (const bool isHere : {true, false}) {
        if (!isHere)
            AssetsManager::current().removeAssets(AssetsMap::getMerchantAssets());
        PopUpManager::current().closeAllPanels();
        play(1);
        Context::dispatcher().send(OpenPanelEvent::LEVEL_START_PANEL, {.initObj = {LAST_WON_LEVEL + 3}});
        play(1);
        const Panel* panel = PopUpManager::current().getPanel(OpenPanelEvent::LEVEL_START_PANEL.name);
        ASSERT_TRUE(panel);
        EXPECT_EQ(std::ranges::any_of(
                      panel->children(),
                      [](const auto& child) { return dynamic_cast<const MerchantMascot*>(child.get()) != nullptr; }),
                  isHere);
    }
}

TEST_F(MapMerchantTest, nothing_covers_the_merchant_in_a_start_panel)
{
    openNewEvents();
    ASSERT_TRUE(run->tap("Continue"));
    // Portrait, landscape and the squarer shapes of tablets, since the panel's layout depends on
    // the window.
    for (const auto& [width, height] : {std::pair{720, 1280}, {1560, 720}, {1200, 1600}, {1600, 1200}}) {
        SCOPED_TRACE(std::to_string(width) + "x" + std::to_string(height));
        PopUpManager::current().closeAllPanels();
        Window::current().resize(width, height);
        play(1);
        Context::dispatcher().send(OpenPanelEvent::LEVEL_START_PANEL, {.initObj = {LAST_WON_LEVEL + 3}});
        play(1);
        const Panel* panel = PopUpManager::current().getPanel(OpenPanelEvent::LEVEL_START_PANEL.name);
        ASSERT_TRUE(panel);
        const auto mascot = std::ranges::find_if(panel->children(), [](const auto& child) {
            return dynamic_cast<const MerchantMascot*>(child.get()) != nullptr;
        });
        ASSERT_NE(mascot, panel->children().end());
        const Rect place = (*mascot)->bounds(Context::stage());
        // Only portrait is checked for the bars: there the merchant has to begin below them.
        EXPECT_TRUE(AlignUtil::isLandscape() || place.y >= MapScreen::topBarsBottom())
            << "the merchant covers the coins bar";
        // Tests what a tap hits in the middle and lower part of the merchant. With a top at 200
        // and a height of 100, these are the heights 250 and 280. Anything drawn over him would be
        // hit instead.
        for (const double down : {0.5, 0.8}) {
            const Point point{place.center().x, place.y + down * place.height};
            const DisplayObject* hit = Context::stage().hitTest(point);
            EXPECT_TRUE(hit && hit->isDescendantOf(**mascot)) << down;
        }
    }
}

/// Puts parcels at some of the levels after the next one. KELMARA_ROAD=1 tests every level.
TEST_F(MapMerchantTest, no_parcel_covers_the_number_of_the_next_level)
{
    // Replaces the levels that show a parcel and updates the map at once. An empty list removes
    // them all.
    const auto showParcels = [](const std::vector<int>& levels) {
        const Value all = Value::list();
        for (const int level : levels)
            all.add(level);
        Context::config().set("TEST_DISPLAY_MERCHANT_GIFTBOX", all);
        MapScreen::shownMap()->update(false);
    };
    std::vector<int> road{342, 747, 811, 812, 813, 817, 1720, 2072}; // levels that are close to each other
    // Adds every 19th level to the crowded places, from level 20 on. The end is kept 20 levels
    // away because parcels are placed up to eight levels after the next one.
    for (int next = 20; next + 20 < UserModel::lastReleasedLevel(); next += numberFromEnvironment("KELMARA_ROAD", 19))
        road.push_back(next);
    // With sorted levels the progress only grows from round to round, and the map is reopened only
    // when the world changes.
    std::ranges::sort(road);
    for (const int next : road) {
        Progress::winLevelsUpTo(next - 1);
        const int world = LevelsModel::current().getMap(next);
        if (!MapScreen::shownMap() || MapScreen::shownMap()->mapNo() != world) {
            Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = world}});
            play(5);
        }
        const auto& levels = MapScreen::shownMap()->levels();
        const Point middle = levels.at(next)->position();
        // The area of the number, 52 by 36 around the middle of the button.
        const Rect number{middle.x - 26, middle.y - 18, 52, 36};
        // Parcels are three levels apart. If the next level has none itself, the first one is one
        // or two levels further, so these two cases are enough.
        for (const int first : {next + 1, next + 2}) {
            // Clears the parcels of the previous round, so that the new ones are placed without
            // regard to them.
            showParcels({});
            showParcels({first, first + 3, first + 6});
            int parcels = 0;
            for (const auto& [other, level] : levels)
                if (const auto* parcel = dynamic_cast<const MerchantGift*>(level->childAt(0))) {
                    const Rect box = parcel->matrixTo(&MapScreen::shownMap()->layer()).boundsOf(parcel->boxBounds());
                    EXPECT_LT(intersect(box, number).area() / number.area(), 0.05) << other << "'s parcel on " << next;
                    ++parcels;
                }
            // Without this the test could pass with nothing to check. No parcel is acceptable only
            // if its level lies on another map.
            EXPECT_TRUE(parcels > 0 || !levels.contains(first)) << next;
        }
    }
}

/// A covered level could not be played while the merchant is there.
TEST_F(MapMerchantTest, parcels_are_next_to_their_levels_and_cover_none)
{
    const Value all = Value::list();
    for (int level = 1; level <= 400; ++level)
        all.add(level);
    Context::config().set("TEST_DISPLAY_MERCHANT_GIFTBOX", all);
    for (const int world : {1, 2, 3}) {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = world}});
        play(6);
        const Map& map = *MapScreen::shownMap();
        // Levels that have not been reached are hidden, and hidden ones could not be checked for
        // being covered.
        for (const auto& [number, level] : map.levels())
            level->setVisibleIfReleased(true);
        int parcels = 0;
        for (const auto& [number, level] : map.levels()) {
            if (const auto* parcel = dynamic_cast<const MerchantGift*>(level->childAt(0))) {
                // The parcel's position is relative to its level, and its middle is 50 units above
                // it. At a scale of 0.8, a parcel at (60, 10) has its middle at (48, -32) from the
                // level, about 58 units away.
                const Point middle = level->position() + (parcel->position() - Point{0, 50}) * level->scaleX();
                const double away = (middle - level->position()).length();
                // No level may be nearer to the parcel than its own. The own level is part of the
                // loop and passes because the distances are equal.
                for (const auto& [other, near] : map.levels())
                    EXPECT_GE((middle - near->position()).length(), away)
                        << number << "'s parcel is closer to " << other;
                // More than usual may be covered, since every level has a parcel here.
                EXPECT_LT(coveredPartOfTime(map, *parcel), 0.3) << number;
                ++parcels;
            }
            // A hit may be an inner part of a parcel, so the search goes up through the parents.
            // The level's own parcel is allowed, and only that of another level is an error.
            for (const DisplayObject* hit = map.layer().hitTest(level->position()); hit; hit = hit->parent())
                EXPECT_FALSE(dynamic_cast<const MerchantGift*>(hit) && hit->parent() != level.get())
                    << hit->parent()->name << "'s parcel covers level " << number;
        }
        EXPECT_GT(parcels, 50) << "too few parcels were tested";
        const auto hidden = MapFaults::checkGuide();
        EXPECT_TRUE(hidden.empty()) << testing::PrintToString(hidden);
    }
}

/// The images of a parcel have transparent edges, which must not take taps.
TEST_F(MapMerchantTest, a_tap_on_a_level_does_not_hit_the_parcel_of_the_next_one)
{
    constexpr int LEVEL = 864; // is close to the level before it
    // Level 863 becomes the next one to play, and the parcel belongs to level 864 right behind it.
    Progress::winLevelsUpTo(LEVEL - 2);
    Context::config().set("TEST_DISPLAY_MERCHANT_GIFTBOX", Value::list({LEVEL}));
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN,
                               {ScreensMap::MAP_SCREEN, MapInit{.mapNo = LevelsModel::current().getMap(LEVEL)}});
    play(6);
    const auto& levels = MapScreen::shownMap()->levels();
    ASSERT_TRUE(dynamic_cast<const MerchantGift*>(levels.at(LEVEL)->childAt(0)));
    const MapLevel& before = *levels.at(LEVEL - 1);
    // Taps the exact middle of level 863. The hit must belong to this level even where the
    // neighbour's image reaches over it.
    const DisplayObject* hit = MapScreen::shownMap()->layer().hitTest(before.position());
    EXPECT_TRUE(hit && hit->isDescendantOf(before));
}

/// The guide stands beside the next level. The other levels can still be tapped.
TEST_F(MapMerchantTest, the_guide_covers_no_level)
{
    for (const int world : {1, 2, 9}) {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = world}});
        play(6);
        const auto& levels = MapScreen::shownMap()->levels();
        for (const auto& [number, level] : levels) {
            const Point feet = level->characterPos();
            // The guide's body, 80 wide and 110 high. It ends 5 units above his feet, so for feet
            // at (300, 500) it reaches from 260 to 340 and from 385 to 495.
            const Rect body{feet.x - 40, feet.y - 115, 80, 110};
            // Every level is compared with all levels of the map, since the guide will stand at
            // each of them in the course of the game.
            for (const auto& [other, covered] : levels)
                EXPECT_FALSE(body.contains(covered->pos())) << "level " << other << ", from level " << number;
        }
    }
}

TEST_F(MapMerchantTest, the_merchants_text_can_be_read_on_every_device)
{
    for (const auto& [width, height] :
         {std::pair{720, 1560}, {1560, 720}, {1366, 768}, {1200, 1600}, {1600, 1200}, {1024, 768}}) {
        SCOPED_TRACE(std::to_string(width) + "x" + std::to_string(height));
        Window::current().resize(width, height);
        play(3);
        // Opens the panel directly, without an event, because only its layout matters here.
        EventsMap::current().open(OpenPanelEvent::MAP_MERCHANT_PANEL.name, "first");
        play(1);
        const DisplayObject* words = GameRun::find(Context::stage(), "txtDescription");
        ASSERT_TRUE(words);
        EXPECT_TRUE(AlignUtil::stageRect().contains(words->toGlobal({})));
        // The text is made smaller until it fits, so a layout with too little room shows up as a
        // small font size.
        EXPECT_GE(static_cast<const TextField*>(words)->fittedFontSize(), 22) << "the letters are large enough";
        PopUpManager::current().closeAllPanels();
        play(1);
    }
}

/// A week later, a panel tells that the merchant has left. After it the next merchant comes.
TEST_F(MapMerchantTest, a_new_merchant_comes_after_a_missed_one)
{
    openNewEvents();
    for (const bool isKilled : {false, true}) {
        // The flag adds 0 or 1: level 13 is won in the first round and level 14 in the second, so
        // each new merchant has a different start level.
        const int won = LAST_WON_LEVEL + 1 + isKilled;
        win(won);
        const int first = merchant().getEventId();
        // In the second round, the merchant who is missed is the one who came at the end of the
        // first.
        start(8 * DAY);
        openNewEvents();
        ASSERT_TRUE(isOpen("mapMerchantFail")) << isKilled;
        EXPECT_FALSE(isOpen("mapMerchantPanel"));
        EventsMap::close("liveOpsEventStartPanel"); // of another event that begins on this day
        // Closing the farewell and being stopped while it is open must lead to the same state,
        // which the checks below compare for both rounds.
        if (isKilled)
            start(); // before the panel is closed
        else
            ASSERT_TRUE(run->tap("Continue"));
        play(1);
        EXPECT_NE(merchant().getEventId(), first);
        EXPECT_EQ(merchant().merchantLevel(), won) << "the new merchant starts from the current level";
        EXPECT_FALSE(merchant().isMerchantFinishedButNotRemoved());
        EXPECT_TRUE(merchant().canStartEvent()) << "the new merchant's first panel is due";
    }
}

TEST_F(MapMerchantTest, a_damaged_record_does_not_place_the_merchant_at_a_missing_level)
{
    openNewEvents();
    // The second number is the largest signed 32-bit value. Any level computed by adding to it
    // would overflow, so the merchant has to stay at level 12.
    ItemsModel::current().loadUserItems(Value::list(
        {Value::record({{"name", ItemsModel::MERCHANT_LEVEL}, {"amount", 1}, {"info", "12,2147483647,"}})}));
    merchant().loadStoredEvent();
    EXPECT_EQ(merchant().merchantLevel(), LAST_WON_LEVEL);
}

TEST_F(MapMerchantTest, the_merchant_only_comes_if_enough_levels_are_left)
{
    // Changes the number of the last level in the server's response to a game start. The restart
    // is needed for the game to receive it.
    const auto release = [this](int levels) {
        server->changeGameStartResponses(Value::record(
            {{"userData",
              Value::record(
                  {{"features_profile",
                    Value::record({{"CONFIG", Value::record({{"LEVELS_BATCHING",
                                                              Value::record({{"maxLevel", levels}})}})}})}})}}));
        start();
        openNewEvents();
    };
    // Tests both sides of the limit: his nine levels end at 21, so 20 levels are too few and 21
    // are just enough.
    release(LAST_WON_LEVEL + MERCHANT_LEVELS - 1);
    EXPECT_FALSE(merchant().isActivated());
    release(LAST_WON_LEVEL + MERCHANT_LEVELS);
    EXPECT_TRUE(merchant().isActivated());
}

/// A guest whom the merchant has visited signs in to an account that has already won more of his parcels.
TEST_F(MapMerchantTest, signing_in_keeps_the_accounts_merchant)
{
    CallsMap::current().loginUser();
    play(4);
    openNewEvents();
    // Wins levels 13 to 16 on the account, which passes one parcel, the one at level 15.
    for (int level = LAST_WON_LEVEL + 1; level <= LAST_WON_LEVEL + 4; ++level)
        win(level);
    usesFirstDevice = false;
    start();
    // The tablet's folder is empty, so this is a new guest with a merchant of his own who starts
    // at level 0.
    openNewEvents();
    ASSERT_TRUE(merchant().isActivated());
    win(1);
    CallsMap::current().loginUser();
    play(8);
    EXPECT_EQ(UserModel::current().maxCompletedLevel(), LAST_WON_LEVEL + 4);
    // The guest's merchant would give start level 0 and no passed parcel. Level 12 and one parcel
    // show that the account's record has replaced it.
    EXPECT_EQ(merchant().merchantLevel(), LAST_WON_LEVEL);
    EXPECT_EQ(merchant().passedRewards(), 1);
    EXPECT_EQ(coins(), coinsAtServer());
}

/// The merchant's last panel has already opened for the account, but not for the guest on another device.
TEST_F(MapMerchantTest, the_last_panel_does_not_open_again_after_signing_in)
{
    // Lets a merchant come and wins all of his nine levels from the given start, without opening
    // his last panel. For the account these are levels 13 to 21, for the guest 1 to 9.
    const auto serve = [this](int start) {
        openNewEvents();
        for (int level = start + 1; level <= start + MERCHANT_LEVELS; ++level)
            win(level);
    };
    CallsMap::current().loginUser();
    play(4);
    serve(LAST_WON_LEVEL);
    Context::dispatcher().send(OpenPanelEvent::MAP_MERCHANT_WIN);
    play(1);
    usesFirstDevice = false;
    start();
    serve(0);
    // The guest's merchant has finished, but his farewell is still due when the sign-in brings the
    // account's record.
    start();
    CallsMap::current().loginUser();
    play(8);
    int goodbyes = 0;
    Context::dispatcher().addListener<PanelEvent>(PanelEvent::PANEL_OPENED, run->game, [&](const PanelEvent& event) {
        goodbyes += event.panel->name == OpenPanelEvent::MAP_MERCHANT_WIN.name;
    });
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    // Closes all panels for 24 seconds, so that a farewell waiting behind others would still open
    // and be counted.
    for (int panels = 0; panels < 8; ++panels, play(3))
        PopUpManager::current().closeAllPanels();
    EXPECT_EQ(goodbyes, 0);
}

/// The player switches between two devices for a month, and is offline at times. KELMARA_SEED=7 plays with other random
/// numbers.
TEST_F(MapMerchantTest, two_devices_show_the_same_merchant)
{
    const auto withoutLives = [](std::string sum) { // the server's record only changes when the lives are requested
        // Cuts the line but leaves its line break, so both summaries keep the same number of
        // lines. If it is the last line without a break, erase() stops at the end of the text.
        const size_t line = sum.find("lives: ");
        return line == sum.npos ? sum : sum.erase(line, sum.find('\n', line) - line);
    };
    // The C++ standard fixes the numbers of this generator, and the remainders below need no
    // library distribution, so a seed plays the same month on every platform.
    std::mt19937 chance(static_cast<unsigned>(numberFromEnvironment("KELMARA_SEED", 1)));
    int parcels = 0;
    for (int day = 0; day < 30; ++day) {
        usesFirstDevice = chance() % 2 == 0;
        start(DAY);
        // Only needed until a device has signed in, because its folder keeps the account for later
        // days.
        if (!Context::isFBConnected()) {
            CallsMap::current().loginUser();
            play(4);
        }
        SCOPED_TRACE("day " + std::to_string(day) + (usesFirstDevice ? ", at home" : ", on the tablet"));
        // Compares right after the start: what the other device did the day before must have
        // arrived here.
        ASSERT_EQ(withoutLives(deviceSummary()), withoutLives(summarize(server->playerRecord(GameRun::userId()))));
        openNewEvents();
        const bool isOffline = chance() % 4 == 0;
        // The network goes off after the events have been fetched, so that the day's victories and
        // rewards are what has to be kept until it returns.
        if (isOffline)
            run->command("network off");
        // Zero to seven levels a day, always the one after the highest that has been won.
        for (auto levels = chance() % 8; levels > 0; --levels) {
            const int level = UserModel::current().maxCompletedLevel() + 1;
            if (win(level)) {
                ++parcels;
                // Takes the parcel directly instead of going through the reward panel.
                merchant().onGetReward();
            }
        }
        if (merchant().waitingReward())
            merchant().removeMerchantLevel();
        run->command("network on");
        // Gives the device time to send what it kept while offline. Both sides have to agree
        // before the player changes devices.
        play(20);
        ASSERT_EQ(withoutLives(deviceSummary()), withoutLives(summarize(server->playerRecord(GameRun::userId()))));
    }
    // Makes sure that the random month really included parcels, as the comparisons would also hold
    // without any.
    EXPECT_GT(parcels, 2);
}

} // namespace
