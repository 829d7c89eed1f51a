// Whole attempts, from the first tap until the screen of the level has gone.
#include "CurtainFaults.h"
#include "LevelPlayer.h"
#include "codec/Json.h"
#include "controller/CallsMap.h"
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
#include "single/GameTest.h"
#include "single/PlayerSum.h"
#include "single/view/game/VictoryCoins.h"
#include "systems/attempt/TimeSystem.h"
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

constexpr int HOUSE = 30016; // of two stages

struct AttemptTest : GameTest, Owner {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    std::string ending; // of an attempt, which must end once
    bool isOver = false;
    std::vector<std::string> used;

    void SetUp() override
    {
        GameTest::SetUp();
        Random::current().seed(1);
        UserModel::current().addCoins(5000);
        watch();
    }
    void watch()
    {
        listen(Context::dispatcher(), GameEvent::END_GAME_CALLED, &AttemptTest::onEnd);
        listen(Context::dispatcher(), HelperEvent::HELPER_USED, &AttemptTest::onHelperUsed);
        listen(Context::dispatcher(), ScreenEvent::CHANGE_SCREEN, &AttemptTest::onScreen);
    }
    void TearDown() override { endOwnership(); }
    void onEnd(const GameEvent::End& end) { ending += end.endType; }
    void onScreen(const ScreenEvent& event) { isOver = isOver || event.screenName == ScreensMap::MAP_SCREEN; }
    void onHelperUsed(const HelperEvent& event) { used.push_back(event.helper); }

    /// For the next chest, by a player who has come so far.
    void begin(int levelNo, int chests = 0)
    {
        const int before = LevelsModel::isPoi(levelNo) ? 12 : levelNo;
        for (int level = 1; level < before; ++level)
            if (!UserModel::current().isLevelFinished(level))
                UserModel::current().saveUserScore(GameModel::END_SUCCESS,
                                                   {.levelNo = level, .score = 900, .stars = 3, .ttf = 60});
        for (int chest = ItemsModel::current().collectedAmountForLevel(levelNo); chest < chests; ++chest)
            ItemsModel::current().addItem(
                LevelsModel::current().getLevel(levelNo)->items.at(static_cast<size_t>(chest)).at(0).text(), 1,
                std::to_string(levelNo));
        SetupMap::FIRST_RUN = false;
        ASSERT_TRUE(player.openLevel(levelNo));
        ending.clear();
        isOver = false;
    }
    bool leaves()
    {
        return player.playUntil([this] { return isOver; });
    }
    /// The offer, and is sure of it.
    bool declines()
    {
        const bool isAsked = run->tap("closeButton");
        run->play(1);
        return isAsked && run->tap("exitButton");
    }
    static bool isOffered() { return PopUpManager::current().getPanel<BuyHelperAlert>(); }
    static int lives() { return LivesModel::current().fullLives(); }
    static int coins() { return UserModel::current().coins(); }

    void useBooster(const char* name)
    {
        player.tap(LevelPlayer::screen().helpersBar()->getHelperAsTutorialBubble(name).center());
    }
    /// The next day nothing is missing, here or there.
    void expectAgreement()
    {
        run->play(3);
        const Value reported = stored();
        GameTest::start();
        EXPECT_EQ(sumUp(stored()), sumUp(reported));
        EXPECT_EQ(onDevice(), sumUp(reported));
    }
};

TEST_F(AttemptTest, a_level_is_won_for_each_of_its_three_chests)
{
    constexpr int LEVEL = 12;
    for (int chest = 0; chest < 3; ++chest) {
        SCOPED_TRACE(chest);
        begin(LEVEL);
        EXPECT_EQ(GameModel::current().tasks.begin()->first, TasksSystem::ORDER_BY_CHESTS[static_cast<size_t>(chest)]);
        const int before = lives();
        ASSERT_TRUE(player.winLevel());
        EXPECT_EQ(ending, GameModel::END_SUCCESS);
        EXPECT_EQ(lives(), before + 1) << "the life comes back";
        EXPECT_GT(GameModel::current().lastEnd.totalAwardCoinsNo, 0);
        EXPECT_EQ(ItemsModel::current().collectedAmountForLevel(LEVEL), chest + 1);
    }
    expectAgreement();
}

TEST_F(AttemptTest, a_house_is_won_over_all_its_stages)
{
    begin(HOUSE);
    ASSERT_TRUE(player.winLevel());
    EXPECT_EQ(ending, GameModel::END_SUCCESS);
    EXPECT_EQ(GameModel::current().poiStage, 1);
    EXPECT_EQ(GameModel::current().tilesLeft(), 0);
    expectAgreement();
}

