/*
 * Plays timed events in a running game against a test server, and compares the screen, the models
 * and the server's record after victories, losses, kills, absences, rotations and expired time.
 * The base fixture brings the player to the world map. Its helpers lead from there to the event's
 * map, into a level and to the chest, so they have to be called in that order, with enough played
 * seconds between the steps. One derived fixture gives each stage a single level with a chest, and
 * the other takes its events from the built content.
 */
#include "CurtainFaults.h"
#include "DeviceRotation.h"
#include "LevelPlayer.h"
#include "Progress.h"
#include "app/Window.h"
#include "codec/Json.h"
#include "controller/AutoPopController.h"
#include "events/LiveOpsEvent.h"
#include "events/MapInit.h"
#include "events/OpenAlertEvent.h"
#include "events/ScreenEvent.h"
#include "events/TutorialEvent.h"
#include "events/UserEvent.h"
#include "managers/StorageManager.h"
#include "model/AdMediationModel.h"
#include "model/EnergyModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/LiveOpsModel.h"
#include "model/LiveOpsPictures.h"
#include "model/LivesModel.h"
#include "model/attempt/RigTables.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "single/StoredReports.h"
#include "systems/board/BoardUtils.h"
#include "time/Clock.h"
#include "time/Random.h"
#include "view/alerts/level/ExitGameAlert.h"
#include "view/panels/events/ExampleEvents.h"
#include "view/screens/GameScreen.h"

#include <set>

namespace {

// Equals the "duration" of 21600 in `optionsWithTraining`, and has to change together with it:
// some tests move the clock by multiples of this value to get past the event's end.
constexpr int EVENT_DURATION = 6 * 3600; // seconds

/// A server with a short training event: two stages of two levels, each with a chest at its end.
GameServer::Options optionsWithTraining()
{
    GameServer::Options options = SERVER_OPTIONS;
    // Many expected numbers come from this table. The chest of level 2 holds 70 coins and two
    // lamps, and the chest of level 4 holds a bomb and unlimited lives for 600 seconds, but no
    // coins. The first entry of "lives" is the energy at the start. The probabilities put all
    // their weight on the first choice, so the kind of level does not vary between runs.
    options.tableChanges = *Json::read(R"({"SERVER_LIVE_OPS": [{"category": "training", "type": "training",
        "opens": [{"weekday": 0, "week": 1, "of": 1}], "joinable": 604800, "duration": 21600, "tier": 1,
        "lives": [3, 3, 0, 0], "levels": [
        {"id": 1, "difficultyProbability": [1, 0, 0, 0, 0], "taskProbability": [1, 0, 0], "pos": [1170, 2580], "type": 1,
         "holder": [46, -36], "character": [322, 124, 1], "localeNo": 1, "panelArt": [1, 2, 3]},
        {"id": 2, "difficultyProbability": [1, 0, 0, 0, 0], "taskProbability": [1, 0, 0], "pos": [430, 2160], "type": 2,
         "holder": [46, -36], "character": [322, 124, -1], "chest": {"artId": 4, "offset": [330, 40]},
         "rewards": [{"type": "currency", "name": "coins", "amount": 70}, {"type": "helper", "name": "lamp", "amount": 2}]},
        {"id": 3, "difficultyProbability": [1, 0, 0, 0, 0], "taskProbability": [1, 0, 0], "pos": [1170, 2580], "type": 1,
         "holder": [46, -36], "character": [322, 124, 1]},
        {"id": 4, "difficultyProbability": [1, 0, 0, 0, 0], "taskProbability": [1, 0, 0], "pos": [430, 2160], "type": 2,
         "holder": [46, -36], "character": [322, 124, -1], "chest": {"artId": 4, "offset": [330, 40]},
         "rewards": [{"type": "helper", "name": "bomb", "amount": 1}, {"type": "helper", "name": "life", "unlimitedFor": 600}]}
        ]}]})");
    return options;
}

// Derived fixtures pass other server options to the constructor and keep all helpers. An `ASSERT`
// that fails inside a helper leaves only that helper, so a test that must not go on has to check
// for a fatal failure itself.
struct LiveOpsTest : GameTest {
    std::set<std::string> openedPanels; // names of the panels that have opened since the last start
    bool showedReward = false;          // the panel about the event's victory has listed the rewards

    explicit LiveOpsTest(const GameServer::Options& options = optionsWithTraining()) : GameTest(options) {}

    static LiveOpsModel& events() { return LiveOpsModel::current(); }
    // Null if the model has no training event, and most callers dereference the result at once. An
    // event that has ended or was completed is still found here, which `restartEvent` and
    // `expectSameAtServer` rely on. The pointer does not keep the event alive, so the tests ask
    // for it again instead of storing it.
    static LiveOpVO* trainingEvent()
    {
        const auto all = events().getOpsByType(LiveOpVO::TYPE_TRAINING);
        return all.empty() ? nullptr : all.front().get();
    }
    static bool isOpen(std::string_view panel) { return EventsMap::isPanelOpen(panel); }
    static int boosterCount(const char* name) { return HelpersModel::current().getAmount(name); }

