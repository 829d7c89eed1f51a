// The endless levels in the running game: sets of levels, the reward of each level, and the time limit that a set gets
// when new designed levels are released.
#include "LevelPlayer.h"
#include "codec/Json.h"
#include "controller/AutoPopController.h"
#include "events/GameInit.h"
#include "events/MapInit.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "managers/PopUpManager.h"
#include "model/EndGameLoopModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/LivesModel.h"
#include "services/CallsMap.h"
#include "single/GameTest.h"
#include "time/Random.h"
#include "view/panels/bonus/EglLevelStartPanel.h"
#include "view/screens/GameScreen.h"
#include "view/screens/MapScreen.h"

namespace {

/// The first set has three levels, each later set has two. Each victory gives 7 coins.
const char* GAME_DATA = R"({
    "END_GAME": {
        "info": [{"range": [1, 1], "numLevels": 3, "rewardLevels": [1, 2, 3], "winCoinReward": 7,
                  "rewards": [{"coins": 10}, {"coins": 20, "helpers": [{"helper": "bomb", "amount": 1}]}, {"coins": 30, "lives": 600}],
                  "difficultyProbability": [{"levelsRange": [1, 3], "difficultyChance": [1, 1, 0, 0, 0]}],
                  "taskProbability": [{"levelsRange": [1, 2], "taskChance": [1, 1, 1]}]},
                 {"range": [2, 100], "numLevels": 2, "rewardLevels": [1, 1, 2], "winCoinReward": 7,
                  "rewards": [{"coins": 1}, {"coins": 2}, {"coins": 3}],
                  "difficultyProbability": [{"levelsRange": [1, 1], "difficultyChance": [1, 1, 0, 0, 0]}],
                  "exactPreset": [0, 5]}],
        "scoreRequireMultiplier": 1, "showFlowerTime": false, "autoCloseTime": 15, "numCoinsDrop": 3, "afterWaterDelay": 1,
        "showEndGameTutorialForXSets": 0, "showEndGameArrowForXSets": 0},
    "LEVEL_POOL": {"SUPER RELIEF": [2, 3, 4], "RELIEF": [6, 7, 8]}})";
// The pool in GAME_DATA names designed levels from 2 to 8, so all of them are released.
constexpr int LAST_DESIGNED_LEVEL = 9;

// Each test begins with a player who has won all released designed levels, which is what opens the
// endless ones. beginLevel() and endLevel() form a pair: the first goes from the start panel into
// the level, the second from the level back to the map. The game is declared last and therefore
// destroyed before the server and the folder that it uses.
struct EndGameLoopTest : testing::Test {
    TestFolder folder;
    GameServer server{SERVER_OPTIONS};
    std::unique_ptr<GameRun> run;

    // The game data must be in place before the first start. That start creates the player, the
    // victories are then sent to the server, and the second start loads a record that contains
    // them.
    void SetUp() override
    {
        releaseLevels(LAST_DESIGNED_LEVEL);
        start();
        for (int level = 1; level <= LAST_DESIGNED_LEVEL; ++level)
            CallsMap::current().saveUserData({.levelNo = level, .score = 500, .stars = 1});
        run->play(1);
        start();
    }
    /// Releases the designed levels up to this number, as new game data does.
    void releaseLevels(int levels)
    {
        // The data is parsed afresh for each call, so an earlier limit leaves no trace. The change
        // is in the server's response to a starting game; a running game knows nothing of it until
        // start() is called.
        const Value profile = *Json::read(GAME_DATA);
        profile.set("CONFIG", Value::record({{"LEVELS_BATCHING", Value::record({{"maxLevel", levels}})}}));
        server.changeGameStartResponses(Value::record({{"userData", Value::record({{"features_profile", profile}})}}));
    }
    // The time is in seconds and sets the device's clock alone. A test that moves the server's
    // time has to change `serverTime` itself.
    void start(int64_t now = 0)
    {
        // The old game must be destroyed first, or two games would use the same folder for a
        // moment.
        run.reset();
        run = std::make_unique<GameRun>(server.address(), folder, Device{.time = now * 1000});
        run->play(6);
        run->loadPanelAssets();
    }
    static EndGameLoopModel& loop() { return EndGameLoopModel::current(); }
    static int coins() { return UserModel::current().coins(); }
    int64_t coinsAtServer() const { return server.playerRecord(GameRun::userId())["userData"]["coins"].integer(); }
    // Joins the parameters of all calls whose endpoint contains this text. A space follows each
    // one, so the result is empty exactly if no such call was received, even when a call had no
    // parameters.
    std::string parametersOfCalls(const std::string& kind) const
    {
        std::string all;
        for (const GameServer::Call& call : server.receivedCalls())
            if (call.endpoint.find(kind) != std::string::npos)
                all += call.params + ' ';
        return all;
    }