TEST_F(AttemptTest, who_runs_out_of_time_may_buy_more_and_loses_a_life_in_the_end)
{
    const int before = lives();
    begin(12, 1);
    EXPECT_FALSE(GameModel::current().isInfinityTime());
    const int money = coins(), price = HelpersModel::current().getHelper(HelpersModel::EXTRA_TIME)->cost;
    ASSERT_TRUE(player.playUntil(isOffered, 1200));
    EXPECT_EQ(GameModel::current().timeLeft(), 0);
    run->play(1);
    ASSERT_TRUE(run->tap("helperButton"));
    run->play(5);
    EXPECT_EQ(coins(), money - price);
    EXPECT_GT(GameModel::current().timeLeft(), 100);
    EXPECT_TRUE(player.followWay()) << "the level goes on";
    EXPECT_EQ(ending, "");

    ASSERT_TRUE(player.playUntil(isOffered, 300));
    run->play(1);
    ASSERT_TRUE(declines());
    ASSERT_TRUE(leaves());
    EXPECT_EQ(ending, GameModel::END_TIMEOUT);
    EXPECT_EQ(lives(), before - 1);
    EXPECT_EQ(coins(), money - price);
    expectAgreement();
}

TEST_F(AttemptTest, who_has_bought_more_time_is_helped_again)
{
    const auto isPairLit = [] { return std::ranges::any_of(LevelPlayer::board()->allTiles(), &Tile::isHinted); };
    begin(4, 1);
    ASSERT_TRUE(player.playUntil(isPairLit)) << "a newcomer needs no booster for it";
    ASSERT_TRUE(player.playUntil(isOffered, 1200));
    run->play(1);
    ASSERT_TRUE(run->tap("helperButton"));
    run->play(5);
    ASSERT_TRUE(player.followWay());
    run->play(1);
    EXPECT_FALSE(isPairLit());
    EXPECT_TRUE(player.playUntil(isPairLit));
}

/// Tiles that go alone bring no points.
TEST_F(AttemptTest, a_house_that_was_won_with_bombs_is_won)
{
    constexpr int BOMBED = 30004, BOMBS = 4;
    begin(30); // by then he has all boosters
    HelpersModel::current().addHelpers(HelpersModel::BOMB, BOMBS);
    begin(BOMBED);
    for (int i = 0; i < BOMBS; ++i) {
        const auto hit = [](const Ref<Tile>& tile) {
            const bool isSeen = tile->selectable() && BoardUtils::takesBomb(*tile);
            return isSeen ? BoardUtils::current().getBombTiles(*tile).size() : 0;
        };
        useBooster(HelpersModel::BOMB);
        run->play(2);
        const Ref<Tile> tile = *std::ranges::max_element(LevelPlayer::board()->allTiles(), {}, hit);
        player.tap(*tile);
        run->play(2);
    }
    ASSERT_TRUE(player.winLevel());
    EXPECT_EQ(ending, GameModel::END_SUCCESS);
    EXPECT_LT(GameModel::current().score, LevelsModel::current().getLevelThreshold(1, BOMBED));
    EXPECT_EQ(UserModel::current().getLevelStars(BOMBED), 1);
    expectAgreement();
}

/// Earlier versions reported some without.
TEST_F(AttemptTest, what_was_won_without_a_star_gets_one_at_the_next_start)
{
    constexpr int WON = 5, HOUSE_WON = 30001;
    begin(WON);
    UserModel& user = UserModel::current();
    for (const int level : {WON, HOUSE_WON}) {
        LevelResultVO& result = user.user()->levels[level];
        result.isPlayed = true;
        result.wins = 1;
        result.highScore = 40;
        CallsMap::current().saveUserData({.levelNo = level, .score = 40});
    }
    user.updateSO();
    EXPECT_EQ(user.nextLevel(), WON);
    run->play(3);
    GameTest::start();
    EXPECT_EQ(UserModel::current().nextLevel(), WON + 1);
    EXPECT_TRUE(UserModel::current().isLevelFinished(HOUSE_WON));
    run->play(3);
    const Value told = stored()["userData"];
    for (size_t i = 0; i < told["levelNums"].size(); ++i)
        EXPECT_GT(told["levelStars"][i].whole(), 0) << told["levelNums"][i].text();
    expectAgreement();
}

/// Whoever takes any pair that is there gets stuck sooner or later.
TEST_F(AttemptTest, a_board_without_a_pair_is_shuffled_and_can_be_won)
{
    for (int level = 30; !isOffered(); ++level) {
        ASSERT_LT(level, 60);
        begin(level, 2);
        while (player.takePair())
            ;
        player.playUntil([this] { return isOver || isOffered(); });
    }
    run->play(1);
    const int money = coins();
    ASSERT_TRUE(run->tap("helperButton"));
    EXPECT_LT(coins(), money);
    ASSERT_TRUE(player.winLevel());
    EXPECT_EQ(ending, GameModel::END_SUCCESS);
    expectAgreement();
}

