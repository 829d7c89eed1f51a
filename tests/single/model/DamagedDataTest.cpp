#include "codec/Json.h"
#include "controller/CallsMap.h"
#include "controller/Wiring.h"
#include "managers/StorageManager.h"
#include "model/CustomDataModel.h"
#include "model/FriendsModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "model/ProfileModel.h"
#include "single/GameTest.h"

#include <limits>
#include <random>

namespace {

/// Game data and records come from a server or a stored file. Whatever is wrong in one place, the game goes on, and
/// with sound data it is as before.
struct DamagedDataTest : GameTest, Owner {
    std::mt19937 random{1};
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

    static Value withMember(const Value& record, std::string_view changed, const Value& value)
    {
        const Value copy = Value::record();
        for (const auto [key, member] : record.members())
            copy.set(key, key == changed ? value : member);
        return copy;
    }

    /// The same with one place somewhere in it damaged.
    Value damage(const Value& sound, int depth = 0)
    {
        const size_t size = sound.isList() || sound.isRecord() ? sound.size() : 0;
        if (size == 0 || (depth > 0 && random() % 4 == 0))
            return damages[random() % damages.size()];
        const size_t place = random() % size;
        if (sound.isList()) {
            const Value copy = Value::list();
            for (size_t i = 0; i < size; ++i)
                copy.add(i == place ? damage(sound[i], depth + 1) : sound[i]);
            return copy;
        }
        std::string key;
        size_t i = 0;
        for (const auto [name, member] : sound.members())
            if (i++ == place)
                key = name;
        return withMember(sound, key, damage(sound[key], depth + 1));
    }

    void readData(const Value& data) const
    {
        Wiring::readTuning(data);
        Context::registerConfig(data["CONFIG"]);
        Wiring::readTables(data);
        look();
    }
    /// What maps, panels and bars ask.
    static void look()
    {
        UserModel& user = UserModel::current();
        ItemsModel& items = ItemsModel::current();
        user.maxMap();
        user.isMaxLevelLatest();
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

TEST_F(DamagedDataTest, no_table_of_the_game_data_harms_the_game)
{
    const Value sound = Value::record();
    const Value all = LoadController::current().gameData();
    for (const auto [key, table] : all.members()) {
        if (key != "LEVELS") {
            sound.set(key, table);
            continue;
        }
        const Value some = Value::list(); // the first ones show it as well
        for (size_t i = 0; i < std::min<size_t>(table.size(), 30); ++i)
            some.add(table[i]);
        sound.set(key, some);
    }
    for (const auto [key, table] : sound.members())
        for (const Value& damaged : damages)
            readData(withMember(sound, key, damaged));
    for (int i = 0; i < 1500; ++i)
        readData(damage(sound));
    run->play(1);
    readData(all);
    EXPECT_EQ(UserModel::current().coins(), 500);
    EXPECT_EQ(UserModel::current().maxMap(), 1);
}

TEST_F(DamagedDataTest, no_record_of_a_player_harms_the_game)
{
    UserModel::current().addCoins(30);
    run->play(1);
    Value sound;
    CallsMap::current().initGame(*this, [&sound](const Value& answer) { sound = answer; }, {});
    run->play(1);
    ASSERT_TRUE(sound);
    for (const auto [key, member] : sound.members())
        for (const Value& damaged : damages) {
            Wiring::readPlayer(withMember(sound, key, damaged));
            look();
        }
    for (int i = 0; i < 1500; ++i) {
        Wiring::readPlayer(damage(sound));
        look();
        UserModel::current().earnCoins(30);
        HelpersModel::current().addHelpers("bomb", 1);
        LivesModel::current().addLife();
        UserModel::current().getOverallScore();
        if (i % 100 == 0)
            run->play(0.1);
    }
    for (int i = 0; i < 500; ++i) {
        Wiring::readStoredPlayer(damage(StorageManager::current().getUserData()));
        look();
    }
    Wiring::readPlayer(sound);
    EXPECT_EQ(UserModel::current().coins(), 530);
}

} // namespace