    /// A player who has won some levels comes to the map.
    void SetUp() override
    {
        GameTest::SetUp();
        // The victories are written straight to the player's record instead of being played.
        // `restartToMap` then starts the game again, so the map is entered with these twelve
        // levels already won.
        for (int level = 1; level <= 12; ++level) {
            UserModel::current().saveUserScore(GameModel::END_SUCCESS, {.levelNo = level, .score = 500, .stars = 3});
        }
        run->play(2);
        restartToMap();
    }
    // Starts the game and closes whatever opens on the world map, so that a test begins without
    // panels in its way. What was open is remembered in `openedPanels` and `showedReward`, which
    // describe only the latest start.
    void restartToMap()
    {
        start();
        run->tap("Just play");
        run->play(6);
        EXPECT_EQ(run->screenName(), ScreensMap::MAP_SCREEN);
        openedPanels.clear();
        showedReward = false;
        // The loop ends after checks at 0, 1 and 2 that found no locking panel. A panel sets the
        // count back to 0 and the step makes it 1, so two more quiet checks, a second apart, have
        // to follow the last panel.
        for (int quiet = 0; quiet < 3; ++quiet, run->play(1)) // when one panel closes, another one may open
            if (PopUpManager::current().lockingPanelsNo() > 0) {
                // The names have to be collected before the panels are closed below, as nothing
                // tells afterwards which ones were open.
                for (const std::string_view name : EventsMap::panelNames())
                    if (isOpen(name))
                        openedPanels.insert(std::string(name));
                // The flag is only ever raised within one start, so a later panel without rewards
                // does not clear it.
                showedReward |=
                    isOpen(OpenPanelEvent::LIVE_OPS_EVENT_WIN_PANEL.name) && run->isOnScreen("itemsSupport");
                PopUpManager::current().closeAllPanels();
                quiet = 0;
            }
    }
    // Expects the world map without panels and an existing training event. If the button is not
    // shown, the event is opened through the model, so the helper does not depend on the button.
    void openEventMap()
    {
        // The world map has a button for the event while it runs.
        if (const std::string button = trainingEvent()->artName() + "Button"; run->isOnScreen(button))
            EXPECT_TRUE(run->tap(button));
        else
            events().openEvent(trainingEvent()->event_id);
        run->play(6);
        ASSERT_EQ(run->screenName(), ScreensMap::LIVE_OP_MAP_SCREEN);
    }
    // Lets the event begin now and end after the given seconds, also if it was over. The other
    // fields of its record are kept, among them the progress: a test that has won levels 1 and 2
    // continues with level 3 after this call.
    static void restartEvent(int seconds)
    {
        const Value fresh = trainingEvent()->toObject().copy();
        fresh.set("ack", false);
        fresh.set("event_start", ServerClock::current().now());
        fresh.set("event_end", ServerClock::current().now() + seconds);
        fresh.set("duration", seconds);
        // The list holds this one event, so it stands for all events of the player.
        events().loadData(Value::record({{"liveOps", Value::list({fresh})}}));
    }
    // Has to be called on the event's map. It returns as soon as the level is being played and has
    // a board, not when its opening animations have finished; a test that needs touchable tiles
    // waits for them itself.
    void beginLevel(int id)
    {
        EXPECT_TRUE(run->tap("level" + std::to_string(id))) << id;
        run->play(1.5);
        ASSERT_TRUE(isOpen(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL.name)) << id;
        EXPECT_TRUE(run->tap("Play"));
        // The player has no clock of its own: it advances the game through this callback whenever
        // it has to wait.
        LevelPlayer player([this](double seconds) { run->play(seconds); });
        ASSERT_TRUE(player.playUntil([] { return GameModel::current().playing && LevelPlayer::board(); }));
    }
    // Plays the level with real moves. It stops three seconds after the victory, so coins may
    // still fly and a chest may not be open yet; callers wait longer if they need the map at rest.
    void win(int id)
    {
        beginLevel(id);
        LevelPlayer player([this](double seconds) { run->play(seconds); });
        ASSERT_TRUE(player.winLevel());
        run->play(3);
    }
    // Ends the level through the model without any move, and waits until the game is back on the
    // event's map.
    void lose(int id)
    {
        beginLevel(id);
        GameModel::current().endGame(GameModel::END_MOVESOUT);
        run->play(12);
    }
    // Fails if no chest appears within six seconds. Callers need not wait before it, and it works
    // on the event's map as well as on the world map.
    void openChest()
    {
        run->play(6);
        ASSERT_TRUE(isOpen(OpenPanelEvent::LIVE_OPS_REWARD_PANEL.name));
        run->tap("txtInfo"); // a tap anywhere opens the chest
        run->play(3);
        EXPECT_TRUE(run->tap("Claim"));
        run->play(4); // until all rewards have flown to their bars
    }
    // Compares coins, progress and boosters of this device with the record that the server has
    // stored. `when` only names the moment in the messages.
    void expectSameAtServer(const char* when)
    {
        // Gives the last requests time to reach the server before its record is read.
        run->play(2);
        const Value server = storedRecord();
        EXPECT_EQ(UserModel::current().coins(), server["userData"]["coins"].integer()) << when;
        // Takes the first event of the stored record for the training event, which holds with the
        // options of this fixture, where the server has only one event.
        EXPECT_EQ(trainingEvent()->maxCompletedLevel(),
                  LiveOpVO(server["userData"]["liveOps"][size_t{0}]).maxCompletedLevel())
            << when;
        for (const char* name : {"lamp", "bomb"}) {
            int64_t amount = 0;
            // Amounts with the same name are added up, and a booster without an entry counts as 0,
            // so a missing entry equals an amount of 0 on the device.
            for (const Value& one : server["helpers"].items())
                amount += one["name"] == name ? one["amount"].integer() : 0;
            EXPECT_EQ(boosterCount(name), amount) << name << " " << when;
        }
    }
};

// The booster leaves the player's stock as soon as it is chosen, and comes back because the level
// is left before it was spent.
TEST_F(LiveOpsTest, an_unused_booster_is_returned_after_the_level)
{
    // Makes sure that there is a bomb to use, whatever the player has at the start.
    HelpersModel::current().addHelpers(HelpersModel::BOMB, 1);
    const int bombs = boosterCount("bomb");
    openEventMap();
    beginLevel(1);
    EXPECT_TRUE(HelpersModel::current().useHelper(HelpersModel::BOMB));
    run->play(2);
    EXPECT_EQ(boosterCount("bomb"), bombs - 1);
    GameModel::current().endGame(GameModel::END_EXIT);
    run->play(12);
    EXPECT_EQ(boosterCount("bomb"), bombs);
    expectSameAtServer("after the exit");
}

// The level is lost first, so it is opened for the second time. The absence then falls between its
// start panel and the tap on "Play", where the choice for the level could get lost with the
// reloaded record.
TEST_F(LiveOpsTest, a_level_keeps_its_difficulty_after_an_absence)
{
    openEventMap();
    lose(1);
    EXPECT_TRUE(run->tap("level1"));
    run->play(1.5);
    run->suspend(35); // the player's record is loaded again
    run->play(3);
    EXPECT_TRUE(run->tap("Play"));
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.playUntil([] { return GameModel::current().playing && LevelPlayer::board(); }));
    // A segment must be found for the board's level in the current mode, even though the record
    // was loaded again in between.
    EXPECT_TRUE(RigTables::getSegment(BoardUtils::current().levelVO(), GameModel::current().mode, 0));
}

TEST_F(LiveOpsTest, refilled_energy_is_reported_with_its_event)
{
    openEventMap();
    const StoredReports reports;
    ASSERT_TRUE(HelpersModel::current().useHelper(HelpersModel::REFILL_ENERGY));
    // The reported name consists of the event's "training" and the helper's own name, which tells
    // this energy from that of other events.
    EXPECT_EQ(reports.latestReport("helper")["helper_id"], "training_refillEnergy");
}