/// He still has time, and a shuffle.
TEST_F(AttemptTest, nobody_is_sold_the_shuffle_that_he_has)
{
    for (const int level : {12, HOUSE}) {
        SCOPED_TRACE(level);
        HelpersModel::current().addHelpers(HelpersModel::SHUFFLE, 1);
        begin(level, LevelsModel::isPoi(level) ? 0 : 1);
        ASSERT_FALSE(GameModel::current().isInfinityTime());
        const int money = coins();
        for (const char* button : {"useButton", "helperButton"}) { // then he has none
            player.followWay();
            run->play(2);
            LevelPlayer::endPairs();
            Context::dispatcher().send(BoardEvent::BOARD_STABLE);
            ASSERT_TRUE(player.playUntil(isOffered));
            run->play(1);
            EXPECT_EQ(coins(), money);
            ASSERT_TRUE(run->tap(button));
            run->play(5);
            EXPECT_TRUE(BoardUtils::current().hasNextMatch());
        }
        EXPECT_LT(coins(), money);
        EXPECT_EQ(HelpersModel::current().getAmount(HelpersModel::SHUFFLE), 0);
        ending.clear();
    }
}

/// "Cancel" leads back to the offer, which then ends the level as ever.
TEST_F(AttemptTest, whoever_has_no_coins_to_go_on_loses_one_life_once)
{
    for (const bool isLate : {false, true})
        for (const bool waits : {false, true}) {
            SCOPED_TRACE(std::string(isLate ? "late" : "stuck") + (waits ? ", waits" : ", leaves"));
            LivesModel::current().refillLives();
            const int before = lives();
            begin(30, 2);
            run->play(2);
            GameRun::setCoins(0);
            if (!isLate) {
                LevelPlayer::endPairs();
                Context::dispatcher().send(BoardEvent::BOARD_STABLE);
            }
            ASSERT_TRUE(player.playUntil(isOffered, 1200));
            run->play(1);
            for (int tries = 0; tries < 2; ++tries) {
                ASSERT_TRUE(run->tap("helperButton"));
                run->play(30);
                ASSERT_TRUE(run->tap("cancelButton"));
                run->play(1);
                ASSERT_TRUE(isOffered());
                EXPECT_EQ(PopUpManager::current().panelsNo(), 1);
                EXPECT_EQ(ending, "");
            }
            EXPECT_TRUE(waits || declines());
            ASSERT_TRUE(player.playUntil([this] { return isOver; }, 60));
            run->play(10);
            EXPECT_EQ(ending, isLate ? GameModel::END_TIMEOUT : GameModel::END_MOVESOUT);
            EXPECT_EQ(lives(), before - 1);
            EXPECT_EQ(coins(), 0);
        }
    expectAgreement();
}

/// A shuffle and an undo change what is free.
TEST_F(AttemptTest, whatever_happens_a_magnifier_shows_what_can_be_taken)
{
    const auto shown = [] {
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
            begin(41, 2);
            run->play(2);
            for (int pairs = 0; pairs < 3 + game; ++pairs)
                player.followWay();
            run->play(2);
            useBooster(HelpersModel::MAG_GLASS);
            run->play(2);
            useBooster(other);
            run->play(6);
            for (int matches = 0; matches < 2; ++matches) {
                const TileGrid::Tiles tiles = shown();
                ASSERT_GE(tiles.size(), 2u) << matches;
                for (const ITile* tile : tiles)
                    EXPECT_TRUE(BoardUtils::current().grid().isSelectableTile(*tile) && tile->matches(*tiles.front()));
                for (const size_t tile : {0, 1})
                    player.tap(static_cast<const Tile&>(*tiles[tile]));
                run->play(1);
            }
            EXPECT_TRUE(shown().empty());
        }
}

/// It was the last one, and would cost coins if there were another.
TEST_F(AttemptTest, a_bomb_in_hand_has_no_price)
{
    HelpersModel::current().addHelpers(HelpersModel::BOMB, 1);
    begin(30);
    run->play(2);
    GameRun::command("ad none");
    AdMediationModel::current().init();
    const auto price = [] {
        return std::ranges::any_of(LevelPlayer::screen().helpersBar()->children(), [](const Ref<DisplayObject>& view) {
            const auto* booster = dynamic_cast<const HelperView*>(view.get());
            return booster && booster->helper == HelpersModel::BOMB && booster->hasCost();
        });
    };
    useBooster(HelpersModel::BOMB);
    run->play(2);
    EXPECT_FALSE(price());
    player.tap(*LevelPlayer::board()->allTiles().back());
    run->play(2);
    EXPECT_TRUE(price()) << "the next one has";
}

