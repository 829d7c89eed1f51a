/*
 * Builds, answers with and merges player records by going through the registered features and
 * calling the functions that each has set; a function left out is skipped. create lays the ground
 * that the features fill, createGameStartResponse works on a copy, and handleQueuedCall passes a
 * call to the features that know its endpoint. The helpers at the end are shared by the features,
 * which change records only through them or through the record's own setters.
 */
#include "PlayerRecord.h"

#include <algorithm>

std::vector<const Feature*>& Feature::registeredFeatures()
{
    // Created on first use, so features registered by static objects in other files find the list
    // ready, whatever the order of initialization.
    static std::vector<const Feature*> all;
    return all;
}

Value PlayerRecord::create(const std::string& user, const CallContext& context)
{
    // Both members must exist before the loop, because the features write into them.
    const Value record = Value::record({{"userData", Value::record({{"userId", user}})}, {"server", Value::record()}});
    for (const Feature* theme : Feature::all())
        if (theme->initRecord)
            theme->initRecord(record, context);
    return record;
}

Value PlayerRecord::createGameStartResponse(const PlayerCall& call)
{
    const Value response = call.record.copy();
    for (const Feature* theme : Feature::all())
        if (theme->fillGameStartResponse)
            theme->fillGameStartResponse({call.user, response, call.params, call.context, call.players});
    // Removed last, since features still read it while they fill the response, such as the times
    // of the next videos.
    response.remove("server");
    return response;
}

void PlayerRecord::mergeGuest(const Value& record, const Value& guest, const Value& shared, const CallContext& context)
{
    // Comes before the merging, so that the features compare three records whose lives were
    // counted with the same context.
    for (const Value& one : {record, guest, shared})
        addGrownLivesToRecord(one, context);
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
    // Each feature that knows the endpoint runs. The last answer that is not none wins, so a
    // silent feature doesn't erase an earlier answer.
    Value answer;
    for (const Feature* theme : Feature::all())
        if (const auto found = theme->queuedCalls.find(endpoint); found != theme->queuedCalls.end())
            if (const Value one = found->second(call); !one.isNone())
                answer = one;
    return answer;
}

// ---- functions that all features use, declared in Feature.h

int64_t toValidAmount(const Value& value)
{
    return std::clamp<int64_t>(value.integer(), 0, MAX_AMOUNT);
}

void applyChanges(const Value& record, const Value& changes)
{
    // Only a record on both sides is merged: {"a": {"b": 1}} changed by {"a": {"c": 2}} keeps b. A
    // list is replaced as a whole.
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
    // In a full list the new entry is still returned, so callers can write to it, but it is not
    // kept.
    if (list.size() < MAX_LIST_SIZE)
        list.add(entry);
    return entry;
}

void giveReward(const PlayerCall& call, const RewardVO& reward)
{
    addToCount(call.record["userData"], "coins", reward.coins);
    addToCount(call.record["userData"], "cash", reward.cash);
    if (reward.lives > 0)
        addLives(call, reward.lives);
    if (reward.unlimitedLives > 0)
        addUnlimitedLives(call, reward.unlimitedLives);
    for (const auto& [name, amount] : reward.helpers)
        addToCount(findOrAddEntry(call.record["helpers"], name), "amount", amount);
}
