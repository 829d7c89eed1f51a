// Uses every booster in many situations of a level, with different payments and interruptions.
#include "LevelPlayer.h"
#include "events/HelperEvent.h"
#include "model/AdMediationModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/LevelsModel.h"
#include "services/CallsMap.h"
#include "single/GameTest.h"
#include "single/view/game/VictoryCoins.h"
#include "time/Random.h"
#include "view/alerts/level/BuyHelperAlert.h"
#include "view/bars/HelpersBar.h"
#include "view/game/Board.h"
#include "view/game/systems/HelpersSystem.h"
#include "view/screens/GameScreen.h"

namespace {

// The position of a booster in this array decides which combinations it tests below, and the
// coverage of all nine needs five entries.
constexpr const char* BOOSTERS[] = {HelpersModel::MAG_GLASS, HelpersModel::LAMP, HelpersModel::BOMB,
                                    HelpersModel::SHUFFLE, HelpersModel::UNDO};

struct BoostersTest : GameTest, Owner, testing::WithParamInterface<const char*> {
    static constexpr int LEVEL = 41;
    static constexpr int MANY_COINS = 5000, FEW_COINS = 10;

    // This is a std::string, so comparisons with the constants of HelpersModel compare the text
    // and not the pointers.
    const std::string name = GetParam();
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    int boosterStartCount = 0; // how often the board has started to use this booster
    // Grows with each startGame within one test, so a restart after kill uses seed 2 instead of 1.
    // GoogleTest builds a new fixture for each test, which begins at 0 again.
    unsigned runCount = 0;

    void SetUp() override { startGame(); }
    void TearDown() override { removeCallbacks(); }
    void startGame()
    {
        GameTest::start();
        Random::current().seed(++runCount); // gives the same boards in each run of the test
        listen(Context::dispatcher(), HelperEvent::HELPER_STARTED, &BoostersTest::onBegins);
        for (int level = 1; level < LEVEL; ++level)
            UserModel::current().user()->levels[level].stars = 3;
        SetupMap::FIRST_RUN = false;
        GameRun::command("ad none");
        AdMediationModel::current().init();
        run->play(2);
    }
    /// Returns the number of a house with at least three stages.
    static int house()
    {
        // Stages are numbered from 1, so a result for stage 3 means at least three stages. What is
        // returned is the level number of the first stage, as openLevel needs it, and not poi. The
        // search has no upper limit, so the level data must contain such a house.
        int poi = 1;
        while (!LevelsModel::current().getPoiLevels(poi, 3))
            ++poi;
        return LevelsModel::current().getPoiLevels(poi, 1)->number;
    }
    // The comparison adds 1 or 0. Starts of other boosters must not count, because some situations
    // below use them too.
    void onBegins(const HelperEvent& event) { boosterStartCount += event.helper == name; }

    static HelpersModel& boosters() { return HelpersModel::current(); }
    int stock() const { return boosters().getAmount(name); }
    // No earlier value is subtracted from this number in the checks, so they rely on it counting
    // from zero in each attempt.
    int purchaseCount() const { return boosters().getHelper(name)->uses; }
    static int coins() { return UserModel::current().coins(); }
    static void setCoins(int amount) { GameRun::setCoins(amount); }

    /// Removes this booster from the player's stock, on the device and on the server.
    void clearStock() const
    {
        // Takes one piece per pass, so that the device and the server see the same number of
        // removals.
        while (stock() > 0) {
            boosters().awardHelper(name, -1);
            CallsMap::current().useHelper(name);
        }
    }