/// What flies off the board behind the victory was found by nobody.
TEST_F(AttemptTest, time_is_learnt_from_the_players_own_pairs)
{
    constexpr int LEVEL = 12;
    constexpr double PAUSE = 5;
    begin(LEVEL);
    const int pairs = GameModel::current().levelTotalTiles() / 2;
    ASSERT_TRUE(player.playUntil(
        [this] {
            run->play(PAUSE);
            return !player.followWay() || GameModel::current().checkTaskDone(false);
        },
        600));
    EXPECT_GE(GameModel::current().tilesLeft(), 6) << "they fly away";
    ASSERT_TRUE(leaves());
    EXPECT_NEAR(UserModel::current().user()->attempt(LEVEL, 0).timeToFinish, pairs * PAUSE, pairs);
}

/// Time for the next chests is learnt from him, and what is left of it pays.
TEST_F(AttemptTest, nobody_earns_by_waiting)
{
    const auto earn = [this](int level, double pause) {
        int coins = 0;
        double seconds = 0;
        for (int chest = 0; chest < 3; ++chest) {
            begin(level);
            const double pace = chest == 0 ? pause : 5;
            while (player.followWay()) {
                run->play(pace);
                seconds += pace;
            }
            EXPECT_TRUE(leaves());
            coins += GameModel::current().lastEnd.totalAwardCoinsNo;
        }
        return std::pair(coins, seconds);
    };
    const auto [usual, time] = earn(12, 5);
    const auto [waiting, longer] = earn(13, 60);
    EXPECT_LT((waiting - usual) / (longer - time), usual / time) << "playing on brings more";
}

TEST_F(AttemptTest, a_bomb_waits_while_time_runs_out_and_more_is_bought)
{
    HelpersModel::current().addHelpers(HelpersModel::BOMB, 2);
    begin(30, 1);
    useBooster(HelpersModel::BOMB);
    ASSERT_TRUE(player.playUntil(isOffered, 1200));
    run->play(1);
    ASSERT_TRUE(run->tap("helperButton"));
    run->play(6);
    const Ref<Tile> tile = LevelPlayer::board()->allTiles().front();
    player.tap(*tile);
    EXPECT_TRUE(tile->isHelper());

    useBooster(HelpersModel::BOMB);
    ASSERT_TRUE(player.playUntil(isOffered, 1200));
    run->play(1);
    ASSERT_TRUE(declines());
    ASSERT_TRUE(leaves());
    EXPECT_EQ(HelpersModel::current().getAmount(HelpersModel::BOMB), 1) << "it was never thrown";
    expectAgreement();
}

TEST_F(AttemptTest, every_booster_does_its_work_once)
{
    const std::vector<std::string> all{HelpersModel::UNDO, HelpersModel::MAG_GLASS, HelpersModel::LAMP,
                                       HelpersModel::BOMB, HelpersModel::SHUFFLE};
    for (const std::string& name : all)
        HelpersModel::current().addHelpers(name, 2);
    begin(41, 2);
    run->play(2);
    player.followWay();
    player.followWay();
    run->play(2);
    const int tiles = GameModel::current().tilesLeft(), money = coins();
    for (const std::string& name : all) {
        SCOPED_TRACE(name);
        used.clear();
        useBooster(name.c_str());
        run->play(3);
        if (name == HelpersModel::BOMB) // is thrown at a tile
            player.tap(static_cast<const Tile&>(*LevelPlayer::board()->boardUtils().getSelectablePairs().at(0)[0]));
        run->play(10);
        EXPECT_GE(std::ranges::count(used, name), 1);
        EXPECT_EQ(HelpersModel::current().getAmount(name), 1);
    }
    EXPECT_EQ(GameModel::current().tilesLeft(), tiles + 2) << "the undone pair";
    EXPECT_EQ(coins(), money);
    ASSERT_TRUE(player.winLevel());
    EXPECT_EQ(ending, GameModel::END_SUCCESS);
    expectAgreement();
}

struct Pause {
    double after; // seconds
    bool isCall;
};

/// Somebody who pauses, or takes a call, after this or that has come to an end on the board.
struct PauseTest : AttemptTest, testing::WithParamInterface<Pause> {
    /// And goes away for a while.
    void pause()
    {
        run->play(GetParam().after);
        if (GetParam().isCall) {
            GameRun::command("leave");
            run->play(200);
            GameRun::command("return");
        } else
            run->tap("settingsButton");
        run->play(1);
        const int seconds = GameModel::current().timeLeft(), tiles = GameModel::current().tilesLeft();
        EXPECT_TRUE(GameRun::sees("exitButton"));
        run->play(60);
        EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
        EXPECT_EQ(GameModel::current().timeLeft(), seconds);
        EXPECT_EQ(GameModel::current().tilesLeft(), tiles);
        EXPECT_EQ(ending, "");
    }
    void goOn()
    {
        ASSERT_TRUE(run->tap("settingsButton"));
        run->play(1);
    }
    static int tilesOfStage() { return BoardUtils::exists() ? BoardUtils::current().tilesLeft() : 0; }
};

