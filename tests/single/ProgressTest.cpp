// What a player wins, spends and sets has to be the same in the running game, in the device's file and on the server.
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "model/ProfileModel.h"
#include "model/TreasuresModel.h"
#include "services/CallsMap.h"
#include "single/GameTest.h"
#include "single/PlayerSummary.h"
#include "single/Setting.h"

#include <array>
#include <map>
#include <random>

namespace {

// Plays the game against a test server and compares three copies of a player's data: the running
// models, the device's file and the server's record. The first tests follow fixed steps such as a
// restart, a sign-in or a copied folder; the last two draw their actions from a seeded generator
// and work out what the player must have in the end. Both stored records are turned into the same
// kind of text, so one string comparison finds a difference in the numbers listed there. The game
// has to play for a while before a comparison, so that changes reach the file and the server.
// MEMBER is the user id expected after a sign-in.
const std::string MEMBER = "100200300";
constexpr unsigned SEED = 2; // of the random actions

struct ProgressTest : GameTest {
    std::string serverSummary() const { return summarize(storedRecord()); }

    // Goes through a won attempt in order: a life is taken, the attempt ends, the result is saved
    // and a life is given back. It changes the current models, so it also works while a game other
    // than the fixture's `run` is being played. No frame is played here; the caller has to do that
    // before the result is stored.
    static void win(int levelNo, int score, int stars)
    {
        UserModel& user = UserModel::current();
        LivesModel::current().removeLife(levelNo, false, 0, 0);
        user.endAttempt("endSuccess", levelNo, 0);
        user.saveUserScore("endSuccess", {.levelNo = levelNo, .score = score, .stars = stars, .ttf = 60});
        LivesModel::current().addLife();
    }
};

/// A response with hundreds of levels is so long that the game parses it in another thread.
TEST_F(ProgressTest, hundreds_of_levels_are_unchanged_after_a_restart)
{
    constexpr int LEVELS = 400;
    // Scores and stars differ between levels, so that mixed-up levels show in the summary. Level
    // 7, for example, gets 407 points and 1 + 7 % 3 = 2 stars.
    for (int level = 1; level <= LEVELS; ++level)
        win(level, 400 + level, 1 + level % 3);
    run->play(5);
    const std::string before = deviceSummary();
    EXPECT_EQ(before, serverSummary());
    start();
    run->play(2);
    EXPECT_EQ(deviceSummary(), before);
    EXPECT_EQ(UserModel::current().maxCompletedLevel(), LEVELS);
    // The summary doesn't list attempts, so one is checked here. The 60 seconds are the `ttf` that
    // win() saves.
    EXPECT_EQ(UserModel::current().user()->level(7)->attempts[0]->timeToFinish, 60);
}

/// Earlier versions gave no star for a victory with few points.
TEST_F(ProgressTest, old_victories_without_a_star_get_one)
{
    constexpr int HOUSE = LevelsModel::FIRST_POI_LEVEL_NO, SECONDS = 95;
    // The lists belong together by index: entry 0 of each describes the house, with one victory
    // and no star. SECONDS is expected back as the time of its first attempt.
    server.changeGameStartResponses(Value::record(
        {{"userData",
          Value::record({{"levelNums", Value::list({HOUSE})},
                         {"realLevelWins", Value::list({1})},
                         {"levelStars", Value::list({0})},
                         {"difficulty", Value::list({Value::list({Value::list({0, 0, 0, 0, 0, SECONDS})})})}})}}));
    // The coins are compared in each round below, because the added star must not pay a reward as
    // a newly won star does.
    const int coins = UserModel::current().coins();
    for (const char* network : {"on", "off"}) {
        start();
        run->command(std::string("network ") + network);
        run->play(2);
        const LevelResultVO* house = UserModel::current().user()->level(HOUSE);
        ASSERT_TRUE(house);
        EXPECT_EQ(house->stars, 1);
        EXPECT_EQ(house->wins, 1);
        EXPECT_EQ(house->attempts[0]->timeToFinish, SECONDS) << "the time limit of the next house depends on it";
        EXPECT_EQ(UserModel::current().coins(), coins);
    }
    for (const GameServer::Call& call : server.receivedCalls())
        EXPECT_NE(call.endpoint, "single/saveUserData") << "the added star must not be reported as a victory";
}

TEST_F(ProgressTest, signing_in_and_out_keeps_every_number)
{
    // The summaries cover only the file and the server, so the coins of the running game are
    // compared separately. The two seconds before give open calls time to finish.
    const auto allAgree = [&](const char* when) {
        run->play(2);
        EXPECT_EQ(deviceSummary(), serverSummary()) << when;
        EXPECT_EQ(UserModel::current().coins(), storedRecord()["userData"]["coins"].integer()) << when;
    };
    // The member has already played on another device.
    server.createPlayer(MEMBER);
    {
        // A folder of its own makes this a different device. It is declared before the game that
        // uses it, so it is destroyed after that game.
        const TestFolder other;
        const std::string guest = run->userId();
        run.reset();
        GameRun elsewhere(server.address(), other);
        elsewhere.play(6);
        // Won as a guest, before the sign-in that hands it to the member. The score and stars are
        // higher than those won for level 1 on the other device below, so the merge has to keep
        // these.
        win(1, 900, 3);
        ItemsModel::current().addItem("item1", 1, "1");
        CallsMap::current().loginUser();
        elsewhere.play(4);
        ASSERT_EQ(elsewhere.userId(), MEMBER);
    }
    start();
    const std::string guest = run->userId();

    run->command("network off");
    win(1, 500, 1);
    win(2, 700, 2);
    // The same item from the same level as on the other device, so after the sign-in it must count
    // once. "item2" and level 2 are new to the member.
    ItemsModel::current().addItem("item1", 1, "1");
    ItemsModel::current().addItem("item2", 1, "2");
    UserModel::current().addCoins(45);
    UserModel::current().pay(20);
    UserModel::current().setLocale("de");
    ProfileModel::current().setStory(2);
    // Only the user data of the running game is wrapped as a record, so items and the story are
    // not part of this comparison. They are covered when the file is compared with the server.
    const std::string before = summarize(Value::record({{"userData", UserModel::current().user()->toObject()}}));
    // Lets the game store the changes. Without a frame between them and the kill, they would be
    // lost.
    run->play(1);
    kill();

    start();
    EXPECT_EQ(run->userId(), guest);
    EXPECT_EQ(summarize(Value::record({{"userData", UserModel::current().user()->toObject()}})), before);
    allAgree("back online");

    CallsMap::current().loginUser();
    run->play(3);
    EXPECT_EQ(run->userId(), MEMBER);
    EXPECT_EQ(UserModel::current().getLevelStars(1), 3) << "the better result counts";
    EXPECT_EQ(UserModel::current().getLevelStars(2), 2);
    EXPECT_EQ(ItemsModel::current().getAmount("item1"), 1) << "both have found the item in the same level";
    allAgree("signed in");

    CallsMap::current().logoutUser();
    run->play(1);
    EXPECT_FALSE(Context::isFBConnected());
    win(3, 400, 2);
    UserModel::current().addCoins(10);
    allAgree("signed out");
    start();
    // Signing out ends the connection but does not turn the player back into a guest: the next
    // start still belongs to the member, including what was won in between.
    EXPECT_EQ(run->userId(), MEMBER);
    allAgree("the next day");
}

/// A guest's data was copied to a new phone. What the guest had before counts once, and what was won on either phone
/// afterwards is kept.
TEST_F(ProgressTest, a_guest_on_two_phones_becomes_two_guests_when_one_signs_in)
{
    const std::string guest = run->userId();
    win(1, 500, 2);
    UserModel::current().addCoins(45);
    run->play(2);
    run.reset();
    const TestFolder other;
    // The copy is made after the game has ended and before the sign-in, so the folder still holds
    // the data of a guest who has not signed in.
    other.copyFrom(folder);
    start();
    CallsMap::current().loginUser();
    run->play(4);
    ASSERT_EQ(run->userId(), MEMBER);
    // Includes what the guest brought along. The copied folder contains the same coins again, and
    // they must not be added a second time.
    const int had = UserModel::current().coins();
    run.reset();

    {
        // A copy of the copy, so that this start leaves `other` untouched for the offline part
        // below.
        const TestFolder third;
        third.copyFrom(other);
        GameRun run(server.address(), third);
        run.command("network slow 3");
        run.play(5);
        EXPECT_NE(run.userId(), guest);
        EXPECT_TRUE(LoadController::IS_ENDPOINT_INITED) << "the start only waits for one response";
    }
    {
        // Without a network the game can't learn that the guest has signed in elsewhere, so it
        // keeps the old id and collects progress under it. The next start, online, has to move
        // this progress to a new guest.
        GameRun second(server.address(), other);
        second.command("network off");
        second.play(6);
        EXPECT_EQ(second.userId(), guest);
        win(2, 700, 1);
        UserModel::current().addCoins(5);
        second.play(1);
    }
    GameRun second(server.address(), other);
    second.play(8);
    EXPECT_NE(second.userId(), guest);
    EXPECT_TRUE(Context::isRegisteredGuest());
    EXPECT_EQ(UserModel::current().maxCompletedLevel(), 2);
    const int won = 15; // 10 coins for a new star, and the 5 that were added offline
    EXPECT_EQ(deviceSummary(), serverSummary());
    CallsMap::current().loginUser();
    second.play(4);
    EXPECT_EQ(second.userId(), MEMBER);
    // Only the 15 coins won after the copy are added. The 45 from before the copy are already in
    // `had`.
    EXPECT_EQ(UserModel::current().coins(), had + won);
    EXPECT_EQ(UserModel::current().maxCompletedLevel(), 2);
    EXPECT_EQ(deviceSummary(), serverSummary());
}

/// Does random things, and counts what the player must have in the end.
struct RandomActions {
    // The test and the generator are passed by position when this struct is created, so they have
    // to stay the first two members, in this order.
    ProgressTest& test;
    std::mt19937 random;
    // Has to match the coins of a new player, because playFrames() compares the two exactly.
    int64_t coins = 500;
    std::map<std::string, int> items;
    // Changes since the last frame. They are not stored yet, so a kill loses them.
    int64_t newCoins = 0;
    std::map<std::string, int> newItems;
    int steps = 0;
    int64_t signInBonus = 0; // coins for the first sign-in