    /// Starts the next endless level and waits until its tiles can be tapped. Returns the designed level that it uses,
    /// or 0 if it does not start.
    int beginLevel()
    {
        LevelPlayer player([this](double seconds) { run->play(seconds); });
        // Panels that open by themselves must be finished, or they could cover the start panel.
        player.playUntil([] { return !AutoPopController::current().hasEvents(); });
        loop().openStartPanel();
        run->play(1);
        // If "Play" cannot be tapped, the wait is skipped and the result is 0. Reaching the game
        // screen is not enough: the level must be active and its tiles must accept touches.
        const bool isOn = run->tap("Play") && player.playUntil([] {
            return GameRun::screenName() == ScreensMap::GAME_SCREEN && LevelPlayer::gameScreen().isGameActive() &&
                   LevelPlayer::gameScreen().playground().isTouchable();
        });
        return isOn ? GameModel::current().levelNo() : 0;
    }
    /// Ends the level with this result and waits until the map is open.
    void endLevel(const std::string& ending)
    {
        LevelPlayer player([this](double seconds) { run->play(seconds); });
        if (ending == GameModel::END_SUCCESS)
            ASSERT_TRUE(player.winLevel());
        else
            GameModel::current().endGame(ending);
        AutoPopController::current().clearGameEndData(); // or the map would open the next level's start panel
        // The condition also taps "Claim" each time it is checked, because the map cannot open
        // while a reward waits for the player and the moment of its appearance varies. The limit
        // of 60 seconds ends the wait if the map never opens.
        ASSERT_TRUE(player.playUntil(
            [this] {
                run->tap("Claim");
                return GameRun::screenName() == ScreensMap::MAP_SCREEN;
            },
            60));
        run->play(2); // until the loading curtain has opened
    }
};

TEST_F(EndGameLoopTest, an_unused_booster_is_returned_after_the_level)
{
    HelpersModel& boosters = HelpersModel::current();
    // One bomb is added before counting, so that there is at least one to select.
    boosters.addHelpers(HelpersModel::BOMB, 1);
    const int before = boosters.getAmount(HelpersModel::BOMB);
    ASSERT_GT(beginLevel(), 0);
    EXPECT_TRUE(boosters.useHelper(HelpersModel::BOMB)); // selected, but never thrown
    run->play(2);
    // The booster is taken off at the moment of selection, not when it is thrown. Leaving the
    // level must therefore give it back.
    EXPECT_EQ(boosters.getAmount(HelpersModel::BOMB), before - 1);
    endLevel(GameModel::END_EXIT);
    EXPECT_EQ(boosters.getAmount(HelpersModel::BOMB), before);
}

/// Before the endless level, the player has collected the last item of a repeated level and has opened a gate.
TEST_F(EndGameLoopTest, the_result_of_a_level_contains_nothing_of_an_earlier_one)
{
    GameModel& game = GameModel::current();
    for (const char* ending : {GameModel::END_SUCCESS, GameModel::END_TASKS_LOSE}) {
        // The old values are written again in each pass, because the level before has already
        // cleared them. A value of -1 means that no gate was opened.
        game.lastResult.allItemsCollected = true;
        game.lastResult.gateUnlockedNo = 2;
        ASSERT_GT(beginLevel(), 0);
        endLevel(ending);
        EXPECT_FALSE(game.lastResult.allItemsCollected) << ending;
        EXPECT_EQ(game.lastResult.gateUnlockedNo, -1) << ending;
    }
}

