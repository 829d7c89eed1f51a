#include "model/vos/UserVO.h"

#include "codec/Json.h"

#include <gtest/gtest.h>

namespace {

Value read(const char* json)
{
    return Json::read(json).value();
}

TEST(UserVO, reads_lists_of_any_length_side_by_side)
{
    const UserVO user(read(R"({"coins": 12.9, "levelNums": [3, 0, 5, -1, 30001], "highScores": [100, 7, 0, 1, 500],
                               "fuuuFactor": [4], "difficulty": [[null, [1, 2, 3, 4, 5, 6]], 7, "x"]})"));
    EXPECT_EQ(user.coins, 12);
    EXPECT_EQ(user.levels.size(), 3u);
    EXPECT_EQ(user.level(3)->highScore, 100);
    EXPECT_EQ(user.level(3)->closeLosses, 4);
    EXPECT_FALSE(user.level(3)->stages[0]);
    EXPECT_EQ(user.level(3)->stages[1], (AttemptVO{1, 2, 3, 4, 5, 6}));
    EXPECT_EQ(user.level(5)->highScore, 0);
    EXPECT_EQ(user.level(30001)->highScore, 500);
}

TEST(UserVO, comes_back_from_the_store_as_it_was)
{
    UserVO user(read(R"({"userId": "mara", "levelNums": [2, 9], "highScores": [100, 50], "levelStars": [3, 1]})"));
    user.attempt(9, 2).fails = 4;
    user.attempt(11, 0).fails = 1; // begun and never ended
    user.levelLastAttempts[9] = 1234;
    const UserVO same(user.toObject());
    EXPECT_EQ(same.userId, "mara");
    EXPECT_EQ(same.level(9)->stages[2]->fails, 4);
    EXPECT_EQ(same.level(11), nullptr);
    EXPECT_EQ(same.levelLastAttempts, user.levelLastAttempts);
    EXPECT_EQ(Json::write(same.toObject()), Json::write(user.toObject()));
}

} // namespace