    int randomBelow(int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); }
    // Playing stores the pending changes, so they move to the expected totals here, and only here.
    // Then the running game and the device's file have to show the same coins.
    void playFrames(double seconds)
    {
        test.run->play(seconds);
        coins += std::exchange(newCoins, 0);
        for (const auto& [name, amount] : std::exchange(newItems, {}))
            items[name] += amount;
        const int has = UserModel::current().coins();
        // Two amounts are accepted, because the actions don't track whether a sign-in has already
        // succeeded and paid the bonus.
        EXPECT_TRUE(has == coins || has == coins + signInBonus) << "the device has " << has << " and not " << coins;
        EXPECT_TRUE(has <= coins + signInBonus);
        const auto file = Amf3::read(Files::current().writableFolder.read(SetupMap::STORAGE_NAME).value_or(""));
        EXPECT_EQ((*file)["users"][GameRun::userId()]["userData"]["coins"].integer(), has);
    }

    void earn()
    {
        const int amount = 1 + randomBelow(50);
        UserModel::current().addCoins(amount);
        newCoins += amount;
    }
    void spend()
    {
        const int amount = 1 + randomBelow(200);
        // A payment that is refused for lack of coins must not change the expected amount.
        if (UserModel::current().pay(amount))
            newCoins -= amount;
    }
    void collect()
    {
        const std::string name = "item" + std::to_string(1 + randomBelow(5));
        // The step number serves as the place of the find. It is different in each step, so two
        // finds of the same item both count.
        ItemsModel::current().addItem(name, 1, std::to_string(steps));
        ++newItems[name];
    }
    void winLevel()
    {
        // The reward depends on the earlier result of the level, so it is measured and not
        // calculated.
        const int before = UserModel::current().coins();
        ProgressTest::win(1 + randomBelow(30), 100 + randomBelow(900), 1 + randomBelow(3));
        newCoins += UserModel::current().coins() - before;
    }