/// The designed level opens without a start panel, as the first level does for new players who sign in during it.
TEST_F(EndGameLoopTest, a_designed_level_after_an_endless_one_counts_as_designed)
{
    ASSERT_GT(beginLevel(), 0);
    EXPECT_TRUE(EndGameLoopModel::isSetStarted());
    // The endless level is abandoned without an ending, so its state could leak into the next
    // level. A designed level that still counted as endless would move the endless progress
    // instead of its own victories.
    GameModel::current().setGameStarted(false);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    run->play(5);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::GAME_SCREEN, GameInit{.level = 1}});
    run->play(5);
    EXPECT_FALSE(EndGameLoopModel::isSetStarted());
    const int wins = UserModel::current().getLevelWins(1);
    endLevel(GameModel::END_SUCCESS);
    EXPECT_EQ(UserModel::current().getLevelWins(1), wins + 1);
    // The endless level was never won, so its progress must still be at the first level.
    EXPECT_EQ(loop().currentLevel(), 1);
}

TEST_F(EndGameLoopTest, three_sets_can_be_won)
{
    int expected = coins();
    const int bombs = HelpersModel::current().getAmount("bomb");
    // These are the coins from GAME_DATA for each level. In the later sets, "rewardLevels" [1, 1,
    // 2] lists two rewards for level 1, and the first of them is expected, so the levels bring 1
    // and 3 coins.
    const std::vector<std::vector<int>> gifts{{10, 20, 30}, {1, 3}, {1, 3}};
    for (size_t set = 0; set < gifts.size(); ++set)
        for (size_t level = 0; level < gifts[set].size(); ++level) {
            SCOPED_TRACE("set " + std::to_string(set + 1) + ", level " + std::to_string(level + 1));
            ASSERT_EQ(loop().currentSet(), static_cast<int>(set) + 1);
            ASSERT_EQ(loop().currentLevel(), static_cast<int>(level) + 1);
            const int first = beginLevel();
            ASSERT_GT(first, 0);
            endLevel(GameModel::END_TASKS_LOSE);
            // After a loss the same designed level must come again, not another one from the pool.
            ASSERT_EQ(beginLevel(), first) << "a lost level is repeated";
            endLevel(GameModel::END_SUCCESS);
            // A victory adds 7 coins and the level's gift. The first set brings 17 + 27 + 37 = 81
            // coins, each later one 8 + 10 = 18.
            expected += 7 + gifts[set][level];
            EXPECT_EQ(coins(), expected);
            // The balance in the game is right at once; the half second lets the call reach the
            // server.
            run->play(0.5);
            EXPECT_EQ(coins(), coinsAtServer());
        }
    // The only bomb is the gift of the first set's second level.
    EXPECT_EQ(HelpersModel::current().getAmount("bomb"), bombs + 1);
    EXPECT_EQ(loop().currentSet(), 4);
}

/// The game is closed during a level, and at different moments after its end.
TEST_F(EndGameLoopTest, closing_the_game_neither_loses_nor_repeats_a_reward)
{
    int expected = coins();
    for (const double moment : {0.1, 2.0, 6.0, 12.0}) {
        SCOPED_TRACE(moment);
        const int level = loop().currentLevel(), set = loop().currentSet();
        const int first = beginLevel();
        // The game is destroyed in the middle of the level, without any ending. The progress must
        // stay where it was, and the same designed level must be chosen again.
        start();
        ASSERT_EQ(loop().currentLevel(), level) << "closed during the level";
        ASSERT_EQ(beginLevel(), first);
        // The gift is read before the victory, because afterwards the model has moved on and may
        // already hold the rewards of the next set.
        const Value gift = loop().rewards()[static_cast<size_t>(level - 1)];
        GameModel::current().endGame(GameModel::END_SUCCESS);
        run->play(moment);
        start();
        expected += 7 + static_cast<int>(gift["coins"].integer());
        EXPECT_EQ(coins(), expected);
        EXPECT_EQ(coins(), coinsAtServer());
        // After level 1 of the first set, level 2 is due; after its level 3, it is level 1 of the
        // second set.
        const bool isNext =
            loop().currentLevel() == level + 1 || (loop().currentSet() == set + 1 && loop().currentLevel() == 1);
        EXPECT_TRUE(isNext);
        if (loop().currentSet() != set)
            break;
    }
}

