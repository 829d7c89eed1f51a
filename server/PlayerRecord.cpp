#include "PlayerRecord.h"

#include <algorithm>
#include <map>

namespace {

constexpr int64_t MOST = 2'000'000'000; // of anything that is counted
constexpr int64_t HIGHEST_LEVEL = 100'000;
constexpr int64_t LAST_STAGE = 2; // of a level
constexpr const char* LEVEL_COUNTS[] = {"highScores", "levelStars", "realLevelWins", "realLevelFails", "fuuuFactor"};
constexpr const char* ATTEMPTS = "difficulty"; // of each level, by stage

struct Call {
    const Value& record;
    const Value& params;
    const PlayerRecord::World& world;
};

int64_t amountOf(const Value& value)
{
    return std::clamp<int64_t>(value.whole(), 0, MOST);
}

template <class Key>
void change(const Value& counts, Key key, int64_t by)
{
    counts.set(key, std::clamp<int64_t>(counts[key].whole() + by, 0, MOST));
}

template <class Key>
void raise(const Value& counts, Key key, int64_t to)
{
    counts.set(key, std::max(counts[key].whole(), to));
}

// ---- levels

size_t placeOf(const Value& user, int64_t level)
{
    const Value numbers = user["levelNums"];
    for (size_t i = 0; i < numbers.size(); ++i)
        if (numbers[i].whole() == level)
            return i;
    numbers.add(level);
    for (const char* list : LEVEL_COUNTS)
        user[list].add(0);
    user[ATTEMPTS].add(Value::list());
    return numbers.size() - 1;
}

/// Fails, close fails, the first and the last time, how the last one was dealt, the seconds that it took.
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

void saveLevel(const Call& call)
{
    const Value &params = call.params, user = call.record["userData"];
    const int64_t level = params["levelNo"].whole(), stars = std::min<int64_t>(3, amountOf(params["stars"]));
    if (level < 1 || level > HIGHEST_LEVEL)
        return;
    const size_t place = placeOf(user, level);
    if (const int64_t newStars = stars - user["levelStars"][place].whole(); newStars > 0)
        change(user, "coins", amountOf(call.world.config["STARS_PRIZE"][static_cast<size_t>(newStars - 1)]));
    raise(user["highScores"], place, amountOf(params["score"]));
    raise(user["levelStars"], place, stars);

    const int isLost = static_cast<bool>(params["fails"]), isClose = isLost && params["fuuu"];
    change(user[isLost ? "realLevelFails" : "realLevelWins"], place, 1);
    change(user["fuuuFactor"], place, isClose);
    const Value attempts = attemptsAt(user, place, params["difficulty"].whole());
    change(attempts, size_t{0}, isLost);
    change(attempts, size_t{1}, isClose);
    attempts.set(size_t{4}, amountOf(params["rig_mode"]));
    attempts.set(size_t{5}, amountOf(params["ttf"]));
}

// ---- items and boosters

/// Made when it is missing.
Value entryOf(const Value& list, const Value& name)
{
    for (const Value& entry : list.items())
        if (entry["name"] == name)
            return entry;
    const Value entry = Value::record({{"name", name}, {"amount", 0}});
    list.add(entry);
    return entry;
}

void addHelpers(const Call& call, int64_t amount)
{
    if (const Value name = call.params["helper"].text())
        change(entryOf(call.record["helpers"], name), "amount", amount);
}

/// One item and how many more of it there are, or a list of them with all that there are.
void addItems(const Call& call)
{
    const Value &params = call.params, items = call.record["items"];
    for (const Value& item : params["item_list"].items())
        if (const Value name = item["item"].text()) {
            entryOf(items, name).set("amount", amountOf(item["amount"]));
            entryOf(items, name).set("info", item["info"].text());
        }
    if (const Value name = params["item"].text()) {
        change(entryOf(items, name), "amount", amountOf(params["amount"]));
        entryOf(items, name).set("info", params["info"].text());
    }
}

void removeItems(const Call& call)
{
    for (const Value& name : call.params["item_list"].items())
        for (const Value& item : call.record["items"].items())
            if (item["name"] == name) {
                item.set("amount", 0);
                item.set("info", "");
            }
}

/// What both have got at the same place counts once. Places are written "12,40,".
void mergeItem(const Value& item, const Value& guest)
{
    std::string places = item["info"].text();
    int64_t amount = amountOf(guest["amount"]);
    const std::string others = guest["info"].text();
    for (size_t begin = 0, end; (end = others.find(',', begin)) != std::string::npos; begin = end + 1) {
        const std::string place = others.substr(begin, end - begin + 1);
        if (("," + places).find("," + place) == std::string::npos)
            places += place;
        else
            --amount;
    }
    change(item, "amount", std::max<int64_t>(0, amount));
    item.set("info", places);
}

// ---- all else

void addLives(const Call& call, int by)
{
    PlayerRecord::growLives(call.record, call.world);
    const Value lives = call.record["lives"];
    lives.set("lives", std::min<double>(MOST, std::max(0., lives["lives"].number() + by)));
}

void rate(const Call& call)
{
    const Value user = call.record["userData"], platform = call.params["platform"];
    if ((platform != "iOS" && platform != "Android") || user["ratings"][platform.view()])
        return;
    user["ratings"].set(platform, true);
    change(user, "coins", amountOf(call.world.config["RATE_PANEL_BONUS"]));
}

void addTrophy(const Value& profile, const Value& trophy)
{
    if (std::ranges::find(profile["trophies"].items(), trophy) == profile["trophies"].items().end())
        profile["trophies"].add(trophy);
}

void setTimes(const Call& call)
{
    for (const char* name : {"finishedZoneTimestamp", "lastOpenedChestTimestamp"})
        if (call.params["data"].has(name))
            call.record["userData"].set(name, std::max<int64_t>(0, call.params["data"][name].whole()));
}

/// Takes the place of what was known of the same point of interest.
void setPoiTime(const Value& profile, const Value& data)
{
    const Value times = profile["poiTime"], time = Value::record();
    for (const char* name : {"levelId", "time", "entries"})
        time.set(name, amountOf(data[name]));
    size_t place = 0;
    while (place < times.size() && times[place]["levelId"] != time["levelId"])
        ++place;
    times.set(place, time);
}

using Apply = void (*)(const Call& call);

const std::map<std::string, Apply>& calls()
{
    static const std::map<std::string, Apply> all = {
        {"addCoins",
         [](const Call& call) { change(call.record["userData"], "coins", amountOf(call.params["amount"])); }},
        {"removeCoins",
         [](const Call& call) { change(call.record["userData"], "coins", -amountOf(call.params["amount"])); }},
        {"removeCash",
         [](const Call& call) { change(call.record["userData"], "cash", -amountOf(call.params["amount"])); }},
        {"changeLocale", [](const Call& call) { call.record["userData"].set("locale", call.params["locale"].text()); }},
        {"setTutorialStep",
         [](const Call& call) { call.record["tutorials"].set(call.params["tutorialStep"].text(), true); }},
        {"setStoryNo",
         [](const Call& call) { raise(call.record["profile"], "storyNo", amountOf(call.params["storyNo"])); }},
        {"awardTrophy", [](const Call& call) { addTrophy(call.record["profile"], call.params["trophyId"].whole()); }},
        {"rateGame", rate},
        {"customData", setTimes},
        {"storePoiData", [](const Call& call) { setPoiTime(call.record["profile"], call.params["data"]); }},
        {"single/saveUserData", saveLevel},
        {"single/removeLife", [](const Call& call) { addLives(call, -1); }},
        {"single/addLife", [](const Call& call) { addLives(call, 1); }},
        {"addHelper",
         [](const Call& call) { addHelpers(call, call.params.has("amount") ? amountOf(call.params["amount"]) : 1); }},
        {"removeHelper", [](const Call& call) { addHelpers(call, -1); }},
        {"addItem", addItems},
        {"removeItem", removeItems}};
    return all;
}

} // namespace

