// Scores, stars and attempts of each level. They are stored in several lists with the same order as `levelNums`.
#include "Feature.h"

#include <algorithm>

namespace {

constexpr int64_t MAX_LEVEL_NUMBER = 100'000, FIRST_HOUSE_LEVEL = 30'000;
constexpr int64_t LAST_STAGE = 2; // a stage is the number of chests that the player has already won in the level
constexpr const char* LEVEL_LIST_KEYS[] = {"highScores", "levelStars", "realLevelWins", "realLevelFails", "fuuuFactor"};
constexpr const char* ATTEMPTS_KEY = "difficulty"; // the list with the attempts at each level, for each stage
// Indices of the numbers that the list `ATTEMPTS_KEY` has for each stage of a level.
constexpr size_t FAILS_INDEX = 0, CLOSE_FAILS_INDEX = 1, FIRST_ATTEMPT_TIME_INDEX = 2, LAST_ATTEMPT_TIME_INDEX = 3,
                 DEAL_MODE_INDEX = 4, DURATION_INDEX = 5;

void initRecord(const Value& record, const CallContext&)
{
    const Value user = record["userData"];
    user.set("points", 0);
    user.set("xpLevel", 1);
    user.set("levelNums", Value::list());
    user.set(ATTEMPTS_KEY, Value::list());
    for (const char* list : LEVEL_LIST_KEYS)
        user.set(list, Value::list());
}

size_t findOrAddLevel(const Value& user, int64_t level)
{
    const Value numbers = user["levelNums"];
    for (size_t i = 0; i < numbers.size(); ++i)
        if (numbers[i].integer() == level)
            return i;
    numbers.add(level);
    for (const char* list : LEVEL_LIST_KEYS)
        user[list].add(0);
    user[ATTEMPTS_KEY].add(Value::list());
    return numbers.size() - 1;
}

Value findOrAddStageEntry(const Value& user, size_t place, int64_t stage)
{
    if (!user[ATTEMPTS_KEY][place].isList())
        user[ATTEMPTS_KEY].set(place, Value::list());
    const Value stages = user[ATTEMPTS_KEY][place];
    const auto at = static_cast<size_t>(std::clamp<int64_t>(stage, 0, LAST_STAGE));
    if (!stages[at].isList())
        stages.set(at, Value::list({0, 0, 0, 0, 0, 0}));
    return stages[at];
}

int64_t highestWonLevel(const Value& user)
{
    int64_t highest = 0;
    for (size_t i = 0; i < user["levelNums"].size(); ++i)
        if (const int64_t level = user["levelNums"][i].integer(); level < FIRST_HOUSE_LEVEL && user["levelStars"][i])
            highest = std::max(highest, level);
    return highest;
}

/// Adds experience points for a score. A new experience level gives coins and cash.
void addExperiencePoints(const PlayerCall& call, int64_t score)
{
    const Value user = call.record["userData"], levels = call.context.tables["EXPERIENCE_LEVELS"];
    if (!levels.isList())
        return;
    addToCount(user, "points", score / 10);
    size_t level = 1;
    while (level < levels.size() && user["points"].integer() >= levels[level][size_t{0}].integer())
        ++level;
    if (static_cast<int64_t>(level) <= user["xpLevel"].integer())
        return;
    user.set("xpLevel", level);
    addToCount(user, "cash", toValidAmount(levels[level][1]));
    addToCount(user, "coins", toValidAmount(levels[level][2]));
}

/// Stores when an attempt has started. The game uses these times to find out whether the player has had a long break.
Value startAttempt(const PlayerCall& call)
{
    const Value user = call.record["userData"];
    const int64_t level = call.params["level"].integer(), now = call.context.callTime;
    if (level < 1 || level > MAX_LEVEL_NUMBER)
        return {};
    const Value attempts = findOrAddStageEntry(user, findOrAddLevel(user, level), call.params["difficulty"].integer());
    const bool isEasy = static_cast<bool>(call.params["em"]);
    if (!attempts[FIRST_ATTEMPT_TIME_INDEX])
        attempts.set(FIRST_ATTEMPT_TIME_INDEX, now);
    if (!user["firstAttempt"])
        user.set("firstAttempt", now);
    if (!isEasy) {
        raiseCountTo(attempts, LAST_ATTEMPT_TIME_INDEX, now);
        raiseCountTo(user, "lastAttempt", now);
    }
    return {};
}

/// Stores the result of an attempt. A victory always has at least one star, although earlier versions of the game sent
/// none for a low score.
Value saveAttemptResult(const PlayerCall& call)
{
    const Value &params = call.params, user = call.record["userData"];
    const int isLost = static_cast<bool>(params["fails"]), isClose = isLost && params["fuuu"];
    const int64_t level = params["levelNo"].integer(),
                  stars = std::clamp<int64_t>(toValidAmount(params["stars"]), isLost ? 0 : 1, 3);
    if (level < 1 || level > MAX_LEVEL_NUMBER)
        return {};
    const bool isNewest = level > highestWonLevel(user);
    const size_t place = findOrAddLevel(user, level);
    raiseCountTo(user["levelStars"], place, user["realLevelWins"][place] ? 1 : 0);
    if (const int64_t newStars = stars - user["levelStars"][place].integer(); newStars > 0)
        addToCount(user, "coins",
                   toValidAmount(call.context.config()["STARS_PRIZE"][static_cast<size_t>(newStars - 1)]));
    raiseCountTo(user["highScores"], place, toValidAmount(params["score"]));
    raiseCountTo(user["levelStars"], place, stars);

    addToCount(user[isLost ? "realLevelFails" : "realLevelWins"], place, 1);
    addToCount(user["fuuuFactor"], place, isClose);
    const Value attempts = findOrAddStageEntry(user, place, params["difficulty"].integer());
    addToCount(attempts, FAILS_INDEX, isLost);
    addToCount(attempts, CLOSE_FAILS_INDEX, isClose);
    attempts.set(DEAL_MODE_INDEX, toValidAmount(params["rig_mode"]));
    attempts.set(DURATION_INDEX, toValidAmount(params["ttf"]));
    if (isNewest && !isLost) {
        attempts.set(FIRST_ATTEMPT_TIME_INDEX, 0);
        attempts.set(LAST_ATTEMPT_TIME_INDEX, 0);
        user.set("firstAttempt", 0);
        user.set("lastAttempt", 0);
    }
    addExperiencePoints(call, toValidAmount(params["score"]));
    return {};
}

void mergeGuest(const Value& record, const Value& guest, const Value& shared, const CallContext&)
{
    const Value user = record["userData"], from = guest["userData"];
    addToCount(user, "points", from["points"].integer() - shared["userData"]["points"].integer());
    raiseCountTo(user, "xpLevel", from["xpLevel"].integer());
    for (size_t i = 0; i < from["levelNums"].size(); ++i) {
        const size_t place = findOrAddLevel(user, from["levelNums"][i].integer());
        for (const char* list : LEVEL_LIST_KEYS)
            raiseCountTo(user[list], place, from[list][i].integer());
        if (user[ATTEMPTS_KEY][place].size() == 0)
            user[ATTEMPTS_KEY].set(place, from[ATTEMPTS_KEY][i].copy());
    }
}

const Feature::Registration LEVELS{
    {.initRecord = initRecord,
     .mergeGuest = mergeGuest,
     .queuedCalls = {{"single/removeLife", startAttempt}, {"single/saveUserData", saveAttemptResult}}}};

} // namespace
