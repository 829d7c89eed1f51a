// A player signs in, cancels, wins coins and restarts the game in random order, on every kind of network. In the end
// all coins that were won must be there, once, for the guest or the member. In every second test the member has already
// won levels on another phone, which must be there as soon as the player is signed in.
#include "managers/StorageManager.h"
#include "single/NewPhoneTest.h"
#include "single/Setting.h"

#include <random>

namespace {

/// KELMARA_SEED=1000 KELMARA_TURNS=500 runs 500 tests with other random numbers.
struct RandomSignInTest : NewPhoneTest, testing::WithParamInterface<int> {
    static constexpr const char* MEMBER = "100200300";
    static constexpr int START_COINS = 500,
                         SIGN_IN_BONUS = 200; // coins of a new player, and those for the first sign-in

    std::mt19937 random{static_cast<unsigned>(numberFromEnvironment("KELMARA_SEED", 0) + GetParam())};
    std::string network = "on", log;
    int wonCoins = 0;
    const int levelsBefore = GetParam() % 2 == 0 ? 46 : 0; // levels that the member has won on another phone
    int accountCoins = SIGN_IN_BONUS; // coins of the member's account, without those of a new player

    int randomBelow(int count) { return std::uniform_int_distribution(0, count - 1)(random); }
    void begin()
    {
        run.reset();
        run = std::make_unique<GameRun>(server.address(), folder);
        run->command("network " + network);
    }
    void winCoins(int coins)
    {
        UserModel::current().addCoins(coins);
        run->play(0.02); // until the device has stored them
        wonCoins += coins;
    }

    void changeNetwork()
    {
        constexpr const char* NETWORKS[] = {"on", "on", "on", "off", "deaf", "silent", "slow 3", "slow 8", "slow 20"};
        network = NETWORKS[randomBelow(std::size(NETWORKS))];
        log += network + "; ";
        run->command("network " + network);
    }
    void restartGame()
    {
        log += "the game ends; ";
        if (randomBelow(2) == 0)
            kill();
        begin();
        run->play(0.1 + randomBelow(80) / 10.);
    }
    void doSomething()
    {
        switch (randomBelow(9)) {
        case 0:
        case 1:
            return changeNetwork();
        case 2:
        case 3:
            log += "signs in; ";
            if (SetupMap::DATA_LOADED && !Context::isFBConnected()) // the button is not there before
                CallsMap::current().loginUser();
            return;
        case 4:
            log += run->tap("OK") || run->tap("closeButton") ? "leaves; " : "";
            return;
        case 5:
            return restartGame();
        case 6:
            log += run->tap("startGameButton") ? "just plays; " : "";
            return;
        default:
            log += "wins; ";
            if (SetupMap::DATA_LOADED)
                winCoins(1 + randomBelow(9));
        }
    }
    void expectAccountLevels()
    {
        const bool isComing = LoadController::current().state() == LoadController::State::LOADING;
        if (run->userId() == MEMBER && SetupMap::DATA_LOADED && !isComing)
            EXPECT_GE(UserModel::current().maxCompletedLevel(), levelsBefore) << log;
    }
    void waitRandomTime()
    {
        constexpr double WAIT_SECONDS[] = {0.1, 0.6, 1, 3, 8, 20, 40};
        const double seconds = WAIT_SECONDS[randomBelow(std::size(WAIT_SECONDS))];
        log += std::to_string(static_cast<int>(seconds)) + " s; ";
        for (double passed = 0; passed < seconds; passed += 0.1) {
            run->play(0.1);
            expectAccountLevels();
        }
    }
    void expectCoins()
    {
        const int coins = wonCoins + (run->userId() == MEMBER ? accountCoins : 0);
        EXPECT_EQ(UserModel::current().coins(), coins) << log;
        EXPECT_EQ(StorageManager::current().getUserData()["userData"]["coins"].integer(), coins) << log;
        EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), coins) << log;
    }
};

TEST_P(RandomSignInTest, all_coins_are_there_once)
{
    if (levelsBefore > 0) {
        signInAndWinLevels(levelsBefore);
        accountCoins = static_cast<int>(storedRecord()["userData"]["coins"].integer()) - START_COINS;
        switchToNewPhone();
    }
    // Without a victory the game would begin with its story.
    UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 500, .stars = 1});
    run->play(1);
    wonCoins = UserModel::current().coins();
    for (int step = 5 + randomBelow(12); step > 0; --step) {
        doSomething();
        waitRandomTime();
    }
    network = "on";
    run->command("network on");
    run->play(70);
    expectCoins();
    const std::string user = run->userId();
    begin();
    run->play(8);
    EXPECT_EQ(run->userId(), user) << log;
    expectCoins();
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomSignInTest, testing::Range(1, 1 + numberFromEnvironment("KELMARA_TURNS", 8)));

} // namespace
