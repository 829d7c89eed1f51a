// What players collect and where it was got, and their boosters.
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

/// Of an item's places, which are written "12,40,".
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
    const auto read = [](std::string_view text, const auto& take) {
        for (size_t end; (end = text.find(',')) != std::string_view::npos; text.remove_prefix(end + 1))
            take(text.substr(0, end));
    };
    read(places, [&](std::string_view place) { had.emplace(place); });
    Places counts;
    read(others.view(), [&](std::string_view place) {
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
        if (const Places places = addPlaces(own, params["info"]); places.fresh > 0 || places.known == 0)
            change(own, "amount", amountOf(params["amount"]));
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

int64_t amountIn(const Value& list, const Value& name)
{
    const auto items = list.items();
    const auto found = std::ranges::find(items, name, [](const Value& item) { return item["name"]; });
    return found == items.end() ? 0 : (*found)["amount"].whole();
}

void merge(const Value& record, const Value& guest, const Value& shared, const World&)
{
    for (const Value& helper : guest["helpers"].items())
        change(entryOf(record["helpers"], helper["name"]), "amount",
               helper["amount"].whole() - amountIn(shared["helpers"], helper["name"]));
    for (const Value& item : guest["items"].items()) {
        const Value own = entryOf(record["items"], item["name"]);
        change(own, "amount", std::max<int64_t>(0, amountOf(item["amount"]) - addPlaces(own, item["info"]).known));
    }
}

const Theme::Registered ITEMS{{.make = make,
                               .merge = merge,
                               .reports = {{"addHelper", addHelper},
                                           {"removeHelper", removeHelper},
                                           {"addItem", addItem},
                                           {"removeItem", removeItem},
                                           {"single/awardKey", awardKey}}}};

} // namespace
