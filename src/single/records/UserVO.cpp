/*
 * Converts a player's record between its stored form and `UserVO`, above all the results of the
 * levels. These come either as parallel lists or as packed numbers under `LEVELS`; the constructor
 * prefers the packed form, and `toObject` writes only that one. `packLevelsInRecord` converts a
 * record in place without building a `UserVO`. Packed numbers have no names, so
 * `writePackedLevels` and `readPackedLevels` must handle the same values in the same order.
 */
#include "records/UserVO.h"

#include "codec/PackedNumbers.h"

#include <algorithm>
#include <utility>

namespace {

using Levels = UserVO::Levels;

constexpr const char *LEVELS = "levels", *FIRST_START_TIMES_KEY = "levelFirstAttempts",
                     *LAST_START_TIMES_KEY = "levelLastAttempts";
// Part of the packed format: the reader expects this many attempt flags for each level with a
// result, so another size would misread data that is already stored.
constexpr size_t TASKS_PER_LEVEL = std::tuple_size_v<decltype(LevelResultVO::attempts)>;

/// Each victory has at least one star. Earlier versions gave none if the score was low.
int ensureStarForVictory(int stars, int wins)
{
    return wins > 0 ? std::max(stars, 1) : stars;
}

// ---- parallel lists of the server and of earlier versions

struct LevelLists {
    // Entries at the same place belong together: with `levelNums` [3, 7] and `highScores` [100,
    // 200], level 7 has the score 200.
    Value numbers, scores, stars, wins, fails, closeLosses, attempts;

    explicit LevelLists(const Value& record)
        : numbers(record["levelNums"]),
          scores(record["highScores"]),
          stars(record["levelStars"]),
          wins(record["realLevelWins"]),
          fails(record["realLevelFails"]),
          closeLosses(record["fuuuFactor"]),
          attempts(record["difficulty"])
    {
    }
    static void remove(const Value& record)
    {
        // The two lists of times are not members of this struct, but they have to go as well once
        // the levels are packed.
        for (const char* name : {"levelNums", "highScores", "levelStars", "realLevelWins", "realLevelFails",
                                 "fuuuFactor", "difficulty", FIRST_START_TIMES_KEY, LAST_START_TIMES_KEY})
            record.remove(name);
    }
    LevelResultVO read(size_t place) const
    {
        const auto at = [place](const Value& list) { return static_cast<int>(list[place].integer()); };
        LevelResultVO level{.highScore = at(scores),
                            .stars = ensureStarForVictory(at(stars), at(wins)),
                            .wins = at(wins),
                            .fails = at(fails),
                            .closeFails = at(closeLosses),
                            .hasResult = true};
        // An attempt that is not a list stays empty, which is different from an attempt with
        // zeros.
        for (size_t stage = 0; stage < TASKS_PER_LEVEL; ++stage)
            if (const Value attempt = attempts[place][stage]; attempt.isList())
                level.attempts[stage] = readAttempt(attempt);
        return level;
    }
    static AttemptVO readAttempt(const Value& list)
    {
        const auto at = [&list](size_t place) { return static_cast<int>(list[place].integer()); };
        return {at(0), at(1), list[2].integer(), list[3].integer(), at(4), at(5)};
    }
};

/// Reads a list of times: entry 0 belongs to level 1.
void readStartTimes(Levels& levels, const Value& list, int64_t LevelResultVO::*time)
{
    // Empty entries are skipped, since `levels[…]` would otherwise create a level that has no
    // data.
    for (size_t i = 0; i < list.items().size(); ++i)
        if (list[i])
            levels[static_cast<int>(i) + 1].*time = list[i].integer();
}

Levels readLevelsFromLists(const Value& record)
{
    Levels levels;
    const LevelLists lists(record);
    // Numbers that are no valid level are ignored. If a number occurs twice, the later entry
    // replaces the earlier one.
    for (size_t i = 0; i < lists.numbers.items().size(); ++i)
        if (const int64_t number = lists.numbers[i].integer(); number > 0 && number < INT32_MAX)
            levels[static_cast<int>(number)] = lists.read(i);
    // The times must follow the results, because the assignment above replaces the whole level and
    // would erase them.
    readStartTimes(levels, record[FIRST_START_TIMES_KEY], &LevelResultVO::firstStartTime);
    readStartTimes(levels, record[LAST_START_TIMES_KEY], &LevelResultVO::lastStartTime);
    return levels;
}

// ---- packed form on the device

/// For levels that were never played to their end, only the times are written.
Value writePackedLevels(const Levels& levels)
{
    // The step, two times, the result flag and five counts make 9; each task has a flag and six
    // parts, which makes 7. Two tasks would need 9 + 14 = 23.
    constexpr size_t MAX_NUMBERS_PER_LEVEL = 9 + 7 * TASKS_PER_LEVEL;
    PackedNumbers::Writer bytes(MAX_NUMBERS_PER_LEVEL * levels.size());
    int last = 0;
    for (const auto& [number, level] : levels) {
        // Skipped levels leave `last` alone, so the next step is measured from the last level that
        // was written.
        if (number < 1 || (!level.hasResult && level.firstStartTime == 0 && level.lastStartTime == 0))
            continue;
        // Stores the distance to the previous level: levels 3, 4 and 10 become 3, 1 and 6. This
        // needs ascending numbers, as the reader takes a step below 1 for damage.
        bytes.add(number - std::exchange(last, number));
        bytes.add(level.firstStartTime);
        bytes.add(level.lastStartTime);
        bytes.add(level.hasResult);
        if (!level.hasResult)
            continue;
        for (const int count : {level.highScore, level.stars, level.wins, level.fails, level.closeFails})
            bytes.add(count);
        for (const auto& attempt : level.attempts) {
            bytes.add(attempt.has_value());
            if (attempt)
                for (const int64_t part :
                     {int64_t{attempt->fails}, int64_t{attempt->closeFails}, attempt->firstAttemptTime,
                      attempt->lastAttemptTime, int64_t{attempt->rigMode}, int64_t{attempt->timeToFinish}})
                    bytes.add(part);
        }
    }
    return Value::bytes(bytes.bytes());
}

// Stops after `most` levels. If the data is damaged, the levels read up to there are kept.
Levels readPackedLevels(std::string_view packed, size_t most = SIZE_MAX)
{
    Levels levels;
    PackedNumbers::Reader numbers(packed);
    for (int number = 0; !numbers.isAtEnd() && levels.size() < most;) {
        const int64_t step = numbers.next();
        // Comparing with the remaining room avoids an overflow in the sum: at INT32_MAX - 5, a
        // step of 6 is refused.
        if (step < 1 || step > INT32_MAX - number)
            break; // the data is damaged
        number += static_cast<int>(step);
        // The numbers only grow, so the end is the right hint for the insertion.
        LevelResultVO& level = levels.try_emplace(levels.end(), number)->second;
        level.firstStartTime = numbers.next();
        level.lastStartTime = numbers.next();
        level.hasResult = numbers.next() != 0;
        if (!level.hasResult)
            continue;
        for (int* count : {&level.highScore, &level.stars, &level.wins, &level.fails, &level.closeFails})
            *count = numbers.nextInt();
        level.stars = ensureStarForVictory(level.stars, level.wins);
        for (auto& attempt : level.attempts)
            if (numbers.next() != 0)
                attempt = AttemptVO{numbers.nextInt(), numbers.nextInt(), numbers.next(),
                                    numbers.next(),    numbers.nextInt(), numbers.nextInt()};
    }
    return levels;
}

} // namespace

