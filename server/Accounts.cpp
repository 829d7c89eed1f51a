#include "Accounts.h"

#include "PlayerRecord.h"
#include "codec/Hash.h"
#include "codec/Json.h"

#include <algorithm>
#include <random>

namespace {

constexpr size_t LARGEST_RECORD = 1'000'000; // bytes
constexpr size_t LONGEST_BATCH = 10'000;     // calls
constexpr size_t LONGEST_NAME = 200;
constexpr const char *GUEST = "GUEST", *NOBODY = "unidentified";

std::string newGuestId()
{
    std::random_device device;
    std::string bytes;
    for (int i = 0; i < 12; ++i)
        bytes += static_cast<char>(device());
    return GUEST + Hash::hex(bytes);
}

bool isCall(const Value& call)
{
    return call.isRecord() && call["endpoint"].isText() && call["endpoint"].view().size() <= LONGEST_NAME;
}

} // namespace

Accounts::Accounts(Options options) : _options(std::move(options)), _database(_options.file)
{
    for (const char* table :
         {"calls (id INTEGER PRIMARY KEY, user TEXT, endpoint TEXT, params TEXT)",
          "players (user TEXT PRIMARY KEY, record TEXT)", "merges (guest TEXT PRIMARY KEY, user TEXT)",
          "batches (user TEXT, id TEXT, answer TEXT, PRIMARY KEY (user, id))",
          "orders (id TEXT PRIMARY KEY, user TEXT)"})
        _database.run((std::string("CREATE TABLE IF NOT EXISTS ") + table).c_str());
}

/// What older records lack is filled in.
Value Accounts::find(const std::string& user)
{
    const auto rows = _database.run("SELECT record FROM players WHERE user = ?", {user});
    const auto stored = rows.empty() ? std::nullopt : Json::read(rows[0][0]);
    if (!stored)
        return {};
    const Value record = PlayerRecord::make(user, world());
    layOver(record, *stored);
    return record;
}

/// One that has grown out of all reason is refused.
void Accounts::store(const std::string& user, const Value& record)
{
    const std::string text = Json::write(record);
    if (text.empty() || text.size() > LARGEST_RECORD)
        throw Refusal{Refusal::BAD};
    _database.run("INSERT OR REPLACE INTO players (user, record) VALUES (?, ?)", {user, text});
}

Value Accounts::make(const std::string& user)
{
    const Value record = PlayerRecord::make(user, world());
    store(user, record);
    return record;
}

/// Guests have no friends. Here all members know each other.
std::vector<std::string> Accounts::members(const std::string& besides)
{
    std::vector<std::string> members;
    if (besides.starts_with(GUEST))
        return members;
    for (const auto& row : _database.run("SELECT user FROM players WHERE user NOT LIKE 'GUEST%' AND user <> ? "
                                         "ORDER BY user LIMIT 50",
                                         {besides}))
        members.push_back(row[0]);
    for (const auto [id, person] : _options.people.members())
        if (id != besides && !person["isInvitable"] && std::ranges::find(members, id) == members.end())
            members.emplace_back(id);
    return members;
}

bool Accounts::claimOrder(const std::string& order, const std::string& user)
{
    _database.run("INSERT OR IGNORE INTO orders (id, user) VALUES (?, ?)", {order, user});
    return _database.run("SELECT user FROM orders WHERE id = ?", {order})[0][0] == user;
}

/// Nobody acts for another: a login and a name that come along are the player's own.
bool Accounts::isOwn(const std::string& user, const Value& params) const
{
    const std::string token = params["token"].text(), name = params["userId"].text();
    return (token.empty() || _options.memberOf(token) == user) && (name.empty() || name == user);
}

bool Accounts::isMerged(const std::string& guest)
{
    return !_database.run("SELECT guest FROM merges WHERE guest = ?", {guest}).empty();
}

