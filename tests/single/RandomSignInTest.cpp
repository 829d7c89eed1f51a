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
    static constexpr int START = 500, BONUS = 200; // coins of a new player, and those for the first sign-in

    std::mt19937 random{static_cast<unsigned>(setting("KELMARA_SEED", 0) + GetParam())};
    std::string network = "on", story;
    int won = 0;
    const int before = GetParam() % 2 == 0 ? 46 : 0; // levels that the member has won on another phone
    int has = BONUS;                                 // coins of the member's account, without those of a new player

    int choose(int count) { return std::uniform_int_distribution(0, count - 1)(random); }
    void begin()
    {
        run.reset();
        run = std::make_unique<GameRun>(server.address(), folder);
        run->command("network " + network);
    }
    void win(int coins)
    {
        UserModel::current().addCoins(coins);
        run->play(0.02); // until the device has stored them
        won += coins;
    }

    void changeNetwork()
    {
        constexpr const char* NETWORKS[] = {"on", "on", "on", "off", "deaf", "silent", "slow 3", "slow 8", "slow 20"};
        network = NETWORKS[choose(std::size(NETWORKS))];
        story += network + "; ";
        run->command("network " + network);
    }
    void end()
    {
        story += "the game ends; ";
        if (choose(2) == 0)
            kill();
        begin();
        run->play(0.1 + choose(80) / 10.);
    }
    void doSomething()
    {
        switch (choose(9)) {
        case 0:
        case 1:
            return changeNetwork();
        case 2:
        case 3:
            story += "signs in; ";
            if (SetupMap::DATA_LOADED && !Context::isFBConnected()) // the button is not there before
                CallsMap::current().loginUser();
            return;
        case 4:
            story += run->tap("OK") || run->tap("closeButton") ? "leaves; " : "";
            return;
        case 5:
            return end();
        case 6:
            story += run->tap("startGameButton") ? "just plays; " : "";
            return;
        default:
            story += "wins; ";
            if (SetupMap::DATA_LOADED)
                win(1 + choose(9));
        }
    }
    void expectOwnLevels()
    {
        const bool isComing = LoadController::current().state() == LoadController::State::LOADING;
        if (run->user() == MEMBER && SetupMap::DATA_LOADED && !isComing)
            EXPECT_GE(UserModel::current().maxCompletedLevel(), before) << story;
    }
    void wait()
    {
        constexpr double SECONDS[] = {0.1, 0.6, 1, 3, 8, 20, 40};
        const double seconds = SECONDS[choose(std::size(SECONDS))];
        story += std::to_string(static_cast<int>(seconds)) + " s; ";
        for (double passed = 0; passed < seconds; passed += 0.1) {
            run->play(0.1);
            expectOwnLevels();
        }
    }
    void expectAll()
    {
        const int coins = won + (run->user() == MEMBER ? has : 0);
        EXPECT_EQ(UserModel::current().coins(), coins) << story;
        EXPECT_EQ(StorageManager::current().getUserData()["userData"]["coins"].whole(), coins) << story;
        EXPECT_EQ(stored()["userData"]["coins"].whole(), coins) << story;
    }
};

TEST_P(RandomSignInTest, all_coins_are_there_once)
{
    if (before > 0) {
        playElsewhere(before);
        has = static_cast<int>(stored()["userData"]["coins"].whole()) - START;
        takeNewPhone();
    }
    // Without a victory the game would begin with its story.
    UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 500, .stars = 1});
    run->play(1);
    won = UserModel::current().coins();
    for (int step = 5 + choose(12); step > 0; --step) {
        doSomething();
        wait();
    }
    network = "on";
    run->command("network on");
    run->play(70);
    expectAll();
    const std::string user = run->user();
    begin();
    run->play(8);
    EXPECT_EQ(run->user(), user) << story;
    expectAll();
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomSignInTest, testing::Range(1, 1 + setting("KELMARA_TURNS", 8)));

} // namespace