    void step()
    {
        ++steps;
        // The limits are cumulative percentages: 18 of 100 steps earn, the next 8 spend, 10
        // collect and 10 win. 32 play on, which stores the changes, and the last 2 kill the game.
        const int choice = randomBelow(100);
        if (choice < 18)
            earn();
        else if (choice < 26)
            spend();
        else if (choice < 36)
            collect();
        else if (choice < 46)
            winLevel();
        else if (choice < 78)
            playFrames(randomBelow(3) == 0 ? 1 + randomBelow(4) : 0.02);
        else if (choice < 90)
            GameRun::command(std::string("network ") + (randomBelow(2) ? "on" : randomBelow(2) ? "off" : "deaf"));
        else if (choice < 93)
            CallsMap::current().loginUser();
        else if (choice < 95)
            CallsMap::current().logoutUser();
        else if (choice < 98)
            GameRun::command(randomBelow(2) ? "login lost" : "login ok");
        else {
            test.kill();
            // With 500 coins stored and 30 earned since the last frame, 500 are expected after the
            // kill.
            newCoins = 0;
            newItems.clear();
            test.start();
        }
    }
};

TEST_F(ProgressTest, a_thousand_random_actions_lose_nothing_and_count_nothing_twice)
{
    RandomActions player{*this, std::mt19937(SEED)};
    player.signInBonus = Context::config()["MERGE_GUEST_BONUS"].integer();
    // Stops at the first failure, since later steps would only repeat it. The trace names the
    // step.
    for (int i = 0; i < 1000 && !HasFailure(); ++i) {
        SCOPED_TRACE("step " + std::to_string(i));
        player.step();
    }
    // The random steps may have left the network off or logins failing; both have to work before
    // the totals are compared.
    GameRun::command("network on");
    GameRun::command("login ok");
    // Not run->play(), because changes from the last steps still have to move to the expected
    // totals.
    player.playFrames(5);
    start();
    CallsMap::current().loginUser();
    run->play(5);
    EXPECT_EQ(run->userId(), MEMBER);
    // By now the player has signed in at least once, so the bonus is certain and only one amount
    // is right.
    EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), player.coins + player.signInBonus);
    for (const auto& [name, amount] : player.items)
        EXPECT_EQ(ItemsModel::current().getAmount(name), amount) << name;
    EXPECT_EQ(deviceSummary(), serverSummary());
}