/// A guest whose progress has moved into an account is no new player: the game must learn of that account first.
Value Accounts::initGame(const Request& request)
{
    const std::string token = request.data["token"].text(), login = token.empty() ? "" : _options.memberOf(token);
    const bool isNobody = request.user == NOBODY;
    if (!token.empty() && (login.empty() || (!isNobody && login != request.user)))
        throw Refusal{Refusal::NOT_ALLOWED};
    std::string user = isNobody && !login.empty() ? login : request.user;
    Value record = find(user);
    if (record.isNone()) {
        if (isMerged(user))
            throw Refusal{Refusal::UNKNOWN_PLAYER};
        user = login.empty() ? newGuestId() : login;
        record = make(user);
    }
    return PlayerRecord::tell({user, record, request.data, world(), *this});
}

/// Who asks again, since the answer was lost, hears the same.
Value Accounts::mergeGuest(const Request& request)
{
    const std::string &user = request.user, guest = request.data["guestId"].text();
    if (request.data["token"].text().empty() || !isOwn(user, request.data) || !guest.starts_with(GUEST))
        throw Refusal{Refusal::BAD};
    if (!_database.run("SELECT guest FROM merges WHERE guest = ? AND user = ?", {guest, user}).empty())
        return true;
    const Value from = find(guest), known = find(user);
    if (from.isNone())
        throw Refusal{Refusal::BAD};
    const Value record = known.isNone() ? from : known;
    if (!known.isNone())
        PlayerRecord::merge(record, from, world());
    record["userData"].set("userId", user);
    if (!record["server"]["hadMergeBonus"]) {
        record["server"].set("hadMergeBonus", true);
        change(record["userData"], "coins", amountOf(world().config()["MERGE_GUEST_BONUS"]));
    }
    store(user, record);
    _database.run("DELETE FROM players WHERE user = ?", {guest});
    _database.run("INSERT INTO merges (guest, user) VALUES (?, ?)", {guest, user});
    _database.run("UPDATE OR IGNORE batches SET user = ? WHERE user = ?", {user, guest});
    _database.run("UPDATE orders SET user = ? WHERE user = ?", {user, guest});
    return true;
}

/// The game sends a batch again when the answer was lost.
Value Accounts::processCalls(const Request& request)
{
    const auto& [user, id, batch] = request;
    if (!batch.isList() || batch.size() > LONGEST_BATCH || !std::ranges::all_of(batch.items(), isCall))
        throw Refusal{Refusal::BAD};
    const auto known = _database.run("SELECT answer FROM batches WHERE user = ? AND id = ?", {user, id});
    if (!known.empty())
        return Json::read(known[0][0]).value_or(Value());
    const Value record = find(user);
    if (record.isNone())
        throw Refusal{Refusal::UNKNOWN_PLAYER};
    const World now = world();
    Value answer = Value::record({{"success", true}});
    for (const Value& call : batch.items()) {
        const Value endpoint = call["endpoint"], params = call["params"];
        _database.run("INSERT INTO calls (user, endpoint, params) VALUES (?, ?, ?)",
                      {user, endpoint.text(), Json::write(params)});
        if (!isOwn(user, params))
            continue;
        if (const Value one = PlayerRecord::report({user, record, params, now, *this}, endpoint.view()))
            answer = one;
    }
    store(user, record);
    if (!id.empty())
        _database.run("INSERT INTO batches (user, id, answer) VALUES (?, ?, ?)", {user, id, Json::write(answer)});
    return answer;
}

Value Accounts::answer(const Request& request, Theme::Answer question)
{
    if (!isOwn(request.user, request.data))
        throw Refusal{Refusal::NOT_ALLOWED};
    const Value record = find(request.user);
    if (record.isNone())
        throw Refusal{Refusal::UNKNOWN_PLAYER};
    const Value answer = question({request.user, record, request.data, world(), *this});
    store(request.user, record);
    return answer.isNone() ? Value(false) : answer;
}