// Goes through the whole event once: a victory, a loss that repeats the stage, both chests, and
// the return to the world map.
TEST_F(LiveOpsTest, a_training_event_can_be_won)
{
    ASSERT_TRUE(trainingEvent() && trainingEvent()->optin) << "the event is joined when the map opens";
    const int coins = UserModel::current().coins(), lamps = boosterCount("lamp"), bombs = boosterCount("bomb");
    EXPECT_TRUE(run->isOnScreen("trainingButton"));
    openEventMap();
    // The levels of this event cost the event's own energy and not the lives of the world map.
    EXPECT_FALSE(EnergyModel::useRegularLives());
    win(1);
    run->play(5);
    EXPECT_EQ(UserModel::current().coins(), coins + 10);
    EXPECT_EQ(EnergyModel::current().fullEnergy(), 3) << "a victory returns the energy that the level cost";

    lose(2);
    // Only a loss costs energy in the end: it was 3 after the victory in level 1, and is 2 after
    // the loss in level 2.
    EXPECT_EQ(EnergyModel::current().fullEnergy(), 2);
    EXPECT_EQ(events().nextLevelNo(), 1) << "a loss leads back to the first level of the stage";
    expectSameAtServer("after a loss");

    win(1);
    run->play(5);
    win(2);
    openChest();
    EXPECT_EQ(boosterCount("lamp"), lamps + 2);
    // Three victories with 10 coins each, as level 1 was won twice, and 70 coins from the chest
    // make 100.
    EXPECT_EQ(UserModel::current().coins(), coins + 3 * 10 + 70);
    run->play(6);
    EXPECT_EQ(events().currentStage(), 2);
    expectSameAtServer("after the first stage");

    win(3);
    run->play(5);
    win(4);
    openChest();
    EXPECT_EQ(boosterCount("bomb"), bombs + 1);
    // Comes from the last chest, whose "life" reward is a time of 600 seconds and not an amount.
    EXPECT_TRUE(LivesModel::current().hasUnlimitedLives());
    run->play(2);
    ASSERT_TRUE(isOpen(OpenPanelEvent::LIVE_OPS_EVENT_WIN_PANEL.name));
    EXPECT_TRUE(run->tap("Continue"));
    run->play(6);
    EXPECT_EQ(run->screenName(), ScreensMap::MAP_SCREEN);
    // The completed event stays in the list of events but is not active any more.
    EXPECT_TRUE(events().getActiveOpsByType().empty());
    expectSameAtServer("in the end");
    restartToMap();
    // After another start the finished event must not be offered as a new one.
    EXPECT_TRUE(events().getStartEvents().empty());
    expectSameAtServer("the next day");
}

/// The event's map is open on this device meanwhile.
TEST_F(LiveOpsTest, the_open_map_shows_levels_that_were_won_on_another_device)
{
    AutoPopController::current().setOfferRules({}); // otherwise offers would open
    // Unlike the fixture's `win`, which it hides in this test, this takes the number of levels won
    // so far and plays none of them. It builds the event's record as another device would have
    // left it, and lets the game fetch it. A value of 0 resets the progress for the next round.
    const auto win = [this](int levels, bool isTold = false) {
        const Value record = trainingEvent()->toObject().copy(), progress = Value::record();
        for (int level = 1; level <= levels; ++level)
            progress.set(std::to_string(level), Value::list({0, 0, 0, 0, 0, 0, 1}));
        record.set("progress", progress);
        // Both flags are set only if all levels are won, so with four levels they are true for
        // `win(4)` and false for 0 to 3.
        for (const char* flag : {"completed", "awarded"})
            record.set(flag, levels == trainingEvent()->levelCount());
        // Tells whether the other device has already shown the panel about the victory.
        record.set("ack", isTold);
        // The answer has to be prepared before the next line of code makes the game ask for the
        // record, or the game would get its old progress back.
        server.changeGameStartResponses(
            Value::record({{"userData", Value::record({{"liveOps", Value::list({record})}})}}));
        Context::dispatcher().send(UserEvent::PLAYER_RECORD_OUTDATED);
        run->play(15);
    };
    // Level 2 has a chest, so the rounds cover a next level within the first stage, at the start
    // of the second one, and at the end of the event.
    for (const int won : {1, 2, 3}) {
        SCOPED_TRACE(won);
        win(0);
        openEventMap();
        win(won);
        EXPECT_TRUE(run->tap("level" + std::to_string(won + 1)));
        run->play(1);
        EXPECT_TRUE(isOpen(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL.name));
        // Besides the opened panel, the model has to have selected the same level; otherwise
        // "Play" would start a different one.
        ASSERT_TRUE(events().currentLevelData());
        EXPECT_EQ(events().currentLevelData()->id, won + 1);
        PopUpManager::current().closeAllPanels();
        run->play(1);
        // Returns to the world map, where the next round has to begin.
        run->tap("closeButton");
        run->play(8);
        ASSERT_EQ(run->screenName(), ScreensMap::MAP_SCREEN);
    }
    for (const bool isTold : {false, true}) {
        SCOPED_TRACE(isTold);
        win(0);
        openEventMap();
        win(4, isTold);
        // The panel opens only if no device has shown it. In both cases the open map has to give
        // way to the world map, as its event is over.
        EXPECT_EQ(isOpen(OpenPanelEvent::LIVE_OPS_EVENT_WIN_PANEL.name), !isTold);
        // The result is not checked, because there is no such button in the round without the
        // panel.
        run->tap("Continue");
        run->play(8);
        EXPECT_EQ(run->screenName(), ScreensMap::MAP_SCREEN);
        EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
    }
}

/// The game is killed at different moments, and each time the device's clock is changed.
TEST_F(LiveOpsTest, kills_neither_lose_nor_repeat_rewards)
{
    const int coins = UserModel::current().coins(), lamps = boosterCount("lamp");
    int date = 0;
    // The two amounts are totals since the beginning of the test, not the gain of the last step.
    // As it ends on the event's map, the next step can begin a level at once.
    const auto killAndLook = [&](const char* when, int wonCoins, int wonLamps) {
        kill();
        // The date grows with each call, so no two starts have the same clock setting.
        changeDeviceClock(++date);
        restartToMap();
        EXPECT_EQ(UserModel::current().coins(), coins + wonCoins) << when;
        EXPECT_EQ(boosterCount("lamp"), lamps + wonLamps) << when;
        expectSameAtServer(when);
        openEventMap();
    };
    openEventMap();
    killAndLook("on the event's map", 0, 0);
    run->tap("level1");
    killAndLook("before a level", 0, 0);
    // The tap on the level has only opened its start panel, which costs nothing.
    EXPECT_EQ(EnergyModel::current().fullEnergy(), 3);
    beginLevel(1);
    killAndLook("in a level", 0, 0);
    // The energy is taken when the level begins, and a killed level does not give it back.
    EXPECT_EQ(EnergyModel::current().fullEnergy(), 2);
    win(1);
    killAndLook("while coins fly", 10, 0);
    win(2);
    // The rewards belong to the player once the level is won, before the chest is opened: 10 coins
    // for each of two levels and 70 from the chest make 90.
    killAndLook("before the chest", 90, 2);
    EXPECT_EQ(events().nextLevelNo(), 3);
    win(3);
    run->play(5);
    // The last victory and its chest happen without a connection. The kill follows directly on
    // "network on", so the next start has to bring the stored victory to the server.
    run->command("network off");
    win(4);
    openChest();
    run->play(1);
    run->command("network on");
    // The last two levels add 10 coins each to the 90 from before. Their chest has no coins and no
    // lamps.
    killAndLook("after the last chest", 110, 2);
}

