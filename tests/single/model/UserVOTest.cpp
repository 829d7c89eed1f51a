/*
 * Checks how a player's record is turned into levels and back. A record can hold the levels as
 * parallel lists or in a packed form, and both must give the same result. The tests build a
 * `UserVO` from a record, convert the record or the object, and read it again; damaged input is
 * covered as well.
 */
#include "records/UserVO.h"

#include "codec/Json.h"

#include <gtest/gtest.h>
#include <random>

namespace {

Value parseJson(const char* json)
{
    return Json::read(json).value();
}

TEST(UserVO, reads_parallel_lists_of_different_lengths)
{
    // Entries belong together by their position. Levels 0 and -1 are dropped without shifting the
    // others, so 30001 still gets the fifth score, 500. Shorter lists leave the later levels at
    // their defaults.
    const UserVO user(parseJson(R"({"coins": 12.9, "levelNums": [3, 0, 5, -1, 30001], "highScores": [100, 7, 0, 1, 500],
                               "fuuuFactor": [4], "difficulty": [[null, [1, 2, 3, 4, 5, 6]], 7, "x"]})"));
    EXPECT_EQ(user.coins, 12);
    EXPECT_EQ(user.levels.size(), 3u);
    EXPECT_EQ(user.level(3)->highScore, 100);
    EXPECT_EQ(user.level(3)->closeFails, 4);
    EXPECT_FALSE(user.level(3)->attempts[0]);
    EXPECT_EQ(user.level(3)->attempts[1], (AttemptVO{1, 2, 3, 4, 5, 6}));
    EXPECT_EQ(user.level(5)->highScore, 0);
    EXPECT_EQ(user.level(30001)->highScore, 500);
}

/// Earlier versions of the game gave no star for a low score.
TEST(UserVO, every_level_that_was_won_has_a_star)
{
    const Value record = parseJson(R"({"levelNums": [1, 2, 3], "levelStars": [0, 0, 2], "realLevelWins": [1, 0, 4]})");
    const auto expectStars = [&record](const char* when) {
        const UserVO user(record);
        EXPECT_EQ(user.level(1)->stars, 1) << when;
        EXPECT_EQ(user.level(2)->stars, 0) << when;
        EXPECT_EQ(user.level(3)->stars, 2) << when;
    };
    expectStars("in the format of the server");
    // Packing changes the record in place, and the lambda refers to the same record, so the second
    // call reads the packed form.
    UserVO::packLevelsInRecord(record);
    expectStars("in the format of the device");
}

/// In earlier versions of the game, the lists of attempt times had an entry for each level, also for those that are not
/// in `levelNums`.
TEST(UserVO, the_compact_format_keeps_all_data)
{
    // The lists of attempt times are indexed by level number minus one, unlike the scores:
    // 1700000001 at index 2 belongs to level 3, and 7 at index 3 to level 4.
    const Value record = parseJson(R"({"coins": 5, "levelNums": [30001, 3], "highScores": [500, 2000000000],
                                  "difficulty": [null, [[1, 2, 1700000000, -4, 5, 6]]],
                                  "levelFirstAttempts": [0, 0, 1700000001, 7], "levelLastAttempts": [0, 0, 9]})");
    // This must be read before packing, which removes the lists from the record.
    const UserVO before(record);
    UserVO::packLevelsInRecord(record);
    const UserVO after(record);
    EXPECT_FALSE(record.has("levelNums"));
    EXPECT_EQ(after.coins, 5);
    EXPECT_EQ(after.level(3)->highScore, 2'000'000'000);
    EXPECT_EQ(after.level(3)->firstStartTime, 1'700'000'001);
    EXPECT_EQ(after.level(4)->firstStartTime, 7) << "started but never finished";
    EXPECT_FALSE(after.level(4)->hasResult);
    for (const auto& [number, level] : before.levels) {
        EXPECT_EQ(after.level(number)->attempts, level.attempts) << number;
        EXPECT_EQ(after.level(number)->highScore, level.highScore) << number;
    }
    EXPECT_EQ(after.levels.size(), before.levels.size());
}

TEST(UserVO, reads_random_bytes_without_crashing)
{
    // The fixed seed makes a failure repeatable.
    std::mt19937 random(1);
    for (int round = 0; round < 3000; ++round) {
        std::string bytes(random() % 60, '\0');
        for (char& byte : bytes)
            byte = static_cast<char>(random() % 3 == 0 ? 0xFF : random() % 20);
        const UserVO user(Value::record({{"levels", Value::bytes(bytes)}}));
        EXPECT_LE(user.levels.size(), bytes.size());
        // Saving can drop levels, so the comparison starts with an object that has been saved
        // once, not with `user` itself.
        EXPECT_EQ(UserVO(user.toObject()).levels.size(), UserVO(UserVO(user.toObject()).toObject()).levels.size());
    }
}

TEST(UserVO, is_the_same_after_saving_and_loading)
{
    UserVO user(parseJson(R"({"userId": "mara", "levelNums": [2, 9], "highScores": [100, 50], "levelStars": [3, 1]})"));
    user.attempt(9, 2).fails = 4;
    user.attempt(11, 0).fails = 1; // started but never finished
    user.levels[9].lastStartTime = 1234;
    const UserVO restored(user.toObject());
    EXPECT_EQ(restored.userId, "mara");
    EXPECT_EQ(restored.level(9)->attempts[2]->fails, 4);
    // Level 11 has a failed attempt but no result, and saving leaves it out.
    EXPECT_EQ(restored.level(11), nullptr);
    EXPECT_EQ(restored.level(9)->lastStartTime, 1234);
    EXPECT_EQ(Json::write(restored.toObject()), Json::write(user.toObject()));
}

} // namespace