TEST_P(PauseTest, holds_back_the_offer_for_a_stuck_board)
{
    for (int level = 30; tilesOfStage() == 0; ++level) {
        ASSERT_LT(level, 60);
        begin(level, 2);
        while (player.takePair())
            ;
    }
    pause();
    EXPECT_FALSE(isOffered());
    goOn();
    EXPECT_TRUE(player.playUntil(isOffered, 3));
}

TEST_P(PauseTest, holds_back_the_next_stage_of_a_house)
{
    begin(HOUSE);
    while (tilesOfStage() > 0)
        ASSERT_TRUE(player.followWay());
    pause();
    goOn();
    ASSERT_TRUE(player.winLevel());
    EXPECT_EQ(ending, GameModel::END_SUCCESS);
    EXPECT_EQ(GameModel::current().tilesLeft(), 0);
}

TEST_P(PauseTest, holds_back_the_flowers_and_what_is_won_stays_won)
{
    for (const bool isLeft : {false, true}) {
        begin(12 + isLeft);
        while (!GameModel::current().checkTaskDone(false))
            ASSERT_TRUE(player.followWay());
        pause();
        if (isLeft) {
            run->tap("exitButton");
            run->play(0.5);
            EXPECT_TRUE(run->tap("exitButton")) << "that of the question";
        } else
            goOn();
        ASSERT_TRUE(leaves());
        EXPECT_EQ(ending, GameModel::END_SUCCESS);
        EXPECT_TRUE(UserModel::current().isLevelFinished(12 + isLeft));
    }
    expectAgreement();
}

/// Also before the first tap, and while a booster is at work.
TEST_P(PauseTest, costs_no_time)
{
    begin(41, 2);
    const int seconds = GameModel::current().timeLeft();
    pause();
    EXPECT_GE(GameModel::current().timeLeft(), seconds - 2);
    goOn();
    HelpersModel::current().addHelpers(HelpersModel::SHUFFLE, 1);
    useBooster(HelpersModel::SHUFFLE);
    pause();
    goOn();
    run->play(5);
    EXPECT_EQ(std::ranges::count(used, HelpersModel::SHUFFLE), 1);
    EXPECT_TRUE(player.takePair());
}

INSTANTIATE_TEST_SUITE_P(After, PauseTest,
                         testing::Values(Pause{0.05, true}, Pause{0.3, false}, Pause{0.6, true}, Pause{1.2, false}));

/// Who has cleared a stage in time has done so, however long its last tiles fly.
TEST_F(AttemptTest, time_stands_still_when_there_is_nothing_left_to_match)
{
    begin(HOUSE);
    while (BoardUtils::current().tilesLeft() > 2)
        ASSERT_TRUE(player.followWay());
    int ticks = 0;
    SoundsManager::current().onPlay = [&ticks](const std::string& id, const auto&) { ticks += id == "second"; };
    ASSERT_TRUE(player.playUntil([] { return GameModel::current().timeLeft() == 1; }, 1200));
    EXPECT_EQ(ticks, 10) << "the last seconds are heard";
    SoundsManager::current().onPlay = {};
    run->play(0.4);
    ASSERT_TRUE(player.followWay());
    run->play(8);
    EXPECT_EQ(ending, "");
    EXPECT_EQ(GameModel::current().poiStage, 1);
    ASSERT_TRUE(player.playUntil(isOffered, 30));
    EXPECT_GT(GameModel::current().tilesLeft(), 0);
}

TEST_F(AttemptTest, seconds_that_fly_end_with_their_level)
{
    begin(12, 2);
    Context::dispatcher().send(GameEvent::CHECK_EXTRA_TIME,
                               {.seconds = 15, .tiles = {LevelPlayer::board()->allTiles().front().get()}});
    run->play(0.2);
    GameModel::current().endGame(GameModel::END_EXIT);
    for (int moment = 0; moment < 20; ++moment) {
        run->play(0.1);
        EXPECT_EQ(CurtainFaults::find(), std::vector<std::string>());
    }
}

TEST_F(AttemptTest, the_clock_adds_its_time_with_a_bomb_in_hand)
{
    begin(12, 2);
    ASSERT_TRUE(player.playUntil([] { return GameModel::current().timeLeft() == 20; }, 1200));
    run->play(1);
    for (const char* booster : {HelpersModel::BOMB, HelpersModel::CLOCK})
        HelpersModel::current().awardHelper(booster, 1);
    HelpersModel::current().useHelper(HelpersModel::BOMB);
    run->play(1);
    player.tap(LevelPlayer::screen().getHelperAsTutorialBubble(HelpersModel::CLOCK).place.center());
    run->play(2);
    EXPECT_GT(GameModel::current().timeLeft(), 100);
    EXPECT_TRUE(LevelPlayer::board()->helpers().isBombArmed());
}

