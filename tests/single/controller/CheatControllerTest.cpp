/*
 * Checks how CheatController completes an account that contains the test score. The player gets
 * five won levels and a house, first with ordinary scores and then with 50'000 points in one
 * level. The test looks at the items, at the score of the house and at the calls that reach the
 * server.
 */
#include "controller/CheatController.h"

#include "codec/Json.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "single/GameTest.h"

namespace {

/// The player has won five levels with one item each, and a house belongs to the first three levels.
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
        // The house has the number 30001 and covers levels 1 to 3, so winning five levels is
        // enough for it.
        rows.add(Value::list(
            {30001, "poi", Value(), Value::record({{"level", 1}, {"order", 1}, {"maxLevel", 3}}), "", "", "", "", 1}));
        LevelsModel::current().loadLevels(rows);
        for (int level = 1; level <= 5; ++level)
            UserModel::current().user()->levels[level] = {.highScore = 100, .stars = 1, .hasResult = true};
    }
};

TEST_F(CheatControllerTest, completes_accounts_with_the_test_score)
{
    ItemsModel& items = ItemsModel::current();
    EXPECT_FALSE(CheatController::current().checkCompletedLevels()) << "there is no test score";
    // One of the five items is there already. It must still be counted once afterwards, so only
    // missing items may be added.
    items.addItem("item2", 1, "2");
    run->play(1);
    // Remembers how many calls have arrived, so that only those caused by the completion are
    // compared below.
    const size_t before = server.receivedCalls().size();
    UserModel::current().user()->levels[5].highScore = 50'000;
    EXPECT_TRUE(CheatController::current().checkCompletedLevels());
    EXPECT_FALSE(CheatController::current().checkCompletedLevels()) << "the account has all items, so it is complete";
    run->play(1);
    for (int level = 1; level <= 5; ++level)
        EXPECT_EQ(items.getAmount("item" + std::to_string(level)), 1);
    EXPECT_EQ(items.getAmount(ItemsModel::KEY), 1) << "the key of the house";
    EXPECT_EQ(UserModel::current().getBestScore(30001), 50'000);
    std::string newCalls;
    for (size_t i = before; i < server.receivedCalls().size(); ++i)
        newCalls += server.receivedCalls()[i].endpoint + " ";
    // Items 1, 3, 4 and 5 were missing, but they go to the server in a single addItem call.
    EXPECT_EQ(newCalls, "storePoiData storePoiData addItem single/saveUserData ");
}

} // namespace