Value PlayerRecord::make(const std::string& user)
{
    const Value userData = Value::record({{"userId", user},
                                          {"username", "Anonymous"},
                                          {"photoPath", "anonymous"},
                                          {"locale", "en"},
                                          {"points", 0},
                                          {"xpLevel", 1},
                                          {"coins", 500},
                                          {"cash", 0},
                                          {"chests", Value::list()},
                                          {"ratings", Value::record()},
                                          {"levelNums", Value::list()},
                                          {ATTEMPTS, Value::list()}});
    for (const char* list : LEVEL_COUNTS)
        userData.set(list, Value::list());
    return Value::record(
        {{"userData", userData},
         {"profile", Value::record({{"trophies", Value::list()}, {"storyNo", 0}, {"poiTime", Value::list()}})},
         {"lives", Value::record({{"lives", 4}, {"lifeSlots", 4}, {"freeLives", 0}})},
         {"tutorials", Value::record()},
         {"helpers", Value::list()},
         {"items", Value::list()}});
}

void PlayerRecord::apply(const Value& record, const std::string& endpoint, const Value& params, const World& world)
{
    if (const auto call = calls().find(endpoint); call != calls().end())
        call->second({record, params, world});
}

void PlayerRecord::growLives(const Value& record, const World& world)
{
    const Value lives = record["lives"];
    const double slots = lives["lifeSlots"].number(), had = lives["lives"].number();
    const double secondsForOne = world.config["FREE_LIFE_TIME"].number();
    const auto passed = static_cast<double>(std::max<int64_t>(0, world.now - record["livesTime"].whole()));
    if (had < slots && secondsForOne > 0)
        lives.set("lives", std::min(slots, had + passed / secondsForOne));
    record.set("livesTime", world.now);
}

void PlayerRecord::merge(const Value& record, const Value& guest)
{
    const Value user = record["userData"], from = guest["userData"];
    change(user, "coins", from["coins"].whole());
    change(user, "cash", from["cash"].whole());
    for (size_t i = 0; i < from["levelNums"].size(); ++i) {
        const size_t place = placeOf(user, from["levelNums"][i].whole());
        for (const char* list : LEVEL_COUNTS)
            raise(user[list], place, from[list][i].whole());
        if (user[ATTEMPTS][place].size() == 0)
            user[ATTEMPTS].set(place, from[ATTEMPTS][i].copy());
    }
    const Value profile = record["profile"];
    raise(profile, "storyNo", guest["profile"]["storyNo"].whole());
    for (const Value& trophy : guest["profile"]["trophies"].items())
        addTrophy(profile, trophy);
    for (const Value& time : guest["profile"]["poiTime"].items())
        setPoiTime(profile, time);
    for (const auto [id, isDone] : guest["tutorials"].members())
        record["tutorials"].set(id, isDone);
    for (const Value& helper : guest["helpers"].items())
        change(entryOf(record["helpers"], helper["name"]), "amount", amountOf(helper["amount"]));
    for (const Value& item : guest["items"].items())
        mergeItem(entryOf(record["items"], item["name"]), item);
}
