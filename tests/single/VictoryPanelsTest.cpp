// After a victory, panels on the map show what it has brought. Those that the player has not seen when the game is
// closed open at the next start, the others don't. If the player only leaves the game for half a minute, none is
// missed.
#include "LevelPlayer.h"
#include "MapPlayer.h"
#include "codec/Json.h"
#include "controller/AutoPopController.h"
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
#include "services/CallsMap.h"
#include "services/EventsMap.h"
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

/// A player who is about to win a level, and the panels that have to open after that besides the celebration.
struct VictoryCase {
    const char* name;
    void (*prepare)(); // gives a new player the progress before the level
    int level;
    Names expectedPanels;
    const char* event = ""; // the live event that runs
    bool showsTutorials = false;
    void (*prepareOnMap)() = [] {}; // further progress, after the map was open
};

/// Panels that only celebrate the victory. They don't come again after a restart, and the player gets the rewards
/// without them.
const Names CELEBRATION_PANELS{"chestsPanel", "chestsPoiPanel", "levelEndPanel",
                               "poiEndPanel", "unlockPanel",    "level2_4_prize"};

struct VictoryPanelsTest : testing::TestWithParam<VictoryCase> {
    /// The files of the device and the server at one moment, and the panels that the player had seen by then.
    struct Snapshot {
        double seconds;
        std::filesystem::path folder;
        std::string record; // the player's record on the device, as JSON
        int64_t time;
        Names opened, closed;
    };
    TestFolder device, serverFolder, snapshots;
    std::unique_ptr<GameServer> server;
    std::unique_ptr<GameRun> run;
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    Names opened, closed; // panels of this run, without celebrations
    Names celebrations;

    VictoryPanelsTest() { serverTime = 0; } // back to the default time, since earlier tests may have changed it
    static std::string panelName(const Panel& panel)
    {
        const auto* tutorial = dynamic_cast<const TutorialPanel*>(&panel);
        return tutorial ? tutorial->initObj.as<TutorialInit>().step.id : panel.name;
    }
    void start()
    {
        run.reset();
        server.reset();
        GameServer::Options options = SERVER_OPTIONS;
        options.databaseFile = serverFolder.path() + "/players";
        options.event = GetParam().event;
        server = std::make_unique<GameServer>(options);
        run = std::make_unique<GameRun>(server->address(), device, Device{.time = serverTime * 1000});
        TutorialsModel::TUTORIALS_ENABLED = GetParam().showsTutorials;
        clearSeenPanels();
        run->play(1);
        for (auto& [type, names] : {std::pair(PanelEvent::PANEL_OPENED, &opened), {PanelEvent::PANEL_CLOSED, &closed}})
            Context::dispatcher().addListener<PanelEvent>(
                type, run->game, [this, names = names](const PanelEvent& event) {
                    const std::string name = panelName(*event.panel);
                    (CELEBRATION_PANELS.contains(name) ? celebrations : *names).insert(name);
                });
        run->play(5);
    }
    void clearSeenPanels()
    {
        for (Names* names : {&opened, &closed, &celebrations})
            names->clear();
    }
    static void copy(const std::filesystem::path& from, const std::filesystem::path& to)
    {
        std::filesystem::remove_all(to);
        std::filesystem::create_directories(to);
        std::filesystem::copy(from, to, std::filesystem::copy_options::recursive);
    }
    Snapshot takeSnapshot(double seconds) const
    {
        const std::filesystem::path kept = std::filesystem::path(snapshots.path()) / std::to_string(seconds);
        copy(device.path(), kept / "device");
        copy(serverFolder.path(), kept / "files");
        return {seconds, kept, Json::write(StorageManager::current().getUserData()), serverTime, opened, closed};
    }
    void restoreSnapshot(const Snapshot& moment)
    {
        run.reset();
        server.reset();
        copy(moment.folder / "device", device.path());
        copy(moment.folder / "files", serverFolder.path());
        serverTime = moment.time;
        start();
    }
    /// Plays until nothing more opens on the map: reads each tutorial and presses each panel's main button.
    void playUntilIdle(const std::function<void(double seconds)>& onMoment = {})
    {
        constexpr double STEP_SECONDS = 0.5, IDLE_SECONDS = 3, MAX_PANEL_SECONDS = 8, READING_SECONDS = 5,
                         MAX_SECONDS = 200;
        double idle = 0, panelSeconds = 0;
        for (double time = 0; time < MAX_SECONDS && idle < IDLE_SECONDS; time += STEP_SECONDS) {
            run->play(STEP_SECONDS);
            if (onMoment)
                onMoment(time);
            const bool isOpen = PopUpManager::current().panelsNo() > 0;
            const TutorialPanel* hint = MapPlayer::shownTutorial();
            const bool leadsToLevel =
                hint && !isOpen && hint->initObj.as<TutorialInit>().step.type == TutorialVO::Type::FORCED_CLICK;
            const bool isBusy = isOpen || (hint && !leadsToLevel) || GameRun::screenName() != ScreensMap::MAP_SCREEN ||
                                ScreensManager::current().isChanging() || AutoPopController::current().hasEvents();
            idle = isBusy ? 0 : idle + STEP_SECONDS;
            panelSeconds = isOpen ? panelSeconds + STEP_SECONDS : 0;
            if (leadsToLevel)
                continue;
            if (hint) {
                run->play(READING_SECONDS);
                if (const TutorialPanel* read = MapPlayer::shownTutorial())
                    MapPlayer::followTutorial(*read, player);
            } else if (const Button* button = MapPlayer::mainButton())
                player.tap(*button);
            else if (isOpen)
                player.tap(AlignUtil::screenCenter());
            if (panelSeconds > MAX_PANEL_SECONDS)
                PopUpManager::current().closeAllPanels();
        }
        EXPECT_GE(idle, IDLE_SECONDS) << GameRun::screenName() << " " << testing::PrintToString(opened);
    }
    void goToMap()
    {
        run->tap("Just play");
        playUntilIdle();
    }
    /// Brings the player of this case to the map.
    void prepare()
    {
        start();
        GetParam().prepare();
        run->play(1);
        start();
        if (UserModel::current().maxCompletedLevel() > 0) {
            goToMap();
            run->loadPanelAssets();
            playUntilIdle();
        }
        GetParam().prepareOnMap();
        run->play(1);
    }
    void takeAllTiles()
    {
        ASSERT_TRUE(player.openLevel(GetParam().level));
        ASSERT_TRUE(player.takeAllTiles());
        clearSeenPanels();
    }
};