TEST_F(AttemptTest, seconds_count_before_they_have_landed)
{
    begin(12, 2);
    while (GameModel::current().tilesLeft() > 2)
        ASSERT_TRUE(player.followWay());
    ASSERT_TRUE(player.playUntil([] { return GameModel::current().timeLeft() == 20; }, 1200));
    run->play(1); // the clock's button has come
    HelpersModel::current().awardHelper(HelpersModel::CLOCK, 1);
    player.tap(LevelPlayer::screen().getHelperAsTutorialBubble(HelpersModel::CLOCK).place.center());
    run->play(0.7);
    ASSERT_TRUE(player.playUntil( // no tile is taken while the booster begins
        [this] { return GameModel::current().tilesLeft() == 0 || !player.followWay(); }, 2));
    EXPECT_GT(GameModel::current().timeLeft(), 130);
    ASSERT_TRUE(leaves());
    EXPECT_EQ(ending, GameModel::END_SUCCESS);
    EXPECT_GT(GameModel::current().lastEnd.totalAwardCoinsNo, GameModel::current().lastEnd.awardCoinsNo);
}

TEST_F(AttemptTest, a_house_without_a_clock_counts_its_coins_from_the_first_one_on)
{
    constexpr int FIRST_HOUSE = 30001;
    SubscriptionModel::current().setActive(Value::record({{"expire", 100'000}, {"cooldown", 100'000}}));
    ItemsModel::current().addItem(ItemsModel::INFINITY_TIME, 1, "1");
    begin(FIRST_HOUSE);
    ASSERT_TRUE(GameModel::current().isInfinityTime());
    std::vector<std::string> sums;
    player.onMoment = [&sums](double) {
        if (const auto* sum = dynamic_cast<const TextField*>(GameRun::find(Context::stage(), "txtAwardCoins")))
            sums.push_back(sum->text());
    };
    ASSERT_TRUE(player.winLevel());
    ASSERT_FALSE(sums.empty());
    EXPECT_NE(sums.front(), "+0 x2 coins");
    EXPECT_EQ(sums.back(), "+60 x2 coins") << "as he is paid";
}

TEST_F(AttemptTest, an_undo_leaves_the_bar_of_a_house_where_its_board_is)
{
    begin(30); // by then he has all boosters
    HelpersModel::current().addHelpers(HelpersModel::UNDO, 1);
    begin(HOUSE);
    const auto& bar = dynamic_cast<const LinearProgress&>(*GameRun::find(Context::stage(), "wayThroughHouse"));
    double before = 0;
    for (int pair = 0; pair < 12; ++pair) {
        before = bar.value();
        ASSERT_TRUE(player.followWay());
        run->play(2);
        EXPECT_GT(bar.value(), before) << pair;
    }
    useBooster(HelpersModel::UNDO);
    run->play(4);
    EXPECT_EQ(std::ranges::count(used, HelpersModel::UNDO), 1);
    EXPECT_EQ(bar.value(), before);
}

/// A pair's two numbers, and that of each tile which is left over.
TEST_F(AttemptTest, the_points_that_rise_are_those_that_count)
{
    begin(12);
    int points = 0, shown = 0;
    Context::dispatcher().addListener<ScoreEvent::Score>(
        ScoreEvent::SCORE_UPDATE, *this,
        [&points](const ScoreEvent::Score& score) { points += score.pos.empty() ? 0 : score.score; });
    std::vector<Ref<DisplayObject>> seen;
    player.onMoment = [&](double) {
        const Game* game = LevelPlayer::screen().getGame();
        for (const Ref<DisplayObject>& view : game ? game->children() : std::vector<Ref<DisplayObject>>())
            if (const auto* text = dynamic_cast<const TextField*>(view.get());
                text && std::ranges::find(seen, view) == seen.end()) {
                seen.push_back(view);
                shown += std::atoi(text->text().c_str());
            }
    };
    ASSERT_TRUE(player.winLevel());
    EXPECT_GT(GameModel::current().finishedLevelTiles, 0);
    EXPECT_EQ(shown, points);
}

TEST_F(AttemptTest, the_points_of_a_pair_rise_above_its_tiles)
{
    begin(2);
    for (const char* pair : {"first", "second"}) {
        ASSERT_TRUE(player.followWay());
        run->play(0.4);
        EXPECT_TRUE(dynamic_cast<const TextField*>(LevelPlayer::screen().getGame()->children().back().get())) << pair;
        run->play(2);
    }
}

