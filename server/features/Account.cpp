// The player's name, language, story, tutorials, trophies and ratings.
#include "Feature.h"

#include <algorithm>

namespace {

void initRecord(const Value& record, const CallContext& context)
{
    const Value user = record["userData"], fresh = context.tables["SERVER_NEW_PLAYER"];
    user.set("username", "Anonymous");
    user.set("photoPath", "anonymous");
    user.set("locale", "en");
    // The default of 500 applies only if the table has no "coins"; an entry of 0 stays 0.
    user.set("coins", fresh.has("coins") ? toValidAmount(fresh["coins"]) : 500);
    user.set("cash", toValidAmount(fresh["cash"]));
    // Keeps the amounts the player began with, even after the balances change. They stay on the
    // server, because createGameStartResponse drops this member.
    record["server"].set("start", Value::record({{"coins", user["coins"]}, {"cash", user["cash"]}}));
    user.set("chests", Value::list());
    user.set("ratings", Value::record());
    record.set("profile", Value::record({{"trophies", Value::list()}, {"storyNo", 0}, {"poiTime", Value::list()}}));
    record.set("tutorials", Value::record());
}

Value setLocale(const PlayerCall& call)
{
    call.record["userData"].set("locale", call.params["locale"].text());
    return {};
}

Value setTutorialStep(const PlayerCall& call)
{
    // A call without a usable id is ignored, so no nameless tutorial gets into the record.
    if (const Value id = call.params["tutorialStep"].text())
        call.record["tutorials"].set(id.view(), true);
    return {};
}

Value setStoryNo(const PlayerCall& call)
{
    // Only raises the number, so a report that arrives late can't set the story back: with 7
    // stored, a 5 changes nothing.
    raiseCountTo(call.record["profile"], "storyNo", toValidAmount(call.params["storyNo"]));
    return {};
}

void addTrophy(const Value& profile, const Value& trophy)
{
    // Keeps each trophy once, both for repeated calls and for trophies that guest and account have
    // in common.
    if (std::ranges::find(profile["trophies"].items(), trophy) == profile["trophies"].items().end())
        profile["trophies"].add(trophy);
}

Value awardTrophy(const PlayerCall& call)
{
    addTrophy(call.record["profile"], call.params["trophyId"].integer());
    return {};
}

Value giveRatingReward(const PlayerCall& call)
{
    const Value user = call.record["userData"], platform = call.params["platform"];
    // The platform becomes a key of the record, so only these two names are accepted. The bonus is
    // given once for each of them.
    if ((platform != "iOS" && platform != "Android") || user["ratings"][platform.view()])
        return {};
    // Marks the platform as rated, which makes a repeated call end at the check above.
    user["ratings"].set(platform, true);
    addToCount(user, "coins", toValidAmount(call.context.config()["RATE_PANEL_BONUS"]));
    return {};
}

Value storeZoneAndChestTimes(const PlayerCall& call)
{
    // Only these two members are taken over from the data sent; others are ignored. A missing one
    // leaves the stored time as it is, and a negative one becomes 0.
    for (const char* name : {"finishedZoneTimestamp", "lastOpenedChestTimestamp"})
        if (call.params["data"].has(name))
            call.record["userData"].set(name, std::max<int64_t>(0, call.params["data"][name].integer()));
    return {};
}

/// Stores how long the player took for a house ("poi"), in place of an earlier time for the same house.
void setPoiTime(const Value& profile, const Value& data)
{
    // The entry is built anew from three checked numbers, so nothing else that was sent gets into
    // the record.
    const Value times = profile["poiTime"], time = Value::record();
    for (const char* name : {"levelId", "time", "entries"})
        time.set(name, toValidAmount(data[name]));
    // Ends at the entry of the same house, or at the size of the list if there is none. With
    // houses 3 and 8 stored, a time for 8 replaces place 1 and a time for 9 goes to place 2.
    size_t place = 0;
    while (place < times.size() && times[place]["levelId"] != time["levelId"])
        ++place;
    times.set(place, time);
}

Value storePoiTime(const PlayerCall& call)
{
    setPoiTime(call.record["profile"], call.params["data"]);
    return {};
}

// Needs no shared part, unlike the merging of coins: taking over the same trophy, story number or
// tutorial twice gives the same result as once.
void mergeGuest(const Value& record, const Value& guest, const Value&, const CallContext&)
{
    const Value profile = record["profile"], from = guest["profile"];
    raiseCountTo(profile, "storyNo", from["storyNo"].integer());
    for (const Value& trophy : from["trophies"].items())
        addTrophy(profile, trophy);
    // For a house that both have played, the guest's time replaces the account's.
    for (const Value& time : from["poiTime"].items())
        setPoiTime(profile, time);
    for (const auto [id, isDone] : guest["tutorials"].members())
        record["tutorials"].set(id, isDone);
    // A platform that the guest has rated counts as rated for the account too, so its bonus isn't
    // given a second time.
    for (const auto [platform, isRated] : guest["userData"]["ratings"].members())
        record["userData"]["ratings"].set(platform, isRated);
}

const Feature::Registration ACCOUNT{{.initRecord = initRecord,
                                     .mergeGuest = mergeGuest,
                                     .queuedCalls = {{"changeLocale", setLocale},
                                                     {"setTutorialStep", setTutorialStep},
                                                     {"setStoryNo", setStoryNo},
                                                     {"awardTrophy", awardTrophy},
                                                     {"rateGame", giveRatingReward},
                                                     {"customData", storeZoneAndChestTimes},
                                                     {"storePoiData", storePoiTime}}}};

} // namespace
