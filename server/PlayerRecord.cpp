#include "PlayerRecord.h"

#include <algorithm>

std::vector<const Feature*>& Feature::registeredFeatures()
{
    static std::vector<const Feature*> all;
    return all;
}

Value PlayerRecord::create(const std::string& user, const CallContext& context)
{
    const Value record = Value::record({{"userData", Value::record({{"userId", user}})}, {"server", Value::record()}});
    for (const Feature* theme : Feature::all())
        if (theme->initRecord)
            theme->initRecord(record, context);
    return record;
}

Value PlayerRecord::createResponse(const PlayerCall& call)
{
    const Value response = call.record.copy();
    for (const Feature* theme : Feature::all())
        if (theme->fillResponse)
            theme->fillResponse({call.user, response, call.params, call.context, call.players});
    response.remove("server");
    return response;
}

void PlayerRecord::mergeGuest(const Value& record, const Value& guest, const Value& shared, const CallContext& context)
{
    for (const Value& one : {record, guest, shared})
        updateLives(one, context);
    for (const Feature* theme : Feature::all())
        if (theme->mergeGuest)
            theme->mergeGuest(record, guest, shared, context);
}

bool PlayerRecord::canHandleCall(std::string_view endpoint)
{
    return std::ranges::any_of(Feature::all(),
                               [endpoint](const Feature* theme) { return theme->queuedCalls.contains(endpoint); });
}

Value PlayerRecord::handleQueuedCall(const PlayerCall& call, std::string_view endpoint)
{
    Value answer;
    for (const Feature* theme : Feature::all())
        if (const auto found = theme->queuedCalls.find(endpoint); found != theme->queuedCalls.end())
            if (const Value one = found->second(call); !one.isNone())
                answer = one;
    return answer;
}

// ---- functions that all features use, declared in Feature.h

int64_t toAmount(const Value& value)
{
    return std::clamp<int64_t>(value.integer(), 0, MAX_AMOUNT);
}

void applyChanges(const Value& record, const Value& changes)
{
    for (const auto [key, value] : changes.members())
        if (record[key].isRecord() && value.isRecord())
            applyChanges(record[key], value);
        else
            record.set(key, value);
}

Value findOrAddEntry(const Value& list, const Value& name)
{
    for (const Value& entry : list.items())
        if (entry["name"] == name)
            return entry;
    constexpr size_t MAX_LIST_SIZE = 500;
    const Value entry = Value::record({{"name", name}, {"amount", 0}});
    if (list.size() < MAX_LIST_SIZE)
        list.add(entry);
    return entry;
}

void giveReward(const PlayerCall& call, const Value& award)
{
    const Value user = call.record["userData"], lives = award["lives"];
    addAmount(user, "coins", toAmount(award["coins"]));
    addAmount(user, "cash", toAmount(award["cash"]));
    if (lives["type"] == "count")
        addLives(call, static_cast<double>(toAmount(lives["amount"])));
    else if (lives)
        addUnlimitedLives(call, toAmount(lives.isRecord() ? lives["amount"] : lives));
    for (const Value& helper : award["helpers"].items())
        giveRewardList(call,
                       Value::list({Value::record({{"name", helper.has("helper") ? helper["helper"] : helper["name"]},
                                                   {"amount", helper["amount"]}})}));
}

void giveRewardList(const PlayerCall& call, const Value& rewards)
{
    for (const Value& reward : rewards.items()) {
        const Value name = reward["name"].text();
        if (reward["type"] == "currency" || name == "coins")
            addAmount(call.record["userData"], "coins", toAmount(reward["amount"]));
        else if (name == "life" && reward["unlimitedFor"])
            addUnlimitedLives(call, toAmount(reward["unlimitedFor"]));
        else if (name == "life")
            addLives(call, static_cast<double>(toAmount(reward["amount"])));
        else if (name)
            addAmount(findOrAddEntry(call.record["helpers"], name), "amount", toAmount(reward["amount"]));
    }
}