/// The game is killed before the level has ended, while the tiles of the last pair still fly.
TEST_F(EndGameLoopTest, a_victory_counts_if_the_game_is_killed_after_the_last_pair)
{
    int expected = coins();
    for (const int gift : {10, 20, 30}) {
        SCOPED_TRACE(gift);
        // Each level gets a fixed seed of its own, so that a run can be repeated exactly.
        Random::current().seed(static_cast<uint64_t>(gift));
        ASSERT_GT(beginLevel(), 0);
        const int lives = LivesModel::current().fullLives();
        LevelPlayer player([this](double seconds) { run->play(seconds); });
        ASSERT_TRUE(player.takeAllTiles());
        // The board is empty, but the model still counts the level as running. No ending has been
        // reported yet, so the victory must be recovered from what was saved.
        ASSERT_TRUE(GameModel::current().playing);
        expected += 7 + gift;
        for (int times = 0; times < 2; ++times) { // the second start must not count the victory again
            GameRun::kill(run, folder);
            start();
            EXPECT_EQ(coins(), expected);
            EXPECT_EQ(coins(), coinsAtServer());
            // The count was taken during the level, after its life had been spent, so a victory
            // gives one back. The third level's gift contains lives, and while lives are unlimited
            // the count says nothing.
            EXPECT_TRUE(LivesModel::current().hasUnlimitedLives() || LivesModel::current().fullLives() == lives + 1);
        }
    }
    EXPECT_EQ(loop().currentSet(), 2);
    EXPECT_EQ(loop().currentLevel(), 1);
}

// The set is started first, so that newly released levels give it a time limit. The second level
// is then won but not ended before the game is killed, and the game starts again a day later. The
// victory must count although the set itself is over.
TEST_F(EndGameLoopTest, a_victory_counts_if_the_sets_time_is_over_at_the_next_start)
{
    constexpr int64_t DAY = 86'400;
    ASSERT_GT(beginLevel(), 0);
    endLevel(GameModel::END_SUCCESS);
    releaseLevels(LAST_DESIGNED_LEVEL + 5);
    start();
    run->play(1);
    ASSERT_GT(loop().expireTimeOut(), 0);
    ASSERT_GT(beginLevel(), 0);
    const int before = coins();
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.takeAllTiles());
    GameRun::kill(run, folder);
    serverTime = serverTime + DAY;
    // The device's clock gets the same time as the server, so that both agree that a day has
    // passed.
    start(serverTime);
    // The second level brings 7 coins for the victory and 20 as its gift.
    EXPECT_EQ(coins(), before + 7 + 20);
    EXPECT_EQ(coins(), coinsAtServer());
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    run->play(6);
    // The set has expired and designed levels are waiting, so the map offers no endless level and
    // the progress is back at the beginning.
    EXPECT_FALSE(run->isOnScreen("eglButton"));
    EXPECT_EQ(loop().currentLevel(), 1);
}

TEST_F(EndGameLoopTest, new_levels_limit_the_time_of_the_current_set)
{
    ASSERT_GT(beginLevel(), 0);
    endLevel(GameModel::END_SUCCESS);
    releaseLevels(LAST_DESIGNED_LEVEL + 5);
    start();
    EXPECT_TRUE(loop().isAvailable()) << "the current set can still be finished";
    run->play(1);
    // Two of three levels remain, which gives twelve hours. Some seconds have passed since the
    // start, and the integer division rounds the rest down to 11.
    EXPECT_EQ(loop().expireTimeOut() / 3600, 11) << "hours left: six for each remaining level";

    // The map is inactive while the clock jumps, so the expiry is noticed when it becomes active
    // again. Thirteen hours are just beyond the limit of twelve.
    loop().setMapActive(false);
    ServerClock::current().synchronize(ServerClock::current().now() + 13 * 3600);
    loop().setMapActive(true);
    EXPECT_FALSE(loop().isAvailable());
    EXPECT_EQ(loop().currentSet(), 1);
    // One level was won, so the progress stood at 2. Expiry sets it back to 1 within the same set.
    EXPECT_EQ(loop().currentLevel(), 1);
    run->play(1);
    // The server must hear of the expiry, too; any received call makes this text non-empty.
    EXPECT_NE(parametersOfCalls("setEndGameActive"), "");
}

