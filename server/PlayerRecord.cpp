#include "PlayerRecord.h"

#include <algorithm>

std::vector<const Theme*>& Theme::list()
{
    static std::vector<const Theme*> all;
    return all;
}

Value PlayerRecord::make(const std::string& user, const World& context)
{
    const Value record = Value::record({{"userData", Value::record({{"userId", user}})}, {"server", Value::record()}});
    for (const Theme* theme : Theme::all())
        if (theme->make)
            theme->make(record, context);
    return record;
}

Value PlayerRecord::tell(const PlayerCall& call)
{
    const Value response = call.record.copy();
    for (const Theme* theme : Theme::all())
        if (theme->tell)
            theme->tell({call.user, response, call.params, call.world, call.players});
    response.remove("server");
    return response;
}

void PlayerRecord::merge(const Value& record, const Value& guest, const Value& shared, const World& context)
{
    for (const Value& one : {record, guest, shared})
        growLives(one, context);
    for (const Theme* theme : Theme::all())
        if (theme->merge)
            theme->merge(record, guest, shared, context);
}

bool PlayerRecord::knows(std::string_view endpoint)
{
    return std::ranges::any_of(Theme::all(),
                               [endpoint](const Theme* theme) { return theme->reports.contains(endpoint); });
}

Value PlayerRecord::report(const PlayerCall& call, std::string_view endpoint)
{
    Value answer;
    for (const Theme* theme : Theme::all())
        if (const auto found = theme->reports.find(endpoint); found != theme->reports.end())
            if (const Value one = found->second(call); !one.isNone())
                answer = one;
    return answer;
}

// ---- functions that all features use

int64_t amountOf(const Value& value)
{
    return std::clamp<int64_t>(value.whole(), 0, MOST);
}

void layOver(const Value& record, const Value& changes)
{
    for (const auto [key, value] : changes.members())
        if (record[key].isRecord() && value.isRecord())
            layOver(record[key], value);
        else
            record.set(key, value);
}

Value entryOf(const Value& list, const Value& name)
{
    for (const Value& entry : list.items())
        if (entry["name"] == name)
            return entry;
    constexpr size_t LONGEST_LIST = 500;
    const Value entry = Value::record({{"name", name}, {"amount", 0}});
    if (list.size() < LONGEST_LIST)
        list.add(entry);
    return entry;
}

void credit(const PlayerCall& call, const Value& award)
{
    const Value user = call.record["userData"], lives = award["lives"];
    change(user, "coins", amountOf(award["coins"]));
    change(user, "cash", amountOf(award["cash"]));
    if (lives["type"] == "count")
        addLives(call, static_cast<double>(amountOf(lives["amount"])));
    else if (lives)
        addUnlimitedLives(call, amountOf(lives.isRecord() ? lives["amount"] : lives));
    for (const Value& helper : award["helpers"].items())
        creditAll(call, Value::list({Value::record({{"name", helper.has("helper") ? helper["helper"] : helper["name"]},
                                                    {"amount", helper["amount"]}})}));
}

void creditAll(const PlayerCall& call, const Value& rewards)
{
    for (const Value& reward : rewards.items()) {
        const Value name = reward["name"].text();
        if (reward["type"] == "currency" || name == "coins")
            change(call.record["userData"], "coins", amountOf(reward["amount"]));
        else if (name == "life" && reward["unlimitedFor"])
            addUnlimitedLives(call, amountOf(reward["unlimitedFor"]));
        else if (name == "life")
            addLives(call, static_cast<double>(amountOf(reward["amount"])));
        else if (name)
            change(entryOf(call.record["helpers"], name), "amount", amountOf(reward["amount"]));
    }
}
