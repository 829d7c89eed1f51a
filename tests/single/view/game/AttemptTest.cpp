// Tests whole attempts, from the first tap until the screen of the level has closed.
#include "CurtainFaults.h"
#include "LevelPlayer.h"
#include "ScreenContents.h"
#include "codec/Json.h"
#include "events/BoardEvent.h"
#include "events/GameEvent.h"
#include "events/HelperEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ScoreEvent.h"
#include "managers/SoundsManager.h"
#include "model/AdMediationModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "model/ProfileModel.h"
#include "model/SubscriptionModel.h"
#include "model/attempt/TimeSystem.h"
#include "services/CallsMap.h"
#include "single/GameTest.h"
#include "single/PlayerSummary.h"
#include "single/view/game/VictoryCoins.h"
#include "systems/tasks/TasksSystem.h"
#include "time/Random.h"
#include "ui/LinearProgress.h"
#include "view/alerts/level/BuyHelperAlert.h"
#include "view/bars/HelperView.h"
#include "view/bars/HelpersBar.h"
#include "view/game/Board.h"
#include "view/game/BoardTutorials.h"
#include "view/game/Game.h"
#include "view/game/systems/HelpersSystem.h"
#include "view/screens/GameScreen.h"

#include <random>
#include <ranges>

namespace {

constexpr int HOUSE = 30016; // a house with two stages

// Plays attempts with the taps of a player and records what the game reports about them. The
// listeners fill `ending`, `wasMapOpened` and `usedBoosters`, while lives, coins and tiles are
// read from the models. `startAttempt` resets the first two, so they describe the current attempt.
// It leaves `usedBoosters` alone, so a test that starts several attempts or counts several uses
// must clear that list itself.
struct AttemptTest : GameTest, Owner {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    std::string ending; // kind of the attempt's end; contains several kinds if it ends more than once
    bool wasMapOpened = false;
    std::vector<std::string> usedBoosters;

    void SetUp() override
    {
        GameTest::SetUp();
        // The fixed seed comes before the first level is opened, so that a failure can be
        // repeated. The coins pay for the offers and boosters that the tests buy.
        Random::current().seed(1);
        UserModel::current().addCoins(5000);
        listenToGame();
    }
    // This is separate from `SetUp` because a test that replaces the game has to register the
    // listeners again with the new one.
    void listenToGame()
    {
        listen(Context::dispatcher(), GameEvent::END_GAME_CALLED, &AttemptTest::onEnd);
        listen(Context::dispatcher(), HelperEvent::HELPER_USED, &AttemptTest::onHelperUsed);
        listen(Context::dispatcher(), ScreenEvent::CHANGE_SCREEN, &AttemptTest::onScreen);
    }
    // The listeners call methods of this object, so they must be gone before it is destroyed.
    void TearDown() override { removeCallbacks(); }
    void onEnd(const GameEvent::AttemptEnd& end) { ending += end.endType; }
    void onScreen(const ScreenEvent& event)
    {
        wasMapOpened = wasMapOpened || event.screenName == ScreensMap::MAP_SCREEN;
    }
    void onHelperUsed(const HelperEvent& event) { usedBoosters.push_back(event.helper); }

    /// Starts an attempt. The player has won all previous levels and the first `chests` chests of this one.
    void startAttempt(int levelNo, int chests = 0)
    {
        // The number of a house, such as 30016, doesn't tell how many levels come before it, so
        // levels 1 to 11 count as won for each house. For level 14, the loop covers 1 to 13.
        // Levels that are already finished are skipped, which keeps the results of attempts that
        // the test has really played.
        const int before = LevelsModel::isPoi(levelNo) ? 12 : levelNo;
        for (int level = 1; level < before; ++level)
            if (!UserModel::current().isLevelFinished(level))
                UserModel::current().saveUserScore(GameModel::END_SUCCESS,
                                                   {.levelNo = level, .score = 900, .stars = 3, .ttf = 60});
        // Begins with the chests that the player already has, so none is added twice. With one
        // chest collected and `chests` at 2, only the chest with index 1 is added, and with
        // `chests` at 0 nothing changes.
        for (int chest = ItemsModel::current().collectedAmountForLevel(levelNo); chest < chests; ++chest)
            ItemsModel::current().addItem(
                LevelsModel::current().getLevel(levelNo)->items.at(static_cast<size_t>(chest)).at(0).text(), 1,
                std::to_string(levelNo));
        SetupMap::FIRST_RUN = false;
        // A failed assertion leaves only this method, and the calling test goes on. The fields are
        // cleared after the level has opened, so that nothing from the previous attempt counts for
        // the new one.
        ASSERT_TRUE(player.openLevel(levelNo));
        ending.clear();
        wasMapOpened = false;
    }
    bool playToMap()
    {
        // The flag is set by the request to change the screen, so this returns when the map is
        // asked for. Tests that need the finished map must play some more time.
        return player.playUntil([this] { return wasMapOpened; });
    }
    /// Declines the offer to continue, and confirms it.
    bool declineOffer()
    {
        // The first tap closes the offer and brings up a confirmation, which gets a second to
        // appear. If there was no offer, the second tap is skipped and the result is false.
        const bool wasOpen = run->tap("closeButton");
        run->play(1);
        return wasOpen && run->tap("exitButton");
    }
    static bool isOfferOpen() { return PopUpManager::current().getPanel<BuyHelperAlert>(); }
    static int lives() { return LivesModel::current().fullLives(); }
    static int coins() { return UserModel::current().coins(); }

