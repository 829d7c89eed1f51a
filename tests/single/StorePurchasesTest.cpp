// Everything that the store sells, with all outcomes of a purchase. The game is killed at every moment of it.
#include "codec/Json.h"
#include "files/Files.h"
#include "managers/StorageManager.h"
#include "model/LivesModel.h"
#include "model/ProductsModel.h"
#include "model/ProfileModel.h"
#include "model/SubscriptionModel.h"
#include "single/GameTest.h"

#include <cmath>
#include <fstream>
#include <map>

namespace {

/// Ids of products that are sold for money, one of each kind. Each test buys them all.
const std::string PRODUCT_IDS[] = {"6001", "1001", "2001", "7001", "4001", "8001", "9001"};
/// The product that is only offered for a limited time.
constexpr const char* LIMITED_OFFER = "8001";
/// Id of an hour of unlimited lives, which is sold for coins.
const std::string HOUR_OF_LIVES_ID = "5002";

/// What happens from the start screen on. The steps are debug commands, "buy", "buy lives" and "restart".
struct Scenario {
    const char* name;
    std::vector<std::string> steps;
    size_t sold; // number of products that are delivered if the game is not killed

    friend void PrintTo(const Scenario& story, std::ostream* out) { *out << story.name; }
};
constexpr size_t PRODUCT_COUNT = std::size(PRODUCT_IDS);
const Scenario SCENARIOS[] = {
    {"bought", {"buy"}, PRODUCT_COUNT},
    {"cancelled", {"purchase cancel", "buy"}, 0},
    {"failed", {"purchase fail", "buy"}, 0},
    {"pending", {"purchase defer", "buy", "purchase ok"}, PRODUCT_COUNT},
    {"owned_already", {"purchase late", "buy", "purchase ok", "buy"}, PRODUCT_COUNT},
    {"no_result", {"purchase none", "buy"}, 0},
    {"result_after_a_restart", {"purchase late", "buy", "restart"}, PRODUCT_COUNT},
    {"offline", {"network off", "buy", "network on"}, PRODUCT_COUNT},
    {"the_response_is_lost", {"network deaf", "buy", "network off", "network on"}, PRODUCT_COUNT},
    {"lives_bought", {"buy lives"}, 1},
    {"lives_offline", {"network off", "buy lives", "network on"}, 0},
    {"lives_the_response_is_lost", {"network deaf", "buy lives", "network on", "buy lives"}, 1},
};
struct System {
    const char *name, *text;