TEST_F(AttemptTest, the_clock_costs_more_each_time_and_the_level_waits_for_the_purchase)
{
    begin(12, 2);
    for (const int price : {40, 50}) {
        SCOPED_TRACE(price);
        ASSERT_TRUE(player.playUntil([] { return GameModel::current().timeLeft() == 20; }, 1200));
        run->play(0.9); // the clock's button has come
        const int before = coins(), seconds = GameModel::current().timeLeft();
        player.tap(LevelPlayer::screen().getHelperAsTutorialBubble(HelpersModel::CLOCK).place.center());
        run->play(10);
        EXPECT_EQ(coins(), before);
        EXPECT_GE(GameModel::current().timeLeft(), seconds - 1);
        ASSERT_TRUE(run->tap("purchaseButton"));
        run->play(3);
        EXPECT_EQ(coins(), before - price);
        EXPECT_GT(GameModel::current().timeLeft(), 120);
    }
}

/// Their seconds are promised again, once, and taken off the clock.
TEST_F(AttemptTest, clocks_that_come_back_put_nobody_ahead)
{
    Context::config().set("SHOW_TESTING_MODE_TEXT", true);
    begin(12, 1);
    const auto progress = [] {
        const std::string text = LevelPlayer::board()->time().traceInfo(), name = "Player Progress Time : ";
        return std::stoi(text.substr(text.find(name) + name.size()));
    };
    const int before = progress(), seconds = GameModel::current().timeLeft();
    TileGrid::Tiles clocks;
    for (const auto& tile : LevelPlayer::board()->allTiles() | std::views::take(2))
        clocks.push_back(tile.get());
    clocks[0]->setExtraTime();
    clocks[1]->setExtraTime();
    LevelPlayer::board()->time().undo(clocks);
    EXPECT_EQ(GameModel::current().timeLeft(), seconds - 2 * TimeSystem::secondsOfTile());
    EXPECT_EQ(progress(), before);
}

/// The system may end the game at any moment between the last pair and the map, whether the server hears of it or not.
TEST_F(AttemptTest, a_victory_is_there_once_however_the_game_ends)
{
    constexpr int CHESTS = 3, BOMBS = 2;
    std::mt19937 random(1); // another seed finds other moments
    const auto choose = [&random](const auto& list) { return list[random() % std::size(list)]; };
    const std::array<std::string, 3> networks{"network on", "network off", "network deaf"};
    const std::array moments{0.02, 0.1, 0.5, 1.0, 2.0, 4.0, 8.0, 16.0};
    const auto house = [](int poi) { return LevelsModel::current().getPoiLevels(poi, 1)->number; };
    HelpersModel::current().addHelpers(HelpersModel::BOMB, BOMBS);
    for (const int level : {12, 12, 12, 12, 13, 14, 15, house(1), house(2), house(3), house(4), house(4)}) {
        const double moment = choose(moments) * (1 + static_cast<double>(random() % 10) / 10);
        const std::string before = choose(networks), after = choose(networks);
        const bool isLeft = random() % 4 == 0;
        SCOPED_TRACE(std::to_string(level) + ", killed after " + std::to_string(moment) + " s, " + before + ", " +
                     after + (isLeft ? ", left" : ""));
        begin(level);
        const bool isHouse = LevelsModel::isPoi(level);
        const auto prizes = [&] {
            const ItemsModel& items = ItemsModel::current();
            return isHouse ? items.getAmount(ItemsModel::KEY) : items.collectedAmountForLevel(level);
        };
        const int money = coins(), life = lives(), had = prizes(), stars = UserModel::current().getLevelStars(level);
        const bool isNew = isHouse ? stars == 0 : had < CHESTS;
        const bool isPaceKept = isHouse || had < CHESTS - 1; // for the time of later attempts
        const int stage = isHouse ? 0 : had;

        ASSERT_TRUE(player.playUntil(
            [this] {
                const GameModel& game = GameModel::current();
                if (game.playing && LevelPlayer::screen().playground().isTouchable())
                    player.followWay();
                return game.tilesLeft() == 0 || game.checkTaskDone(false);
            },
            600));
        GameRun::command(before);
        player.playUntil([this] { return isOver; }, moment);
        if (isLeft)
            GameModel::current().endGame(GameModel::END_EXIT);
        int won = victoryCoins(level, stars);
        for (const std::string& network : {after, networks[0]}) { // once, however often he comes
            ending.clear();
            kill();
            run = std::make_unique<GameRun>(server.address(), folder);
            GameRun::command(network);
            run->play(0.02);
            watch();
            run->play(10);
            if (!ending.empty()) // he gets it at this start
                won = victoryCoins(level, stars);
            EXPECT_EQ(coins(), money + won);
            EXPECT_EQ(lives(), life + 1);
            EXPECT_EQ(prizes(), had + isNew);
            EXPECT_EQ(HelpersModel::current().getAmount(HelpersModel::BOMB), BOMBS);
            EXPECT_TRUE(UserModel::current().isLevelFinished(level));
            if (isPaceKept)
                EXPECT_GT(UserModel::current().user()->attempt(level, stage).timeToFinish, 0);
        }
    }
    expectAgreement();
}