    void useBooster(const char* name)
    {
        // The tap only starts the booster. A bomb is merely armed by it and needs another tap on a
        // tile.
        player.tap(LevelPlayer::gameScreen().helpersBar()->getHelperAsTutorialBubble(name).center());
    }
    /// Restarts the game and checks that nothing was lost on the device or on the server.
    void expectSameAfterRestart()
    {
        // The three seconds let the last reports reach the server before its record is read. After
        // the restart, both the server's record and the data on the device must match that
        // reading, so a reward that is lost or given twice at the start shows up as a difference.
        run->play(3);
        const Value reported = storedRecord();
        GameTest::start();
        EXPECT_EQ(summarize(storedRecord()), summarize(reported));
        EXPECT_EQ(deviceSummary(), summarize(reported));
    }
};

TEST_F(AttemptTest, a_level_can_be_won_for_each_of_its_three_chests)
{
    constexpr int LEVEL = 12;
    for (int chest = 0; chest < 3; ++chest) {
        SCOPED_TRACE(chest);
        startAttempt(LEVEL);
        EXPECT_EQ(GameModel::current().tasks.begin()->first, TasksSystem::ORDER_BY_CHESTS[static_cast<size_t>(chest)]);
        // The lives are read after the start of the attempt, when its life has already been taken,
        // so a victory shows as one more. Tests that expect `before - 1` read them before the
        // start.
        const int before = lives();
        ASSERT_TRUE(player.winLevel());
        EXPECT_EQ(ending, GameModel::END_SUCCESS);
        EXPECT_EQ(lives(), before + 1) << "a victory returns the life that the attempt has cost";
        EXPECT_GT(GameModel::current().lastResult.totalAwardCoinsNo, 0);
        EXPECT_EQ(ItemsModel::current().collectedAmountForLevel(LEVEL), chest + 1);
    }
    expectSameAfterRestart();
}

TEST_F(AttemptTest, a_level_begins_the_same_after_another_victory)
{
    // Opens level 12 and lists what is on its screen. It is called before and after a victory in
    // level 11, so anything that the victory leaves behind appears as a difference between the two
    // lists.
    const auto contentsAtStart = [this] {
        startAttempt(12);
        return ScreenContents::find(LevelPlayer::gameScreen());
    };
    const ScreenContents::List first = contentsAtStart();
    startAttempt(11);
    ASSERT_TRUE(player.winLevel());
    EXPECT_EQ(contentsAtStart(), first);
}

TEST_F(AttemptTest, a_house_is_won_after_all_its_stages)
{
    startAttempt(HOUSE);
    ASSERT_TRUE(player.winLevel());
    EXPECT_EQ(ending, GameModel::END_SUCCESS);
    // Stages are counted from zero, so 1 is the second and last stage of this house.
    EXPECT_EQ(GameModel::current().poiStage, 1);
    EXPECT_EQ(GameModel::current().tilesLeft(), 0);
    expectSameAfterRestart();
}

TEST_F(AttemptTest, after_a_timeout_the_player_can_buy_time_or_lose_a_life)
{
    const int before = lives();
    // One chest is already won here. The check below makes sure that this attempt has a time
    // limit, since otherwise no timeout could bring up the offer.
    startAttempt(12, 1);
    EXPECT_FALSE(GameModel::current().isInfinityTime());
    const int coinsBefore = coins(), price = HelpersModel::current().getHelper(HelpersModel::EXTRA_TIME)->cost;
    ASSERT_TRUE(player.playUntil(isOfferOpen, 1200));
    EXPECT_EQ(GameModel::current().timeLeft(), 0);
    run->play(1);
    ASSERT_TRUE(run->tap("helperButton"));
    run->play(5);
    EXPECT_EQ(coins(), coinsBefore - price);
    EXPECT_GT(GameModel::current().timeLeft(), 100);
    EXPECT_TRUE(player.followSolution()) << "the level continues";
    EXPECT_EQ(ending, "");

    // Without further matches, the bought time runs out too. The player now declines, and both
    // timeouts together must cost one life and one purchase.
    ASSERT_TRUE(player.playUntil(isOfferOpen, 300));
    run->play(1);
    ASSERT_TRUE(declineOffer());
    ASSERT_TRUE(playToMap());
    EXPECT_EQ(ending, GameModel::END_TIMEOUT);
    EXPECT_EQ(lives(), before - 1);
    EXPECT_EQ(coins(), coinsBefore - price);
    expectSameAfterRestart();
}

TEST_F(AttemptTest, hints_return_after_the_player_has_bought_time)
{
    const auto isPairHinted = [] { return std::ranges::any_of(LevelPlayer::board()->allTiles(), &Tile::isHinted); };
    startAttempt(4, 1);
    ASSERT_TRUE(player.playUntil(isPairHinted)) << "new players get hints without a booster";
    ASSERT_TRUE(player.playUntil(isOfferOpen, 1200));
    run->play(1);
    ASSERT_TRUE(run->tap("helperButton"));
    run->play(5);
    // A match removes the hint that may be left from before the purchase. The hint that is awaited
    // at the end must therefore be a new one, given during the bought time.
    ASSERT_TRUE(player.followSolution());
    run->play(1);
    EXPECT_FALSE(isPairHinted());
    EXPECT_TRUE(player.playUntil(isPairHinted));
}

/// Tiles that were removed by a bomb give no points, so the score can be below the first star.
TEST_F(AttemptTest, a_victory_with_bombs_and_a_low_score_has_a_star)
{
    constexpr int HOUSE_NUMBER = 30004, BOMBS = 4;
    // Starting level 30 marks levels 1 to 29 as won. Starting the house alone would only cover
    // levels 1 to 11.
    startAttempt(30); // at this level, the player has all boosters
    HelpersModel::current().addHelpers(HelpersModel::BOMB, BOMBS);
    startAttempt(HOUSE_NUMBER);
    for (int i = 0; i < BOMBS; ++i) {
        // Counts the tiles that a bomb on this tile would remove, or 0 if the tile can't be tapped
        // or hit. The bomb goes to the tile with the highest count, so that as many tiles as
        // possible give no points and the score stays below the first star.
        const auto affectedTiles = [](const Ref<Tile>& tile) {
            const bool canBeHit = tile->selectable() && BoardUtils::canBombRemove(*tile);
            return canBeHit ? BoardUtils::current().getBombTiles(*tile).size() : 0;
        };
        useBooster(HelpersModel::BOMB);
        run->play(2);
        const Ref<Tile> tile = *std::ranges::max_element(LevelPlayer::board()->allTiles(), {}, affectedTiles);
        player.tap(*tile);
        run->play(2);
    }
    ASSERT_TRUE(player.winLevel());
    EXPECT_EQ(ending, GameModel::END_SUCCESS);
    EXPECT_LT(GameModel::current().score, LevelsModel::current().getLevelThreshold(1, HOUSE_NUMBER));
    EXPECT_EQ(UserModel::current().getLevelStars(HOUSE_NUMBER), 1);
    expectSameAfterRestart();
}

/// Earlier versions of the game reported some victories without a star.
TEST_F(AttemptTest, victories_without_a_star_get_one_at_the_next_start)
{
    constexpr int LEVEL = 5, HOUSE_LEVEL = 30001;
    startAttempt(LEVEL);
    UserModel& user = UserModel::current();
    for (const int level : {LEVEL, HOUSE_LEVEL}) {
        // Builds a result that is won and has points but no stars, and reports the same to the
        // server. So neither the device nor the server knows a star, and the next start can't
        // simply copy one from the other.
        LevelResultVO& result = user.user()->levels[level];
        result.hasResult = true;
        result.wins = 1;
        result.highScore = 40;
        CallsMap::current().saveUserData({.levelNo = level, .score = 40});
    }
    user.updateSO();
    // Without a star, the level still counts as the next one to play. After the restart below, the
    // next level must be 6.
    EXPECT_EQ(user.nextLevel(), LEVEL);
    run->play(3);
    GameTest::start();
    EXPECT_EQ(UserModel::current().nextLevel(), LEVEL + 1);
    EXPECT_TRUE(UserModel::current().isLevelFinished(HOUSE_LEVEL));
    run->play(3);
    const Value serverData = storedRecord()["userData"];
    for (size_t i = 0; i < serverData["levelNums"].size(); ++i)
        EXPECT_GT(serverData["levelStars"][i].integer(), 0) << serverData["levelNums"][i].text();
    expectSameAfterRestart();
}

/// `takePair` takes any pair, so that there are no more pairs sooner or later.
TEST_F(AttemptTest, a_board_without_a_free_pair_can_be_shuffled_and_won)
{
    // A board can also be cleared by chance, and then the map opens without an offer. In that case
    // the loop tries the next level, and the limit of 60 keeps it from running forever.
    for (int level = 30; !isOfferOpen(); ++level) {
        ASSERT_LT(level, 60);
        startAttempt(level, 2);
        while (player.takePair())
            ;
        player.playUntil([this] { return wasMapOpened || isOfferOpen(); });
    }
    run->play(1);
    const int coinsBefore = coins();
    ASSERT_TRUE(run->tap("helperButton"));
    EXPECT_LT(coins(), coinsBefore);
    ASSERT_TRUE(player.winLevel());
    EXPECT_EQ(ending, GameModel::END_SUCCESS);
    expectSameAfterRestart();
}

/// No pair is left, but there is time left, and the player owns a shuffle.
TEST_F(AttemptTest, the_game_offers_the_players_own_shuffle_before_it_sells_one)
{
    // Each pass gives the player one shuffle and gets stuck twice. The first offer uses the
    // player's own shuffle and costs nothing, and the second one sells a shuffle. The coins are
    // compared before each tap, so a payment for the first shuffle would be noticed in the second
    // round.
    for (const int level : {12, HOUSE}) {
        SCOPED_TRACE(level);
        HelpersModel::current().addHelpers(HelpersModel::SHUFFLE, 1);
        startAttempt(level, LevelsModel::isPoi(level) ? 0 : 1);
        ASSERT_FALSE(GameModel::current().isInfinityTime());
        const int coinsBefore = coins();
        // `helperButton` buys a shuffle after the player has used his own
        for (const char* button : {"useButton", "helperButton"}) {
            player.followSolution();
            run->play(2);
            // The board is changed directly here, not by a match. The event tells the game that
            // the board is at rest, so that it looks for a free pair and finds none.
            LevelPlayer::leaveNoFreePair();
            Context::dispatcher().send(BoardEvent::BOARD_STABLE);
            ASSERT_TRUE(player.playUntil(isOfferOpen));
            run->play(1);
            EXPECT_EQ(coins(), coinsBefore);
            ASSERT_TRUE(run->tap(button));
            run->play(5);
            EXPECT_TRUE(BoardUtils::current().hasNextMatch());
        }
        EXPECT_LT(coins(), coinsBefore);
        EXPECT_EQ(HelpersModel::current().getAmount(HelpersModel::SHUFFLE), 0);
        ending.clear();
    }
}

/// If the player can't pay and cancels the purchase panel, the offer to continue opens again.
TEST_F(AttemptTest, a_player_without_coins_loses_only_one_life)
{
    for (const bool isTimeout : {false, true})
        for (const bool waits : {false, true}) {
            SCOPED_TRACE(std::string(isTimeout ? "timeout" : "no free pair") + (waits ? ", waits" : ", leaves"));
            LivesModel::current().refillLives();
            const int before = lives();
            startAttempt(30, 2);
            run->play(2);
            // The coins are taken away after the level has opened, so that the player can't pay
            // for the offer at the end of this attempt.
            GameRun::setCoins(0);
            if (!isTimeout) {
                LevelPlayer::leaveNoFreePair();
                Context::dispatcher().send(BoardEvent::BOARD_STABLE);
            }
            ASSERT_TRUE(player.playUntil(isOfferOpen, 1200));
            run->play(1);
            // Opens and cancels the purchase panel twice. Each time exactly one panel may remain,
            // so offers don't pile up, and the 30 seconds of waiting must not end the attempt
            // while the player is thinking about a purchase.
            for (int attempts = 0; attempts < 2; ++attempts) {
                ASSERT_TRUE(run->tap("helperButton"));
                run->play(30);
                ASSERT_TRUE(run->tap("cancelButton"));
                run->play(1);
                ASSERT_TRUE(isOfferOpen());
                EXPECT_EQ(PopUpManager::current().panelsNo(), 1);
                EXPECT_EQ(ending, "");
            }
            // If the player waits, `declineOffer` isn't called, and the offer has to end the
            // attempt by itself within the 60 seconds that follow.
            EXPECT_TRUE(waits || declineOffer());
            ASSERT_TRUE(player.playUntil([this] { return wasMapOpened; }, 60));
            run->play(10);
            EXPECT_EQ(ending, isTimeout ? GameModel::END_TIMEOUT : GameModel::END_MOVESOUT);
            EXPECT_EQ(lives(), before - 1);
            EXPECT_EQ(coins(), 0);
        }
    expectSameAfterRestart();
}

/// Shuffle and undo change which tiles are free, so the hints of the magnifying glass must change.
TEST_F(AttemptTest, the_magnifying_glass_shows_free_pairs_after_an_undo_or_a_shuffle)
{
    // The list holds plain pointers that don't keep the tiles alive, so it is read again before
    // each match instead of being used after tiles have been removed.
    const auto hintedTiles = [] {
        TileGrid::Tiles tiles;
        for (const Ref<Tile>& tile : LevelPlayer::board()->allTiles())
            if (tile->isHinted())
                tiles.push_back(tile.get());
        return tiles;
    };
    for (const char* other : {HelpersModel::UNDO, HelpersModel::SHUFFLE})
        for (int game = 0; game < 4; ++game) {
            SCOPED_TRACE(other + std::to_string(game));
            for (const char* name : {other, HelpersModel::MAG_GLASS})
                HelpersModel::current().addHelpers(name, 1);
            startAttempt(41, 2);
            run->play(2);
            // The four games take 3, 4, 5 and 6 pairs first, so each booster is tried on boards of
            // different sizes. The magnifying glass comes before the other booster, because its
            // hints must already exist when the free tiles change.
            for (int pairs = 0; pairs < 3 + game; ++pairs)
                player.followSolution();
            run->play(2);
            useBooster(HelpersModel::MAG_GLASS);
            run->play(2);
            useBooster(other);
            run->play(6);
            // The glass must still show two matches after the change. Every hinted tile has to be
            // free and match the first one. After the second pair, no hint may be left.
            for (int matches = 0; matches < 2; ++matches) {
                const TileGrid::Tiles tiles = hintedTiles();
                ASSERT_GE(tiles.size(), 2u) << matches;
                for (const ITile* tile : tiles)
                    EXPECT_TRUE(BoardUtils::current().grid().isSelectableTile(*tile) && tile->matches(*tiles.front()));
                for (const size_t tile : {0, 1})
                    player.tap(static_cast<const Tile&>(*tiles[tile]));
                run->play(1);
            }
            EXPECT_TRUE(hintedTiles().empty());
        }
}

/// The player is using his last bomb. The price of the next one must only appear after that.
TEST_F(AttemptTest, an_armed_bomb_shows_no_price)
{
    HelpersModel::current().addHelpers(HelpersModel::BOMB, 1);
    startAttempt(30);
    run->play(2);
    GameRun::command("ad none");
    AdMediationModel::current().init();
    // Looks for the bomb among the children of the booster bar and asks whether its view shows a
    // cost. Other children, such as views that are no boosters, are skipped by the cast.
    const auto hasPrice = [] {
        return std::ranges::any_of(LevelPlayer::gameScreen().helpersBar()->children(),
                                   [](const Ref<DisplayObject>& view) {
                                       const auto* booster = dynamic_cast<const HelperView*>(view.get());
                                       return booster && booster->helper == HelpersModel::BOMB && booster->hasCost();
                                   });
    };
    useBooster(HelpersModel::BOMB);
    run->play(2);
    EXPECT_FALSE(hasPrice());
    player.tap(*LevelPlayer::board()->allTiles().back());
    run->play(2);
    EXPECT_TRUE(hasPrice()) << "the next bomb must be bought";
}

/// The remaining tiles that fly away after a victory must not count as matches.
TEST_F(AttemptTest, the_finish_time_is_estimated_from_the_players_own_matches)
{
    constexpr int LEVEL = 12;
    constexpr double SECONDS_PER_PAIR = 5;
    startAttempt(LEVEL);
    const int pairs = GameModel::current().levelTotalTiles() / 2;
    // Each step thinks for five seconds and then takes a pair, until the task is done or no pair
    // can be taken.
    ASSERT_TRUE(player.playUntil(
        [this] {
            run->play(SECONDS_PER_PAIR);
            return !player.followSolution() || GameModel::current().checkTaskDone(false);
        },
        600));
    EXPECT_GE(GameModel::current().tilesLeft(), 6) << "enough tiles remain after the task is completed";
    ASSERT_TRUE(playToMap());
    // The estimate covers all pairs of the level, although the task was done earlier. The
    // tolerance is one second per pair: with 30 pairs, it would be 150 seconds, give or take 30.
    // Counting the tiles that fly away as very quick matches would make the estimate too short.
    EXPECT_NEAR(UserModel::current().user()->attempt(LEVEL, 0).timeToFinish, pairs * SECONDS_PER_PAIR, pairs);
}

/// The time limit of the next chests depends on the player's speed, and time that is left gives coins. Playing slowly
/// on purpose must not pay off.
TEST_F(AttemptTest, playing_slowly_does_not_give_more_coins_per_minute)
{
    // Wins the three chests of a level and adds up the coins and the thinking time, without the
    // animations. Only the first chest is played with the given pause, because its speed
    // influences the time limits of the next two, which are played with 5 seconds per pair.
    const auto playThreeChests = [this](int level, double pause) {
        int coins = 0;
        double seconds = 0;
        for (int chest = 0; chest < 3; ++chest) {
            startAttempt(level);
            const double secondsPerPair = chest == 0 ? pause : 5;
            while (player.followSolution()) {
                run->play(secondsPerPair);
                seconds += secondsPerPair;
            }
            EXPECT_TRUE(playToMap());
            coins += GameModel::current().lastResult.totalAwardCoinsNo;
        }
        return std::pair(coins, seconds);
    };
    const auto [usualCoins, usualSeconds] = playThreeChests(12, 5);
    const auto [slowCoins, slowSeconds] = playThreeChests(13, 60);
    // Compares the coins for each additional second of waiting with the coins for each second of
    // usual play. If the usual run gave 300 coins in 600 seconds, 1000 more seconds would have to
    // give fewer than 500 more coins. The slow run uses level 13, because the chests of level 12
    // are already won.
    EXPECT_LT((slowCoins - usualCoins) / (slowSeconds - usualSeconds), usualCoins / usualSeconds)
        << "playing more levels must give more coins than waiting";
}

TEST_F(AttemptTest, an_armed_bomb_stays_armed_when_the_player_buys_time)
{
    HelpersModel::current().addHelpers(HelpersModel::BOMB, 2);
    startAttempt(30, 1);
    // The bomb is armed and not used until the time is up. After the purchase, the next tap must
    // put it on the tile instead of selecting the tile.
    useBooster(HelpersModel::BOMB);
    ASSERT_TRUE(player.playUntil(isOfferOpen, 1200));
    run->play(1);
    ASSERT_TRUE(run->tap("helperButton"));
    run->play(6);
    const Ref<Tile> tile = LevelPlayer::board()->allTiles().front();
    player.tap(*tile);
    EXPECT_TRUE(tile->isHelper());

    // The second bomb is armed when the attempt is lost. Of the two bombs one was used, so one
    // must be in the stock at the end.
    useBooster(HelpersModel::BOMB);
    ASSERT_TRUE(player.playUntil(isOfferOpen, 1200));
    run->play(1);
    ASSERT_TRUE(declineOffer());
    ASSERT_TRUE(playToMap());
    EXPECT_EQ(HelpersModel::current().getAmount(HelpersModel::BOMB), 1) << "an unused bomb returns to the stock";
    expectSameAfterRestart();
}

TEST_F(AttemptTest, every_booster_works_once_for_each_use)
{
    // Undo comes first, while the two pairs taken below are still the latest actions and can be
    // restored.
    const std::vector<std::string> boosters{HelpersModel::UNDO, HelpersModel::MAG_GLASS, HelpersModel::LAMP,
                                            HelpersModel::BOMB, HelpersModel::SHUFFLE};
    for (const std::string& name : boosters)
        HelpersModel::current().addHelpers(name, 2);
    startAttempt(41, 2);
    run->play(2);
    player.followSolution();
    player.followSolution();
    run->play(2);
    const int tiles = GameModel::current().tilesLeft(), coinsBefore = coins();
    for (const std::string& name : boosters) {
        SCOPED_TRACE(name);
        // The list is cleared for each booster, so a use can't be counted for the next one. The
        // stock must fall from 2 to 1, which shows that a single tap doesn't use up both.
        usedBoosters.clear();
        useBooster(name.c_str());
        run->play(3);
        if (name == HelpersModel::BOMB) // the bomb needs a tile
            player.tap(static_cast<const Tile&>(*LevelPlayer::board()->boardUtils().getSelectablePairs().at(0)[0]));
        run->play(10);
        EXPECT_GE(std::ranges::count(usedBoosters, name), 1);
        EXPECT_EQ(HelpersModel::current().getAmount(name), 1);
    }
    EXPECT_EQ(GameModel::current().tilesLeft(), tiles + 2) << "undo has restored a pair";
    EXPECT_EQ(coins(), coinsBefore);
    ASSERT_TRUE(player.winLevel());
    EXPECT_EQ(ending, GameModel::END_SUCCESS);
    expectSameAfterRestart();
}

struct Pause {
    double secondsBefore; // seconds between the last tap and the pause
    bool isPhoneCall;
};

/// The player opens the settings or gets a phone call shortly after an action has ended on the board.
struct PauseTest : AttemptTest, testing::WithParamInterface<Pause> {
    /// Pauses the level for a minute and checks that nothing happens in it.
    void pause()
    {
        run->play(GetParam().secondsBefore);
        // Both ways must lead to open settings. After a phone call they open by themselves when
        // the player returns, even after 200 seconds away, and otherwise the test taps the button.
        if (GetParam().isPhoneCall) {
            GameRun::command("leave");
            run->play(200);
            GameRun::command("return");
        } else
            run->tap("settingsButton");
        run->play(1);
        // The values are read one second after the settings were opened, so the checks below cover
        // the following minute alone. No panel may open in it, no tile may disappear, and the
        // clock must stand still.
        const int seconds = GameModel::current().timeLeft(), tiles = GameModel::current().tilesLeft();
        EXPECT_TRUE(GameRun::isOnScreen("exitButton"));
        run->play(60);
        EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
        EXPECT_EQ(GameModel::current().timeLeft(), seconds);
        EXPECT_EQ(GameModel::current().tilesLeft(), tiles);
        EXPECT_EQ(ending, "");
    }
    void resume()
    {
        ASSERT_TRUE(run->tap("settingsButton"));
        run->play(1);
    }
    // Returns 0 also if there is no board, so that loops can call it before the first level and
    // between two stages.
    static int tilesOnBoard() { return BoardUtils::exists() ? BoardUtils::current().tilesLeft() : 0; }
};

TEST_P(PauseTest, delays_the_offer_of_a_shuffle)
{
    // Continues with the next level while the random pairs have cleared the whole board. At the
    // end, some tiles are left without a free pair, and the pause begins before the shuffle is
    // offered.
    for (int level = 30; tilesOnBoard() == 0; ++level) {
        ASSERT_LT(level, 60);
        startAttempt(level, 2);
        while (player.takePair())
            ;
    }
    pause();
    EXPECT_FALSE(isOfferOpen());
    resume();
    EXPECT_TRUE(player.playUntil(isOfferOpen, 3));
}

TEST_P(PauseTest, delays_the_next_stage_of_a_house)
{
    startAttempt(HOUSE);
    // Clears the first stage, so the pause falls between its last pair and the next stage.
    // Afterwards the second stage must appear and be playable as usual.
    while (tilesOnBoard() > 0)
        ASSERT_TRUE(player.followSolution());
    pause();
    resume();
    ASSERT_TRUE(player.winLevel());
    EXPECT_EQ(ending, GameModel::END_SUCCESS);
    EXPECT_EQ(GameModel::current().tilesLeft(), 0);
}

TEST_P(PauseTest, delays_the_flowers_but_keeps_the_victory)
{
    for (const bool isLeft : {false, true}) {
        // The first pass resumes level 12. The second one leaves level 13 through the settings
        // after its task is done, which must still count as a victory and not as a lost attempt.
        startAttempt(12 + isLeft);
        while (!GameModel::current().checkTaskDone(false))
            ASSERT_TRUE(player.followSolution());
        pause();
        if (isLeft) {
            run->tap("exitButton");
            run->play(0.5);
            EXPECT_TRUE(run->tap("exitButton")) << "the button of the alert that asks for a confirmation";
        } else
            resume();
        ASSERT_TRUE(playToMap());
        EXPECT_EQ(ending, GameModel::END_SUCCESS);
        EXPECT_TRUE(UserModel::current().isLevelFinished(12 + isLeft));
    }
    expectSameAfterRestart();
}

/// Checks pauses before the first tap and while a booster is in use.
TEST_P(PauseTest, costs_no_time)
{
    startAttempt(41, 2);
    const int seconds = GameModel::current().timeLeft();
    pause();
    // Only the moments before the settings open may count. So at most two seconds may be missing,
    // although the pause lasts a minute and a phone call adds 200 seconds.
    EXPECT_GE(GameModel::current().timeLeft(), seconds - 2);
    resume();
    HelpersModel::current().addHelpers(HelpersModel::SHUFFLE, 1);
    useBooster(HelpersModel::SHUFFLE);
    // The pause begins while the shuffle is still at work. Afterwards it must have been used
    // exactly once and have left a board with a free pair.
    pause();
    resume();
    run->play(5);
    EXPECT_EQ(std::ranges::count(usedBoosters, HelpersModel::SHUFFLE), 1);
    EXPECT_TRUE(player.takePair());
}

// Each of the four tests runs with each of these four pauses, so there are 16 runs. Phone calls
// and the settings alternate, at moments from 0.05 to 1.2 seconds after the last tap.
INSTANTIATE_TEST_SUITE_P(After, PauseTest,
                         testing::Values(Pause{0.05, true}, Pause{0.3, false}, Pause{0.6, true}, Pause{1.2, false}));

/// A stage that was cleared in time is won, even if the animation of its last tiles ends after the time limit.
TEST_F(AttemptTest, the_time_stops_when_no_tile_is_left)
{
    startAttempt(HOUSE);
    // Leaves one pair, which is taken in the last second of the time limit.
    while (BoardUtils::current().tilesLeft() > 2)
        ASSERT_TRUE(player.followSolution());
    int ticks = 0;
    SoundsManager::current().onPlay = [&ticks](const std::string& id, const auto&) { ticks += id == "second"; };
    ASSERT_TRUE(player.playUntil([] { return GameModel::current().timeLeft() == 1; }, 1200));
    EXPECT_EQ(ticks, 10) << "each of the last seconds has a sound";
    // The callback refers to the local counter, so it is removed as soon as the sounds have been
    // counted.
    SoundsManager::current().onPlay = {};
    // The last pair is taken with about 0.6 seconds left, so its animation lasts longer than the
    // time limit. Eight seconds later the attempt must still be running, now in the second stage.
    run->play(0.4);
    ASSERT_TRUE(player.followSolution());
    run->play(8);
    EXPECT_EQ(ending, "");
    EXPECT_EQ(GameModel::current().poiStage, 1);
    // The clock must run again in the second stage. Nobody plays there, so the offer has to appear
    // soon, with tiles left on the board.
    ASSERT_TRUE(player.playUntil(isOfferOpen, 30));
    EXPECT_GT(GameModel::current().tilesLeft(), 0);
}

TEST_F(AttemptTest, flying_seconds_disappear_when_the_level_ends)
{
    startAttempt(12, 2);
    // Sends the event for extra time with the first tile as its origin, instead of playing until
    // such a tile is matched. The level ends 0.2 seconds later, while the seconds are still
    // flying, and the screen is then checked every tenth of a second for two seconds.
    Context::dispatcher().send(GameEvent::CHECK_EXTRA_TIME,
                               {.seconds = 15, .tiles = {LevelPlayer::board()->allTiles().front().get()}});
    run->play(0.2);
    GameModel::current().endGame(GameModel::END_EXIT);
    for (int moment = 0; moment < 20; ++moment) {
        run->play(0.1);
        EXPECT_EQ(CurtainFaults::find(), std::vector<std::string>());
    }
}

TEST_F(AttemptTest, the_clock_booster_works_while_a_bomb_is_armed)
{
    startAttempt(12, 2);
    ASSERT_TRUE(player.playUntil([] { return GameModel::current().timeLeft() == 20; }, 1200));
    run->play(1);
    for (const char* booster : {HelpersModel::BOMB, HelpersModel::CLOCK})
        HelpersModel::current().awardHelper(booster, 1);
    // The bomb is armed first, and the tap on the clock comes after it. The clock must add its
    // time at once and leave the bomb armed, although the bomb is waiting for a tile.
    HelpersModel::current().useHelper(HelpersModel::BOMB);
    run->play(1);
    player.tap(LevelPlayer::gameScreen().getHelperAsTutorialBubble(HelpersModel::CLOCK).bounds.center());
    run->play(2);
    EXPECT_GT(GameModel::current().timeLeft(), 100);
    EXPECT_TRUE(LevelPlayer::board()->helpers().isBombArmed());
}

TEST_F(AttemptTest, extra_time_counts_before_its_animation_has_ended)
{
    startAttempt(12, 2);
    // Leaves one pair, so that the level can be won with a single match while the clock booster is
    // still adding its time.
    while (GameModel::current().tilesLeft() > 2)
        ASSERT_TRUE(player.followSolution());
    ASSERT_TRUE(player.playUntil([] { return GameModel::current().timeLeft() == 20; }, 1200));
    run->play(1); // until the button of the clock booster has appeared
    HelpersModel::current().awardHelper(HelpersModel::CLOCK, 1);
    player.tap(LevelPlayer::gameScreen().getHelperAsTutorialBubble(HelpersModel::CLOCK).bounds.center());
    run->play(0.7);
    ASSERT_TRUE(player.playUntil( // taps are ignored while the booster starts
        [this] { return GameModel::current().tilesLeft() == 0 || !player.followSolution(); }, 2));
    // There were about 19 seconds left before the booster, so a value above 130 proves that the
    // new seconds already count. They must also raise the total award above the basic one.
    EXPECT_GT(GameModel::current().timeLeft(), 130);
    ASSERT_TRUE(playToMap());
    EXPECT_EQ(ending, GameModel::END_SUCCESS);
    EXPECT_GT(GameModel::current().lastResult.totalAwardCoinsNo, GameModel::current().lastResult.awardCoinsNo);
}

TEST_F(AttemptTest, the_coins_for_a_house_without_a_time_limit_are_counted_from_the_first_coin)
{
    constexpr int FIRST_HOUSE = 30001;
    // The subscription and the item together give an attempt without a time limit, which is
    // asserted after the start, since the sums below depend on it.
    SubscriptionModel::current().setActive(Value::record({{"expire", 100'000}, {"cooldown", 100'000}}));
    ItemsModel::current().addItem(ItemsModel::INFINITY_TIME, 1, "1");
    startAttempt(FIRST_HOUSE);
    ASSERT_TRUE(GameModel::current().isInfinityTime());
    std::vector<std::string> sums;
    // Notes the text of the sum at each step while it is on the screen. That makes the first value
    // visible to the test, even if it is shown for one step only.
    player.onStep = [&sums](double) {
        if (const auto* sum = dynamic_cast<const TextField*>(GameRun::find(Context::stage(), "txtAwardCoins")))
            sums.push_back(sum->text());
    };
    ASSERT_TRUE(player.winLevel());
    ASSERT_FALSE(sums.empty());
    EXPECT_NE(sums.front(), "+0 x2 coins");
    EXPECT_EQ(sums.back(), "+60 x2 coins") << "the amount that the player gets";
}

TEST_F(AttemptTest, undo_also_changes_the_progress_bar_of_a_house)
{
    startAttempt(30); // at this level, the player has all boosters
    HelpersModel::current().addHelpers(HelpersModel::UNDO, 1);
    startAttempt(HOUSE);
    const auto& bar = dynamic_cast<const LinearProgress&>(*GameRun::find(Context::stage(), "wayThroughHouse"));
    // Holds the progress before the latest pair. After the loop it is the value after 11 of the 12
    // pairs, and undoing the last pair must bring the bar back to exactly this value.
    double before = 0;
    for (int pair = 0; pair < 12; ++pair) {
        before = bar.value();
        ASSERT_TRUE(player.followSolution());
        run->play(2);
        EXPECT_GT(bar.value(), before) << pair;
    }
    useBooster(HelpersModel::UNDO);
    run->play(4);
    EXPECT_EQ(std::ranges::count(usedBoosters, HelpersModel::UNDO), 1);
    EXPECT_EQ(bar.value(), before);
}

/// Compares the numbers that appear on the board with the score. There are two numbers for a pair, and one for each
/// remaining tile.
TEST_F(AttemptTest, the_numbers_on_the_board_add_up_to_the_score)
{
    startAttempt(12);
    int points = 0, shownPoints = 0;
    // A score without positions has no place on the board and therefore no number there, so it is
    // left out of the sum.
    Context::dispatcher().addListener<ScoreEvent::Score>(
        ScoreEvent::SCORE_UPDATE, *this,
        [&points](const ScoreEvent::Score& score) { points += score.pos.empty() ? 0 : score.score; });
    // Each view is kept in this list so that its number is counted once, although it is seen in
    // many steps. The references also keep removed views alive. Otherwise a new text could get the
    // address of an old one and would be taken for known.
    std::vector<Ref<DisplayObject>> knownViews;
    player.onStep = [&](double) {
        const Game* game = LevelPlayer::gameScreen().getGame();
        for (const Ref<DisplayObject>& view : game ? game->children() : std::vector<Ref<DisplayObject>>())
            if (const auto* text = dynamic_cast<const TextField*>(view.get());
                text && std::ranges::find(knownViews, view) == knownViews.end()) {
                knownViews.push_back(view);
                shownPoints += std::atoi(text->text().c_str());
            }
    };
    ASSERT_TRUE(player.winLevel());
    // Makes sure that tiles were left at the victory. Without them, the comparison would only
    // cover the numbers of pairs.
    EXPECT_GT(GameModel::current().finishedLevelTiles, 0);
    EXPECT_EQ(shownPoints, points);
}

TEST_F(AttemptTest, the_points_of_a_pair_appear_on_the_board)
{
    startAttempt(2);
    for (const char* pair : {"first", "second"}) {
        ASSERT_TRUE(player.followSolution());
        run->play(0.4);
        // The number is expected as the last child of the game. The two seconds after it separate
        // the pairs, so that the second check sees the number of the second pair.
        EXPECT_TRUE(dynamic_cast<const TextField*>(LevelPlayer::gameScreen().getGame()->children().back().get()))
            << pair;
        run->play(2);
    }
}

TEST_F(AttemptTest, the_price_of_the_clock_rises_and_the_level_pauses_during_the_purchase)
{
    startAttempt(12, 2);
    // Both purchases happen in the same attempt: the first clock costs 40 coins and the second one
    // 50. In between, the test waits until the time has fallen to 20 seconds again.
    for (const int price : {40, 50}) {
        SCOPED_TRACE(price);
        ASSERT_TRUE(player.playUntil([] { return GameModel::current().timeLeft() == 20; }, 1200));
        run->play(0.9); // until the button of the clock booster has appeared
        const int before = coins(), seconds = GameModel::current().timeLeft();
        player.tap(LevelPlayer::gameScreen().getHelperAsTutorialBubble(HelpersModel::CLOCK).bounds.center());
        // The purchase panel stays open for ten seconds. During this time no coins may be taken,
        // and at most one second of the level may pass.
        run->play(10);
        EXPECT_EQ(coins(), before);
        EXPECT_GE(GameModel::current().timeLeft(), seconds - 1);
        ASSERT_TRUE(run->tap("purchaseButton"));
        run->play(3);
        EXPECT_EQ(coins(), before - price);
        EXPECT_GT(GameModel::current().timeLeft(), 120);
    }
}

/// Undo restores two tiles with extra time. Their seconds are subtracted, since the player can collect them again.
TEST_F(AttemptTest, undo_subtracts_the_extra_time_of_restored_tiles)
{
    Context::config().set("SHOW_TESTING_MODE_TEXT", true);
    startAttempt(12, 1);
    // Finds the label in the text of the time system and reads the number that follows it.
    // `std::stoi` stops at the first character that isn't part of the number.
    const auto progress = [] {
        const std::string text = LevelPlayer::board()->time().traceInfo(), name = "Player Progress Time : ";
        return std::stoi(text.substr(text.find(name) + name.size()));
    };
    const int before = progress(), seconds = GameModel::current().timeLeft();
    TileGrid::Tiles clocks;
    for (const auto& tile : LevelPlayer::board()->allTiles() | std::views::take(2))
        clocks.push_back(tile.get());
    // The two tiles get extra time and are passed to the undo directly, without having been
    // matched. So the time left must fall by the seconds of both tiles, while the progress of the
    // player stays the same.
    clocks[0]->convertToTimeTile();
    clocks[1]->convertToTimeTile();
    LevelPlayer::board()->time().undo(clocks);
    EXPECT_EQ(GameModel::current().timeLeft(), seconds - 2 * TimeSystem::secondsPerTimeTile());
    EXPECT_EQ(progress(), before);
}

/// The system can kill the game at any moment between the last pair and the map, with or without a connection to the
/// server.
TEST_F(AttemptTest, a_victory_counts_once_even_if_the_game_is_killed)
{
    constexpr int CHESTS = 3, BOMBS = 2;
    std::mt19937 random(1); // other seeds test other moments
    const auto randomElement = [&random](const auto& list) { return list[random() % std::size(list)]; };
    const std::array<std::string, 3> networks{"network on", "network off", "network deaf"};
    // Each moment is stretched by a factor from 1 to 1.9, so 2.0 can become 2.6, and the latest
    // possible moment is 30.4 seconds after the last pair.
    const std::array moments{0.02, 0.1, 0.5, 1.0, 2.0, 4.0, 8.0, 16.0};
    const auto house = [](int poi) { return LevelsModel::current().getPoiLevels(poi, 1)->number; };
    HelpersModel::current().addHelpers(HelpersModel::BOMB, BOMBS);
    // Level 12 is won four times: once for each of its three chests and once without a new one.
    // The last house also comes twice, so that a repeated victory must not give another key.
    for (const int level : {12, 12, 12, 12, 13, 14, 15, house(1), house(2), house(3), house(4), house(4)}) {
        const double moment = randomElement(moments) * (1 + static_cast<double>(random() % 10) / 10);
        const std::string networkBefore = randomElement(networks), networkAfter = randomElement(networks);
        const bool isLeft = random() % 4 == 0;
        SCOPED_TRACE(std::to_string(level) + ", killed after " + std::to_string(moment) + " s, " + networkBefore +
                     ", " + networkAfter + (isLeft ? ", left" : ""));
        startAttempt(level);
        const bool isHouse = LevelsModel::isPoi(level);
        // The prize of a house is a key, and that of a level is a chest. The model is looked up at
        // each call, so this also works after the game has been replaced.
        const auto prizes = [&] {
            const ItemsModel& items = ItemsModel::current();
            return isHouse ? items.getAmount(ItemsModel::KEY) : items.collectedAmountForLevel(level);
        };
        // These values are read after the start of the attempt, when its life is already gone, so
        // the victory must later show one life more.
        const int coinsBefore = coins(), livesBefore = lives(), prizesBefore = prizes(),
                  starsBefore = UserModel::current().getLevelStars(level);
        const bool isNew = isHouse ? starsBefore == 0 : prizesBefore < CHESTS;
        // whether the finish time is stored for the time limit of later attempts
        const bool isTimeStored = isHouse || prizesBefore < CHESTS - 1;
        const int stage = isHouse ? 0 : prizesBefore;

        ASSERT_TRUE(player.playUntil(
            [this] {
                const GameModel& game = GameModel::current();
                // Taps only while the level is being played and its playground accepts touches.
                // The loop ends with the match that completes the task or clears the last tile.
                if (game.playing && LevelPlayer::gameScreen().playground().isTouchable())
                    player.followSolution();
                return game.tilesLeft() == 0 || game.checkTaskDone(false);
            },
            600));
        GameRun::command(networkBefore);
        // Stops at the chosen moment, or earlier if the map opens. The result doesn't matter,
        // because both are valid moments for killing the game.
        player.playUntil([this] { return wasMapOpened; }, moment);
        if (isLeft)
            GameModel::current().endGame(GameModel::END_EXIT);
        // Calculates the coins from the result before the game is killed. If the victory is
        // counted only after a restart, the listeners report an end, and the amount is calculated
        // again from that result.
        int coinsWon = victoryCoins(level, starsBefore);
        // a second restart must not give the rewards again
        for (const std::string& network : {networkAfter, networks[0]}) {
            ending.clear();
            kill();
            run = std::make_unique<GameRun>(server.address(), folder);
            GameRun::command(network);
            // The game gets one short step before the listeners are registered, and ten seconds
            // after that. A victory that it counts after the start is then recorded in `ending`.
            run->play(0.02);
            listenToGame();
            run->play(10);
            if (!ending.empty()) // the game has counted the victory after this start
                coinsWon = victoryCoins(level, starsBefore);
            EXPECT_EQ(coins(), coinsBefore + coinsWon);
            EXPECT_EQ(lives(), livesBefore + 1);
            EXPECT_EQ(prizes(), prizesBefore + isNew);
            EXPECT_EQ(HelpersModel::current().getAmount(HelpersModel::BOMB), BOMBS);
            EXPECT_TRUE(UserModel::current().isLevelFinished(level));
            if (isTimeStored)
                EXPECT_GT(UserModel::current().user()->attempt(level, stage).timeToFinish, 0);
        }
    }
    expectSameAfterRestart();
}

/// On a slow device, writing the file takes as long as several frames, so animations would stutter.
TEST_F(AttemptTest, a_victory_writes_the_stored_data_at_most_once_before_its_end)
{
    const std::filesystem::path store = std::filesystem::path(folder.path()) / SetupMap::STORAGE_NAME;
    for (const int level : {12, 20, HOUSE}) {
        SCOPED_TRACE(level);
        startAttempt(level);
        ASSERT_TRUE(player.playUntil(
            [this] {
                player.followSolution();
                return GameModel::current().tilesLeft() == 0 || GameModel::current().checkTaskDone(false);
            },
            600));
        int writes = 0;
        // `std::exchange` stores the new time of the file in `last` and returns the old one, so
        // the comparison is true if the file was written since the previous frame. The loop ends
        // when the attempt reports its end.
        for (auto last = std::filesystem::last_write_time(store); ending.empty(); run->play(1. / 60))
            writes += std::exchange(last, std::filesystem::last_write_time(store)) != last;
        EXPECT_LE(writes, 1);
        ASSERT_TRUE(playToMap());
    }
}

/// A phone call can interrupt the end of an attempt at any moment.
TEST_F(AttemptTest, an_attempt_ends_correctly_after_a_phone_call)
{
    const auto interrupt = [this] {
        GameRun::command("leave");
        run->play(5);
        GameRun::command("return");
        run->play(1);
        if (GameRun::isOnScreen("exitButton")) // the level was paused automatically, so the test closes the settings
            run->tap("settingsButton");
    };
    // Plays until the task is done, waits for the given moment of the victory, and then receives
    // the call. `lose` does the same after the player has declined the offer at the timeout.
    const auto win = [&](double moment) {
        player.playUntil([this] { return !player.followSolution() || GameModel::current().checkTaskDone(); }, 600);
        run->play(moment);
        interrupt();
    };
    const auto lose = [&](double moment) {
        player.playUntil(isOfferOpen, 1200);
        run->play(1);
        declineOffer();
        run->play(moment);
        interrupt();
    };
    // The moments spread from just after the decision to seven seconds later. Level 13 starts with
    // a chest already won, so that it has a time limit and can be lost by waiting.
    for (const double moment : {0.1, 1.0, 2.5, 4.0, 7.0}) {
        SCOPED_TRACE(moment);
        startAttempt(12, 0);
        win(moment);
        EXPECT_TRUE(playToMap());
        EXPECT_EQ(ending, GameModel::END_SUCCESS);
        startAttempt(13, 1);
        lose(moment);
        EXPECT_TRUE(playToMap());
        EXPECT_EQ(ending, GameModel::END_TIMEOUT);
    }
    expectSameAfterRestart();
}

/// The story opens late if its pictures are loaded late. By then, the player may have started a level.
TEST_F(AttemptTest, a_level_continues_after_a_story)
{
    // The story can be closed by its own panel or together with all other panels. Both ways must
    // end the story state, so that the level can be played on and won.
    const std::function<void()> ends[] = {[] { PopUpManager::current().getPanel("storyPanel")->close(); },
                                          [] { PopUpManager::current().closeAllPanels(); }};
    ProfileModel::current().setStory(1);
    for (const auto& end : ends) {
        startAttempt(4);
        Context::dispatcher().send(OpenPanelEvent::STORY_PANEL, {.initObj = {.fromButton = true}});
        ASSERT_TRUE(player.playUntil([] { return GameModel::current().storyStarted(); }));
        EXPECT_TRUE(GameModel::current().gameStarted()) << "matches while the story opens must count";
        run->play(2);
        end();
        run->play(2);
        EXPECT_FALSE(GameModel::current().storyStarted());
        EXPECT_TRUE(player.winLevel());
        EXPECT_EQ(ending, GameModel::END_SUCCESS);
    }
}

/// During the tutorial, the player can only tap tiles with boosters, on which a bomb can't be used.
TEST_F(AttemptTest, the_tutorial_about_booster_tiles_can_be_completed_while_a_bomb_is_armed)
{
    startAttempt(12);
    run->play(3);
    TutorialsModel::TUTORIALS_ENABLED = true;
    TutorialsModel::current().loadTutorials(
        *Json::read(R"([{"id": "meet_incidental_bomb", "type": "forcedClick", "trigger": ["match", "b"]}])"));
    const Board& board = *LevelPlayer::board();
    // The reference keeps the tile alive after the board has removed it, so that its state can
    // still be checked below.
    const Ref<Tile> tile = static_cast<Tile*>(board.boardUtils().grid().getSelectableTiles().front());
    tile->setHelper(ITile::INCIDENTAL_BOMB);
    // The bomb is armed before the tutorial opens. The tap on the tile must then trigger the
    // booster of the tile itself and complete the tutorial, without spending the armed bomb.
    Context::dispatcher().send(HelperEvent::ACTIVATE_HELPER, {.helper = HelpersModel::BOMB});
    board.tutorials().checkMatchTutorial(true);
    ASSERT_TRUE(player.playUntil([] { return TutorialsModel::isTutorialDisplayed("meet_incidental_bomb"); }));
    player.tap(*tile);
    run->play(1);
    EXPECT_TRUE(tile->removed());
    EXPECT_TRUE(TutorialsModel::hasCompletedTutorial("meet_incidental_bomb"))
        << "a quick tap also completes the tutorial";
    EXPECT_FALSE(TutorialsModel::isTutorialDisplayed());
    EXPECT_TRUE(board.helpers().isBombArmed()) << "the bomb can still be used on another tile";
}

} // namespace