/// The game is killed before the level has ended, while the tiles of the last pair still fly.
TEST_F(LiveOpsTest, a_victory_counts_if_the_game_is_killed_after_the_last_pair)
{
    const int coins = UserModel::current().coins(), lamps = boosterCount("lamp"), bombs = boosterCount("bomb");
    int won = 0;
    for (int level = 1; level <= 4; ++level) {
        SCOPED_TRACE(level);
        // A fixed seed for each level gives the same random choices in each run, so a failure can
        // be repeated.
        Random::current().seed(static_cast<uint64_t>(level));
        openEventMap();
        beginLevel(level);
        // The fatal checks of `beginLevel` only leave that helper. Without this return the loop
        // would look for a board that does not exist.
        if (HasFatalFailure())
            return;
        LevelPlayer player([this](double seconds) { run->play(seconds); });
        ASSERT_TRUE(player.playUntil([] { return LevelPlayer::gameScreen().playground().isTouchable(); }));
        // Takes pairs until the solution has no more moves. No time is played afterwards, so the
        // ending has not begun when the game is killed.
        while (player.followSolution())
            ;
        // Proves that the kill comes before the regular end of the level; otherwise the test would
        // not examine this case.
        ASSERT_TRUE(GameModel::current().playing);
        // Level 2 brings 10 coins and the 70 of its chest. The totals after the four levels are
        // 10, 90, 100 and 110.
        won += level == 2 ? 80 : 10;
        for (int times = 0; times < 2; ++times) { // the second start must not count the victory again
            kill();
            changeDeviceClock(level + times);
            restartToMap();
            EXPECT_EQ(trainingEvent()->maxCompletedLevel(), level);
            EXPECT_EQ(trainingEvent()->lives[size_t{0}].integer(), 3)
                << "the victory returns the energy that the level cost";
            EXPECT_EQ(UserModel::current().coins(), coins + won);
            // The number in the coins bar must already include the victory, although no coins have
            // flown to it in this start.
            EXPECT_EQ(UserModel::current().shownCoins(), coins + won);
            expectSameAtServer("the next day");
            EXPECT_EQ(openedPanels.contains(std::string(OpenPanelEvent::LIVE_OPS_EVENT_WIN_PANEL.name)),
                      level == 4 && times == 0)
                << "the panel about the victory opens once, after the last level";
        }
    }
    EXPECT_EQ(boosterCount("lamp"), lamps + 2);
    EXPECT_EQ(boosterCount("bomb"), bombs + 1);
    EXPECT_TRUE(events().getActiveOpsByType().empty());
}

// The player leaves three times while the reward panel is open: before the tap, shortly after it,
// and when the opened chest has shown its contents.
TEST_F(LiveOpsTest, a_chest_can_be_opened_after_absences)
{
    const int coins = UserModel::current().coins();
    openEventMap();
    win(1);
    run->play(5);
    win(2);
    run->play(6);
    // The first round leaves the chest untouched, as 0 seconds stand for no tap. Each absence has
    // to bring back the closed chest, which the next round checks.
    for (const double opened : {0., 0.2, 3.}) { // seconds since the tap that opens the chest
        ASSERT_TRUE(isOpen(OpenPanelEvent::LIVE_OPS_REWARD_PANEL.name)) << opened;
        EXPECT_TRUE(run->isOnScreen("txtInfo")) << "the chest is closed again after the absence before, " << opened;
        if (opened > 0)
            run->tap("txtInfo");
        run->play(opened);
        run->application.deactivate();
        run->play(5);
        run->application.activate();
        run->play(1);
    }
    openChest();
    run->play(6);
    EXPECT_EQ(events().currentStage(), 2) << "the next stage begins only once";
    // Two victories and one chest make 90 coins. A higher sum would mean that a repeated opening
    // had paid the chest again.
    EXPECT_EQ(UserModel::current().coins(), coins + 2 * 10 + 70);
}

/// The event was finished on another device, and disappears here just after a level was won.
TEST_F(LiveOpsTest, the_coins_bar_shows_the_coins_of_an_event_that_has_disappeared)
{
    openEventMap();
    beginLevel(1);
    // Read before the victory, as the level's coins are added at its end.
    const int coins = UserModel::current().coins();
    GameModel::current().endGame(GameModel::END_SUCCESS);
    // An empty list takes the event away before any time is played, so the whole ending has to run
    // without it.
    events().loadData(Value::record({{"liveOps", Value::list()}}));
    run->play(15);
    ASSERT_EQ(run->screenName(), ScreensMap::MAP_SCREEN);
    EXPECT_GT(UserModel::current().coins(), coins);
    EXPECT_EQ(UserModel::current().shownCoins(), UserModel::current().coins());
}

TEST_F(LiveOpsTest, a_chest_that_was_not_opened_appears_on_the_world_map)
{
    const std::string chest(OpenPanelEvent::LIVE_OPS_REWARD_PANEL.name);
    openEventMap();
    win(1);
    run->play(5);
    win(2);
    // Already contains the chest's 70 coins, which are credited with the victory. The later
    // comparison shows that opening the chest adds nothing.
    const int coins = UserModel::current().coins();
    // `restartToMap` closes the chest's panel without a claim, so the chest is still unopened and
    // has to appear at the second start as well.
    for (const char* when : {"the next day", "the day after"}) {
        kill();
        restartToMap();
        EXPECT_TRUE(openedPanels.contains(chest)) << when;
    }
    openEventMap();
    // Leaves the event's map without opening the chest there, so that the world map has to show
    // it.
    run->tap("closeButton");
    openChest();
    EXPECT_EQ(run->screenName(), ScreensMap::MAP_SCREEN);
    EXPECT_EQ(UserModel::current().coins(), coins) << "the player already had the chest's coins";
    restartToMap();
    EXPECT_FALSE(openedPanels.contains(chest)) << "the chest was opened before";

    openEventMap();
    win(3);
    run->play(5);
    win(4);
    kill();
    restartToMap();
    EXPECT_TRUE(openedPanels.contains(chest)) << "the chest of the last stage was not opened";
    EXPECT_TRUE(openedPanels.contains(std::string(OpenPanelEvent::LIVE_OPS_EVENT_WIN_PANEL.name)));
    // Both panels have opened in the same start. The one about the victory must not list the
    // rewards a second time.
    EXPECT_FALSE(showedReward) << "the chest has just shown the rewards";
}

TEST_F(LiveOpsTest, the_map_continues_while_the_device_is_rotated)
{
    const auto keepTurning = [this] {
        // Twenty rotations, 0.7 seconds apart, take 14 seconds and cover the way from the level
        // back to the map. The three moments are used in turn.
        for (int turn = 0; turn < 20; ++turn) {
            DeviceRotation::rotate(DeviceRotation::MOMENTS[turn % 3]);
            run->play(0.7);
        }
        run->play(3); // until the last rotation has finished
        EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
    };
    openEventMap();
    beginLevel(1);
    // The fixture's `win` is not used here because it plays three more seconds; the rotations have
    // to begin right after the victory.
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.winLevel());
    keepTurning();
    beginLevel(2);
    GameModel::current().endGame(GameModel::END_MOVESOUT);
    keepTurning();
    // The loss in level 2 leads back to the start of the stage, so level 1 must be open to taps
    // again after all the rotations.
    beginLevel(1);
}

