// Whatever a level has brought and was not shown yet is shown at the next start, whenever the game was closed; what was
// seen does not come again. And whoever only looks elsewhere misses nothing.
#include "LevelPlayer.h"
#include "MapPlayer.h"
#include "codec/Json.h"
#include "controller/AutoPopController.h"
#include "controller/CallsMap.h"
#include "controller/EventsMap.h"
#include "events/PanelEvent.h"
#include "events/ScreenEvent.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/MapMerchantModel.h"
#include "model/ProfileModel.h"
#include "model/TreasuresModel.h"
#include "single/GameTest.h"
#include "time/Random.h"
#include "ui/Panel.h"
#include "view/map/Map.h"
#include "view/panels/events/ExampleEvents.h"
#include "view/panels/tutorial/TutorialPanel.h"
#include "view/screens/GameScreen.h"
#include "view/screens/MapScreen.h"

#include <cmath>
#include <set>

namespace {

using Names = std::set<std::string>;

/// Somebody who is about to win a level, and what that brings beside its celebration.
struct Case {
    const char* name;
    void (*prepare)(); // a player whose record is empty
    int level;
    Names shows;
    const char* event = ""; // that is on
    bool isTaught = false;
    // Called at the end of prepare(), also for a player who has won nothing and so was not taken
    // to the map.
    void (*goOn)() = [] {}; // once he has been on the map
};

/// They belong to the game just played; what was won is the player's without them.
const Names CELEBRATIONS{"chestsPanel", "chestsPoiPanel", "levelEndPanel",
                         "poiEndPanel", "unlockPanel",    "level2_4_prize"};

// Server and game keep their data in two folders, so a moment can be copied and brought back
// later. The folders are declared first and the run after the server, so that on destruction the
// game goes first, then the server, then the folders.
struct ClosedGameTest : testing::TestWithParam<Case> {
    /// What was on the device and at the server, and what the player had seen by then.
    struct Moment {
        double seconds;
        std::filesystem::path kept;
        // Compared as text to tell whether anything was saved since the last kept moment.
        std::string record; // on the device
        int64_t time;
        Names opened, closed;
    };
    TestFolder device, files, moments;
    std::unique_ptr<GameServer> server;
    std::unique_ptr<GameRun> run;
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    Names opened, closed; // in this run, without celebrations
    Names celebrations;