TEST_P(VictoryPanelsTest, unseen_panels_open_at_the_next_start)
{
    const int level = GetParam().level;
    prepare();
    ASSERT_NO_FATAL_FAILURE(takeAllTiles());
    std::vector<Snapshot> all;
    playUntilIdle([&](double seconds) {
        Snapshot moment = takeSnapshot(seconds);
        if (all.empty() || all.back().record != moment.record || all.back().opened != opened ||
            all.back().closed != closed)
            all.push_back(std::move(moment));
    });
    const Names shown = opened;
    EXPECT_EQ(shown, GetParam().expectedPanels);
    for (const Snapshot& moment : all) {
        SCOPED_TRACE(std::to_string(moment.seconds) + " seconds after the last pair");
        restoreSnapshot(moment);
        goToMap();
        EXPECT_TRUE(UserModel::current().isLevelFinished(level));
        for (const std::string& name : shown)
            EXPECT_TRUE(moment.opened.contains(name) || opened.contains(name)) << name << " has never opened";
        for (const std::string& name : moment.closed)
            EXPECT_FALSE(opened.contains(name)) << name << " has opened again";
        if (HasFailure())
            break;
    }
}

/// The player leaves the game every seven seconds, and in each repetition at other moments. After each absence the game
/// loads the player's record again.
TEST_P(VictoryPanelsTest, short_absences_do_not_change_what_is_shown)
{
    constexpr double ABSENCE_INTERVAL = 7, STEP = 0.5;
    prepare();
    const Snapshot before = takeSnapshot(0);
    Names seen;
    for (double firstAbsence = -1; firstAbsence < ABSENCE_INTERVAL && !HasFailure();
         firstAbsence += firstAbsence < 0 ? 1 : STEP) {
        SCOPED_TRACE(firstAbsence);
        restoreSnapshot(before);
        if (UserModel::current().maxCompletedLevel() > 0)
            goToMap();
        ASSERT_NO_FATAL_FAILURE(takeAllTiles());
        playUntilIdle([&](double seconds) {
            if (firstAbsence >= 0 && std::fmod(seconds - firstAbsence, ABSENCE_INTERVAL) == 0)
                run->suspend(40);
        });
        opened.merge(celebrations);
        opened.erase(""); // the panel of a paused level has no name
        if (firstAbsence < 0)
            seen = opened;
        EXPECT_EQ(opened, seen);
        EXPECT_EQ(UserModel::current().shownCoins(), UserModel::current().coins());
        EXPECT_FALSE(LivesModel::current().hasLivesToLand());
    }
}

void winLevels(int levels)
{
    for (int level = 1; level <= levels; ++level)
        CallsMap::current().saveUserData({.levelNo = level, .score = 5000, .stars = 1});
}

/// Wins levels and reports them to the merchant's model, as the end of a level does.
void winLevelsWithMerchant(int first, int last)
{
    for (int level = first; level <= last; ++level) {
        MapMerchantModel::current().startGame(level);
        UserModel::current().saveUserScore(GameModel::END_SUCCESS, {.levelNo = level, .score = 500, .stars = 1});
        MapMerchantModel::current().endGame(level, true, false);
        MapMerchantModel::current().onGetReward();
    }
}

