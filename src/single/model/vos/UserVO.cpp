/*
 * Turns the player's record into a map of levels by number, and back. In the record the levels lie
 * in lists side by side, where one index means the same level in each list. The constructor reads
 * the plain fields first, then these lists and the two lists of times; toObject writes them in the
 * same layout. Between the two, attempt makes entries as they are needed, while level only looks
 * them up.
 */
#include "model/vos/UserVO.h"

#include <algorithm>

namespace {

// Limits both the stages that are read and the place up to which attempt may grow a list.
constexpr int MOST_STAGES = 16; // a level has three

Value writeAttempt(const AttemptVO& attempt)
{
    // readAttempt takes these by place, so the order of both must change together.
    return Value::list({attempt.fails, attempt.closeFails, attempt.firstTime, attempt.lastTime, attempt.rigMode,
                        attempt.timeToFinish});
}

AttemptVO readAttempt(const Value& list)
{
    const auto at = [&list](size_t place) { return static_cast<int>(list[place].whole()); };
    return {at(0), at(1), list[2].whole(), list[3].whole(), at(4), at(5)};
}

std::vector<std::optional<AttemptVO>> readStages(const Value& list)
{
    std::vector<std::optional<AttemptVO>> stages;
    // An entry that is no list becomes an empty stage instead of being dropped, so that later
    // stages keep their places.
    for (const Value& attempt : list.items().first(std::min<size_t>(list.items().size(), MOST_STAGES)))
        stages.push_back(attempt.isList() ? std::optional(readAttempt(attempt)) : std::nullopt);
    return stages;
}

/// Lists of times have the level's place, less one.
std::map<int, int64_t> readTimes(const Value& list)
{
    std::map<int, int64_t> times;
    // An entry that tests false is left out, but its place still counts: the third entry belongs
    // to level 3 whatever stands before it.
    for (size_t i = 0; i < list.items().size(); ++i)
        if (list[i])
            times[static_cast<int>(i) + 1] = list[i].whole();
    return times;
}

Value writeTimes(const std::map<int, int64_t>& times)
{
    Value list = Value::list();
    // Levels must be 1 or more, since 0 less one would wrap to a huge place.
    for (const auto& [level, time] : times)
        list.set(static_cast<size_t>(level - 1), time);
    return list;
}

} // namespace

UserVO::UserVO(const Value& source)
{
    readFields(*this, source);
    firstAttempt = source["firstAttempt"].whole();
    lastAttempt = source["lastAttempt"].whole();
    levels = processLevelsData(source);
    levelFirstAttempts = readTimes(source["levelFirstAttempts"]);
    levelLastAttempts = readTimes(source["levelLastAttempts"]);
}

std::map<int, LevelResultVO> UserVO::processLevelsData(const Value& record)
{
    std::map<int, LevelResultVO> levels;
    const Value numbers = record["levelNums"];
    const auto at = [&record](const char* list, size_t place) { return static_cast<int>(record[list][place].whole()); };
    // A number out of range is skipped together with its index, so the other lists stay in step.
    // When a number comes twice, the later entry wins.
    for (size_t i = 0; i < numbers.items().size(); ++i)
        if (const int64_t number = numbers[i].whole(); number > 0 && number < INT32_MAX)
            levels[static_cast<int>(number)] = {.highScore = at("highScores", i),
                                                .stars = at("levelStars", i),
                                                .wins = at("realLevelWins", i),
                                                .fails = at("realLevelFails", i),
                                                .closeLosses = at("fuuuFactor", i),
                                                .stages = readStages(record["difficulty"][i]),
                                                .isPlayed = true};
    return levels;
}

Value UserVO::toObject() const
{
    const Value record = writeFields(*this);
    // The same order as in values below, which are matched to these names by index.
    const char* names[] = {"levelNums",      "highScores", "levelStars", "realLevelWins",
                           "realLevelFails", "fuuuFactor", "difficulty"};
    for (const char* name : names)
        record.set(name, Value::list());
    for (const auto& [number, level] : levels) {
        // A level that only attempt has made is not marked as played, and is left out of all seven
        // lists alike.
        if (!level.isPlayed)
            continue;
        Value stages = Value::list();
        for (const auto& attempt : level.stages)
            stages.add(attempt ? writeAttempt(*attempt) : Value());
        const Value values[] = {number,      level.highScore,   level.stars, level.wins,
                                level.fails, level.closeLosses, stages};
        for (size_t i = 0; i < std::size(names); ++i)
            record[names[i]].add(values[i]);
    }
    record.set("levelFirstAttempts", writeTimes(levelFirstAttempts));
    record.set("levelLastAttempts", writeTimes(levelLastAttempts));
    return record;
}

const LevelResultVO* UserVO::level(int number) const
{
    const auto found = levels.find(number);
    return found == levels.end() ? nullptr : &found->second;
}

// A stage out of range is moved to the nearest end: -1 to 0, 20 to 15. Asking for stage 2 of a new
// level makes three places and fills only the last. A later call for a higher stage of that level
// may move the list, so don't keep the reference.
AttemptVO& UserVO::attempt(int levelNo, int stage)
{
    auto& stages = levels[levelNo].stages;
    const auto place = static_cast<size_t>(std::clamp(stage, 0, MOST_STAGES - 1));
    if (stages.size() <= place)
        stages.resize(place + 1);
    if (!stages[place])
        stages[place].emplace();
    return *stages[place];
}