    ClosedGameTest() { serverTime = 0; } // the usual time, whatever came before
    // A lesson goes by the id of its step, as the cases list it, since the panel's own name would
    // not tell which step was shown.
    static std::string nameOf(const Panel& panel)
    {
        const auto* lesson = dynamic_cast<const TutorialPanel*>(&panel);
        return lesson ? lesson->initObj.as<TutorialInit>().step.id : panel.name;
    }
    void start()
    {
        // The game goes before the server it talks to, and both before their successors use the
        // same folders.
        run.reset();
        server.reset();
        GameServer::Options options = SERVER;
        options.database = files.path() + "/players";
        options.event = GetParam().event;
        server = std::make_unique<GameServer>(options);
        run = std::make_unique<GameRun>(server->address(), device, Device{.time = serverTime * 1000});
        // A static flag outlasts the run and the case, so it is set at every start.
        TutorialsModel::TUTORIALS_ENABLED = GetParam().isTaught;
        forget();
        run->play(1);
        // The pointer is captured by value, because the pair ends with this loop while the
        // listener is called later.
        for (auto& [type, names] : {std::pair(PanelEvent::PANEL_OPENED, &opened), {PanelEvent::PANEL_CLOSED, &closed}})
            Context::dispatcher().addListener<PanelEvent>(
                type, run->game, [this, names = names](const PanelEvent& event) {
                    // A celebration is noted in its own set whether it opens or closes, so
                    // `opened` and `closed` stay free of them.
                    const std::string name = nameOf(*event.panel);
                    (CELEBRATIONS.contains(name) ? celebrations : *names).insert(name);
                });
        run->play(5);
    }
    void forget()
    {
        for (Names* names : {&opened, &closed, &celebrations})
            names->clear();
    }
    static void copy(const std::filesystem::path& from, const std::filesystem::path& to)
    {
        // Without this, files written after the moment was kept would survive its return.
        std::filesystem::remove_all(to);
        std::filesystem::create_directories(to);
        std::filesystem::copy(from, to, std::filesystem::copy_options::recursive);
    }
    Moment keep(double seconds) const
    {
        // The seconds name the folder, 0.5 becoming "0.500000", so a second moment with the same
        // seconds replaces the first.
        const std::filesystem::path kept = std::filesystem::path(moments.path()) / std::to_string(seconds);
        copy(device.path(), kept / "device");
        copy(files.path(), kept / "files");
        return {seconds, kept, Json::write(StorageManager::current().getUserData()), serverTime, opened, closed};
    }
    void restart(const Moment& moment)
    {
        // Both must have stopped before their folders are replaced, or they could still write into
        // the restored files. The time is set before start(), which hands it to the device.
        run.reset();
        server.reset();
        copy(moment.kept / "device", device.path());
        copy(moment.kept / "files", files.path());
        serverTime = moment.time;
        start();
    }
    /// Goes on until the map is at rest, as somebody who looks at all and presses what leads on.
    void comeToRest(const std::function<void(double seconds)>& onMoment = {})
    {
        // Rest means QUIET seconds without a break, which are six steps of 0.5. MOST bounds the
        // steps to 400; the READING time comes on top, as `time` does not count it.
        constexpr double STEP = 0.5, QUIET = 3, LONGEST_LOOK = 8, READING = 5, MOST = 200;
        double quiet = 0, look = 0;
        for (double time = 0; time < MOST && quiet < QUIET; time += STEP) {
            run->play(STEP);
            if (onMoment)
                onMoment(time);
            const bool isOpen = PopUpManager::current().panelsNo() > 0;
            const TutorialPanel* hint = MapPlayer::hint();
            // A forced click with no panel open would lead away from the map. It is not followed
            // and counts as rest, otherwise the loop would leave the place it waits for.
            const bool leadsAway =
                hint && !isOpen && hint->initObj.as<TutorialInit>().step.type == TutorialVO::Type::FORCED_CLICK;
            const bool isBusy = isOpen || (hint && !leadsAway) || GameRun::screen() != ScreensMap::MAP_SCREEN ||
                                ScreensManager::current().isChanging() || AutoPopController::current().hasEvents();
            // One busy step starts the quiet time over, so a panel that comes after a short gap is
            // still waited for.
            quiet = isBusy ? 0 : quiet + STEP;
            look = isOpen ? look + STEP : 0;
            if (leadsAway)
                continue;
            if (hint) {
                run->play(READING);
                // Asked for again, since the hint may have gone during the reading time.
                if (const TutorialPanel* read = MapPlayer::hint())
                    MapPlayer::obey(*read, player);
            } else if (const Button* button = MapPlayer::mainButton())
                player.tap(*button);
            else if (isOpen)
                player.tap(AlignUtil::screenCenter());
            // For panels that the taps do not close: the 17th step in a row with a panel open
            // makes 8.5 seconds. `look` runs on when one panel follows another without a gap.
            if (look > LONGEST_LOOK)
                PopUpManager::current().closeAllPanels();
        }
        // Running out of time is a failure, reported with the screen and the panels seen so far.
        EXPECT_GE(quiet, QUIET) << GameRun::screen() << " " << testing::PrintToString(opened);
    }
    void goToMap()
    {
        run->tap("Just play");
        comeToRest();
    }
    /// The player of this case comes to his map.
    void prepare()
    {
        // The first start only provides a running game in which the case can fill the record.
        // After a second for saving, the next start loads that record as it would for a returning
        // player.
        start();
        GetParam().prepare();
        run->play(1);
        start();
        // Somebody who has won nothing yet is not sent to the map, as in the case of the first
        // level.
        if (UserModel::current().maxCompletedLevel() > 0) {
            goToMap();
            run->loadPanels();
            comeToRest();
        }
        GetParam().goOn();
        run->play(1);
    }
    void takeAll()
    {
        // A failed ASSERT only leaves this method, so callers wrap it in ASSERT_NO_FATAL_FAILURE.
        ASSERT_TRUE(player.openLevel(GetParam().level));
        ASSERT_TRUE(player.takeAll());
        // Comes last, so that the sets hold only what appears after the level's last pair.
        forget();
    }
};

// One undisturbed play notes what is shown and keeps the moments on the way; then the game is
// started again from each of them.
TEST_P(ClosedGameTest, shows_at_the_next_start_what_was_not_seen_yet)
{
    const int level = GetParam().level;
    prepare();
    ASSERT_NO_FATAL_FAILURE(takeAll());
    std::vector<Moment> all;
    comeToRest([&](double seconds) {
        Moment moment = keep(seconds);
        // A moment counts only if the record or the panels seen differ from the last one, which
        // spares a restart for every half second.
        if (all.empty() || all.back().record != moment.record || all.back().opened != opened ||
            all.back().closed != closed)
            all.push_back(std::move(moment));
    });
    // Copied, because each restart empties `opened`.
    const Names shown = opened;
    EXPECT_EQ(shown, GetParam().shows);
    for (const Moment& moment : all) {
        SCOPED_TRACE(std::to_string(moment.seconds) + " seconds after the last pair");
        restart(moment);
        goToMap();
        EXPECT_TRUE(UserModel::current().isLevelFinished(level));
        // Seen before the game was closed or after it, either will do.
        for (const std::string& name : shown)
            EXPECT_TRUE(moment.opened.contains(name) || opened.contains(name)) << name << " was never seen";
        // Only closed panels must stay away; one that was still open when the game ended may come
        // again.
        for (const std::string& name : moment.closed)
            EXPECT_FALSE(opened.contains(name)) << name << " came again";
        if (HasFailure())
            break;
    }
}

/// Again and again, at other moments each time. The server tells him anew all that he has.
TEST_P(ClosedGameTest, shows_the_same_to_whoever_looks_elsewhere_for_half_a_minute)
{
    constexpr double BETWEEN = 7, STEP = 0.5;
    prepare();
    const Moment before = keep(0);
    Names seen;
    // The first pass, at -1, is undisturbed and sets the standard. Then `first` goes from 0 to 6.5
    // in half seconds, 14 passes in all.
    for (double first = -1; first < BETWEEN && !HasFailure(); first += first < 0 ? 1 : STEP) {
        SCOPED_TRACE(first);
        restart(before);
        if (UserModel::current().maxCompletedLevel() > 0)
            goToMap();
        ASSERT_NO_FATAL_FAILURE(takeAll());
        comeToRest([&](double seconds) {
            // With `first` at 0.5 the game freezes at 0.5, 7.5, 14.5 and so on. The comparison
            // with 0 is exact, since multiples of 0.5 have no rounding error.
            if (first >= 0 && std::fmod(seconds - first, BETWEEN) == 0)
                run->freeze(40);
        });
        // Here celebrations count as well, since the game was not closed and nothing may be lost.
        opened.merge(celebrations);
        opened.erase(""); // the level pauses
        if (first < 0)
            seen = opened;
        EXPECT_EQ(opened, seen);
        // At rest the coins on display must have caught up with those owned, and no lives may
        // still be under way.
        EXPECT_EQ(UserModel::current().shownCoins(), UserModel::current().coins());
        EXPECT_FALSE(LivesModel::current().areLivesUnderWay());
    }
}

void win(int levels)
{
    for (int level = 1; level <= levels; ++level)
        CallsMap::current().saveUserData({.levelNo = level, .score = 5000, .stars = 1});
}

/// As a level's end tells it.
void winForMerchant(int first, int last)
{
    for (int level = first; level <= last; ++level) {
        // The score is saved between the start and the end of the merchant's game. Each reward is
        // taken at once, so that only the parcel of the level under test is left to show.
        MapMerchantModel::current().startGame(level);
        UserModel::current().saveUserScore(GameModel::END_SUCCESS, {.levelNo = level, .score = 500, .stars = 1});
        MapMerchantModel::current().endGame(level, true, false);
        MapMerchantModel::current().onGetReward();
    }
}

/// With their keys.
void winFirstTwoHouses()
{
    for (const int house : {LevelsModel::FIRST_HOUSE, LevelsModel::SECOND_HOUSE}) {
        CallsMap::current().saveUserData({.levelNo = house, .score = 5000, .stars = 1});
        ItemsModel::current().addItem(ItemsModel::KEY, 1, std::to_string(LevelsModel::current().getPoiLevel(house)));
    }
}

/// All houses of the first one are won.
void comeToSecondWorld()
{
    const LevelsModel& levels = LevelsModel::current();
    // One level beyond the last of the first world.
    win(levels.getMaxLevelForMap(1) + 1);
    for (const LevelVO* house : levels.pois())
        if (house->map == 1 && house->order == 1) {
            CallsMap::current().saveUserData({.levelNo = house->number, .score = 5000, .stars = 1});
            ItemsModel::current().addItem(ItemsModel::KEY, 1, std::to_string(house->level));
        }
    ProfileModel::current().setStory(levels.getStoryNo(2, 1));
}

// Left out by gatherAllButOne(), so its items are still there to be won.
constexpr int EARLIER_LEVEL = 5;

/// Its next chest fills the first zone's treasure.
void gatherAllButOne()
{
    // A function, because the number grows with each item added below. The need is read once
    // before that; if it were 10, adding would stop at 9.
    const auto gathered = [] { return UserModel::current().getAllKeysByZone(1); };
    const int need = TreasuresModel::current().getTreasureByZoneAndKeys(1, gathered())->keys;
    for (const LevelVO* level : LevelsModel::current().getLevelsByZone(1, LevelVO::NORMAL))
        for (const std::string& item : level->itemNames())
            if (level->number != EARLIER_LEVEL && gathered() < need - 1)
                ItemsModel::current().addItem(item, 1, std::to_string(level->number));
}

// Each name becomes part of a test's name, so it may hold only letters, digits and underscores. An
// empty set of panels means that nothing but celebrations may open.
const Case CASES[] = {
    {"a_house", [] { win(12); }, LevelsModel::FIRST_HOUSE, {}},
    {"the_last_house_before_a_gate", [] { win(20), winFirstTwoHouses(); }, LevelsModel::THIRD_HOUSE, {"storyPanel"}},
    {"a_parcel", [] { win(12); }, 15, {"mapMerchantRewardPanel"}, "merchant", false, [] { winForMerchant(13, 14); }},
    {"the_last_parcel",
     [] { win(12); },
     21,
     {"mapMerchantRewardPanel", "mapMerchantWin"},
     "merchant",
     false,
     [] { winForMerchant(13, 20); }},
    {"a_level", [] { win(30); }, 31, {}},
    {"a_level_after_which_he_is_asked", [] { win(29); }, 30, {"ratePanel"}},
    {"the_first_level",
     [] { UserModel::current().setLocale("en"); },
     1,
     {"level2_1_advance", "level2_2_advance"},
     "",
     true},
    {"the_second_level", [] { win(1); }, 2, {"poi1_meet"}, "", true},
    {"a_level_of_an_earlier_world",
     comeToSecondWorld,
     EARLIER_LEVEL,
     {"treasureRewardPanel"},
     "",
     false,
     gatherAllButOne},
};

/// He has joined it, and the game ends before he hears of it.
TEST(ClosedOnMapTest, an_event_is_introduced_once_however_often_the_game_is_closed)
{
    const TestFolder folder;
    const GameServer server(withEvent("training"));
    std::unique_ptr<GameRun> run;
    const auto start = [&] {
        run = std::make_unique<GameRun>(server.address(), folder, Device{.time = serverTime * 1000});
        run->play(6);
    };
    const auto event = [] { return LiveOpsModel::current().getOpsByType(LiveOpVO::TYPE_TRAINING).front(); };
    start();
    win(12);
    run->play(1);
    // Must be empty before start(), whose assignment builds the new game before it drops the old
    // one; both would then use the same folder.
    run.reset();
    start();
    run->tap("Just play");
    // Looks every 0.05 seconds, for 5 at most, to end the game soon after he has joined.
    for (int moments = 0; moments < 100 && !event()->optin; ++moments)
        run->play(0.05);
    ASSERT_TRUE(event()->optin);
    const auto isIntroduced = [&run] {
        // Other panels may come first, so they are closed and the search goes on, up to 12 times a
        // second apart.
        for (int panels = 0; panels < 12; ++panels, run->play(1)) {
            if (EventsMap::isOpen(OpenPanelEvent::LIVE_OPS_EVENT_START_PANEL.name))
                return true;
            PopUpManager::current().closeAllPanels();
        }
        return false;
    };
    // The first start after joining must bring the introduction, the second must not.
    for (const bool isDue : {true, false}) {
        GameRun::kill(run, folder);
        start();
        run->tap("Just play");
        run->play(4);
        EXPECT_EQ(isIntroduced(), isDue);
        run->play(1);
    }
}

INSTANTIATE_TEST_SUITE_P(Of, ClosedGameTest, testing::ValuesIn(CASES),
                         [](const auto& each) { return each.param.name; });

} // namespace
