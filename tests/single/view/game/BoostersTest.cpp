// Every booster, tapped at every moment of a level, and whatever may come then.
#include "LevelPlayer.h"
#include "controller/CallsMap.h"
#include "events/HelperEvent.h"
#include "model/AdMediationModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/LevelsModel.h"
#include "single/GameTest.h"
#include "single/view/game/VictoryCoins.h"
#include "time/Random.h"
#include "view/alerts/level/BuyHelperAlert.h"
#include "view/bars/HelpersBar.h"
#include "view/game/Board.h"
#include "view/game/systems/HelpersSystem.h"
#include "view/screens/GameScreen.h"

namespace {

constexpr const char* ALL[] = {HelpersModel::MAG_GLASS, HelpersModel::LAMP, HelpersModel::BOMB, HelpersModel::SHUFFLE,
                               HelpersModel::UNDO};

struct BoostersTest : GameTest, Owner, testing::WithParamInterface<const char*> {
    static constexpr int LEVEL = 41;
    static constexpr int MONEY = 5000, LITTLE_MONEY = 10;

    const std::string name = GetParam();
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    int begun = 0; // by the board
    unsigned runs = 0;

    void SetUp() override { enter(); }
    void TearDown() override { endOwnership(); }
    void enter()
    {
        GameTest::start();
        Random::current().seed(++runs); // the same deals each time
        listen(Context::dispatcher(), HelperEvent::HELPER_BEGINS, &BoostersTest::onBegins);
        for (int level = 1; level < LEVEL; ++level)
            UserModel::current().user()->levels[level].stars = 3;
        SetupMap::FIRST_RUN = false;
        GameRun::command("ad none");
        AdMediationModel::current().init();
        run->play(2);
    }
    /// With several stages.
    static int house()
    {
        int poi = 1;
        while (!LevelsModel::current().getPoiLevels(poi, 3))
            ++poi;
        return LevelsModel::current().getPoiLevels(poi, 1)->number;
    }
    void onBegins(const HelperEvent& event) { begun += event.helper == name; }

    static HelpersModel& boosters() { return HelpersModel::current(); }
    int owned() const { return boosters().getAmount(name); }
    int bought() const { return boosters().getHelper(name)->uses; }
    static int coins() { return UserModel::current().coins(); }
    static void setCoins(int amount) { GameRun::setCoins(amount); }

    /// There is nothing in the stock, here and at the server.
    void sellAll() const
    {
        while (owned() > 0) {
            boosters().awardHelper(name, -1);
            CallsMap::current().useHelper(name);
        }
    }

    void tap(const std::string& booster)
    {
        player.tap(LevelPlayer::screen().helpersBar()->getHelperAsTutorialBubble(booster).center());
    }
    /// A bomb must be thrown first.
    bool takeAny()
    {
        if (!LevelPlayer::board() || !LevelPlayer::board()->helpers().isBombArmed())
            return player.followWay() || player.takePair();
        for (const Ref<Tile>& tile : LevelPlayer::board()->allTiles())
            if (tile->selectable() && BoardUtils::takesBomb(*tile)) {
                player.tap(*tile);
                return true;
            }
        return false;
    }
    void clearBoard()
    {
        player.playUntil(
            [this] {
                return !LevelPlayer::board() || LevelPlayer::board()->boardUtils().isOver() || (takeAny(), false);
            },
            300);
    }
    /// As long as something is on the screen that leads on.
    bool playToTheEnd()
    {
        return player.playUntil(
            [this] {
                if (PopUpManager::current().getPanel<BuyHelperAlert>()) {
                    run->play(1);
                    run->tap("helperButton");
                } else if (GameModel::current().playing && LevelPlayer::screen().playground().isTouchable())
                    takeAny();
                return GameRun::screen() != ScreensMap::GAME_SCREEN;
            },
            600);
    }
};

TEST_P(BoostersTest, what_is_paid_for_has_an_effect_or_is_kept)
{
    const std::string other = name == HelpersModel::SHUFFLE ? HelpersModel::LAMP : HelpersModel::SHUFFLE;
    const struct {
        const char* name;
        int level;
        std::function<void()> come;
    } moments[] = {
        {"at rest", LEVEL, [&] { run->play(3); }},
        {"while tiles fly in", LEVEL, [] {}},
        {"while a pair flies", LEVEL, [&] { player.followWay(); }},
        {"when the task is done", LEVEL, [&] { clearBoard(); }},
        {"when a stage is over", house(), [&] { clearBoard(); }},
        {"between two stages", house(), [&] { clearBoard(), run->play(2.5); }},
        {"while another one works", LEVEL, [&] { tap(other), run->play(0.2); }},
        {"while a bomb is armed", LEVEL, [&] { tap(HelpersModel::BOMB), run->play(1.5); }},
    };
    const struct {
        const char* name;
        std::function<void()> pay;
    } payments[] = {
        {"from the stock", [&] { boosters().addHelpers(name, 1); }},
        {"with coins", [] { setCoins(MONEY); }},
        {"with coins that come later", [] { setCoins(LITTLE_MONEY); }},
    };
    const struct {
        const char* name;
        std::function<void()> happen;
    } events[] = {
        {"the player goes on", [] {}},
        {"he leaves", [] { GameModel::current().endGame(GameModel::END_EXIT); }},
        {"the system ends the game",
         [&] {
             kill();
             enter();
         }},
    };
    // Each booster plays two of the nine ways to go on from a moment; together they play all.
    size_t turn = static_cast<size_t>(2 * (std::ranges::find(ALL, name) - std::begin(ALL)));
    for (const auto& moment : moments) {
        for (size_t way : {turn, turn + 1}) {
            const auto& payment = payments[way % 3];
            const auto& event = events[way / 3 % 3];
            SCOPED_TRACE(std::string(moment.name) + ", " + payment.name + ", " + event.name);
            sellAll();
            setCoins(MONEY);
            for (const std::string& others : {other, std::string(HelpersModel::BOMB)})
                if (others != name)
                    boosters().addHelpers(others, 1);
            payment.pay();
            begun = 0;
            const int before = owned();
            ASSERT_TRUE(player.openLevel(moment.level));
            moment.come();
            tap(name);
            run->play(0.2);
            if (coins() == LITTLE_MONEY)
                setCoins(MONEY);
            run->play(0.8);
            const int paid = bought();
            const bool isWon = GameModel::current().checkTaskDone(); // that pays, too
            const int stars = UserModel::current().getLevelStars(moment.level);
            event.happen();
            run->play(1);
            if (GameRun::screen() == ScreensMap::GAME_SCREEN) {
                EXPECT_TRUE(playToTheEnd());
            } else {
                const int won = isWon ? victoryCoins(moment.level, stars) : 0;
                EXPECT_EQ(coins(), MONEY - paid * boosters().getHelper(name)->realCost + won);
            }
            EXPECT_EQ(owned() + begun, before + paid);
            run->play(2);
        }
        ++turn;
    }
}

INSTANTIATE_TEST_SUITE_P(All, BoostersTest, testing::ValuesIn(ALL),
                         [](const auto& booster) { return std::string(booster.param); });

} // namespace
