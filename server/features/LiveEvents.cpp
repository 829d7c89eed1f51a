// Live events: they can be joined on some days, last some days for each player, and have their own levels, rewards and
// energy.
#include "Theme.h"
#include "systems/lives/LifeCounter.h"

#include <algorithm>

namespace {

constexpr int64_t DAY = 86'400, WEEK = 7 * DAY;
constexpr int64_t SUNDAY = 3 * DAY; // the first Sunday after the start of 1970, in seconds
// Indices in the entry of an event's level.
constexpr size_t LAST_START = 0, FAILS = 1, CLOSE_FAILS = 3, FIRST_START = 5, WINS = 6;
// Indices in the list of an event's energy.
constexpr size_t ENERGY = 0, SLOTS = 1, TIME = 2, UNLIMITED = 3;

/// Returns when the event opened last, in seconds since 1970, or 0.
int64_t openingOf(const Value& event, int64_t now)
{
    int64_t last = 0;
    for (const Value& opens : event["opens"].items()) {
        const int64_t cycle = std::max<int64_t>(1, opens["of"].whole()) * WEEK;
        const int64_t first = SUNDAY + (opens["week"].whole() - 1) * WEEK + opens["weekday"].whole() * DAY;
        if (now >= first)
            last = std::max(last, first + (now - first) / cycle * cycle);
    }
    return last;
}

/// Returns the event in the form that the game receives before the player has joined. The seed is the same for all
/// players, so all get the same levels. Tables of earlier versions have no ids, so the index is used there.
Value offer(const Value& event, size_t place, int64_t opening)
{
    const int64_t number = event.has("id") ? event["id"].whole() : static_cast<int64_t>(place);
    const auto id = static_cast<int32_t>(opening / DAY * 100 + number);
    const Value offered = event.copy(), lives = event["lives"];
    for (const char* name : {"id", "opens", "joinable", "levels"})
        offered.remove(name);
    for (const char* flag : {"ack", "awarded", "optin", "completed"})
        offered.set(flag, false);
    offered.set("data", Value::record({{"levels", event["levels"]}}));
    offered.set("event_id", id);
    offered.set("event_start", opening);
    offered.set("event_end", opening + event["joinable"].whole());
    offered.set("helpers", Value::record());
    offered.set("lives", lives.isList() ? lives.copy() : Value::list({0, 0, 0, 0}));
    offered.set("progress", Value::record());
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

/// Returns all events that can be joined now.
Value offers(const PlayerCall& call)
{
    const Value all = Value::list(), events = call.world.data["SERVER_LIVE_OPS"];
    for (size_t i = 0; i < events.size(); ++i) {
        const int64_t opening = openingOf(events[i], call.world.now);
        if (opening > 0 && call.world.now < opening + events[i]["joinable"].whole())
            all.add(offer(events[i], i, opening));
    }
    return all;
}

void make(const Value& record, const World&)
{
    record["userData"].set("liveOps", Value::list());
}

void tell(const PlayerCall& call)
{
    const Value events = call.record["userData"]["liveOps"], offered = offers(call);
    for (const Value& event : offered.items())
        if (findEvent(call.record, event["event_id"]).isNone())
            events.add(event);
}

void growEnergy(const Value& event, const World& context)
{
    const Value lives = event["lives"];
    const LifeCounter now = countLives({.lives = lives[ENERGY].number(),
                                        .slots = static_cast<int>(amountOf(lives[SLOTS])),
                                        .unlimitedSeconds = amountOf(lives[UNLIMITED]),
                                        .time = lives[TIME] ? lives[TIME].whole() : context.now},
                                       context);
    lives.set(ENERGY, now.lives);
    lives.set(UNLIMITED, now.unlimitedSeconds);
    lives.set(TIME, now.time);
}

bool hasEnergy(const Value& event)
{
    return event["lives"][SLOTS].whole() > 0;
}

void changeEnergy(const Value& event, const World& context, int by)
{
    if (!hasEnergy(event))
        return;
    growEnergy(event, context);
    const Value lives = event["lives"];
    if (by > 0 || (lives[UNLIMITED].whole() == 0 && lives[ENERGY].number() >= 1))
        lives.set(ENERGY, lives[ENERGY].number() + by);
}

/// Adds energy up to the number of slots. Energy above that number is kept.
void fillEnergy(const Value& event, const World& context, const Value& amount)
{
    if (!hasEnergy(event))
        return;
    growEnergy(event, context);
    const Value lives = event["lives"];
    const double energy = lives[ENERGY].number();
    lives.set(ENERGY,
              std::max(energy, std::min(lives[SLOTS].number(), energy + static_cast<double>(amountOf(amount)))));
}

void addUnlimitedEnergy(const Value& event, const World& context, const Value& seconds)
{
    growEnergy(event, context.atTheLatest());
    change(event["lives"], UNLIMITED, amountOf(seconds));
}

void forgetOldEvents(const Value& events, int64_t now)
{
    constexpr int64_t KEPT = 4 * WEEK;
    for (size_t i = events.size(); i-- > 0;)
        if (events[i]["event_end"].whole() + KEPT < now)
            events.remove(i);
}

/// Joins an event. Its duration starts now. Everything else is copied from the offered event.
Value join(const PlayerCall& call)
{
    const Value id = call.params["eventId"];
    forgetOldEvents(call.record["userData"]["liveOps"], call.world.now);
    if (!findEvent(call.record, id).isNone())
        return true;
    const Value offered = offers(call);
    for (const Value& event : offered.items())
        if (event["event_id"] == id) {
            event.set("optin", true);
            event.set("event_start", call.world.now);
            event.set("event_end", call.world.now + event["duration"].whole());
            call.record["userData"]["liveOps"].add(event.copy());
            return true;
        }
    return {};
}

Value levelOf(const Value& event, const Value& step)
{
    const int64_t place = step.whole() - 1;
    return place < 0 ? Value() : event["data"]["levels"][static_cast<size_t>(place)];
}

Value cellOf(const Value& event, int64_t step)
{
    const std::string key = std::to_string(step);
    if (!event["progress"][key].isList())
        event["progress"].set(key, Value::list({0, 0, 0, 0, 0, 0, 0}));
    return event["progress"][key];
}

/// Resets the stage that was not completed when a level of a training event is started again. A stage ends with a level
/// that has rewards.
void clearStage(const Value& event)
{
    int64_t step = static_cast<int64_t>(event["data"]["levels"].size());
    const auto isWon = [&event](int64_t at) { return event["progress"][std::to_string(at)][WINS].whole() > 0; };
    while (step > 0 && !isWon(step))
        --step;
    for (; step > 0 && levelOf(event, step)["rewards"].size() == 0; --step)
        cellOf(event, step).set(WINS, 0);
}

Value startLevel(const PlayerCall& call)
{
    const Value event = findEvent(call.record, call.params["eventId"]), step = call.params["eventStep"];
    if (!levelOf(event, step))
        return {};
    const Value cell = cellOf(event, step.whole());
    if (!cell[FIRST_START])
        cell.set(FIRST_START, call.world.now);
    raise(cell, LAST_START, call.world.now);
    if (event["type"] == "training")
        clearStage(event);
    if (beginAttempt(event, event["lives"][TIME].whole(), call.world))
        changeEnergy(event, call.world, -1);
    return {};
}

void giveRewards(const PlayerCall& call, const Value& event, const Value& rewards)
{
    for (const Value& reward : rewards.items())
        if (reward["name"] != "liveops_life")
            creditAll(call, Value::list({reward}));
        else if (hasEnergy(event) && reward["unlimitedFor"])
            addUnlimitedEnergy(event, call.world, reward["unlimitedFor"]);
        else
            fillEnergy(event, call.world, reward["amount"]);
}

Value endLevel(const PlayerCall& call)
{
    const Value &params = call.params, event = findEvent(call.record, params["eventId"]);
    const Value level = levelOf(event, params["eventStep"]);
    if (!level || event["completed"])
        return {};
    const Value cell = cellOf(event, params["eventStep"].whole());
    if (!params["success"]) {
        change(cell, FAILS, 1);
        change(cell, CLOSE_FAILS, params["fuuu"] ? 1 : 0);
        return {};
    }
    if (winAttempt(event, event["lives"][TIME].whole(), call.world))
        changeEnergy(event, call.world, 1);
    if (cell[WINS].whole() == 0)
        giveRewards(call, event, level["rewards"]);
    cell.set(LAST_START, 0);
    change(cell, WINS, 1);
    if (params["eventStep"].whole() == static_cast<int64_t>(event["data"]["levels"].size())) {
        event.set("completed", true);
        event.set("awarded", event["type"] != "counter");
    }
    return {};
}

Value acknowledge(const PlayerCall& call)
{
    if (const Value event = findEvent(call.record, call.params["eventId"]); !event.isNone())
        event.set("ack", true);
    return {};
}

Value refill(const PlayerCall& call)
{
    const Value event = findEvent(call.record, call.params["eventId"]);
    if (call.params["unlimitedFor"] && hasEnergy(event))
        addUnlimitedEnergy(event, call.world, call.params["unlimitedFor"]);
    else
        fillEnergy(event, call.world, call.params["amount"]);
    return {};
}

Value get(const PlayerCall& call)
{
    return call.record["userData"]["liveOps"];
}

int64_t levelsWon(const Value& event)
{
    int64_t count = 0;
    for (const auto [step, cell] : event["progress"].members())
        count += cell[WINS].whole() > 0 ? 1 : 0;
    return count;
}

/// If both have played the same event, keeps the record with more victories. The rewards of the other one were already
/// given.
void merge(const Value& record, const Value& guest, const Value&, const World&)
{
    for (const Value& event : guest["userData"]["liveOps"].items())
        if (const Value ownEvent = findEvent(record, event["event_id"]); ownEvent.isNone())
            record["userData"]["liveOps"].add(event.copy());
        else if (!ownEvent["completed"] && (event["completed"] || levelsWon(event) > levelsWon(ownEvent)))
            layOver(ownEvent, event.copy());
}

const Theme::Registered LIVE_EVENTS{{.make = make,
                                     .tell = tell,
                                     .merge = merge,
                                     .reports = {{"LiveOpsStartLevel", startLevel},
                                                 {"LiveOpsSaveData", endLevel},
                                                 {"LiveOpsAckEvent", acknowledge},
                                                 {"LiveOpsAddLife", refill},
                                                 {"GetLiveOps", get}},
                                     .questions = {{"liveOpsStartEvent", join}}}};

} // namespace
