// What players collect and where it was got, and their boosters.
#include "Theme.h"

#include <algorithm>

namespace {

void make(const Value& record, const World&)
{
    record.set("helpers", Value::list());
    record.set("items", Value::list());
}

Value addHelper(const Call& call)
{
    if (const Value name = call.params["helper"].text())
        change(entryOf(call.record["helpers"], name), "amount",
               call.params.has("amount") ? amountOf(call.params["amount"]) : 1);
    return {};
}

Value removeHelper(const Call& call)
{
    if (const Value name = call.params["helper"].text())
        change(entryOf(call.record["helpers"], name), "amount", -1);
    return {};
}

/// One item and how many more of it there are, or a list of them with all that there are.
Value addItem(const Call& call)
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
    return {};
}

Value removeItem(const Call& call)
{
    for (const Value& name : call.params["item_list"].items())
        for (const Value& item : call.record["items"].items())
            if (item["name"] == name) {
                item.set("amount", 0);
                item.set("info", "");
            }
    return {};
}

Value awardKey(const Call& call)
{
    change(entryOf(call.record["items"], "key"), "amount", 1);
    return {};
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

void merge(const Value& record, const Value& guest)
{
    for (const Value& helper : guest["helpers"].items())
        change(entryOf(record["helpers"], helper["name"]), "amount", amountOf(helper["amount"]));
    for (const Value& item : guest["items"].items())
        mergeItem(entryOf(record["items"], item["name"]), item);
}

const Theme::Registered ITEMS{{.make = make,
                               .merge = merge,
                               .reports = {{"addHelper", addHelper},
                                           {"removeHelper", removeHelper},
                                           {"addItem", addItem},
                                           {"removeItem", removeItem},
                                           {"single/awardKey", awardKey}}}};

} // namespace
