// Friends from the social network, and the gifts that they send each other.
#include "Feature.h"
#include "codec/Json.h"

#include <algorithm>

namespace {

constexpr size_t MAX_GIFTS_IN_INBOX = 100;      // further gifts are lost
constexpr size_t MAX_GIFT_RECEIVERS = 50;       // a call with more receivers is ignored
constexpr int64_t MAX_SENT_GIFTS_PER_DAY = 500; // for each sender; further gifts are not delivered
constexpr int64_t DAY = 86'400;

void initRecord(const Value& record, const CallContext&)
{
    record["server"].set("gifts", Value::list());
    record["server"].set("livesSent", Value::record());
    record["server"].set("giftTimes", Value::record());
}

/// Returns a player's name from the social network, or from the record if the network does not have it.
Value playerNameOf(const PlayerCall& call, const std::string& id, const Value& record)
{
    const Value person = call.context.socialNetworkMembers[id];
    return person.has("username") ? person["username"] : record["userData"]["username"];
}

/// Friends can send each other boosters and lives. `name` is the name of a booster or "life".
bool canBeGift(const CallContext& context, const Value& name)
{
    return std::ranges::any_of(context.tables["HELPERS"].items(),
                               [&](const Value& helper) { return helper[size_t{0}] == name; });
}

/// Adds a gift to the receiver's inbox, unless that is full.
void addGift(const PlayerCall& call, const Value& receiver, const std::string& sender, const Value& gift)
{
    const Value serverData = receiver["server"], user = receiver["userData"];
    if (serverData["gifts"].size() >= MAX_GIFTS_IN_INBOX)
        return;
    addToCount(serverData, "giftCount", 1);
    const std::string id = user["userId"].text();
    serverData["gifts"].add(
        Value::record({{"id", "gift" + serverData["giftCount"].text()},
                       {"from", Value::record({{"id", sender}, {"name", playerNameOf(call, sender, call.record)}})},
                       {"to", Value::record({{"id", id}, {"name", playerNameOf(call, id, receiver)}})},
                       {"data", Value::record({{"gift", gift.text()}, {"qty", 1}})}}));
}

// ---- members of the social network from friends.json

/// Members in friends.json may never have played on this server. They get a score for each level up to the one that the
/// file says they have reached.
void addSampleScores(const Value& seen, const Value& person)
{
    const Value numbers = Value::list(), scores = Value::list();
    for (int64_t level = 1; level <= std::min<int64_t>(toValidAmount(person["level"]), 3000); ++level) {
        numbers.add(level);
        scores.add(toValidAmount(person["score"]) + level * 37 % 100 * 10);
    }
    seen.set("levelNums", numbers);
    seen.set("highScores", scores);
}

/// Returns what friends see of a player.
Value createFriendEntry(const PlayerCall& call, const std::string& id)
{
    const Value user = call.players.dataVisibleToFriends(id), person = call.context.socialNetworkMembers[id];
    const Value seen = Value::record({{"userId", id}});
    for (const char* name : {"username", "photoPath", "xpLevel", "levelNums", "highScores"})
        seen.set(name, person.has(name) ? person[name] : user[name]);
    if (person && user["levelNums"].size() == 0)
        addSampleScores(seen, person);
    return seen;
}

/// Adds the gifts that members of the social network send to each new player, as friends.json says.
void addWelcomeGifts(const PlayerCall& call)
{
    const Value record = call.players.find(call.user), serverData = record["server"];
    if (call.context.socialNetworkMembers.isNone() || serverData["isWelcome"])
        return;
    serverData.set("isWelcome", true);
    for (const auto [id, person] : call.context.socialNetworkMembers.members())
        for (const Value& name : person["sends"].items())
            if (id != call.user)
                addGift(call, record, std::string(id), name);
    call.players.store(call.user, record);
    call.record.set("server", serverData.copy());
}

// ---- response to a starting game

/// Adds to each booster how many seconds the player has to wait before accepting another one as a gift.
void addGiftCooldowns(const PlayerCall& call)
{
    for (const Value& row : call.context.tables["HELPERS"].items()) {
        const int64_t end = call.record["server"]["giftTimes"][row[size_t{0}].text()].integer() +
                            toValidAmount(row[size_t{6}]["coolDown"]);
        if (end > call.context.callTime)
            findOrAddEntry(call.record["helpers"], row[size_t{0}]).set("cooldown", end - call.context.callTime);
    }
}

/// Adds the friends and the inbox. Both are empty for players who are not signed in.
void fillGameStartResponse(const PlayerCall& call)
{
    const Value friends = Value::list(), others = Value::list();
    const bool isMember = !call.params["token"].text().empty();
    if (isMember) {
        addWelcomeGifts(call);
        const int64_t pause = toValidAmount(call.context.config()["SEND_LIFE_COOLDOWN"]) * 3600;
        const Value person = call.context.socialNetworkMembers[call.user];
        for (const char* name : {"username", "photoPath"})
            if (person.has(name))
                call.record["userData"].set(name, person[name]);
        const std::vector<std::string> members = call.players.socialNetworkMemberIds(call.user);
        for (const std::string& id : members) {
            const Value one = createFriendEntry(call, id);
            const int64_t sent = call.record["server"]["livesSent"][id].integer();
            one.set("sendLifeCooldown", std::max<int64_t>(0, sent + pause - call.context.callTime));
            friends.add(one);
        }
        for (const auto [id, other] : call.context.socialNetworkMembers.members())
            if (other["isInvitable"] && std::ranges::find(members, id) == members.end())
                others.add(Value::record(
                    {{"userId", id}, {"username", other["username"]}, {"photoPath", other["photoPath"]}}));
    }
    addGiftCooldowns(call);
    call.record.set("fbData", Value::record({{"appFriends", friends},
                                             {"invitableFriends", others},
                                             {"gifts", isMember ? call.record["server"]["gifts"] : Value::list()}}));
}

// ---- server calls

/// Counts a gift that the player sends. Returns false if there were too many today.
bool acceptSentGift(const PlayerCall& call)
{
    const Value serverData = call.record["server"];
    if (const int64_t day = call.context.arrivalTime / DAY; serverData["giftDay"].integer() != day) {
        serverData.set("giftDay", day);
        serverData.set("giftsSent", 0);
    }
    addToCount(serverData, "giftsSent", 1);
    return serverData["giftsSent"].integer() <= MAX_SENT_GIFTS_PER_DAY;
}

/// Adds a gift to the inbox of each friend. Calls in another player's name are ignored.
Value sendGift(const PlayerCall& call)
{
    const auto friends = Json::read(call.params["dst_users"].view()),
               payload = Json::read(call.params["payload"].view());
    if (call.params["src_user_id"] != call.user || !friends || friends->size() > MAX_GIFT_RECEIVERS || !payload ||
        !canBeGift(call.context, (*payload)["gift"]))
        return {};
    const std::vector<std::string> members = call.players.socialNetworkMemberIds(call.user);
    for (const Value& id : friends->items()) {
        if (std::ranges::find(members, id.text()) == members.end() || !acceptSentGift(call))
            continue;
        const Value known = call.players.find(id.text());
        const Value receiver = known.isNone() ? call.players.create(id.text()) : known;
        addGift(call, receiver, call.user, (*payload)["gift"]);
        call.players.store(id.text(), receiver);
    }
    return {};
}

/// Stores when the player has sent lives to these friends, who can get the next one only after some time.
Value storeLivesSent(const PlayerCall& call)
{
    for (const Value& id : call.params["sendFriends"].items())
        if (call.record["server"]["livesSent"].size() < 1000)
            raiseCountTo(call.record["server"]["livesSent"], id.text(), call.context.callTime);
    return {};
}

Value deleteGifts(const PlayerCall& call)
{
    const Value serverData = call.record["server"], gifts = serverData["gifts"], answered = call.params["requests"];
    for (size_t i = gifts.size(); i-- > 0;)
        if (std::ranges::find(answered.items(), gifts[i]["id"]) != answered.items().end()) {
            raiseCountTo(serverData["giftTimes"], gifts[i]["data"]["gift"].text(), call.context.callTime);
            gifts.remove(i);
        }
    return {};
}

const Feature::Registration FRIENDS{
    {.initRecord = initRecord,
     .fillGameStartResponse = fillGameStartResponse,
     .queuedCalls = {{"sendGift", sendGift}, {"single/sendLives", storeLivesSent}, {"deleteMessages", deleteGifts}}}};

} // namespace