/// The event's time runs out while each of its panels and screens is open.
TEST_F(LiveOpsTest, an_event_can_end_at_any_moment)
{
    AutoPopController::current().setOfferRules({}); // otherwise offers would open
    // Plays until five seconds after the end, which leaves time for open panels to close and for
    // the one about the end to open.
    const auto runOut = [this] { run->play(trainingEvent()->timeToOut() + 5); };
    // Each part of the test finishes with this: the event is reported as over, and "Continue"
    // leads to a world map without locking panels or a current event. The next part can then
    // restart the event from there.
    const auto end = [this](const char* where) {
        ASSERT_TRUE(isOpen(OpenPanelEvent::LIVE_OPS_EVENT_FAIL_PANEL.name)) << where;
        run->play(1);
        EXPECT_TRUE(run->tap("Continue")) << where;
        run->play(6);
        EXPECT_EQ(run->screenName(), ScreensMap::MAP_SCREEN) << where;
        EXPECT_EQ(PopUpManager::current().lockingPanelsNo(), 0) << where;
        EXPECT_FALSE(events().currentOpVO()) << where;
    };
    const auto begin = [](int seconds = 600) { restartEvent(seconds); };
    Context::dispatcher().send(OpenPanelEvent::LIVE_OPS_EVENT_START_PANEL, {.initObj = {trainingEvent()->event_id}});
    runOut();
    EXPECT_FALSE(isOpen(OpenPanelEvent::LIVE_OPS_EVENT_START_PANEL.name));
    end("before it was opened");

    begin();
    openEventMap();
    runOut();
    end("on its map");

    begin();
    openEventMap();
    run->tap("level1");
    run->play(1.5);
    runOut();
    EXPECT_FALSE(isOpen(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL.name));
    end("before a level");

    begin(EVENT_DURATION);
    openEventMap();
    run->play(trainingEvent()->timeToOut() - 10.);
    // The number of steps is fixed before the loop, so it ends even if no energy could be taken;
    // the check below finds that case.
    for (int surplus = EnergyModel::current().fullEnergy(); surplus > 0; --surplus)
        EnergyModel::current().removeEnergy();
    ASSERT_EQ(EnergyModel::current().fullEnergy(), 0) << "some energy was not taken";
    EXPECT_TRUE(run->tap("addEnergyButton"));
    // One second before the end the panel must still be open. The five seconds after that pass the
    // end by four, and it must be closed.
    run->play(trainingEvent()->timeToOut() - 1.);
    EXPECT_TRUE(isOpen(OpenPanelEvent::CONFIRM_BUY_HELPER_PANEL.name)) << "the panel stays open until the event ends";
    run->play(5);
    EXPECT_FALSE(isOpen(OpenPanelEvent::CONFIRM_BUY_HELPER_PANEL.name)) << "the energy could not be used any more";
    end("while energy is sold");

    begin(60); // ends before the level does
    openEventMap();
    // The part before has used up the energy, and the level could not begin without it.
    EnergyModel::current().refillEnergy();
    beginLevel(1);
    runOut();
    // The end of the event is held back during a level. The panel about it may only open after the
    // loss below has brought the player back.
    EXPECT_FALSE(isOpen(OpenPanelEvent::LIVE_OPS_EVENT_FAIL_PANEL.name)) << "the level can be played to its end";
    GameModel::current().endGame(GameModel::END_MOVESOUT);
    run->play(12);
    end("in a level");

    begin();
    openEventMap();
    win(1);
    run->play(5);
    win(2);
    run->play(6);
    ASSERT_TRUE(isOpen(OpenPanelEvent::LIVE_OPS_REWARD_PANEL.name));
    runOut();
    EXPECT_FALSE(isOpen(OpenPanelEvent::LIVE_OPS_EVENT_FAIL_PANEL.name)) << "the chest comes first";
    openChest();
    end("over a chest");

    begin(60);
    openEventMap();
    // The two victories of the part before are kept by the restart, so level 3 is the next one.
    beginLevel(3);
    runOut();
    GameModel::current().endGame(GameModel::END_SUCCESS);
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    // Stops at the moment when the panel opens, so the next check shows that the coins have landed
    // by then and not some seconds later. If the panel never opens, `end` reports it.
    player.playUntil([] { return isOpen(OpenPanelEvent::LIVE_OPS_EVENT_FAIL_PANEL.name); });
    EXPECT_EQ(UserModel::current().shownCoins(), UserModel::current().coins()) << "the coins have landed";
    end("in a level that is won");
}