    void tap(const std::string& booster)
    {
        player.tap(LevelPlayer::gameScreen().helpersBar()->getHelperAsTutorialBubble(booster).center());
    }
    /// Removes a pair, or uses a bomb that waits for the choice of a tile.
    bool makeMove()
    {
        // Without an armed bomb, takePair is the fallback when followSolution finds no move. The
        // board is tested first because it can be null, for example between stages.
        if (!LevelPlayer::board() || !LevelPlayer::board()->helpers().isBombArmed())
            return player.followSolution() || player.takePair();
        // An armed bomb needs a single tile that is both selectable and removable by a bomb. If
        // there is none, no tap is made and the result is false.
        for (const Ref<Tile>& tile : LevelPlayer::board()->allTiles())
            if (tile->selectable() && BoardUtils::canBombRemove(*tile)) {
                player.tap(*tile);
                return true;
            }
        return false;
    }
    void clearBoard()
    {
        player.playUntil(
            [this] {
                // The comma expression makes a move and then yields false, so that playUntil goes
                // on. The board is looked up again each time, since a move can finish it or make
                // it disappear.
                return !LevelPlayer::board() || LevelPlayer::board()->boardUtils().isFinished() || (makeMove(), false);
            },
            300);
    }
    /// Plays until the screen of the level closes.
    bool playToTheEnd()
    {
        return player.playUntil(
            [this] {
                // An open alert comes before any move: its button is tapped first, and moves go on
                // in a later pass, when the playground can be touched again.
                if (PopUpManager::current().getPanel<BuyHelperAlert>()) {
                    run->play(1);
                    run->tap("helperButton");
                } else if (GameModel::current().playing && LevelPlayer::gameScreen().playground().isTouchable())
                    makeMove();
                return GameRun::screenName() != ScreensMap::GAME_SCREEN;
            },
            600);
    }
};

// Each pass prepares the stock and the coins, opens a level, brings it into one situation, taps
// the booster, applies an interruption and then checks that no paid booster was lost or given
// twice.
TEST_P(BoostersTest, a_booster_that_was_paid_for_is_used_or_stays_in_the_stock)
{
    // Must differ from the tested booster. Otherwise the situation with another booster would use
    // up the stock that is being checked.
    const std::string other = name == HelpersModel::SHUFFLE ? HelpersModel::LAMP : HelpersModel::SHUFFLE;
    // The functions run after the level was opened and before the tested booster is tapped. If the
    // bomb itself is tested, the last situation already taps it once, so the tap that follows is
    // the second one.
    const struct {
        const char* name;
        int level;
        std::function<void()> prepare;
    } moments[] = {
        {"at rest", LEVEL, [&] { run->play(3); }},
        {"while tiles fly in", LEVEL, [] {}},
        {"while a pair flies", LEVEL, [&] { player.followSolution(); }},
        {"after the task was completed", LEVEL, [&] { clearBoard(); }},
        {"when a stage is over", house(), [&] { clearBoard(); }},
        {"between two stages", house(), [&] { clearBoard(), run->play(2.5); }},
        {"while another booster is used", LEVEL, [&] { tap(other), run->play(0.2); }},
        {"while a bomb is armed", LEVEL, [&] { tap(HelpersModel::BOMB), run->play(1.5); }},
    };
    // These run after the coins were set to MANY_COINS, so only the last one leaves the player
    // with too few.
    const struct {
        const char* name;
        std::function<void()> pay;
    } payments[] = {
        {"from the stock", [&] { boosters().addHelpers(name, 1); }},
        {"with coins", [] { setCoins(MANY_COINS); }},
        {"with coins that the player gets later", [] { setCoins(FEW_COINS); }},
    };
    const struct {
        const char* name;
        std::function<void()> apply;
    } events[] = {
        {"the player continues", [] {}},
        {"the player leaves the level", [] { GameModel::current().endGame(GameModel::END_EXIT); }},
        {"the system ends the game",
         [&] {
             kill();
             startGame();
         }},
    };
    // For each situation, there are nine combinations of a payment and an interruption. Each booster tests two of them,
    // so that all boosters together test all nine.
    size_t combination = static_cast<size_t>(2 * (std::ranges::find(BOOSTERS, name) - std::begin(BOOSTERS)));
    for (const auto& moment : moments) {
        // The remainder selects the payment and the quotient selects the event: 7 gives payment 1
        // and event 2. In the first situation the five boosters start at 0, 2, 4, 6 and 8 and so
        // reach 0 to 9, where 9 wraps round to the same pair as 0.
        for (size_t combinationIndex : {combination, combination + 1}) {
            const auto& payment = payments[combinationIndex % 3];
            const auto& event = events[combinationIndex / 3 % 3];
            SCOPED_TRACE(std::string(moment.name) + ", " + payment.name + ", " + event.name);
            // Removes what the previous pass left over, so that the payment alone decides the
            // stock.
            clearStock();
            setCoins(MANY_COINS);
            for (const std::string& otherBooster : {other, std::string(HelpersModel::BOMB)})
                if (otherBooster != name)
                    boosters().addHelpers(otherBooster, 1);
            payment.pay();
            boosterStartCount = 0;
            // Read after the payment: 1 if the booster comes from the stock, otherwise 0.
            const int before = stock();
            ASSERT_TRUE(player.openLevel(moment.level));
            moment.prepare();
            tap(name);
            run->play(0.2);
            // FEW_COINS also serves as a marker for the third payment. The booster was tapped with
            // 10 coins, and the player gets the rest only now, so the sum below can start from
            // MANY_COINS in every case.
            if (coins() == FEW_COINS)
                setCoins(MANY_COINS);
            run->play(0.8);
            // These three values are read before the event, since leaving the level or restarting
            // the game can change what the models say about this attempt.
            const int purchases = purchaseCount();
            const bool isWon = GameModel::current().checkTaskDone(); // a victory also gives coins
            const int stars = UserModel::current().getLevelStars(moment.level);
            event.apply();
            run->play(1);
            if (GameRun::screenName() == ScreensMap::GAME_SCREEN) {
                EXPECT_TRUE(playToTheEnd());
            } else {
                const int coinsWon = isWon ? victoryCoins(moment.level, stars) : 0;
                // With a realCost of 90, one purchase and no victory, 5000 - 90 = 4910 coins must
                // remain. The sum is checked only if the level was left, because further play can
                // change the coins.
                EXPECT_EQ(coins(), MANY_COINS - purchases * boosters().getHelper(name)->realCost + coinsWon);
            }
            // One booster from the stock that was started gives 0 + 1 = 1 + 0. One that was bought
            // but interrupted before its start must be in the stock: 1 + 0 = 0 + 1.
            EXPECT_EQ(stock() + boosterStartCount, before + purchases);
            run->play(2);
        }
        // Shifts the pairs by one, so that a booster meets different combinations in the next
        // situation.
        ++combination;
    }
}

// GoogleTest accepts only letters, digits and underscores in these names, and they must be unique,
// so the strings of the boosters have to keep to that.
INSTANTIATE_TEST_SUITE_P(All, BoostersTest, testing::ValuesIn(BOOSTERS),
                         [](const auto& booster) { return std::string(booster.param); });

} // namespace