/// Wins the houses and adds their gate keys.
void winFirstTwoHouses()
{
    for (const int house : {LevelsModel::FIRST_POI_LEVEL_NO, LevelsModel::SECOND_POI_LEVEL_NO}) {
        CallsMap::current().saveUserData({.levelNo = house, .score = 5000, .stars = 1});
        ItemsModel::current().addItem(ItemsModel::KEY, 1, std::to_string(LevelsModel::current().getPoiLevel(house)));
    }
}

/// Wins all levels and houses of the first world, and the first level of the second one.
void winFirstWorld()
{
    const LevelsModel& levels = LevelsModel::current();
    winLevels(levels.getMaxLevelForMap(1) + 1);
    for (const LevelVO* house : levels.pois())
        if (house->map == 1 && house->order == 1) {
            CallsMap::current().saveUserData({.levelNo = house->number, .score = 5000, .stars = 1});
            ItemsModel::current().addItem(ItemsModel::KEY, 1, std::to_string(house->level));
        }
    ProfileModel::current().setStory(levels.getStoryNo(2, 1));
}

constexpr int EARLIER_LEVEL = 5;

/// Collects all keys of the first zone's treasure but one, which is in the chest of `EARLIER_LEVEL`.
void fillTreasureExceptOneKey()
{
    const auto gathered = [] { return UserModel::current().getAllKeysByZone(1); };
    const int need = TreasuresModel::current().getTreasureByZoneAndKeys(1, gathered())->keys;
    for (const LevelVO* level : LevelsModel::current().getLevelsByZone(1, LevelVO::NORMAL_LEVEL))
        for (const std::string& item : level->itemNames())
            if (level->number != EARLIER_LEVEL && gathered() < need - 1)
                ItemsModel::current().addItem(item, 1, std::to_string(level->number));
}

const VictoryCase VICTORY_CASES[] = {
    {"a_house", [] { winLevels(12); }, LevelsModel::FIRST_POI_LEVEL_NO, {}},
    {"the_last_house_before_a_gate",
     [] { winLevels(20), winFirstTwoHouses(); },
     LevelsModel::THIRD_POI_LEVEL_NO,
     {"storyPanel"}},
    {"a_parcel",
     [] { winLevels(12); },
     15,
     {"mapMerchantRewardPanel"},
     "merchant",
     false,
     [] { winLevelsWithMerchant(13, 14); }},
    {"the_last_parcel",
     [] { winLevels(12); },
     21,
     {"mapMerchantRewardPanel", "mapMerchantWin"},
     "merchant",
     false,
     [] { winLevelsWithMerchant(13, 20); }},
    {"a_level", [] { winLevels(30); }, 31, {}},
    {"a_level_followed_by_the_rating_question", [] { winLevels(29); }, 30, {"ratePanel"}},
    {"the_first_level",
     [] { UserModel::current().setLocale("en"); },
     1,
     {"level2_1_advance", "level2_2_advance"},
     "",
     true},
    {"the_second_level", [] { winLevels(1); }, 2, {"poi1_meet"}, "", true},
    {"a_level_of_an_earlier_world",
     winFirstWorld,
     EARLIER_LEVEL,
     {"treasureRewardPanel"},
     "",
     false,
     fillTreasureExceptOneKey},
};

/// The game is killed after the player has joined the event, but before the panel that introduces it has opened.
TEST(EventIntroductionTest, an_event_is_introduced_once_even_if_the_game_was_killed)
{
    const TestFolder folder;
    const GameServer server(optionsWithEvent("training"));
    std::unique_ptr<GameRun> run;
    const auto start = [&] {
        run = std::make_unique<GameRun>(server.address(), folder, Device{.time = serverTime * 1000});
        run->play(6);
    };
    const auto event = [] { return LiveOpsModel::current().getOpsByType(LiveOpVO::TYPE_TRAINING).front(); };
    start();
    winLevels(12);
    run->play(1);
    run.reset();
    start();
    run->tap("Just play");
    for (int moments = 0; moments < 100 && !event()->optin; ++moments)
        run->play(0.05);
    ASSERT_TRUE(event()->optin);
    const auto isIntroduced = [&run] {
        for (int panels = 0; panels < 12; ++panels, run->play(1)) {
            if (EventsMap::isPanelOpen(OpenPanelEvent::LIVE_OPS_EVENT_START_PANEL.name))
                return true;
            PopUpManager::current().closeAllPanels();
        }
        return false;
    };
    for (const bool isDue : {true, false}) {
        GameRun::kill(run, folder);
        start();
        run->tap("Just play");
        run->play(4);
        EXPECT_EQ(isIntroduced(), isDue);
        run->play(1);
    }
}

INSTANTIATE_TEST_SUITE_P(Of, VictoryPanelsTest, testing::ValuesIn(VICTORY_CASES),
                         [](const auto& each) { return each.param.name; });

} // namespace
