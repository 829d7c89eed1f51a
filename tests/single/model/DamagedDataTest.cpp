/*
 * Feeds damaged copies of valid game data and player records to the data readers and then calls
 * the models, to see that nothing crashes. Each test first puts every value of a fixed list in
 * place of each top-level entry, then damages random places in many rounds. At the end it reads
 * valid data again and checks that the player's coins are right. The models live on through all
 * rounds of a test, so damage that stays behind in them would show up there.
 */
#include "codec/Json.h"
#include "managers/StorageManager.h"
#include "model/CustomDataModel.h"
#include "model/FriendsModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "model/ProfileModel.h"
#include "services/CallsMap.h"
#include "services/DataReaders.h"
#include "single/GameTest.h"

#include <limits>
#include <random>

namespace {

/// Game data and player records come from a server or a stored file. The game must survive damaged values in them, and
/// work as before as soon as it gets valid data.
struct DamagedDataTest : GameTest, Owner {
    // The fixed seed gives the same sequence in each run, so a failure in a random round can be
    // repeated.
    std::mt19937 random{1};
    // Covers each type that a reader may meet: null, a flag, numbers at and beyond the limits of
    // int, a NaN that isn't even equal to itself, text, and containers that are empty or have
    // unsuitable members.
    const std::vector<Value> damages{Value(),
                                     true,
                                     -1,
                                     std::numeric_limits<int>::max(),
                                     std::numeric_limits<int>::min(),
                                     1e300,
                                     std::numeric_limits<double>::quiet_NaN(),
                                     "",
                                     "x,-|.9999999999",
                                     Value::list(),
                                     Value::record(),
                                     Value::list({Value(), -1, "x", Value::list({Value::list()}), Value::record()}),
                                     Value::record({{"name", Value::list()}, {"x", Value::record()}, {"1", -1}})};

    // Builds a new record, so the source keeps its own set of members for the next round. If no
    // member has the name `changed`, the result is a plain copy. A Value can be filled although it
    // is const, because it refers to its content.
    static Value withMember(const Value& record, std::string_view changed, const Value& value)
    {
        const Value copy = Value::record();
        for (const auto [key, member] : record.members())
            copy.set(key, key == changed ? value : member);
        return copy;
    }

    /// Returns a copy in which one random value is damaged.
    Value damage(const Value& valid, int depth = 0)
    {
        const size_t size = valid.isList() || valid.isRecord() ? valid.size() : 0;
        // Plain values and empty containers have no part to go down into, so they are replaced
        // themselves. Below the top, a filled container is also replaced as a whole in one of four
        // cases. At depth 0 it never is, so the damage stays inside the data.
        if (size == 0 || (depth > 0 && random() % 4 == 0))
            return damages[random() % damages.size()];
        // One child is damaged and the others are taken over: a list of three with index 1 becomes
        // first, damaged second, third.
        const size_t damagedIndex = random() % size;
        if (valid.isList()) {
            const Value copy = Value::list();
            for (size_t i = 0; i < size; ++i)
                copy.add(i == damagedIndex ? damage(valid[i], depth + 1) : valid[i]);
            return copy;
        }
        // Members are found by name and not by position, so the loop counts up to damagedIndex to
        // get the key.
        std::string key;
        size_t i = 0;
        for (const auto [name, member] : valid.members())
            if (i++ == damagedIndex)
                key = name;
        return withMember(valid, key, damage(valid[key], depth + 1));
    }

    // The queries come last, so they meet the combined result of all three readers. The entry
    // "CONFIG" can itself be the damaged one.
    void readData(const Value& data) const
    {
        DataReaders::readTuning(data);
        Context::registerConfig(data["CONFIG"]);
        DataReaders::readTables(data);
        queryModels();
    }
    /// Calls the functions of the models that maps, panels and bars call.
    static void queryModels()
    {
        UserModel& user = UserModel::current();
        ItemsModel& items = ItemsModel::current();
        user.maxMap();
        user.isMaxLevelLatest();
        // The results are ignored, because the test is about surviving the call. The numbers lie
        // below the first level, among ordinary levels, in the range of the houses and at the
        // limit, where adding one would overflow.
        for (const int number : {-1, 0, 1, 7, 30001, std::numeric_limits<int>::max()}) {
            user.isLockOpened(number);
            user.isMapFinished(number);
            user.uniqueZoneLevelsPassed(number);
            user.getAllKeysByZone(number);
            items.hasLevelNeededItem(number);
            items.areAllCollectedForZoneByLevel(number);
            FriendsModel::current().getTopScoresProvider(number);
            CustomDataModel::current().getPoiTime(number);
        }
        items.canAfford("key");
        HelpersModel::current().inGameHelpers();
        LivesModel::current().timeToNextLife();
        ProfileModel::current().isDeal();
    }
};

TEST_F(DamagedDataTest, the_game_survives_damaged_game_data)
{
    const Value valid = Value::record();
    const Value gameData = LoadController::current().gameData();
    for (const auto [key, table] : gameData.members()) {
        if (key != "LEVELS") {
            valid.set(key, table);
            continue;
        }
        const Value firstLevels = Value::list(); // not all levels, because the test would take too long
        for (size_t i = 0; i < std::min<size_t>(table.size(), 30); ++i)
            firstLevels.add(table[i]);
        valid.set(key, firstLevels);
    }
    // With 13 damages, each table is read 13 times while all other tables are valid.
    for (const auto [key, table] : valid.members())
        for (const Value& damaged : damages)
            readData(withMember(valid, key, damaged));
    // Each round starts from `valid` again, so damages don't pile up in the data, but the models
    // aren't reset in between.
    for (int i = 0; i < 1500; ++i)
        readData(damage(valid));
    run->play(1);
    // The complete data, with all levels, must bring the game back to the values of a new player.
    readData(gameData);
    EXPECT_EQ(UserModel::current().coins(), 500);
    EXPECT_EQ(UserModel::current().maxMap(), 1);
}

TEST_F(DamagedDataTest, the_game_survives_damaged_player_records)
{
    // These coins make the record differ from that of a new player. The 530 at the end can
    // therefore not come from a default of 500.
    UserModel::current().addCoins(30);
    run->play(1);
    Value valid;
    // The answer comes through the callback while the game plays. All later rounds are built on
    // it, so the test stops if there is none.
    CallsMap::current().initGame(*this, [&valid](const Value& answer) { valid = answer; }, {});
    run->play(1);
    ASSERT_TRUE(valid);
    for (const auto [key, member] : valid.members())
        for (const Value& damaged : damages) {
            DataReaders::readServerPlayer(withMember(valid, key, damaged));
            queryModels();
        }
    for (int i = 0; i < 1500; ++i) {
        DataReaders::readServerPlayer(damage(valid));
        queryModels();
        // Changing coins, boosters and lives makes the models calculate with the values they took
        // from the damaged record.
        UserModel::current().earnCoins(30);
        HelpersModel::current().addHelpers("bomb", 1);
        LivesModel::current().addLife();
        UserModel::current().getOverallScore();
        if (i % 100 == 0)
            run->play(0.1);
    }
    // Unlike above, the source is read from the storage in each round, so it is whatever the game
    // has stored by then.
    for (int i = 0; i < 500; ++i) {
        DataReaders::readStoredPlayer(damage(StorageManager::current().getUserData()));
        queryModels();
    }
    // The valid record must replace all that the rounds have earned or damaged.
    DataReaders::readServerPlayer(valid);
    EXPECT_EQ(UserModel::current().coins(), 530);
}

} // namespace