    friend void PrintTo(const System& system, std::ostream* out) { *out << system.name; }
};
constexpr System SYSTEMS[] = {{"Android", "Linux"}, {"iOS", "iPhone OS 14.4 iPhone12,1"}};

// ---- what the player owns

/// Amounts of coins, cash and boosters, and hours of unlimited lives, by name.
using Belongings = std::map<std::string, int64_t>;

/// Reads a player record of the server or the device, which have the same form.
Belongings readBelongings(const Value& record)
{
    Belongings all{{"coins", record["userData"]["coins"].integer()},
                   {"cash", record["userData"]["cash"].integer()},
                   {"hours", std::lround(record["lives"]["freeLives"].number() / 3600)}};
    const Value helpers = record["helpers"];
    for (const Value& each : helpers.items())
        if (each["amount"].integer() > 0)
            all[each["name"].text()] = each["amount"].integer();
    return all;
}

void addAward(Belongings& all, const ProductVO::Award& award)
{
    all["coins"] += award.coins;
    all["cash"] += award.cash;
    all["hours"] += award.lives == "day"   ? 24 * award.interval
                    : award.lives == "sec" ? award.interval / 3600
                                           : award.interval;
    for (const ProductVO::Helper& each : award.helpers)
        all[each.helper] += each.amount;
}

using Files = std::map<std::string, std::string>;

std::string readFile(const std::filesystem::path& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

void writeFiles(const std::string& folder, const Files& files)
{
    for (const auto& [name, bytes] : files)
        std::ofstream(folder + "/" + name, std::ios::binary) << bytes;
}

// ---- device, store and server

/// All files that exist if the game is killed at this moment.
struct Snapshot {
    std::string deviceRecord;                // the file with the player's record
    Files store;                             // files of the simulated store on the device
    Files server;                            // files of the server's database
    std::string serverRecord;                // the player's record on the server, as JSON
    std::map<std::string, std::string> paid; // product ids of all payments, by transaction id
    size_t nextStep;
    int64_t time;

    bool equals(const Snapshot& other) const
    {
        return deviceRecord == other.deviceRecord && store == other.store && serverRecord == other.serverRecord;
    }
};

/// A device, its store and a game server.
class StoreSimulation {
public:
    explicit StoreSimulation(const System& system)
    {
        writeFiles(_device.path(), {{"device.json", Json::write(Value::record({{"systemText", system.text}}))}});
        start(0);
        play(6);
        ProfileModel::current().enableSpecialSale(LIMITED_OFFER);
        play(1);
        _user = GameRun::userId();
        _initialBelongings = readBelongings(StorageManager::current().getUserData());
    }
    /// Continues with the files of another simulation, as they were at this moment.
    StoreSimulation(const StoreSimulation& other, const Snapshot& moment)
        : _user(other._user), _paid(moment.paid), _initialBelongings(other._initialBelongings)
    {
        _device.copyFrom(other._device);
        for (const char* file : STORE_FILES)
            std::filesystem::remove(_device.path() + "/" + file);
        writeFiles(_device.path(), {{SetupMap::STORAGE_NAME, moment.deviceRecord}});
        writeFiles(_device.path(), moment.store);
        writeFiles(_server.path(), moment.server);
        start(moment.time);
        play(6);
    }

    /// Ends the game and the server. Must be called before the next simulation is created, since only one game can run
    /// at a time.
    void end()
    {
        _run.reset();
        _gameServer.reset();
    }

    void play(double seconds)
    {
        _run->play(seconds);
        const Value sold = Json::read(readFile(_device.path() + "/" + STORE_FILES[0])).value_or(Value());
        for (const Value& each : sold.items())
            _paid[each["transactionId"].text()] = each["productId"].text();
    }
    void perform(const std::string& step)
    {
        if (step == "restart")
            start(Clock::current().unixTime());
        else if (step == "buy lives")
            LivesModel::current().buyLives(HOUR_OF_LIVES_ID);
        else if (step == "buy again")
            ProductsModel::current().purchaseProduct(PRODUCT_IDS[0]);
        else if (step == "buy")
            for (const std::string& id : PRODUCT_IDS)
                ProductsModel::current().purchaseProduct(id);
        else
            _run->command(step);
        play(0);
    }

    Snapshot takeSnapshot(size_t nextStep) const
    {
        Snapshot moment{.deviceRecord = readFile(_device.path() + "/" + SetupMap::STORAGE_NAME),
                        .serverRecord = Json::write(_gameServer->playerRecord(_user)),
                        .paid = _paid,
                        .nextStep = nextStep,
                        .time = Clock::current().unixTime()};
        for (const char* file : STORE_FILES)
            if (std::string bytes = readFile(_device.path() + "/" + file); !bytes.empty())
                moment.store[file] = std::move(bytes);
        return moment;
    }
    void addServerFiles(Snapshot& moment) const
    {
        for (const char* file : {"players.db", "players.db-wal"})
            moment.server[file] = readFile(_server.path() + "/" + file);
    }

    size_t countDelivered() const { return _paid.size() + static_cast<size_t>(countBoughtHours()); }

    /// Checks that the player owns exactly what was paid for, on the device and on the server.
    void check(const std::string& when) const
    {
        const bool isSubscribed =
            std::ranges::any_of(_paid, [](const auto& paid) { return productOf(paid.second).award.subscription > 0; });
        EXPECT_EQ(SubscriptionModel::current().isActive(), isSubscribed) << when;
        Belongings expected = belongingsPaidFor();
        expected["hours"] += countBoughtHours();
        expected["coins"] -=
            countBoughtHours() * std::lround(ProductsModel::current().getProductById(HOUR_OF_LIVES_ID)->price);
        EXPECT_EQ(readBelongings(_gameServer->playerRecord(_user)), expected) << when << ", at the server";
        EXPECT_EQ(readBelongings(StorageManager::current().getUserData()), expected) << when << ", on the device";
        EXPECT_EQ(UserModel::current().coins(), expected["coins"]) << when << ", on the screen";
        EXPECT_TRUE(UncheckedPurchases::all().empty()) << when;
        const bool isOfferSold =
            std::ranges::any_of(_paid, [](const auto& paid) { return paid.second.ends_with(LIMITED_OFFER); });
        EXPECT_EQ(ProfileModel::current().isDeal(), !isOfferSold)
            << when << ", the offer must disappear when it is bought";
    }

private:
    static constexpr const char* STORE_FILES[] = {"store.json", "store-pending.json"};

    TestFolder _device, _server;
    std::unique_ptr<GameServer> _gameServer;
    std::unique_ptr<GameRun> _run;
    std::string _user;
    std::map<std::string, std::string> _paid;
    Belongings _initialBelongings;

    void start(int64_t time)
    {
        static const Value CASH_PRODUCTS = *Json::read(R"({"SERVER_PRODUCTS": {"cashPanel": {"packages": [
            {"id": "2001", "platformId": "kelmara.2001", "price": "$0.99", "award": {"cash": 20, "helpers": [{"helper": "lamp", "amount": 2}]}}]}}})");
        end();
        GameServer::Options options = SERVER_OPTIONS;
        options.databaseFile = _server.path() + "/players.db";
        options.tableChanges = CASH_PRODUCTS;
        _gameServer = std::make_unique<GameServer>(options);
        _run = std::make_unique<GameRun>(_gameServer->address(), _device);
        if (time != 0)
            Clock::current().setUnixTime(time);
        serverTime = Clock::current().unixTime() / 1000;
    }

    static const ProductVO& productOf(const std::string& platformId)
    {
        return *ProductsModel::current().getProductById(platformId.substr(platformId.find('.') + 1));
    }
    Belongings belongingsPaidFor() const
    {
        Belongings all = _initialBelongings;
        bool isSubscribed = false;
        for (const auto& [transaction, platformId] : _paid) {
            const ProductVO::Award& award = productOf(platformId).award;
            addAward(all, award);
            isSubscribed |= award.subscription > 0;
        }
        if (isSubscribed) // the subscription's gift for the first day
            all["coins"] +=
                SubscriptionModel::current().getAvailableSubscription().at(SubscriptionAwardVO::COINS).quantity;
        return all;
    }
    /// How often an hour of lives was bought for coins: these are the hours that no payment explains.
    int64_t countBoughtHours() const
    {
        return readBelongings(_gameServer->playerRecord(_user))["hours"] - belongingsPaidFor()["hours"];
    }
};

