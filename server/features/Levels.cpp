// Scores, stars and attempts of each level. They are stored in several lists with the same order as `levelNums`.
#include "Theme.h"

#include <algorithm>

namespace {

constexpr int64_t HIGHEST_LEVEL = 100'000, FIRST_POI = 30'000;
constexpr int64_t LAST_STAGE = 2; // a stage is the number of chests that the player has already won in the level
constexpr const char* COUNTS[] = {"highScores", "levelStars", "realLevelWins", "realLevelFails", "fuuuFactor"};
constexpr const char* ATTEMPTS = "difficulty"; // the list with the attempts at each level, for each stage
// Indices in the entry of a stage.
constexpr size_t FAILS = 0, CLOSE_FAILS = 1, FIRST_TIME = 2, LAST_TIME = 3, RIG_MODE = 4, SECONDS = 5;

void make(const Value& record, const World&)
{
    const Value user = record["userData"];
    user.set("points", 0);
    user.set("xpLevel", 1);
    user.set("levelNums", Value::list());
    user.set(ATTEMPTS, Value::list());
    for (const char* list : COUNTS)
        user.set(list, Value::list());
}

size_t placeOf(const Value& user, int64_t level)
{
    const Value numbers = user["levelNums"];
    for (size_t i = 0; i < numbers.size(); ++i)
        if (numbers[i].whole() == level)
            return i;
    numbers.add(level);
    for (const char* list : COUNTS)
        user[list].add(0);
    user[ATTEMPTS].add(Value::list());
    return numbers.size() - 1;
}

Value attemptsAt(const Value& user, size_t place, int64_t stage)
{
    if (!user[ATTEMPTS][place].isList())
        user[ATTEMPTS].set(place, Value::list());
    const Value stages = user[ATTEMPTS][place];
    const auto at = static_cast<size_t>(std::clamp<int64_t>(stage, 0, LAST_STAGE));
    if (!stages[at].isList())
        stages.set(at, Value::list({0, 0, 0, 0, 0, 0}));
    return stages[at];
}

int64_t highestLevel(const Value& user)
{
    int64_t highest = 0;
    for (size_t i = 0; i < user["levelNums"].size(); ++i)
        if (const int64_t level = user["levelNums"][i].whole(); level < FIRST_POI && user["levelStars"][i])
            highest = std::max(highest, level);
    return highest;
}

/// Adds experience points for a score. A new experience level gives coins and cash.
void addPoints(const PlayerCall& call, int64_t score)
{
    const Value user = call.record["userData"], levels = call.world.data["EXPERIENCE_LEVELS"];
    if (!levels.isList())
        return;
    change(user, "points", score / 10);
    size_t level = 1;
    while (level < levels.size() && user["points"].whole() >= levels[level][size_t{0}].whole())
        ++level;
    if (static_cast<int64_t>(level) <= user["xpLevel"].whole())
        return;
    user.set("xpLevel", level);
    change(user, "cash", amountOf(levels[level][1]));
    change(user, "coins", amountOf(levels[level][2]));
}

/// Stores when an attempt has started. The game uses these times to find out whether the player has had a long break.
Value begin(const PlayerCall& call)
{
    const Value user = call.record["userData"];
    const int64_t level = call.params["level"].whole(), now = call.world.now;
    if (level < 1 || level > HIGHEST_LEVEL)
        return {};
    const Value attempts = attemptsAt(user, placeOf(user, level), call.params["difficulty"].whole());
    const bool isEasy = static_cast<bool>(call.params["em"]);
    if (!attempts[FIRST_TIME])
        attempts.set(FIRST_TIME, now);
    if (!user["firstAttempt"])
        user.set("firstAttempt", now);
    if (!isEasy) {
        raise(attempts, LAST_TIME, now);
        raise(user, "lastAttempt", now);
    }
    return {};
}

/// Stores the result of an attempt. A victory always has at least one star, although earlier versions of the game sent
/// none for a low score.
Value save(const PlayerCall& call)
{
    const Value &params = call.params, user = call.record["userData"];
    const int isLost = static_cast<bool>(params["fails"]), isClose = isLost && params["fuuu"];
    const int64_t level = params["levelNo"].whole(),
                  stars = std::clamp<int64_t>(amountOf(params["stars"]), isLost ? 0 : 1, 3);
    if (level < 1 || level > HIGHEST_LEVEL)
        return {};
    const bool isNewest = level > highestLevel(user);
    const size_t place = placeOf(user, level);
    raise(user["levelStars"], place, user["realLevelWins"][place] ? 1 : 0);
    if (const int64_t newStars = stars - user["levelStars"][place].whole(); newStars > 0)
        change(user, "coins", amountOf(call.world.config()["STARS_PRIZE"][static_cast<size_t>(newStars - 1)]));
    raise(user["highScores"], place, amountOf(params["score"]));
    raise(user["levelStars"], place, stars);

    change(user[isLost ? "realLevelFails" : "realLevelWins"], place, 1);
    change(user["fuuuFactor"], place, isClose);
    const Value attempts = attemptsAt(user, place, params["difficulty"].whole());
    change(attempts, FAILS, isLost);
    change(attempts, CLOSE_FAILS, isClose);
    attempts.set(RIG_MODE, amountOf(params["rig_mode"]));
    attempts.set(SECONDS, amountOf(params["ttf"]));
    if (isNewest && !isLost) {
        attempts.set(FIRST_TIME, 0);
        attempts.set(LAST_TIME, 0);
        user.set("firstAttempt", 0);
        user.set("lastAttempt", 0);
    }
    addPoints(call, amountOf(params["score"]));
    return {};
}

void merge(const Value& record, const Value& guest, const Value& shared, const World&)
{
    const Value user = record["userData"], from = guest["userData"];
    change(user, "points", from["points"].whole() - shared["userData"]["points"].whole());
    raise(user, "xpLevel", from["xpLevel"].whole());
    for (size_t i = 0; i < from["levelNums"].size(); ++i) {
        const size_t place = placeOf(user, from["levelNums"][i].whole());
        for (const char* list : COUNTS)
            raise(user[list], place, from[list][i].whole());
        if (user[ATTEMPTS][place].size() == 0)
            user[ATTEMPTS].set(place, from[ATTEMPTS][i].copy());
    }
}

const Theme::Registered LEVELS{
    {.make = make, .merge = merge, .reports = {{"single/removeLife", begin}, {"single/saveUserData", save}}}};

} // namespace