/// The player finds items for treasures on three devices, online and offline. On a new device the player is a guest
/// until the next sign-in. KELMARA_SEED=100 KELMARA_TURNS=24 runs 24 tests with other random numbers.
struct TreasuresOnDevicesTest : ProgressTest, testing::WithParamInterface<int> {
    static constexpr int ZONE = 1, LEVELS = 20;

    // An empty pointer is a device that has not been used yet or has been thrown away. open() then
    // creates a new folder.
    std::array<std::unique_ptr<TestFolder>, 3> devices;
    // Each parameter gives its own sequence: KELMARA_SEED=100 with parameter 3 seeds the generator
    // with 103.
    std::mt19937 random{static_cast<unsigned>(numberFromEnvironment("KELMARA_SEED", 0) + GetParam())};

    int randomBelow(int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); }
    // The old game ends before the next one starts. A new device is online even if `isOnline` is
    // false.
    void open(std::unique_ptr<TestFolder>& device, bool isOnline)
    {
        run.reset();
        const bool isNew = !device;
        if (isNew)
            device = std::make_unique<TestFolder>();
        run = std::make_unique<GameRun>(server.address(), *device);
        run->command(isOnline || isNew ? "network on" : "network off");
        run->play(3);
    }
    // Leaves the network on, so a visit that began offline continues online after this.
    void signIn()
    {
        if (Context::isFBConnected())
            return;
        run->command("network on");
        CallsMap::current().loginUser();
        run->play(4);
        ASSERT_EQ(run->userId(), MEMBER);
    }
    void find()
    {
        const int level = 1 + randomBelow(LEVELS);
        const auto names = LevelsModel::current().getLevel(level)->itemNames();
        const std::string& name = names[static_cast<size_t>(randomBelow(static_cast<int>(names.size())))];
        // Checks only what this device knows. Two devices can still collect the same item of a
        // level while one is offline, and the server must count it once.
        if (!ItemsModel::current().hasGotForLevel(name, level))
            TreasuresModel::current().collectItem(name, level);
    }
    static void openTreasures()
    {
        const TreasuresModel& treasures = TreasuresModel::current();
        for (const ZoneTreasureLevelVO& treasure : treasures.getTreasureByZone(ZONE)->treasures)
            if (treasures.shouldBeAwarded(ZONE, treasure.level))
                EXPECT_TRUE(treasures.reward(ZONE, treasure.level));
    }
};

TEST_P(TreasuresOnDevicesTest, each_full_treasure_is_paid_once)
{
    // The bonus for the first sign-in is counted from the start, so that only treasures can change
    // the coins after that.
    const int64_t before = UserModel::current().coins() + Context::config()["MERGE_GUEST_BONUS"].integer();
    signIn();
    for (int visit = 0; visit < 10; ++visit) {
        auto& device = devices[static_cast<size_t>(randomBelow(3))];
        if (randomBelow(5) == 0) {
            // The game has to end before its folder is deleted.
            run.reset();
            device.reset(); // and with it all unsent calls
        }
        open(device, randomBelow(2) == 0);
        for (int finds = randomBelow(8); finds > 0; --finds)
            find();
        if (randomBelow(2) == 0)
            signIn();
        if (Context::isFBConnected() && randomBelow(2) == 0)
            openTreasures();
        run->play(0.5);
    }
    // Each device goes online once more and signs in, so that finds it still holds reach the
    // server.
    for (auto& device : devices) {
        open(device, true);
        signIn();
    }
    // The first device was synchronized before the other two, so it is opened again to load their
    // finds as well.
    open(devices[0], true);
    openTreasures();
    run->play(1);
    // Adds up the coins of each treasure that the finds are enough for, no matter which device
    // opened it. If treasures needed 3 and 6 keys, 5 finds would pay only for the first.
    int64_t paid = 0;
    const int found = UserModel::current().getAllKeysByZone(ZONE);
    for (const ZoneTreasureLevelVO& treasure : TreasuresModel::current().getTreasureByZone(ZONE)->treasures)
        if (treasure.keys <= found)
            paid += treasure.rewards["coins"].integer();
    // Without a single full treasure the comparison below would prove nothing.
    EXPECT_GT(paid, 0);
    EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), before + paid) << "after " << found << " finds";
}

INSTANTIATE_TEST_SUITE_P(Seeds, TreasuresOnDevicesTest,
                         testing::Range(1, 1 + numberFromEnvironment("KELMARA_TURNS", 3)));

} // namespace