/// The player was about to buy energy, and has come to different steps of the purchase. The payment only arrives after
/// the event has ended.
TEST_F(LiveOpsTest, a_level_that_waits_for_energy_does_not_open_after_the_event)
{
    constexpr int SECONDS_TO_END = 60;
    AutoPopController::current().setOfferRules({});
    run->loadPanelAssets();
    // Each round goes one tap further: the first only taps the level, and the fifth goes all the
    // way to buying a pack of coins.
    const std::vector<const char*> way{"level1", "addEnergyButton", "purchaseButton", "addCurrencyButton", "buy1001"};
    for (size_t steps = 1; steps <= way.size(); ++steps) {
        SCOPED_TRACE(way[steps - 1]);
        restartEvent(SECONDS_TO_END);
        openEventMap();
        // One coin does not pay for the energy, so the way leads on to the offer of coins.
        GameRun::setCoins(1);
        run->command("purchase defer");
        // The first 0 leaves the player without energy, so the tap on the level cannot simply open
        // its start panel.
        EnergyModel::current().loadEnergy(trainingEvent()->event_id, Value::list({0, 3, 0, 0}));
        for (size_t i = 0; i < steps; ++i) {
            EXPECT_TRUE(run->tap(way[i])) << way[i];
            run->play(2);
        }
        run->play(trainingEvent()->timeToOut() + 3);
        EXPECT_TRUE(isOpen(OpenPanelEvent::LIVE_OPS_EVENT_FAIL_PANEL.name));
        // With energy available and the payment arriving, a level that still waited for either
        // would open now.
        EnergyModel::current().addEnergy(); // as if it came from another source
        run->command("purchase ok");
        run->play(5);
        EXPECT_FALSE(isOpen(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL.name));
        // Only the last round has ordered coins, and then 1 + 500 are left. Any lower sum would
        // mean that the late payment had been spent on energy for the finished event.
        EXPECT_EQ(UserModel::current().coins(), steps == way.size() ? 501 : 1) << "no energy was bought";
        EventsMap::close(OpenPanelEvent::DEALS_PANEL.name); // this offer may open after a purchase
        run->play(1);
        EXPECT_TRUE(run->tap("Continue"));
        run->play(6);
        for (const std::string_view name : EventsMap::panelNames())
            EXPECT_FALSE(isOpen(name)) << name;
        EXPECT_EQ(run->screenName(), ScreensMap::MAP_SCREEN);
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

/// The event ends while the game is closed.
TEST_F(LiveOpsTest, the_panel_about_the_end_opens_once)
{
    // Does not use `restartToMap`, which only remembers the names of panels. This counts how often
    // the panel about the end appears within one start.
    const auto startTomorrow = [this] {
        kill();
        run = std::make_unique<GameRun>(server.address(), folder);
        // Four times six hours are one day, in milliseconds. The clock is moved before the first
        // step of the new game, which therefore finds the event already over.
        Clock::current().setUnixTime(Clock::current().unixTime() + 4 * EVENT_DURATION * int64_t{1000});
        run->play(0); // advances the server's clock
        run->play(6);
        run->tap("Just play");
        run->play(6);
        int told = 0;
        // A closed panel may be followed by another, so the loop goes on until none is left. The
        // limit of five stops it if the same panel keeps coming back.
        for (; PopUpManager::current().lockingPanelsNo() > 0 && told < 5; run->play(4)) {
            told += isOpen(OpenPanelEvent::LIVE_OPS_EVENT_FAIL_PANEL.name);
            PopUpManager::current().closeAllPanels();
        }
        return told;
    };
    openEventMap();
    win(1);
    EXPECT_EQ(startTomorrow(), 1);
    // The first start has told the player about the end, and this must be remembered over the
    // kill.
    EXPECT_EQ(startTomorrow(), 0);
}

/// The game is killed as soon as the map is open.
TEST_F(LiveOpsTest, an_unseen_panel_about_the_end_opens_at_the_next_start)
{
    // Twelve hours later on the server, the event of six hours is over before the game starts.
    serverTime = serverTime + 2 * EVENT_DURATION;
    start();
    run->tap("Just play");
    run->play(2);
    // Two seconds after the tap the player may not have seen the panel, so the event must not
    // count as told yet.
    kill();
    restartToMap();
    EXPECT_TRUE(openedPanels.contains(std::string(OpenPanelEvent::LIVE_OPS_EVENT_FAIL_PANEL.name)));
}

/// A new event opens each Sunday.
TEST_F(LiveOpsTest, a_new_event_is_joined_when_the_network_comes_back)
{
    constexpr int64_t WEEK = 7 * 86'400;
    // The device counts in milliseconds and the server in seconds, hence the factor here and the
    // division below. After one week a newer event has opened, whatever the weekday of the test.
    const int64_t later = Clock::current().unixTime() + 1000 * WEEK;
    kill();
    serverTime = later / 1000;
    run = std::make_unique<GameRun>(server.address(), folder, Device{.time = later});
    // Given before the first step, so the whole start up to the map runs without a connection.
    run->command("network off");
    run->play(6);
    run->tap("Just play");
    run->play(10);
    ASSERT_EQ(run->screenName(), ScreensMap::MAP_SCREEN);
    run->command("network on");
    // The game is not started again: the event has to be joined, and its button has to appear,
    // while the map stays open.
    run->play(20);
    const auto all = events().getOpsByType(LiveOpVO::TYPE_TRAINING);
    EXPECT_TRUE(std::ranges::any_of(all, [](const Ref<LiveOpVO>& event) { return event->isActiveStarted(); }));
    EXPECT_TRUE(run->isOnScreen(trainingEvent()->artName() + "Button"));
}

/// A training event in which each stage has one level, with a chest.
struct EventChestsTest : LiveOpsTest {
    static constexpr int STAGE_COUNT = 20;

    // The options have to come from a static function, as the base class is constructed before
    // this object exists.
    EventChestsTest() : LiveOpsTest(optionsWithChests()) {}
    static GameServer::Options optionsWithChests()
    {
        GameServer::Options options = optionsWithTraining();
        // `event` has to refer to the value inside the options and not to a copy, since the new
        // levels reach the returned options only through it. Each level, in contrast, is a copy,
        // because it gets its own id.
        const Value event = options.tableChanges["SERVER_LIVE_OPS"][size_t{0}], levels = Value::list();
        for (int id = 1; id <= STAGE_COUNT; ++id) {
            const Value level = event["levels"][size_t{0}].copy();
            level.set("id", id);
            // The first level has neither part, so both are taken from the second one. This makes
            // each level the end of a stage.
            for (const char* part : {"chest", "rewards"})
                level.set(part, event["levels"][size_t{1}][part]);
            levels.add(level);
        }
        event.set("levels", levels);
        return options;
    }
};

/// The game is suspended at different moments after the last pair, and loads the player's record again afterwards. The
/// low frame rate, as on a slow phone, lets more responses arrive between two steps of the ending.
TEST_F(EventChestsTest, a_short_absence_loses_no_chest)
{
    // In each level the absence begins `ABSENCE_DELAY_STEP` seconds later. The chest has to appear within `MAX_SECONDS`
    // after it.
    constexpr double ABSENCE_DELAY_STEP = 1.5, MAX_SECONDS = 60;
    AutoPopController::current().setOfferRules({});
    run->application.setFrameDuration(1.0 / 12);
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    openEventMap();
    for (int level = 1; level <= STAGE_COUNT; ++level) {
        SCOPED_TRACE(level);
        beginLevel(level);
        ASSERT_TRUE(player.takeAllTiles());
        // Level 1 is left at once, level 2 after 1.5 seconds and level 20 after 28.5, which
        // spreads the absences over the whole ending.
        run->play(ABSENCE_DELAY_STEP * (level - 1));
        run->suspend(40);
        ASSERT_TRUE(player.playUntil(
            [this] {
                run->tap("resumeButton"); // if the absence has paused the level
                return isOpen(OpenPanelEvent::LIVE_OPS_REWARD_PANEL.name);
            },
            MAX_SECONDS));
        // A missing chest ends the test here instead of causing follow-up failures in all later
        // levels.
        ASSERT_NO_FATAL_FAILURE(openChest());
        run->play(6);
    }
    EXPECT_TRUE(isOpen(OpenPanelEvent::LIVE_OPS_EVENT_WIN_PANEL.name));
}

// The sign-in replaces the guest's account while the level is open. Its victory and its chest
// still have to count for the player.
TEST_F(EventChestsTest, a_guest_who_signs_in_during_a_level_keeps_its_chest)
{
    openEventMap();
    beginLevel(1);
    CallsMap::current().loginUser();
    run->play(6);
    ASSERT_FALSE(Context::isRegisteredGuest());
    ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).winLevel());
    run->play(3);
    openChest();
}

/// Uses the events of the built content.
struct EventMapsTest : LiveOpsTest {
    static constexpr int SECONDS_TO_END = 60; // from a call of `endSoon` to the event's end

    EventMapsTest() : LiveOpsTest(SERVER_OPTIONS) {}

