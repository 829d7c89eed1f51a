#include "PlayerRecord.h"

#include <algorithm>
#include <functional>
#include <map>

namespace {

constexpr int64_t MOST = 2'000'000'000; // of anything that is counted
constexpr const char* LEVEL_LISTS[] = {"highScores",     "levelStars", "realLevelWins",
                                       "realLevelFails", "fuuuFactor", "difficulty"};

using Apply = void (*)(const Value& record, const Value& params);

int64_t amountOf(const Value& value)
{
    return std::clamp<int64_t>(value.whole(), 0, MOST);
}

void change(const Value& record, const char* balance, int64_t by)
{
    const Value user = record["userData"];
    user.set(balance, std::clamp<int64_t>(user[balance].whole() + by, 0, MOST));
}

size_t placeOf(const Value& user, int64_t level)
{
    const Value numbers = user["levelNums"];
    for (size_t i = 0; i < numbers.size(); ++i)
        if (numbers[i].whole() == level)
            return i;
    numbers.add(level);
    for (const char* list : LEVEL_LISTS)
        user[list].add(std::string_view(list) == "difficulty" ? Value::list() : Value(0));
    return numbers.size() - 1;
}

void raise(const Value& list, size_t place, int64_t value)
{
    list.set(place, std::max(list[place].whole(), value));
}

void saveLevel(const Value& record, const Value& params)
{
    const int64_t level = params["levelNo"].whole();
    if (level < 1 || level > 100'000)
        return;
    const Value user = record["userData"];
    const size_t place = placeOf(user, level);
    raise(user["highScores"], place, amountOf(params["score"]));
    raise(user["levelStars"], place, std::min<int64_t>(3, amountOf(params["stars"])));
    const Value count = user[params["fails"] ? "realLevelFails" : "realLevelWins"];
    count.set(place, count[place].whole() + 1);
}

void addItems(const Value& record, const Value& params)
{
    const std::string name = params["item"].text();
    for (const Value& item : record["items"].items())
        if (item["name"] == name) {
            item.set("amount", std::min(MOST, item["amount"].whole() + amountOf(params["amount"])));
            item.set("info", params["info"]);
            return;
        }
    record["items"].add(
        Value::record({{"name", name}, {"amount", amountOf(params["amount"])}, {"info", params["info"].text()}}));
}

/// One item, or a list of them with their new totals.
void addItemList(const Value& record, const Value& params)
{
    if (params["item_list"].isList())
        for (const Value& item : params["item_list"].items())
            addItems(record, item);
    else
        addItems(record, params);
}

void removeItems(const Value& record, const Value& params)
{
    for (const Value& name : params["item_list"].items())
        for (const Value& item : record["items"].items())
            if (item["name"] == name) {
                item.set("amount", 0);
                item.set("info", "");
            }
}

const std::map<std::string, Apply>& calls()
{
    static const std::map<std::string, Apply> all = {
        {"addCoins",
         [](const Value& record, const Value& params) { change(record, "coins", amountOf(params["amount"])); }},
        {"removeCoins",
         [](const Value& record, const Value& params) { change(record, "coins", -amountOf(params["amount"])); }},
        {"removeCash",
         [](const Value& record, const Value& params) { change(record, "cash", -amountOf(params["amount"])); }},
        {"changeLocale",
         [](const Value& record, const Value& params) { record["userData"].set("locale", params["locale"].text()); }},
        {"setStoryNo",
         [](const Value& record, const Value& params) {
             record["profile"].set("storyNo",
                                   std::max(record["profile"]["storyNo"].whole(), amountOf(params["storyNo"])));
         }},
        {"awardTrophy", [](const Value& record,
                           const Value& params) { record["profile"]["trophies"].add(params["trophyId"].whole()); }},
        {"single/saveUserData", saveLevel},
        {"addItem", addItemList},
        {"removeItem", removeItems}};
    return all;
}

} // namespace

Value PlayerRecord::make(const std::string& user)
{
    Value userData = Value::record({{"userId", user},
                                    {"username", "Anonymous"},
                                    {"photoPath", "anonymous"},
                                    {"locale", "en"},
                                    {"points", 0},
                                    {"xpLevel", 1},
                                    {"coins", 500},
                                    {"cash", 0},
                                    {"chests", Value::list()},
                                    {"levelNums", Value::list()}});
    for (const char* list : LEVEL_LISTS)
        userData.set(list, Value::list());
    return Value::record(
        {{"userData", userData},
         {"profile", Value::record({{"trophies", Value::list()}, {"storyNo", 0}, {"poiTime", Value::list()}})},
         {"items", Value::list()}});
}

void PlayerRecord::apply(const Value& record, const std::string& endpoint, const Value& params)
{
    if (const auto call = calls().find(endpoint); call != calls().end())
        call->second(record, params);
}

void PlayerRecord::merge(const Value& record, const Value& guest)
{
    const Value user = record["userData"], from = guest["userData"];
    change(record, "coins", from["coins"].whole());
    change(record, "cash", from["cash"].whole());
    for (size_t i = 0; i < from["levelNums"].size(); ++i) {
        const size_t place = placeOf(user, from["levelNums"][i].whole());
        for (const char* list : {"highScores", "levelStars", "realLevelWins", "realLevelFails"})
            raise(user[list], place, from[list][i].whole());
    }
    const Value profile = record["profile"];
    profile.set("storyNo", std::max(profile["storyNo"].whole(), guest["profile"]["storyNo"].whole()));
    for (const Value& item : guest["items"].items())
        addItems(record, Value::record({{"item", item["name"]}, {"amount", item["amount"]}, {"info", item["info"]}}));
}
