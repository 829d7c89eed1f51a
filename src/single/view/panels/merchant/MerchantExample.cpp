/*
 * Builds a made-up merchant event and feeds it to the models through their normal loading calls.
 * The player's levels are set first, then LiveOpsModel receives the event, and last
 * MapMerchantModel loads its data, so this order has to stay.
 */
#include "view/panels/merchant/MerchantExample.h"

#include "codec/Value.h"
#include "model/LiveOpsModel.h"
#include "model/MapMerchantModel.h"
#include "model/UserModel.h"
#include "service/ServerClock.h"

namespace {

constexpr int LEVELS_BEFORE_EVENT = 20, SECONDS_PER_DAY = 86'400;

Value createParcel(int coins, const char* helper)
{
    return Value::list({Value::record({{"type", "currency"}, {"name", "coins"}, {"amount", coins}}),
                        Value::record({{"type", "helper"}, {"name", helper}, {"amount", 1}}),
                        Value::record({{"type", "helper"}, {"name", "life"}, {"unlimitedFor", 3600}})});
}

void loadEvent(int number, int wonLevels)
{
    const Value levels = Value::list();
    // Every third level holds a parcel: levels 3, 6 and 9 give 30, 60 and 90 coins, and the others
    // have an empty list.
    for (int id = 1; id <= 9; ++id)
        levels.add(
            Value::record({{"id", id}, {"rewards", id % 3 == 0 ? createParcel(id * 10, "undo") : Value::list()}}));
    const Value progress = Value::record();
    // Only the last won level gets an entry, under its number as text; without wins the record
    // stays empty.
    if (wonLevels > 0)
        progress.set(std::to_string(wonLevels), Value::list({0, 0, 0, 0, 0, 0, 1}));
    const int64_t now = ServerClock::current().now();
    const Value event = Value::record({{"event_id", number},
                                       {"type", LiveOpVO::TYPE_COUNTER},
                                       {"category", "merchant"},
                                       {"optin", true},
                                       {"event_start", now},
                                       {"duration", 2 * SECONDS_PER_DAY},
                                       {"event_end", now + 2 * SECONDS_PER_DAY},
                                       {"progress", progress},
                                       {"data", Value::record({{"levels", levels}})}});
    LiveOpsModel::current().loadData(Value::record({{"liveOps", Value::list({event})}}));
}

} // namespace

void MerchantExample::startAfterWonLevels(int wonLevels)
{
    UserModel& user = UserModel::current();
    // Levels left from an earlier example would falsify the player's progress. With 6 won levels,
    // 1 to 26 are then filled.
    user.user()->levels.clear();
    for (int level = 1; level <= LEVELS_BEFORE_EVENT + wonLevels; ++level)
        user.user()->levels[level].stars = 3;
    startEvent(EVENT_ID, wonLevels);
}

void MerchantExample::startEvent(int eventId, int wonLevels)
{
    loadEvent(eventId, wonLevels);
    MapMerchantModel::current().loadData();
}
