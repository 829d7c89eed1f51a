#include "controller/CheatController.h"

#include "codec/Json.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "single/GameTest.h"

namespace {

/// Five levels with an item each; the house behind level 3 opens with level 4.
struct CheatControllerTest : GameTest {
    void SetUp() override
    {
        GameTest::SetUp();
        Value rows = Value::list();
        for (int level = 1; level <= 5; ++level)
            rows.add(
                Value::list({level, "normal", Value(),
                             Value::record({{"items", Value::list({Value::list({"item" + std::to_string(level)})})}}),
                             "", "", "", "", 1}));
        rows.add(Value::list(
            {30001, "poi", Value(), Value::record({{"level", 1}, {"order", 1}, {"maxLevel", 3}}), "", "", "", "", 1}));
        LevelsModel::current().loadLevels(rows);
        for (int level = 1; level <= 5; ++level)
            UserModel::current().user()->levels[level] = {.highScore = 100, .stars = 1, .isPlayed = true};
    }
};

TEST_F(CheatControllerTest, fills_in_what_a_marked_account_lacks)
{
    ItemsModel& items = ItemsModel::current();
    EXPECT_FALSE(CheatController::current().checkCompletedLevels()) << "no mark";
    items.addItem("item2", 1, "2");
    run->play(1);
    const size_t before = server.calls().size();
    UserModel::current().user()->levels[5].highScore = 50'000;
    EXPECT_TRUE(CheatController::current().checkCompletedLevels());
    EXPECT_FALSE(CheatController::current().checkCompletedLevels()) << "its items tell that it was done";
    run->play(1);
    for (int level = 1; level <= 5; ++level)
        EXPECT_EQ(items.getAmount("item" + std::to_string(level)), 1);
    EXPECT_EQ(items.getAmount(ItemsModel::KEY), 1) << "of the won house";
    EXPECT_EQ(UserModel::current().getBestScore(30001), 50'000);
    std::string heard;
    for (size_t i = before; i < server.calls().size(); ++i)
        heard += server.calls()[i].endpoint + " ";
    EXPECT_EQ(heard, "storePoiData storePoiData addItem single/saveUserData ");
}

} // namespace
