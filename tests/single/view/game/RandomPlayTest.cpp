#include "RandomPlayer.h"
#include "controller/LevelEndAnimations.h"
#include "model/AdMediationModel.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/TreasuresModel.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "single/PlayerSummary.h"
#include "single/Setting.h"
#include "time/Random.h"
#include "view/game/Board.h"
#include "view/game/BoardTutorials.h"
#include "view/game/systems/HelpersSystem.h"
#include "view/screens/GameScreen.h"

namespace {

/// Simulates a player who taps at random and is interrupted, in levels and houses of all worlds. `KELMARA_SEED=100`
/// gives another sequence of events, and `KELMARA_ATTEMPTS=100000` makes the test longer.
struct RandomPlayTest : GameTest, testing::WithParamInterface<unsigned> {
    static constexpr int ATTEMPTS = 25;
    static constexpr int WON_LEVELS = 20; // before the test; after these levels, boosters cost coins or an ad
    static constexpr int FEW_COINS = 180; // sometimes enough to buy something
    const unsigned seed = GetParam() + static_cast<unsigned>(numberFromEnvironment("KELMARA_SEED", 0));

    void SetUp() override
    {
        start();
        for (int level = 1; level <= WON_LEVELS; ++level)
            CallsMap::current().saveUserData({.levelNo = level, .score = 500, .stars = 1});
        run->play(1);
        start();
        AdMediationModel::current().init();
    }
};

/// Gives the player the items of the first chests of a level. Only the first chest has no time limit.
void addItems(int level, int itemCount)
{
    const auto& items = LevelsModel::current().getLevel(level)->items;
    for (int index = 0; index < std::min(itemCount, static_cast<int>(items.size())); ++index)
        if (const std::string item = items[static_cast<size_t>(index)].at(0).text();
            !ItemsModel::current().hasGotForLevel(item, level))
            TreasuresModel::current().collectItem(item, level);
}

/// Describes the state of the game for the message about an attempt that doesn't end.
std::string describeState()
{
    const GameModel& game = GameModel::current();
    std::string text = GameRun::screenName() + ", level " + std::to_string(game.levelNo());
    for (const auto& [name, isTrue] :
         {std::pair("started", game.gameStarted()),
          {"playing", game.playing},
          {"paused", GamePause::isOn()},
          {"active", LevelPlayer::gameScreen().isGameActive()},
          {"board", LevelPlayer::board() != nullptr},
          {"ended", LevelEndAnimations::current().isRunning()},
          {"film", AdMediationModel::current().adsShowing()},
          {"booster", HelpersSystem::exists() && HelpersSystem::current().helperInProgress()},
          {"bomb", HelpersSystem::exists() && HelpersSystem::current().isBombArmed()},
          {"waiting", LevelPlayer::board() && LevelPlayer::board()->tutorials().isTutorialPending()},
          {"asleep", !Application::current().isActive()}})
        if (isTrue)
            text += std::string(", ") + name;
    for (const std::string_view name : EventsMap::panelNames())
        if (PopUpManager::current().getPanel(name))
            text += ", " + std::string(name);
    return text;
}

TEST_P(RandomPlayTest, every_attempt_ends_and_device_and_server_have_the_same_data)
{
    Random::current().seed(seed);
    LevelPlayer levelPlayer{[this](double seconds) { run->play(seconds); }};
    RandomPlayer player(levelPlayer, seed);
    std::vector<int> levels, houses;
    for (const auto& [number, level] : LevelsModel::current().levels())
        if (level.mode == LevelVO::NORMAL_LEVEL || level.order == 1)
            (level.mode == LevelVO::NORMAL_LEVEL ? levels : houses).push_back(number);
    run->loadPanelAssets();
    for (int i = 0; i < numberFromEnvironment("KELMARA_ATTEMPTS", ATTEMPTS); ++i) {
        const std::vector<int>& numbers = player.randomBool(0.3) ? houses : levels;
        const int level = player.randomBool(0.2)
                              ? 1 + player.randomBelow(WON_LEVELS)
                              : numbers[static_cast<size_t>(player.randomBelow(static_cast<int>(numbers.size())))];
        addItems(level, player.randomBelow(3));
        GameRun::setCoins(player.randomBelow(FEW_COINS + 1));
        ASSERT_EQ(player.playLevel(level), "") << "attempt " << i << ": " << level << " on " << describeState() << "\n"
                                               << player.log();
        run->play(5); // the rewards appear on the map
    }
    const Value serverRecord = storedRecord();
    EXPECT_EQ(deviceSummary(), summarize(serverRecord)) << "before a restart";
    start();
    EXPECT_EQ(deviceSummary(), summarize(serverRecord)) << "after a restart";
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomPlayTest, testing::Range(1u, 9u));

} // namespace