UserVO::UserVO(const Value& source)
    : UserVO(source, source.has(LEVELS) ? readPackedLevels(source[LEVELS].view()) : readLevelsFromLists(source))
{
}

// Inside the initializer `levels` is the parameter, which is moved into the member of the same
// name.
UserVO::UserVO(const Value& source, Levels levels) : levels(std::move(levels))
{
    readFields(*this, source);
    firstAttempt = source["firstAttempt"].integer();
    lastAttempt = source["lastAttempt"].integer();
}

UserVO::Levels UserVO::readLevels(std::string_view packed)
{
    return readPackedLevels(packed);
}

std::string_view UserVO::packedLevels(const Value& record)
{
    // The view does not own the bytes, so it must not outlive their storage.
    return record[LEVELS].view();
}

Value UserVO::toObject() const
{
    const Value record = writeFields(*this);
    record.set(LEVELS, writePackedLevels(levels));
    return record;
}

void UserVO::packLevelsInRecord(const Value& record)
{
    // A record that is already packed is left as it is, so repeated calls do no harm.
    if (!record.isRecord() || record.has(LEVELS))
        return;
    // The lists have to be read before they are removed.
    record.set(LEVELS, writePackedLevels(readLevelsFromLists(record)));
    LevelLists::remove(record);
}

bool UserVO::hasFirstLevelScore(const Value& record)
{
    if (!record.has(LEVELS))
        return static_cast<bool>(record["highScores"][size_t{0}]);
    // One level is enough here, which saves unpacking the rest. If only its times were written,
    // its score is 0 and the answer is false.
    const Levels levels = readPackedLevels(record[LEVELS].view(), 1);
    return !levels.empty() && levels.begin()->second.highScore != 0;
}

const LevelResultVO* UserVO::level(int number) const
{
    const auto found = levels.find(number);
    return found == levels.end() ? nullptr : &found->second;
}

// Creates the level and the attempt if they are missing; use `level` to look without adding. A
// stage out of range goes to the nearest valid one, so with three tasks, 5 becomes 2 and -1
// becomes 0. The attempt is written to the packed form only if the level has `hasResult` set.
AttemptVO& UserVO::attempt(int levelNo, int stage)
{
    auto& attempt = levels[levelNo].attempts.at(static_cast<size_t>(std::clamp(stage, 0, int{TASKS_PER_LEVEL} - 1)));
    return attempt ? *attempt : attempt.emplace();
}