/// On a slow device each write takes as long as some frames, while tiles and flowers fly.
TEST_F(AttemptTest, a_victory_is_written_once_before_its_end)
{
    const std::filesystem::path store = std::filesystem::path(folder.path()) / SetupMap::STORAGE_NAME;
    for (const int level : {12, 20, HOUSE}) {
        SCOPED_TRACE(level);
        begin(level);
        ASSERT_TRUE(player.playUntil(
            [this] {
                player.followWay();
                return GameModel::current().tilesLeft() == 0 || GameModel::current().checkTaskDone(false);
            },
            600));
        int writes = 0;
        for (auto last = std::filesystem::last_write_time(store); ending.empty(); run->play(1. / 60))
            writes += std::exchange(last, std::filesystem::last_write_time(store)) != last;
        EXPECT_LE(writes, 1);
        ASSERT_TRUE(leaves());
    }
}

/// The telephone rings in the middle of it, at any moment.
TEST_F(AttemptTest, an_ending_survives_whatever_interrupts_it)
{
    const auto interrupt = [this] {
        GameRun::command("leave");
        run->play(5);
        GameRun::command("return");
        run->play(1);
        if (GameRun::sees("exitButton")) // the level has paused itself
            run->tap("settingsButton");
    };
    const auto win = [&](double moment) {
        player.playUntil([this] { return !player.followWay() || GameModel::current().checkTaskDone(); }, 600);
        run->play(moment);
        interrupt();
    };
    const auto lose = [&](double moment) {
        player.playUntil(isOffered, 1200);
        run->play(1);
        declines();
        run->play(moment);
        interrupt();
    };
    for (const double moment : {0.1, 1.0, 2.5, 4.0, 7.0}) {
        SCOPED_TRACE(moment);
        begin(12, 0);
        win(moment);
        EXPECT_TRUE(leaves());
        EXPECT_EQ(ending, GameModel::END_SUCCESS);
        begin(13, 1);
        lose(moment);
        EXPECT_TRUE(leaves());
        EXPECT_EQ(ending, GameModel::END_TIMEOUT);
    }
    expectAgreement();
}

/// Its pictures may come when the player has begun to play.
TEST_F(AttemptTest, a_level_goes_on_below_a_story_however_that_ends)
{
    const std::function<void()> ends[] = {[] { PopUpManager::current().getPanel("storyPanel")->close(); },
                                          [] { PopUpManager::current().closeAllPanels(); }};
    ProfileModel::current().setStory(1);
    for (const auto& end : ends) {
        begin(4);
        Context::dispatcher().send(OpenPanelEvent::STORY_PANEL, {.initObj = {.fromButton = true}});
        ASSERT_TRUE(player.playUntil([] { return GameModel::current().storyStarted(); }));
        EXPECT_TRUE(GameModel::current().gameStarted()) << "what is matched as it opens has to count";
        run->play(2);
        end();
        run->play(2);
        EXPECT_FALSE(GameModel::current().storyStarted());
        EXPECT_TRUE(player.winLevel());
        EXPECT_EQ(ending, GameModel::END_SUCCESS);
    }
}

/// The lesson lets nothing but these tiles be tapped, and they take no bomb.
TEST_F(AttemptTest, a_lesson_about_booster_tiles_can_be_followed_with_a_bomb_in_hand)
{
    begin(12);
    run->play(3);
    TutorialsModel::TUTORIALS_ENABLED = true;
    TutorialsModel::current().loadTutorials(
        *Json::read(R"([{"id": "meet_incidental_bomb", "type": "forcedClick", "trigger": ["match", "b"]}])"));
    const Board& board = *LevelPlayer::board();
    const Ref<Tile> tile = static_cast<Tile*>(board.boardUtils().grid().getSelectableTiles().front());
    tile->setHelper(ITile::INCIDENTAL_BOMB);
    Context::dispatcher().send(HelperEvent::ACTIVATE_HELPER, {.helper = HelpersModel::BOMB});
    board.tutorials().checkMatchTutorial(true);
    ASSERT_TRUE(player.playUntil([] { return TutorialsModel::isTutorialDisplayed("meet_incidental_bomb"); }));
    player.tap(*tile);
    run->play(1);
    EXPECT_TRUE(tile->removed());
    EXPECT_TRUE(TutorialsModel::hasCompletedTutorial("meet_incidental_bomb")) << "he was quicker than he reads";
    EXPECT_FALSE(TutorialsModel::isTutorialDisplayed());
    EXPECT_TRUE(board.helpers().isBombArmed()) << "it waits for another tile";
}

} // namespace