    /// Opens a level after the first chest of a training event, and replaces all tutorials by these.
    void playTrainingWith(const char* lessons)
    {
        // The second argument is the level that comes next, here and in the other calls.
        ExampleEvents::startEvent(ExampleEvents::TRAINING_ID, 5);
        events().openEvent(ExampleEvents::TRAINING_ID);
        run->play(6);
        // Starts the next level directly, without its button on the map or its start panel.
        events().runEvent();
        run->play(12);
        TutorialsModel::TUTORIALS_ENABLED = true;
        // The lessons are replaced once the level is running, so only the given one can open
        // during the test. The text has to be valid JSON.
        TutorialsModel::current().loadTutorials(*Json::read(lessons));
    }
    void openMapOf(int event)
    {
        ExampleEvents::startEvent(event, 3);
        events().openEvent(event);
        run->play(6);
        ASSERT_EQ(run->screenName(), ScreensMap::LIVE_OP_MAP_SCREEN);
    }
    // Moves the start so that start plus duration lies 60 seconds ahead. An event of 21600 seconds
    // then appears to have begun 21540 seconds ago. The event must already be known to the model.
    static void endSoon(int event)
    {
        LiveOpVO* op = events().getOpByEventId(event);
        op->event_start = ServerClock::current().now() + SECONDS_TO_END - op->duration;
    }
};

/// During a level of the event another player signs in, who has come to the second world. Its map replaces the first
/// world's guide by its own.
TEST_F(EventMapsTest, the_event_map_has_its_guide_after_a_change_of_the_world)
{
    openMapOf(ExampleEvents::FESTIVAL_ID);
    events().runEvent();
    run->play(12);
    ASSERT_EQ(run->screenName(), ScreensMap::GAME_SCREEN);
    Progress::winLevelsUpTo(130);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 2}});
    run->play(8);
    openMapOf(ExampleEvents::FESTIVAL_ID); // the test fails if the guide's assets are missing
}

/// The levels of a festival cost lives instead of energy.
TEST_F(EventMapsTest, the_alert_about_missing_lives_closes_when_the_event_ends)
{
    AutoPopController::current().setOfferRules({});
    openMapOf(ExampleEvents::FESTIVAL_ID);
    // Done before the level is tapped, so the event runs out while the alert is open.
    endSoon(ExampleEvents::FESTIVAL_ID);
    GameRun::reduceLivesTo();
    EXPECT_TRUE(run->tap("level3"));
    run->play(1);
    ASSERT_TRUE(isOpen(OpenAlertEvent::NO_LIVES_ALERT.name));
    run->play(SECONDS_TO_END + 3);
    EXPECT_FALSE(isOpen(OpenAlertEvent::NO_LIVES_ALERT.name));
    EXPECT_TRUE(isOpen(OpenPanelEvent::LIVE_OPS_EVENT_FAIL_PANEL.name));
    EXPECT_TRUE(run->tap("Continue"));
    run->play(6);
    EXPECT_EQ(run->screenName(), ScreensMap::MAP_SCREEN);
    // The level that waited for a life must not open after its event.
    EXPECT_FALSE(isOpen(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL.name));
}

// The training event ends while the player is on the festival's map. The news must not disturb the
// other event, and is shown only after the return to the world map.
TEST_F(EventMapsTest, the_end_of_another_event_is_shown_on_the_world_map)
{
    AutoPopController::current().setOfferRules({});
    openMapOf(ExampleEvents::FESTIVAL_ID);
    endSoon(ExampleEvents::TRAINING_ID);
    EXPECT_TRUE(run->tap("level3"));
    run->play(SECONDS_TO_END + 3);
    EXPECT_TRUE(isOpen(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL.name));
    EXPECT_FALSE(isOpen(OpenPanelEvent::LIVE_OPS_EVENT_FAIL_PANEL.name));
    PopUpManager::current().closeAllPanels();
    run->play(1);
    EXPECT_TRUE(run->tap("closeButton"));
    run->play(10);
    EXPECT_EQ(run->screenName(), ScreensMap::MAP_SCREEN);
    EXPECT_TRUE(isOpen(OpenPanelEvent::LIVE_OPS_EVENT_FAIL_PANEL.name));
}

