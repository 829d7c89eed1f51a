#include "RandomPlayer.h"
#include "controller/CallsMap.h"
#include "controller/EventsMap.h"
#include "model/AdMediationModel.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "single/GameTest.h"
#include "single/PlayerSum.h"
#include "single/Setting.h"
#include "systems/attempt/LevelEndAnimations.h"
#include "time/Random.h"
#include "view/game/Board.h"
#include "view/game/BoardTutorials.h"
#include "view/game/systems/HelpersSystem.h"
#include "view/screens/GameScreen.h"

namespace {

/// Somebody who taps at random and is interrupted, over levels and houses of all worlds. Each seed is another life:
/// KELMARA_SEED=100 KELMARA_ATTEMPTS=100000 makes other, long ones.
struct RandomPlayTest : GameTest, testing::WithParamInterface<unsigned> {
    static constexpr int ATTEMPTS = 25;
    static constexpr int FREE_LEVELS = 20; // behind them help costs coins, or a film
    static constexpr int FEW_COINS = 180;  // for the next thing, perhaps
    const unsigned seed = GetParam() + static_cast<unsigned>(setting("KELMARA_SEED", 0));

    void SetUp() override
    {
        start();
        for (int level = 1; level <= FREE_LEVELS; ++level)
            CallsMap::current().saveUserData({.levelNo = level, .score = 500, .stars = 1});
        run->play(1);
        start();
        AdMediationModel::current().init();
    }
};

/// The first chest is played for without a clock, the others with one.
void openChests(int level, int chests)
{
    const auto& items = LevelsModel::current().getLevel(level)->items;
    for (int chest = 0; chest < std::min(chests, static_cast<int>(items.size())); ++chest)
        ItemsModel::current().addItem(items[static_cast<size_t>(chest)].at(0).text(), 1, std::to_string(level));
}

/// Where the game stands when it should not.
std::string situation()
{
    const GameModel& game = GameModel::current();
    std::string text = GameRun::screen() + ", level " + std::to_string(game.levelNo());
    for (const auto& [name, isTrue] :
         {std::pair("started", game.gameStarted()),
          {"playing", game.playing},
          {"paused", GamePause::isOn()},
          {"active", LevelPlayer::screen().isGameActive()},
          {"board", LevelPlayer::board() != nullptr},
          {"ended", LevelEndAnimations::current().isRunning()},
          {"film", AdMediationModel::current().adsShowing()},
          {"booster", HelpersSystem::exists() && HelpersSystem::current().helperInProgress()},
          {"bomb", HelpersSystem::exists() && HelpersSystem::current().isBombArmed()},
          {"waiting", LevelPlayer::board() && LevelPlayer::board()->tutorials().isWaiting()},
          {"asleep", !Application::current().isActive()}})
        if (isTrue)
            text += std::string(", ") + name;
    for (const std::string_view name : EventsMap::names())
        if (PopUpManager::current().getPanel(name))
            text += ", " + std::string(name);
    return text;
}

TEST_P(RandomPlayTest, every_attempt_ends_and_device_and_server_agree)
{
    Random::current().seed(seed);
    LevelPlayer taps{[this](double seconds) { run->play(seconds); }};
    RandomPlayer player(taps, seed);
    std::vector<int> levels, houses;
    for (const auto& [number, level] : LevelsModel::current().levels())
        if (level.mode == LevelVO::NORMAL || level.order == 1)
            (level.mode == LevelVO::NORMAL ? levels : houses).push_back(number);
    run->loadPanels();
    for (int i = 0; i < setting("KELMARA_ATTEMPTS", ATTEMPTS); ++i) {
        const std::vector<int>& numbers = player.isLucky(0.3) ? houses : levels;
        const int level = numbers[static_cast<size_t>(player.choose(static_cast<int>(numbers.size())))];
        openChests(level, player.choose(3));
        GameRun::setCoins(player.choose(FEW_COINS + 1));
        ASSERT_EQ(player.playLevel(level), "") << "attempt " << i << ": " << level << " on " << situation() << "\n"
                                               << player.path();
        run->play(5); // the map receives what was won
    }
    const Value reported = stored();
    start();
    EXPECT_EQ(onDevice(), sumUp(reported));
}

INSTANTIATE_TEST_SUITE_P(Lives, RandomPlayTest, testing::Range(1u, 9u));

} // namespace