// ---- tests

struct StorePurchasesTest : testing::TestWithParam<std::tuple<Scenario, System>> {
    const Scenario& scenario = std::get<0>(GetParam());
    std::vector<Snapshot> snapshots; // all different moments of the purchase

    /// Adds a moment if it differs from the last one. If device and server have changed in the same frame, the game
    /// could have been killed between the two changes, in either order. These moments are added as well.
    void addSnapshot(const StoreSimulation& world, Snapshot now)
    {
        if (!snapshots.empty() && now.equals(snapshots.back()))
            return;
        world.addServerFiles(now);
        if (!snapshots.empty() && now.deviceRecord != snapshots.back().deviceRecord &&
            now.serverRecord != snapshots.back().serverRecord) {
            Snapshot deviceLast = now, deviceFirst = snapshots.back();
            deviceLast.deviceRecord = snapshots.back().deviceRecord;
            deviceFirst.deviceRecord = now.deviceRecord;
            snapshots.push_back(deviceLast);
            snapshots.push_back(deviceFirst);
        }
        snapshots.push_back(now);
    }
    void playScenario(StoreSimulation& world)
    {
        constexpr int FRAMES_PER_STEP = 90;
        for (size_t i = 0; i < scenario.steps.size(); ++i) {
            world.perform(scenario.steps[i]);
            for (int frame = 0; frame < FRAMES_PER_STEP; ++frame) {
                addSnapshot(world, world.takeSnapshot(i + 1));
                world.play(1.0 / 60);
            }
        }
    }
    void check(StoreSimulation& world, const std::string& when)
    {
        world.play(2);
        world.check(when);
        const size_t sold = world.countDelivered();
        world.perform("purchase ok");
        world.perform("buy again");
        world.play(3);
        world.check(when + ", and then bought again");
        EXPECT_EQ(world.countDelivered(), sold + 1) << when << ": the store must still work";
    }
};

TEST_P(StorePurchasesTest, paid_products_are_delivered_once_even_if_the_game_is_killed)
{
    StoreSimulation world(std::get<1>(GetParam()));
    playScenario(world);
    world.play(2);
    EXPECT_EQ(world.countDelivered(), scenario.sold);
    check(world, "never killed");
    world.end();
    for (const Snapshot& moment : snapshots) {
        StoreSimulation next(world, moment);
        for (size_t i = moment.nextStep; i < scenario.steps.size(); ++i) {
            next.perform(scenario.steps[i]);
            next.play(2);
        }
        check(next, "killed in moment " + std::to_string(&moment - snapshots.data()) + " of " +
                        std::to_string(snapshots.size()) + ", after step " + std::to_string(moment.nextStep));
    }
}

INSTANTIATE_TEST_SUITE_P(All, StorePurchasesTest,
                         testing::Combine(testing::ValuesIn(SCENARIOS), testing::ValuesIn(SYSTEMS)),
                         [](const auto& cell) {
                             return std::string(std::get<0>(cell.param).name) + "_" + std::get<1>(cell.param).name;
                         });

} // namespace