TEST_F(EndGameLoopTest, a_set_can_expire_while_another_screen_is_open)
{
    const auto show = [this](const char* screen) {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {screen});
        run->play(6);
        PopUpManager::current().closeAllPanels();
        run->play(1);
    };
    ASSERT_GT(beginLevel(), 0);
    endLevel(GameModel::END_SUCCESS);
    releaseLevels(LAST_DESIGNED_LEVEL + 5);
    start();
    show(ScreensMap::MAP_SCREEN);
    ASSERT_TRUE(run->isOnScreen("eglButton"));
    show(ScreensMap::WORLDS_SCREEN);
    ServerClock::current().synchronize(ServerClock::current().now() + 13 * 3600);
    // The screen is changed directly here, because show() would close the alert without counting
    // it.
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    int alertCount = 0;
    // The panels are closed in each pass, so one alert cannot be counted in two of them. A count
    // above 1 would mean that the alert had opened again.
    for (int second = 0; second < 15; ++second, run->play(1)) {
        alertCount += PopUpManager::current().getPanel(OpenAlertEvent::SERVER_ERROR_ALERT.name) ? 1 : 0;
        PopUpManager::current().closeAllPanels();
    }
    EXPECT_FALSE(run->isOnScreen("eglButton"));
    EXPECT_EQ(alertCount, 1) << "one alert tells why the button has disappeared";
}

/// The set expires while the player is buying lives for its first level, or while the level's start panel is open.
TEST_F(EndGameLoopTest, no_level_of_an_expired_set_starts)
{
    constexpr int HOUR = 3600;
    releaseLevels(LAST_DESIGNED_LEVEL + 5);
    start();
    for (const bool hasLives : {false, true}) {
        SCOPED_TRACE(hasLives);
        // The set is given an end one hour ahead, and the clock later jumps by two. Loading it in
        // each pass renews the set that expired in the pass before.
        loop().loadData(
            Value::record({{"seed", 1'234'561}, {"active", true}, {"expire", ServerClock::current().now() + HOUR}}));
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
        run->play(8);
        PopUpManager::current().closeAllPanels();
        if (!hasLives)
            GameRun::reduceLivesTo();
        loop().openStartPanel();
        run->play(1);
        if (!hasLives) {
            EXPECT_TRUE(run->tap("addLivesButton"));
            run->play(1);
        }
        ServerClock::current().synchronize(ServerClock::current().now() + 2 * HOUR);
        run->play(2);
        ASSERT_FALSE(loop().isAvailable());
        // Without lives, this and closing the panels stand for a finished purchase, after which
        // the start panel would normally return. With lives, the start panel has been open all the
        // time. In both cases no "Play" may be offered any more.
        LivesModel::current().refillLives();
        if (!hasLives)
            PopUpManager::current().closeAllPanels();
        run->play(2);
        EXPECT_FALSE(run->isOnScreen("playButton"));
        EXPECT_TRUE(PopUpManager::current().getPanel(OpenAlertEvent::SERVER_ERROR_ALERT.name))
            << "an alert tells that the time is over";
        PopUpManager::current().closeAllPanels();
    }
}

/// The game is in the background for a minute to pay, so that the player's record is loaded again afterwards.
TEST_F(EndGameLoopTest, the_start_panel_opens_again_after_lives_were_bought)
{
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    run->play(8);
    PopUpManager::current().closeAllPanels();
    LivesModel& lives = LivesModel::current();
    GameRun::reduceLivesTo();
    run->play(1);
    loop().openStartPanel();
    run->play(1);
    ASSERT_TRUE(run->tap("addLivesButton"));
    run->play(1);
    run->suspend(60);
    run->play(2);
    // New lives and the closing of the purchase panel together must bring the start panel back,
    // even though the record was loaded again in between.
    lives.refillLives();
    PopUpManager::current().closeAllPanels();
    run->play(2);
    EXPECT_TRUE(PopUpManager::current().getPanel(OpenPanelEvent::EGL_LEVEL_START_PANEL.name));
}

