// Live events: they can be joined on some days, last some days for each player, and have their own levels, rewards and
// energy.
#include "Feature.h"
#include "systems/lives/LifeCounter.h"

#include <algorithm>

namespace {

// Works out from a table when events open, offers them while they can be joined, and keeps the
// joined ones in the player's `liveOps` list. An offer is built anew from the table, and joining
// copies it into that list; starting and ending levels then change the copy, found by its
// `event_id`. Victories are counted in its `progress`, energy in its `lives`, and the energy is
// brought up to date before it is changed. Merging a guest works on the same list.
constexpr int64_t DAY = 86'400, WEEK = 7 * DAY;
constexpr int64_t FIRST_SUNDAY = 3 * DAY; // the first Sunday after the start of 1970, in seconds
// Indices in the entry of an event's level.
constexpr size_t LAST_START_INDEX = 0, FAILS_INDEX = 1, CLOSE_FAILS_INDEX = 3, FIRST_START_INDEX = 5, WINS_INDEX = 6;
// Indices in the list of an event's energy.
constexpr size_t ENERGY_INDEX = 0, ENERGY_SLOTS_INDEX = 1, ENERGY_TIME_INDEX = 2, UNLIMITED_ENERGY_INDEX = 3;

/// Returns when the event opened last, in seconds since 1970, or 0.
int64_t lastOpeningTime(const Value& event, int64_t now)
{
    int64_t last = 0;
    for (const Value& opens : event["opens"].items()) {
        // At least one week, since the division below would fail with a cycle of 0.
        const int64_t cycle = std::max<int64_t>(1, opens["of"].integer()) * WEEK;
        // For `of` 2, `week` 2 and `weekday` 5, the first opening is on day 3 + 7 + 5 = 15 after
        // the start of 1970, and the next ones are on days 29 and 43. On day 40, (40 - 15) / 14
        // rounds down to 1, which gives day 29.
        const int64_t first = FIRST_SUNDAY + (opens["week"].integer() - 1) * WEEK + opens["weekday"].integer() * DAY;
        // Before the first opening the rounded quotient could be 0, which would return an opening
        // that is still in the future.
        if (now >= first)
            last = std::max(last, first + (now - first) / cycle * cycle);
    }
    return last;
}

/// Returns the event in the form that the game receives before the player has joined. The seed is the same for all
/// players, so all get the same levels. Tables of earlier versions have no ids, so the index is used there.
Value createJoinableEvent(const Value& event, size_t place, int64_t opening)
{
    const int64_t number = event.has("id") ? event["id"].integer() : static_cast<int64_t>(place);
    // Each opening gets its own id, so an event that opens again can be joined again. Number 7
    // opening on day 20000 gets 2000007. Numbers must stay below 100, or they would run into the
    // ids of the next day.
    const auto id = static_cast<int32_t>(opening / DAY * 100 + number);
    const Value offered = event.copy(), lives = event["lives"];
    // These are removed from the copy only, so `event` still has the levels that are stored under
    // `data` below, where `findLevel` reads them.
    for (const char* name : {"id", "opens", "joinable", "levels"})
        offered.remove(name);
    for (const char* flag : {"ack", "awarded", "optin", "completed"})
        offered.set(flag, false);
    offered.set("data", Value::record({{"levels", event["levels"]}}));
    offered.set("event_id", id);
    offered.set("event_start", opening);
    // Until the player joins, this is the end of the time for joining. `joinEvent` replaces it
    // with the end of the player's own duration.
    offered.set("event_end", opening + event["joinable"].integer());
    offered.set("helpers", Value::record());
    // With 0 slots, `usesEnergy` is false and attempts cost no energy.
    offered.set("lives", lives.isList() ? lives.copy() : Value::list({0, 0, 0, 0}));
    offered.set("progress", Value::record());
    // Id 2000007 gives 1 + 1 = 2. The added 1 keeps the seed above 0.
    offered.set("seed", id % 1'000'003 + 1);
    return offered;
}

Value findEvent(const Value& record, const Value& id)
{
    for (const Value& event : record["userData"]["liveOps"].items())
        if (event["event_id"] == id)
            return event;
    return {};
}

Value joinableEvents(const PlayerCall& call)
{
    const Value all = Value::list(), events = call.context.tables["SERVER_LIVE_OPS"];
    for (size_t i = 0; i < events.size(); ++i) {
        const int64_t opening = lastOpeningTime(events[i], call.context.callTime);
        // An opening of 0 means that the event has not opened yet. The last second for joining is
        // the one before `opening + joinable`.
        if (opening > 0 && call.context.callTime < opening + events[i]["joinable"].integer())
            all.add(createJoinableEvent(events[i], i, opening));
    }
    return all;
}

void initRecord(const Value& record, const CallContext&)
{
    record["userData"].set("liveOps", Value::list());
}

void fillGameStartResponse(const PlayerCall& call)
{
    const Value events = call.record["userData"]["liveOps"], offered = joinableEvents(call);
    // An event that the player already has is skipped, so its progress is not hidden behind a
    // fresh offer with the same id.
    for (const Value& event : offered.items())
        if (findEvent(call.record, event["event_id"]).isNone())
            events.add(event);
}

void updateEnergy(const Value& event, const CallContext& context)
{
    const Value lives = event["lives"];
    // A stored time of 0 means that no time was noted yet, so counting starts at this call and not
    // in 1970. The number of slots is only read, and the other three values are written back.
    const LifeCounter now =
        addGrownLives({.lives = lives[ENERGY_INDEX].number(),
                       .slots = static_cast<int>(toValidAmount(lives[ENERGY_SLOTS_INDEX])),
                       .unlimitedSeconds = toValidAmount(lives[UNLIMITED_ENERGY_INDEX]),
                       .time = lives[ENERGY_TIME_INDEX] ? lives[ENERGY_TIME_INDEX].integer() : context.callTime},
                      context);
    lives.set(ENERGY_INDEX, now.lives);
    lives.set(UNLIMITED_ENERGY_INDEX, now.unlimitedSeconds);
    lives.set(ENERGY_TIME_INDEX, now.time);
}

bool usesEnergy(const Value& event)
{
    return event["lives"][ENERGY_SLOTS_INDEX].integer() > 0;
}

void addEnergy(const Value& event, const CallContext& context, int by)
{
    if (!usesEnergy(event))
        return;
    updateEnergy(event, context);
    const Value lives = event["lives"];
    // Taking energy needs a whole unit and no unlimited time: 1.4 becomes 0.4, but 0.6 stays.
    // Adding is not limited by the slots, so a refund can lead to 6 of 5.
    if (by > 0 || (lives[UNLIMITED_ENERGY_INDEX].integer() == 0 && lives[ENERGY_INDEX].number() >= 1))
        lives.set(ENERGY_INDEX, lives[ENERGY_INDEX].number() + by);
}

/// Adds energy up to the number of slots. Energy above that number is kept.
void addEnergyUpToMaximum(const Value& event, const CallContext& context, const Value& amount)
{
    if (!usesEnergy(event))
        return;
    updateEnergy(event, context);
    const Value lives = event["lives"];
    const double energy = lives[ENERGY_INDEX].number();
    // With 5 slots, 3 + 4 gives 5. With 6 already there, the inner minimum is 5 and the outer
    // maximum keeps 6.
    lives.set(ENERGY_INDEX, std::max(energy, std::min(lives[ENERGY_SLOTS_INDEX].number(),
                                                      energy + static_cast<double>(toValidAmount(amount)))));
}

// Updates the energy first, so that the new seconds are added to a remainder that belongs to the
// time of this call. It does not check `usesEnergy` itself; both callers do that before.
void addUnlimitedEnergy(const Value& event, const CallContext& context, const Value& seconds)
{
    updateEnergy(event, context.withExactCallTime());
    addToCount(event["lives"], UNLIMITED_ENERGY_INDEX, toValidAmount(seconds));
}

void removeOldEvents(const Value& events, int64_t now)
{
    constexpr int64_t MAX_SECONDS_SINCE_END = 4 * WEEK;
    // Goes backwards, because removing an entry moves the ones behind it, which have been checked
    // already.
    for (size_t i = events.size(); i-- > 0;)
        if (events[i]["event_end"].integer() + MAX_SECONDS_SINCE_END < now)
            events.remove(i);
}

/// Joins an event. Its duration starts now. Everything else is copied from the offered event.
Value joinEvent(const PlayerCall& call)
{
    const Value id = call.params["eventId"];
    removeOldEvents(call.record["userData"]["liveOps"], call.context.callTime);
    // Joining twice succeeds without starting the duration again or losing progress.
    if (!findEvent(call.record, id).isNone())
        return true;
    // Offers are calculated again from the table, so an id whose time for joining is over matches
    // nothing and the result stays empty.
    const Value offered = joinableEvents(call);
    for (const Value& event : offered.items())
        if (event["event_id"] == id) {
            event.set("optin", true);
            event.set("event_start", call.context.callTime);
            event.set("event_end", call.context.callTime + event["duration"].integer());
            call.record["userData"]["liveOps"].add(event.copy());
            return true;
        }
    return {};
}

// Steps count from 1, while the list of levels starts at 0. `startLevel` and `endLevel` stop if
// the result is empty.
Value findLevel(const Value& event, const Value& step)
{
    const int64_t place = step.integer() - 1;
    return place < 0 ? Value() : event["data"]["levels"][static_cast<size_t>(place)];
}

// `progress` is a record with the step as text for its key. A new entry has seven zeros, so that
// `WINS_INDEX`, the highest index, exists.
Value findOrAddLevelEntry(const Value& event, int64_t step)
{
    const std::string key = std::to_string(step);
    if (!event["progress"][key].isList())
        event["progress"].set(key, Value::list({0, 0, 0, 0, 0, 0, 0}));
    return event["progress"][key];
}

/// Called when a level of a training event is started: removes the victories in the current stage, but not those in
/// completed stages. A stage ends with a level that has rewards.
void resetCurrentStage(const Value& event)
{
    // Looks for the highest step that was won, then goes down until a level with rewards. If
    // levels 3 and 6 have rewards and 1 to 5 are won, the victories of 5 and 4 are removed and 3
    // ends the loop. The levels reset here have no rewards, so winning them again gives nothing
    // twice.
    int64_t step = static_cast<int64_t>(event["data"]["levels"].size());
    const auto isWon = [&event](int64_t at) { return event["progress"][std::to_string(at)][WINS_INDEX].integer() > 0; };
    while (step > 0 && !isWon(step))
        --step;
    for (; step > 0 && findLevel(event, step)["rewards"].size() == 0; --step)
        findOrAddLevelEntry(event, step).set(WINS_INDEX, 0);
}

Value startLevel(const PlayerCall& call)
{
    const Value event = findEvent(call.record, call.params["eventId"]), step = call.params["eventStep"];
    if (!findLevel(event, step))
        return {};
    const Value cell = findOrAddLevelEntry(event, step.integer());
    if (!cell[FIRST_START_INDEX])
        cell.set(FIRST_START_INDEX, call.context.callTime);
    raiseCountTo(cell, LAST_START_INDEX, call.context.callTime);
    if (event["type"] == "training")
        resetCurrentStage(event);
    // The energy time is read before `addEnergy`, which overwrites it. Energy taken here can only
    // come back through a victory in `endLevel`, as a defeat returns before the refund.
    if (chargeLifeForAttempt(event, event["lives"][ENERGY_TIME_INDEX].integer(), call.context))
        addEnergy(event, call.context, -1);
    return {};
}

void giveEventRewards(const PlayerCall& call, const Value& event, const Value& rewards)
{
    // Unlimited energy for an event without energy also reaches the last branch, where
    // `addEnergyUpToMaximum` ignores it.
    for (const Value& reward : rewards.items())
        if (reward["name"] != "liveops_life")
            giveReward(call, RewardVO::readEntry(reward));
        else if (usesEnergy(event) && reward["unlimitedFor"])
            addUnlimitedEnergy(event, call.context, reward["unlimitedFor"]);
        else
            addEnergyUpToMaximum(event, call.context, reward["amount"]);
}

Value endLevel(const PlayerCall& call)
{
    const Value &params = call.params, event = findEvent(call.record, params["eventId"]);
    const Value level = findLevel(event, params["eventStep"]);
    // After completion, neither victories nor defeats change the event.
    if (!level || event["completed"])
        return {};
    const Value cell = findOrAddLevelEntry(event, params["eventStep"].integer());
    if (!params["success"]) {
        addToCount(cell, FAILS_INDEX, 1);
        addToCount(cell, CLOSE_FAILS_INDEX, params["fuuu"] ? 1 : 0);
        return {};
    }
    if (refundLifeOfAttempt(event, event["lives"][ENERGY_TIME_INDEX].integer(), call.context))
        addEnergy(event, call.context, 1);
    // Rewards are for the first victory only, so this has to come before the victory is counted
    // below.
    if (cell[WINS_INDEX].integer() == 0)
        giveEventRewards(call, event, level["rewards"]);
    cell.set(LAST_START_INDEX, 0);
    addToCount(cell, WINS_INDEX, 1);
    // Winning the last step completes the event; earlier steps are not checked. With 10 levels,
    // that is step 10. An event of type `counter` is completed too, but `awarded` stays false.
    if (params["eventStep"].integer() == static_cast<int64_t>(event["data"]["levels"].size())) {
        event.set("completed", true);
        event.set("awarded", event["type"] != "counter");
    }
    return {};
}

Value acknowledgeEvent(const PlayerCall& call)
{
    if (const Value event = findEvent(call.record, call.params["eventId"]); !event.isNone())
        event.set("ack", true);
    return {};
}

Value refillEnergy(const PlayerCall& call)
{
    const Value event = findEvent(call.record, call.params["eventId"]);
    // Without slots, both branches leave the event unchanged, because the second one checks
    // `usesEnergy` again.
    if (call.params["unlimitedFor"] && usesEnergy(event))
        addUnlimitedEnergy(event, call.context, call.params["unlimitedFor"]);
    else
        addEnergyUpToMaximum(event, call.context, call.params["amount"]);
    return {};
}

Value getEvents(const PlayerCall& call)
{
    return call.record["userData"]["liveOps"];
}

// A level counts once however often it was won: victories of 3, 1 and 0 give 2.
int64_t countWonLevels(const Value& event)
{
    int64_t count = 0;
    for (const auto [step, cell] : event["progress"].members())
        count += cell[WINS_INDEX].integer() > 0 ? 1 : 0;
    return count;
}

/// If the guest and the account have played the same event, keeps the progress with more victories. The rewards of the
/// other one were already given.
void mergeGuest(const Value& record, const Value& guest, const Value&, const CallContext&)
{
    // Events that the account lacks are copied whole. For shared ones, a completed event of the
    // account stays as it is, and with equal victories the account's progress is kept unless only
    // the guest has completed the event.
    for (const Value& event : guest["userData"]["liveOps"].items())
        if (const Value ownEvent = findEvent(record, event["event_id"]); ownEvent.isNone())
            record["userData"]["liveOps"].add(event.copy());
        else if (!ownEvent["completed"] && (event["completed"] || countWonLevels(event) > countWonLevels(ownEvent)))
            applyChanges(ownEvent, event.copy());
}

const Feature::Registration LIVE_EVENTS{{.initRecord = initRecord,
                                         .fillGameStartResponse = fillGameStartResponse,
                                         .mergeGuest = mergeGuest,
                                         .queuedCalls = {{"LiveOpsStartLevel", startLevel},
                                                         {"LiveOpsSaveData", endLevel},
                                                         {"LiveOpsAckEvent", acknowledgeEvent},
                                                         {"LiveOpsAddLife", refillEnergy},
                                                         {"GetLiveOps", getEvents}},
                                         .directCalls = {{"liveOpsStartEvent", joinEvent}}}};

} // namespace