/// Tests the maps of all kinds of events in portrait and landscape.
TEST_F(EventMapsTest, the_next_level_can_be_tapped_on_all_maps)
{
    for (const auto& [name, event, level] : ExampleEvents::MAPS) {
        ExampleEvents::startEvent(event, level);
        events().openEvent(event);
        run->play(6);
        ASSERT_EQ(run->screenName(), ScreensMap::LIVE_OP_MAP_SCREEN) << name;
        // The third size is the first one again, so the map also has to survive turning back.
        for (const auto& [width, height] : {std::pair(540, 960), {960, 540}, {540, 960}}) {
            Window::current().resize(width, height);
            run->play(3);
            // The level before is already won and the one after is still locked, so neither may
            // open a panel.
            for (const int other : {level - 1, level + 1}) {
                run->tap("level" + std::to_string(other));
                run->play(1);
                EXPECT_EQ(PopUpManager::current().panelsNo(), 0)
                    << name << width << ": only the next one can be played";
            }
            EXPECT_TRUE(run->tap("level" + std::to_string(level))) << name << width;
            run->play(1);
            EXPECT_TRUE(isOpen(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL.name)) << name << width;
            PopUpManager::current().closeAllPanels();
            run->play(1);
        }
        // The victory is entered in the model and the player's data are loaded again while the map
        // stays open. The map has to move on to the next level without being reopened.
        events().getOpByEventId(event)->recordLevelVictory(level); // on another device
        events().updateSO();
        events().loadData(StorageManager::current().getUserData());
        run->play(10);
        EXPECT_TRUE(run->tap("level" + std::to_string(level + 1))) << name;
        run->play(1);
        EXPECT_TRUE(isOpen(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL.name)) << name;
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

TEST_F(EventMapsTest, a_tapped_chest_shows_its_contents)
{
    ExampleEvents::startEvent(ExampleEvents::FESTIVAL_ID, 7);
    events().openEvent(ExampleEvents::FESTIVAL_ID);
    run->play(6);
    EXPECT_TRUE(run->tap("chest8"));
    EXPECT_TRUE(run->isOnScreen("chestToolTip"));
    run->play(3);
    EXPECT_FALSE(run->isOnScreen("chestToolTip"));
}

TEST_F(EventMapsTest, no_coin_flies_over_the_loading_curtain)
{
    ExampleEvents::startEvent(ExampleEvents::CART_ID, 3);
    events().openEvent(ExampleEvents::CART_ID);
    run->play(6);
    events().runEvent();
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    ASSERT_TRUE(player.playUntil([] { return LevelPlayer::board() && LevelPlayer::gameScreen().isGameActive(); }));
    ASSERT_TRUE(player.winLevel());
    // The level is tapped again in each step until its panel opens. It therefore opens as early as
    // possible, when coins of the victory may still be in flight.
    ASSERT_TRUE(player.playUntil([this] {
        run->tap("level4");
        return isOpen(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL.name);
    }));
    run->play(0.3);
    EXPECT_TRUE(run->tap("playButton"));
    // Looks every tenth of a second during the change to the level, as a fault may be visible only
    // for a moment.
    for (double time = 0; time < 5; time += 0.1) {
        ASSERT_EQ(CurtainFaults::find(), std::vector<std::string>()) << time;
        run->play(0.1);
    }
    EXPECT_EQ(GameRun::screenName(), ScreensMap::GAME_SCREEN);
}

TEST_F(EventMapsTest, a_victory_shows_its_coins_and_the_next_level_can_be_played_at_once)
{
    ExampleEvents::startEvent(ExampleEvents::SKY_ID, 3);
    events().openEvent(ExampleEvents::SKY_ID);
    run->play(6);
    Random::current().seed(1);
    events().runEvent();
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    ASSERT_TRUE(player.playUntil([] { return LevelPlayer::board() && LevelPlayer::gameScreen().isGameActive(); }));
    // The same text is seen in many steps, and the set keeps each one once.
    std::set<std::string> sums;
    player.onStep = [&sums](double) {
        if (const auto* sum = dynamic_cast<const TextField*>(GameRun::find(Context::stage(), "txtAwardCoins")))
            sums.insert(sum->text());
    };
    ASSERT_TRUE(player.winLevel());
    EXPECT_TRUE(sums.contains("+10 coins"));
    // An amount of 0 must not be visible even for a moment before the real one appears.
    EXPECT_FALSE(sums.contains("+0 coins"));

    // The order of the two waits matters: an empty queue alone would also be found before the
    // ending has paused it.
    ASSERT_TRUE(player.playUntil([] { return AutoPopController::current().isQueuePaused(); }));
    ASSERT_TRUE(player.playUntil([] { return !AutoPopController::current().hasEvents(); }));
    run->play(0.5);
    EXPECT_TRUE(run->tap("level4"));
    run->play(1);
    EXPECT_TRUE(isOpen(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL.name));
}

TEST_F(EventMapsTest, the_warning_before_leaving_covers_no_text_of_the_alert)
{
    playTrainingWith(R"([{"id": "exit_reset_training_progress", "trigger": ["exitResetTrainingProgress"]}])");
    for (const auto& [width, height] : {std::pair(540, 960), {960, 540}, {540, 1170}, {768, 1024}}) {
        Window::current().resize(width, height);
        run->play(3);
        Context::dispatcher().send(OpenAlertEvent::EXIT_GAME_ALERT);
        run->play(1);
        const auto* alert = PopUpManager::current().getPanel<ExitGameAlert>();
        const DisplayObject* warning = GameRun::find(Context::stage(), "tutorialMessage");
        ASSERT_TRUE(alert && warning) << width;
        for (const Ref<DisplayObject>& child : alert->children())
            if (const auto* text = dynamic_cast<const TextField*>(child.get())) {
                // Uses the area of the letters and not the whole text field, whose empty part may
                // be covered. Both areas have to be relative to the stage to be compared.
                const Rect letters = text->matrixTo(nullptr).boundsOf(text->textBounds());
                EXPECT_TRUE(intersect(letters, warning->bounds(Context::stage())).isEmpty()) << width << text->text();
            }
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

/// The warning about lost progress is a tutorial. If it does not open again the second time, an alert has to ask
/// instead.
TEST_F(EventMapsTest, giving_up_has_to_be_confirmed_each_time)
{
    playTrainingWith(R"([{"id": "fail_reset_training_progress", "trigger": ["failResetTrainingProgress"]}])");
    // The second round is the important one: the lesson has been dismissed by then, and either it
    // or the alert still has to stop the player from giving up unasked.
    for (const char* offer : {"first", "second"}) {
        Context::dispatcher().send(OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT);
        run->play(1);
        EXPECT_TRUE(run->tap("closeButton"));
        run->play(0.5);
        EXPECT_TRUE(TutorialsModel::isTutorialDisplayed() || isOpen(OpenAlertEvent::EXIT_GAME_ALERT.name)) << offer;
        Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL, {.isDismissed = true});
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

// Goes through all four combinations of an available advertisement and an owned helper, as they
// change which buttons the alert offers.
TEST_F(EventMapsTest, the_warning_covers_no_button_of_an_offer)
{
    playTrainingWith(R"([{"id": "fail_reset_training_progress", "trigger": ["failResetTrainingProgress"]}])");
    const Value ad = Value::record({{"name", AdMediationModel::AD_NO_MOVES}, {"adshow", true}});
    HelpersModel& helpers = HelpersModel::current();
    for (const bool hasAd : {false, true})
        for (const bool isOwned : {false, true}) {
            const Value profile = Value::record({{"placements", hasAd ? Value::list({ad}) : Value::list()}});
            AdMediationModel::current().load(Value::record({{"userData", Value::record({{"ads_profile", profile}})}}));
            // Awards the difference to the wanted amount, which may be negative: with three
            // helpers and none wanted, -3 leaves 0.
            helpers.awardHelper(HelpersModel::SHUFFLE, isOwned - helpers.getAmount(HelpersModel::SHUFFLE));
            Context::dispatcher().send(OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT);
            run->play(1);
            EXPECT_TRUE(run->tap("closeButton"));
            run->play(1);
            ASSERT_TRUE(TutorialsModel::isTutorialDisplayed());
            int buttons = 0;
            for (const char* name : {"useButton", "helperButton", "adsButton", "closeButton"}) {
                const DisplayObject* button = GameRun::find(Context::stage(), name);
                if (!button || !button->isVisible())
                    continue;
                ++buttons;
                // The topmost object at the button's centre has to belong to the button. If the
                // warning lay over it, the warning would be hit instead.
                const DisplayObject* hit = Context::stage().hitTest(button->bounds(Context::stage()).center());
                EXPECT_TRUE(hit && hit->isDescendantOf(*button)) << name << hasAd << isOwned;
            }
            // Two of the four buttons are visible without an advertisement and three with it. The
            // count also keeps the loop from passing when no button was found.
            EXPECT_EQ(buttons, 2 + hasAd);
            Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL);
            PopUpManager::current().closeAllPanels();
            run->play(1);
        }
}

TEST_F(EventMapsTest, an_event_without_its_pictures_is_not_introduced)
{
    run->command("network off");
    run->play(1);
    ExampleEvents::startEvent(ExampleEvents::FESTIVAL_ID, 1);
    // Makes sure that the pictures are really absent; otherwise the missing panel would prove
    // nothing.
    ASSERT_FALSE(LiveOpsPictures::isMapOnDevice(*events().getOpByEventId(ExampleEvents::FESTIVAL_ID)));
    Context::dispatcher().send(OpenPanelEvent::LIVE_OPS_EVENT_START_PANEL, {.initObj = {ExampleEvents::FESTIVAL_ID}});
    run->play(3);
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
}

} // namespace
