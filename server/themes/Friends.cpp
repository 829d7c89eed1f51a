// Friends of the social network, and the gifts that they send each other.
#include "Theme.h"
#include "codec/Json.h"

#include <algorithm>

namespace {

constexpr size_t MOST_GIFTS = 100; // that wait for an answer

// `gifts` holds the requests that this player has received, `livesSent` the time of the last life
// sent to each friend, by the friend's id.
void make(const Value& record, const World&)
{
    record["server"].set("gifts", Value::list());
    record["server"].set("livesSent", Value::record());
}

/// What friends see of each other.
Value friendOf(const std::string& id, const Value& record)
{
    // Only the fields named here are copied, so coins, lives and the server's own data stay out of
    // what friends receive.
    const Value user = record["userData"], seen = Value::record({{"userId", id}});
    for (const char* name : {"username", "photoPath", "xpLevel", "levelNums", "highScores", "levelStars"})
        seen.set(name, user[name]);
    return seen;
}

void tell(const Call& call)
{
    const Value friends = Value::list(), own = call.record["server"];
    // The setting is in hours, the times are in seconds.
    const int64_t pause = amountOf(call.world.config()["SEND_LIFE_COOLDOWN"]) * 3600;
    for (const std::string& id : call.players.members(call.user)) {
        const Value one = friendOf(id, call.players.find(id));
        // With a setting of 2 the pause is 7200 seconds: a life sent at 1000 leaves 1000 + 7200 -
        // 3000 = 5200 seconds at time 3000. Once the pause is over the sum is negative, and `max`
        // makes it 0.
        one.set("sendLifeCooldown", std::max<int64_t>(0, own["livesSent"][id].whole() + pause - call.world.now));
        friends.add(one);
    }
    call.record.set(
        "fbData",
        Value::record({{"appFriends", friends}, {"invitableFriends", Value::list()}, {"gifts", own["gifts"]}}));
}

/// A request in the inbox of each friend. Nobody sends in another's name.
Value sendGift(const Call& call)
{
    // Both parameters are JSON inside a text. If either cannot be parsed, nobody receives a gift.
    const auto friends = Json::read(call.params["dst_users"].view()),
               payload = Json::read(call.params["payload"].view());
    if (call.params["src_user_id"] != call.user || !friends || !payload)
        return {};
    const std::vector<std::string> members = call.players.members(call.user);
    const Value sender = Value::record({{"id", call.user}, {"name", call.record["userData"]["username"]}});
    for (const Value& id : friends->items()) {
        if (std::ranges::find(members, id.text()) == members.end())
            continue;
        const Value receiver = call.players.find(id.text()), gifts = receiver["server"]["gifts"];
        // A full inbox skips only this friend, and the others in the list still get their gift.
        if (gifts.size() >= MOST_GIFTS)
            continue;
        // Gifts are numbered by a counter and not by the length of the list, which shrinks when
        // gifts are deleted. With gift1 to gift3 and gift1 deleted, length plus one would give
        // gift3 a second time.
        change(receiver["server"], "giftCount", 1);
        gifts.add(Value::record({{"id", "gift" + receiver["server"]["giftCount"].text()},
                                 {"from", sender},
                                 {"to", Value::record({{"id", id}, {"name", receiver["userData"]["username"]}})},
                                 {"data", Value::record({{"gift", (*payload)["gift"].text()}, {"qty", 1}})}}));
        // The receiver's record is not the one this call belongs to, so it has to be stored here.
        call.players.store(id.text(), receiver);
    }
    return {};
}

/// From now on these friends have to wait for the next life.
Value noteLives(const Call& call)
{
    for (const Value& id : call.params["sendFriends"].items())
        if (call.record["server"]["livesSent"].size() < 1000)
            call.record["server"]["livesSent"].set(id, call.world.now);
    return {};
}

Value deleteGifts(const Call& call)
{
    const Value gifts = call.record["server"]["gifts"], answered = call.params["requests"];
    // Runs backwards because removing an entry moves the later ones down, and those have been
    // checked already. The test compares before it decrements, so an empty list ends the loop at
    // once although `i` is unsigned.
    for (size_t i = gifts.size(); i-- > 0;)
        if (std::ranges::find(answered.items(), gifts[i]["id"]) != answered.items().end())
            gifts.remove(i);
    return {};
}

const Theme::Registered FRIENDS{
    {.make = make,
     .tell = tell,
     .reports = {{"sendGift", sendGift}, {"single/sendLives", noteLives}, {"deleteMessages", deleteGifts}}}};

} // namespace
