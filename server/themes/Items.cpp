// What players collect and where it was got, the treasures that it fills, and their boosters.
#include "Theme.h"

#include <algorithm>
#include <set>

namespace {

void make(const Value& record, const World&)
{
    record.set("helpers", Value::list());
    record.set("items", Value::list());
}

Value addHelper(const PlayerCall& call)
{
    if (const Value name = call.params["helper"].text())
        change(entryOf(call.record["helpers"], name), "amount",
               call.params.has("amount") ? amountOf(call.params["amount"]) : 1);
    return {};
}

Value removeHelper(const PlayerCall& call)
{
    if (const Value name = call.params["helper"].text())
        change(entryOf(call.record["helpers"], name), "amount", -1);
    return {};
}

/// None when it is not there.
Value find(const Value& list, const Value& name)
{
    const auto items = list.items();
    const auto found = std::ranges::find(items, name, [](const Value& item) { return item["name"]; });
    return found == items.end() ? Value() : *found;
}

/// Calls the function for each of an item's places, which are written "12,40,".
void eachPlace(std::string_view places, const auto& take)
{
    for (size_t end; (end = places.find(',')) != std::string_view::npos; places.remove_prefix(end + 1))
        take(places.substr(0, end));
}

/// How many an item did not have yet, and how many it had.
struct Places {
    int64_t fresh = 0;
    int64_t known = 0;
};

/// Adds those that the item does not have yet.
Places addPlaces(const Value& item, const Value& others)
{
    constexpr size_t LONGEST = 20'000;
    std::string places = item["info"].text();
    std::set<std::string, std::less<>> had;
    eachPlace(places, [&](std::string_view place) { had.emplace(place); });
    Places counts;
    eachPlace(others.view(), [&](std::string_view place) {
        if (had.contains(place))
            ++counts.known;
        else if (places.size() + place.size() < LONGEST) {
            had.emplace(place);
            places.append(place) += ',';
            ++counts.fresh;
        }
    });
    item.set("info", places);
    return counts;
}

// ---- treasures: what was found in a zone's levels fills them

using Treasures = std::set<std::string, std::less<>>; // "3_2" is the second one of the third zone

constexpr const char* WAITING = "chest"; // the item whose places are the full ones that nobody has opened yet

Treasures fullTreasures(const Value& items, const World& world)
{
    std::vector<int64_t> gates; // by the first level behind each
    for (const Value& gate : world.data["LOCKS"].items())
        gates.push_back(gate[1].whole());
    std::vector<int64_t> finds(gates.size() + 1);
    for (const Value& item : items.items())
        if (item["name"].view().starts_with("item"))
            eachPlace(item["info"].view(), [&](std::string_view level) {
                ++finds[static_cast<size_t>(std::ranges::upper_bound(gates, Value(level).whole()) - gates.begin())];
            });
    Treasures full;
    for (const Value& row : world.data["ZONE_TREASURE_DATA"].items())
        for (auto zone = static_cast<size_t>(row["zoneRange"][0].whole());
             zone <= std::min(finds.size(), static_cast<size_t>(row["zoneRange"][1].whole())); ++zone)
            for (const Value& treasure : row["zoneTreasures"].items())
                if (treasure["keys"].whole() <= finds[zone - 1])
                    full.insert(std::to_string(zone) + "_" + treasure["level"].text());
    return full;
}

/// All that are full but don't wait.
Treasures paidTreasures(const Value& items, const World& world)
{
    Treasures paid = fullTreasures(items, world);
    eachPlace(find(items, WAITING)["info"].view(),
              [&paid](std::string_view treasure) { paid.erase(std::string(treasure)); });
    return paid;
}

/// All others that are full wait, also those that two devices have filled together.
void letWait(const Value& items, Treasures paid, const World& world)
{
    const Value before = find(items, WAITING)["info"];
    std::string places;
    int64_t count = 0;
    const auto add = [&](std::string_view treasure) {
        if (paid.emplace(treasure).second) {
            places.append(treasure) += ',';
            ++count;
        }
    };
    eachPlace(before.view(), add);
    for (const std::string& treasure : fullTreasures(items, world))
        add(treasure);
    if (places == before.view())
        return;
    const Value chest = entryOf(items, WAITING);
    chest.set("info", places);
    chest.set("amount", count);
}

/// Once, though it may wait on two devices. Earlier games did not tell which one it is.
Value awardTreasure(const PlayerCall& call)
{
    const Value items = call.record["items"], &params = call.params;
    Treasures paid = paidTreasures(items, call.world);
    if (params["treasure"]) {
        if (!paid.insert(params["treasure"].text()).second)
            return {};
        letWait(items, paid, call.world);
    }
    credit(call, params["awards_data"]);
    return {};
}

// ---- what is reported

/// One item and how many more of it there are, or a list of them with all that there are. The places are all that the
/// device knows of: another device may have been at others, or at the same, which counts once.
Value addItem(const PlayerCall& call)
{
    const Value &params = call.params, items = call.record["items"];
    for (const Value& item : params["item_list"].items())
        if (const Value name = item["item"].text()) {
            const Value own = entryOf(items, name);
            change(own, "amount", addPlaces(own, item["info"]).fresh);
            raise(own, "amount", amountOf(item["amount"]));
        }
    if (const Value name = params["item"].text()) {
        const Value own = entryOf(items, name);
        const Treasures paid = paidTreasures(items, call.world);
        if (const Places places = addPlaces(own, params["info"]); places.fresh > 0 || places.known == 0)
            change(own, "amount", amountOf(params["amount"]));
        if (name != WAITING) // which earlier games told themselves
            letWait(items, paid, call.world);
    }
    return {};
}

Value removeItem(const PlayerCall& call)
{
    for (const Value& name : call.params["item_list"].items())
        for (const Value& item : call.record["items"].items())
            if (item["name"] == name) {
                item.set("amount", 0);
                item.set("info", "");
            }
    return {};
}

Value awardKey(const PlayerCall& call)
{
    change(entryOf(call.record["items"], "key"), "amount", 1);
    return {};
}

void merge(const Value& record, const Value& guest, const Value& shared, const World& world)
{
    Treasures paid = paidTreasures(record["items"], world);
    paid.merge(paidTreasures(guest["items"], world));
    for (const Value& helper : guest["helpers"].items())
        change(entryOf(record["helpers"], helper["name"]), "amount",
               helper["amount"].whole() - find(shared["helpers"], helper["name"])["amount"].whole());
    for (const Value& item : guest["items"].items()) {
        const Value own = entryOf(record["items"], item["name"]);
        change(own, "amount", std::max<int64_t>(0, amountOf(item["amount"]) - addPlaces(own, item["info"]).known));
    }
    letWait(record["items"], paid, world);
}

const Theme::Registered ITEMS{{.make = make,
                               .merge = merge,
                               .reports = {{"addHelper", addHelper},
                                           {"removeHelper", removeHelper},
                                           {"addItem", addItem},
                                           {"removeItem", removeItem},
                                           {"universalAward", awardTreasure},
                                           {"single/awardKey", awardKey}}}};

} // namespace
