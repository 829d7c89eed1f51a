// The player's items with the levels where they were found, the treasures, and the boosters.
#include "Feature.h"

#include <algorithm>
#include <set>

namespace {

void initRecord(const Value& record, const CallContext&)
{
    record.set("helpers", Value::list());
    record.set("items", Value::list());
}

Value addHelper(const PlayerCall& call)
{
    if (const Value name = call.params["helper"].text())
        addToCount(findOrAddEntry(call.record["helpers"], name), "amount",
                   call.params.has("amount") ? toValidAmount(call.params["amount"]) : 1);
    return {};
}

Value removeHelper(const PlayerCall& call)
{
    if (const Value name = call.params["helper"].text())
        addToCount(findOrAddEntry(call.record["helpers"], name), "amount", -1);
    return {};
}

Value findEntry(const Value& list, const Value& name)
{
    const auto items = list.items();
    const auto found = std::ranges::find(items, name, [](const Value& item) { return item["name"]; });
    return found == items.end() ? Value() : *found;
}

/// Calls the function for each entry of a list such as "12,40,".
void forEachCommaSeparated(std::string_view places, const auto& take)
{
    for (size_t end; (end = places.find(',')) != std::string_view::npos; places.remove_prefix(end + 1))
        take(places.substr(0, end));
}

/// The result of `addFoundPlaces`: how many of the places were new, and how many the item already had.
struct PlaceCounts {
    int64_t added = 0;
    int64_t known = 0;
};

/// Adds the places where an item was found, without duplicates.
PlaceCounts addFoundPlaces(const Value& item, const Value& others)
{
    constexpr size_t MAX_PLACES_TEXT_LENGTH = 20'000;
    std::string places = item["info"].text();
    std::set<std::string, std::less<>> had;
    forEachCommaSeparated(places, [&](std::string_view place) { had.emplace(place); });
    PlaceCounts counts;
    forEachCommaSeparated(others.view(), [&](std::string_view place) {
        if (had.contains(place))
            ++counts.known;
        else if (places.size() + place.size() < MAX_PLACES_TEXT_LENGTH) {
            had.emplace(place);
            places.append(place) += ',';
            ++counts.added;
        }
    });
    item.set("info", places);
    return counts;
}

// ---- treasures: each zone has some, which are filled by the items found in its levels

using Treasures = std::set<std::string, std::less<>>; // "3_2" is the second treasure of the third zone

// the name of the item whose `info` lists the full treasures that the player has not opened yet
constexpr const char* FULL_TREASURES_ITEM = "chest";

Treasures fullTreasures(const Value& items, const CallContext& context)
{
    std::vector<int64_t> gates; // the first level behind each gate, where a new zone begins
    for (const Value& gate : context.tables["LOCKS"].items())
        gates.push_back(gate[1].integer());
    std::vector<int64_t> finds(gates.size() + 1);
    for (const Value& item : items.items())
        if (item["name"].view().starts_with("item"))
            forEachCommaSeparated(item["info"].view(), [&](std::string_view level) {
                ++finds[static_cast<size_t>(std::ranges::upper_bound(gates, Value(level).integer()) - gates.begin())];
            });
    Treasures full;
    for (const Value& row : context.tables["ZONE_TREASURE_DATA"].items())
        for (auto zone = static_cast<size_t>(row["zoneRange"][0].integer());
             zone <= std::min(finds.size(), static_cast<size_t>(row["zoneRange"][1].integer())); ++zone)
            for (const Value& treasure : row["zoneTreasures"].items())
                if (treasure["keys"].integer() <= finds[zone - 1])
                    full.insert(std::to_string(zone) + "_" + treasure["level"].text());
    return full;
}

Treasures openedTreasures(const Value& items, const CallContext& context)
{
    Treasures paid = fullTreasures(items, context);
    forEachCommaSeparated(findEntry(items, FULL_TREASURES_ITEM)["info"].view(),
                          [&paid](std::string_view treasure) { paid.erase(std::string(treasure)); });
    return paid;
}

/// Updates the list of full treasures that are not opened yet. It can grow without a new item, when two devices have
/// filled a treasure together.
void updateFullTreasures(const Value& items, Treasures paid, const CallContext& context)
{
    const Value before = findEntry(items, FULL_TREASURES_ITEM)["info"];
    std::string places;
    int64_t count = 0;
    const auto add = [&](std::string_view treasure) {
        if (paid.emplace(treasure).second) {
            places.append(treasure) += ',';
            ++count;
        }
    };
    forEachCommaSeparated(before.view(), add);
    for (const std::string& treasure : fullTreasures(items, context))
        add(treasure);
    if (places == before.view())
        return;
    const Value chest = findOrAddEntry(items, FULL_TREASURES_ITEM);
    chest.set("info", places);
    chest.set("amount", count);
}

/// Gives the reward of a treasure, only once even if it is opened on two devices. Earlier versions of the game did not
/// send which treasure it is.
Value awardTreasure(const PlayerCall& call)
{
    const Value items = call.record["items"], &params = call.params;
    Treasures paid = openedTreasures(items, call.context);
    if (params["treasure"]) {
        if (!paid.insert(params["treasure"].text()).second)
            return {};
        updateFullTreasures(items, paid, call.context);
    }
    giveReward(call, RewardVO::read(params["awards_data"]));
    return {};
}

// ---- server calls

/// Adds one item, or a list of items with their total amounts. `info` contains all places that the device knows.
/// Another device may have found items at other places, or at the same ones, which count once.
Value addItem(const PlayerCall& call)
{
    const Value &params = call.params, items = call.record["items"];
    for (const Value& item : params["item_list"].items())
        if (const Value name = item["item"].text()) {
            const Value entry = findOrAddEntry(items, name);
            addToCount(entry, "amount", addFoundPlaces(entry, item["info"]).added);
            raiseCountTo(entry, "amount", toValidAmount(item["amount"]));
        }
    if (const Value name = params["item"].text()) {
        const Value entry = findOrAddEntry(items, name);
        const Treasures paid = openedTreasures(items, call.context);
        if (const PlaceCounts places = addFoundPlaces(entry, params["info"]); places.added > 0 || places.known == 0)
            addToCount(entry, "amount", toValidAmount(params["amount"]));
        // earlier versions of the game sent the full treasures as an item, so they need not be calculated then
        if (name != FULL_TREASURES_ITEM)
            updateFullTreasures(items, paid, call.context);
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
    addToCount(findOrAddEntry(call.record["items"], "key"), "amount", 1);
    return {};
}

void mergeGuest(const Value& record, const Value& guest, const Value& shared, const CallContext& context)
{
    Treasures paid = openedTreasures(record["items"], context);
    paid.merge(openedTreasures(guest["items"], context));
    for (const Value& helper : guest["helpers"].items())
        addToCount(findOrAddEntry(record["helpers"], helper["name"]), "amount",
                   helper["amount"].integer() - findEntry(shared["helpers"], helper["name"])["amount"].integer());
    for (const Value& item : guest["items"].items()) {
        const Value entry = findOrAddEntry(record["items"], item["name"]);
        addToCount(entry, "amount",
                   std::max<int64_t>(0, toValidAmount(item["amount"]) - addFoundPlaces(entry, item["info"]).known));
    }
    updateFullTreasures(record["items"], paid, context);
}

const Feature::Registration ITEMS{{.initRecord = initRecord,
                                   .mergeGuest = mergeGuest,
                                   .queuedCalls = {{"addHelper", addHelper},
                                                   {"removeHelper", removeHelper},
                                                   {"addItem", addItem},
                                                   {"removeItem", removeItem},
                                                   {"universalAward", awardTreasure},
                                                   {"single/awardKey", awardKey}}}};

} // namespace
