/*
 * Turns the rows of the game's own event table into live events that are running now, and feeds
 * them to LiveOpsModel. The reader keeps the table when it arrives, so load must come after that.
 * startEvent builds on load and then reports wins to bring one event to the wanted level.
 */
#include "view/panels/events/ExampleEvents.h"

#include "base/Static.h"
#include "model/LiveOpsModel.h"
#include "model/UserModel.h"
#include "service/ServerClock.h"
#include "services/DataReaders.h"

#include <algorithm>
#include <vector>

static Static<Value> liveEvents;
static const DataReaders::TablesReader tablesReader{[](const Value& data) { liveEvents = data["SERVER_LIVE_OPS"]; }};

void ExampleEvents::load()
{
    const Value events = Value::list();
    // Sorts a separate vector, which leaves the order of the table itself alone.
    std::vector<Value> known(liveEvents->items().begin(), liveEvents->items().end());
    // Sorted by id, because only the first event of each category will run.
    std::ranges::sort(known, {}, [](const Value& offer) { return offer["id"].integer(); });
    for (const Value& offer : known) {
        // A copy, so that the fields set below don't end up in the table's row, which load reads
        // again next time.
        const Value event = offer.copy();
        event.set("event_id", offer["id"].integer() + 1);
        event.set("optin", true);
        event.set("event_start", ServerClock::current().now());
        // With the clock at 1000 and a duration of 600, the event ends at 1600.
        event.set("event_end", ServerClock::current().now() + offer["duration"].integer());
        event.set("data", Value::record({{"levels", offer["levels"]}}));
        events.add(event);
    }
    LiveOpsModel::current().setCurrentOpVO(nullptr);
    LiveOpsModel::current().loadData(Value::record({{"liveOps", events}}));
}

void ExampleEvents::startEvent(int eventId, int level)
{
    load();
    LiveOpsModel& events = LiveOpsModel::current();
    if (LiveOpVO* op = events.getOpByEventId(eventId)) {
        // Stops before `level`: for 3 it reports wins of levels 1 and 2, for 1 none.
        for (int won = 1; won < level; ++won)
            op->updateLevelProgress(won, {0, 0, 0, 0, 0, 0, 1});
        events.setCurrentOpVO(op);
        events.generateCurrentLevel();
    }
}

LiveOpRewardInit ExampleEvents::chestReward()
{
    // `amount` is the key under which the number is stored, since a reward is given either as a
    // quantity or as "unlimitedFor".
    const auto reward = [](const char* type, const char* name, const char* amount, int number) {
        return Value::record({{"type", type}, {"name", name}, {amount, number}});
    };
    return {.clip = "chest1",
            .bundle = "LiveOps",
            .rewards =
                Value::list({reward("currency", "coins", "amount", 150), reward("helper", "life", "unlimitedFor", 3600),
                             reward("helper", "bomb", "amount", 2)})};
}