/// The player leaves the game while the level before it ends.
TEST_F(EndGameLoopTest, the_next_level_opens_by_itself_after_a_short_absence)
{
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_GT(beginLevel(), 0);
    // The level is played without endLevel(), which would clear the data that makes the next start
    // panel open by itself.
    ASSERT_TRUE(player.takeAllTiles());
    run->play(3);
    run->suspend(40);
    EXPECT_TRUE(player.playUntil(
        [this] {
            // After the absence the game may wait for "Resume" and later for "Claim". Both are
            // tried until the start panel is there.
            run->tap("resumeButton");
            run->tap("Claim");
            return PopUpManager::current().getPanel(OpenPanelEvent::EGL_LEVEL_START_PANEL.name);
        },
        60));
}

TEST_F(EndGameLoopTest, the_next_level_does_not_open_if_the_player_has_left_the_map)
{
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_GT(beginLevel(), 0);
    ASSERT_TRUE(player.winLevel());
    // The wait ends as soon as the map is shown, so the player leaves before the next level's
    // panel has opened. The pending request to open it must not survive until the map is visited
    // again.
    ASSERT_TRUE(player.playUntil([this] {
        run->tap("Claim");
        return MapScreen::shownMap();
    }));
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::WORLDS_SCREEN});
    run->play(8);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN,
                               {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1, .isChanged = true}});
    run->play(8);
    EXPECT_EQ(GameRun::screenName(), ScreensMap::MAP_SCREEN);
    EXPECT_FALSE(PopUpManager::current().getPanel(OpenPanelEvent::EGL_LEVEL_START_PANEL.name));
}

TEST_F(EndGameLoopTest, leaving_a_level_does_not_count_as_a_loss)
{
    const int first = beginLevel();
    ASSERT_GT(first, 0);
    endLevel(GameModel::END_EXIT);
    EXPECT_EQ(loop().attempt().fails, 0);
    // An empty text means that no call reported a loss to the server.
    EXPECT_EQ(parametersOfCalls("failEndGame"), "");
    EXPECT_EQ(beginLevel(), first);
}

TEST_F(EndGameLoopTest, a_damaged_record_does_not_block_the_next_level)
{
    // The level is the largest 32-bit integer, so adding one would overflow, and it lies far
    // beyond the three levels of the set. The model must still choose a level that can be played.
    loop().loadData(*Json::read(R"({"seed": 5, "active": true, "current_level": 2147483647})"));
    EXPECT_GT(beginLevel(), 0);
}

/// Game data is edited by hand, so levels or whole sections may be missing.
TEST_F(EndGameLoopTest, incomplete_game_data_still_gives_levels)
{
    // The empty record is loaded after the game data, so that no progress from the data before is
    // kept.
    const auto load = [](const char* json) {
        loop().loadGameData(*Json::read(json));
        loop().loadData({});
    };
    // The pool has a single kind with a single level, so both endless levels must use designed
    // level 4.
    load(R"({"LEVEL_POOL": {"BLOCKER": [4]}})");
    for (int level = 0; level < 2; ++level) {
        EXPECT_EQ(beginLevel(), 4) << "kinds of levels that are missing are replaced, and the only level is repeated";
        endLevel(GameModel::END_SUCCESS);
    }
    // Without any level in the pool, or with an empty list of sets, there is nothing to play. The
    // endless levels must then be unavailable instead of failing at the start.
    load(R"({"LEVEL_POOL": {}})");
    EXPECT_FALSE(loop().isAvailable());
    load(R"({"LEVEL_POOL": {"RELIEF": [4]}, "END_GAME": {"info": []}})");
    EXPECT_FALSE(loop().isAvailable());
}

} // namespace
