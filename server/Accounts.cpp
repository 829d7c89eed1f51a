#include "Accounts.h"

#include "PlayerRecord.h"
#include "codec/Json.h"

#include <algorithm>

namespace {

constexpr size_t MAX_RECORD_BYTES = 1'000'000; // a request that would make a player's record larger fails
constexpr size_t MAX_BATCH_ELEMENTS =
    5000; // the calls of a batch and the elements of their lists together; larger batches are refused
constexpr size_t MAX_ENDPOINT_LENGTH = 200;
constexpr int MAX_STORED_CALLS = 100'000; // the latest calls are kept for developers who look into a fault
constexpr const char* GUEST_ID_PREFIX = "GUEST";
// seconds by which the clocks of server and device may differ without anybody having changed one
constexpr int64_t MAX_CLOCK_DIFFERENCE = 60;

/// The statements that update a database from each version to the next. Databases of the first version have no version
/// number.
const std::vector<std::vector<const char*>> SCHEMA_UPDATES{
    {"CREATE TABLE IF NOT EXISTS calls (id INTEGER PRIMARY KEY, user TEXT, endpoint TEXT, params TEXT)",
     "CREATE TABLE IF NOT EXISTS players (user TEXT PRIMARY KEY, record TEXT)",
     "CREATE TABLE IF NOT EXISTS merges (guest TEXT PRIMARY KEY, user TEXT)",
     "CREATE TABLE IF NOT EXISTS batches (user TEXT, id TEXT, answer TEXT, PRIMARY KEY (user, id))",
     "CREATE TABLE IF NOT EXISTS orders (id TEXT PRIMARY KEY, user TEXT)",
     "CREATE TABLE IF NOT EXISTS reports (id INTEGER PRIMARY KEY, report TEXT)"},
    {"CREATE TABLE secrets (id INTEGER PRIMARY KEY, user TEXT, hash TEXT)", "CREATE INDEX secrets_of ON secrets (user)",
     "CREATE TABLE open_accounts (user TEXT PRIMARY KEY)",
     "INSERT INTO open_accounts SELECT user FROM players UNION SELECT guest FROM merges",
     "ALTER TABLE merges ADD COLUMN record TEXT",
     "UPDATE calls SET params = json_remove(params, '$.token') WHERE json_valid(params)"},
    {// until this version each new player got these amounts
     "UPDATE players SET record = json_set(record, '$.server.start', json('{\"coins\": 500, \"cash\": 0}')) "
     "WHERE json_valid(record)",
     "UPDATE merges SET record = json_set(record, '$.server.start', json('{\"coins\": 500, \"cash\": 0}')) "
     "WHERE json_valid(record)"},
    {"CREATE TABLE packages (id TEXT PRIMARY KEY, product TEXT, package TEXT)"},
    {// What friends see is also stored separately, since each starting game loads it for all friends.
     "ALTER TABLE players ADD COLUMN seen TEXT",
     "UPDATE players SET seen = json_object('username', record -> '$.userData.username', "
     "'photoPath', record -> '$.userData.photoPath', 'xpLevel', record -> '$.userData.xpLevel', "
     "'levelNums', record -> '$.userData.levelNums', 'highScores', record -> '$.userData.highScores') "
     "WHERE json_valid(record)"},
    {"CREATE TABLE deleted (user TEXT PRIMARY KEY)"}};

size_t countCallElements(const Value& call)
{
    size_t size = 1;
    for (const auto [name, value] : call["params"].members())
        size += value.size();
    return size;
}

bool isValidCall(const Value& call)
{
    return call.isRecord() && call["endpoint"].isText() && call["endpoint"].view().size() <= MAX_ENDPOINT_LENGTH;
}

bool isValidBatch(const Value& batch)
{
    size_t size = 0;
    for (const Value& call : batch.items())
        size += countCallElements(call);
    return batch.isList() && size <= MAX_BATCH_ELEMENTS && std::ranges::all_of(batch.items(), isValidCall);
}

/// Combines two contents of a package: of each kind, such as coins or lives, the player gets the larger amount.
Value combineLargerAmounts(const Value& award, const Value& other)
{
    for (const char* thing : {"coins", "cash", "subscription"})
        if (other.has(thing))
            raiseCountTo(award, thing, toValidAmount(other[thing]));
    if (RewardVO::read(other).unlimitedLives > RewardVO::read(award).unlimitedLives)
        for (const char* part : {"lives", "interval"})
            award.set(part, other[part]);
    for (const Value& helper : other["helpers"].items()) {
        if (!award["helpers"].isList())
            award.set("helpers", Value::list());
        const auto helpers = award["helpers"].items();
        const auto same =
            std::ranges::find_if(helpers, [&](const Value& own) { return own["helper"] == helper["helper"]; });
        if (same == helpers.end())
            award["helpers"].add(helper);
        else
            raiseCountTo(*same, "amount", toValidAmount(helper["amount"]));
    }
    return award;
}

/// Returns the parameters of a call as they are kept for developers. Login tokens must never be stored.
std::string writeParamsWithoutToken(const Value& params)
{
    if (!params.has("token"))
        return Json::write(params);
    const Value kept = params.copy();
    kept.remove("token");
    return Json::write(kept);
}

} // namespace

Accounts::Accounts(Options options) : _options(std::move(options)), _database(_options.databaseFile)
{
    updateDatabaseSchema();
}

/// Creates the tables of a new database, or adds what a database of an earlier version lacks.
void Accounts::updateDatabaseSchema()
{
    _database.run("PRAGMA secure_delete = ON");
    Database::Transaction transaction(_database);
    auto version = std::stoul(_database.run("PRAGMA user_version")[0][0]);
    if (version > SCHEMA_UPDATES.size())
        throw Database::Error(_options.databaseFile + " was left by a later version");
    for (; version < SCHEMA_UPDATES.size(); ++version)
        for (const char* step : SCHEMA_UPDATES[version])
            _database.run(step);
    _database.run(("PRAGMA user_version = " + std::to_string(version)).c_str());
    storeSoldPackages();
    transaction.commit();
}

/// Stores all packages that are sold, because a player may still pay for one after it has been removed. If a package
/// has changed, its previous content is promised for another day, since the store may be open on a device with the old
/// description.
void Accounts::storeSoldPackages()
{
    constexpr int64_t DAY = 86'400;
    for (const auto [panel, products] : _options.tables["SERVER_PRODUCTS"].members())
        for (const Value& sold : products["packages"].items()) {
            const Value package = sold.copy(), known = readSoldPackage(sold["id"].text());
            const bool hasChanged = known && Json::write(known["award"]) != Json::write(sold["award"]);
            package.set("promise",
                        hasChanged ? Value::record({{"award", awardToDeliver(known)}, {"until", _options.now() + DAY}})
                                   : known["promise"]);
            _database.run("INSERT OR REPLACE INTO packages (id, product, package) VALUES (?, ?, ?)",
                          {package["id"].text(), package["platformId"].text(), Json::write(package)});
        }
}

Value Accounts::readSoldPackage(const std::string& id)
{
    const auto rows = _database.run("SELECT package FROM packages WHERE id = ?", {id});
    return rows.empty() ? Value() : Json::read(rows[0][0]).value_or(Value());
}

/// Returns what a buyer of the package gets: its present contents, but not less than its previous contents as long as
/// those are promised (see `storeSoldPackages`).
Value Accounts::awardToDeliver(const Value& package) const
{
    const Value award = package["award"].copy(), promise = package["promise"];
    return promise["until"].integer() > _options.now() ? combineLargerAmounts(award, promise["award"]) : award;
}

/// Returns the player's record, or none if the player does not exist. Fields that records of earlier versions lack get
/// the values of a new player.
Value Accounts::find(const std::string& user)
{
    const auto rows = _database.run("SELECT record FROM players WHERE user = ?", {user});
    const auto stored = rows.empty() ? std::nullopt : Json::read(rows[0][0]);
    if (!stored)
        return {};
    const Value record = PlayerRecord::create(user, currentCallContext());
    applyChanges(record, *stored);
    return record;
}

Value Accounts::dataVisibleToFriends(const std::string& user)
{
    const auto rows = _database.run("SELECT seen FROM players WHERE user = ?", {user});
    return rows.empty() ? Value() : Json::read(rows[0][0]).value_or(Value());
}

bool Accounts::store(const std::string& user, const Value& record)
{
    const std::string text = Json::write(record);
    if (text.empty() || text.size() > MAX_RECORD_BYTES)
        return false;
    const Value seen = Value::record();
    for (const char* name : {"username", "photoPath", "xpLevel", "levelNums", "highScores"})
        seen.set(name, record["userData"][name]);
    _database.run("INSERT OR REPLACE INTO players (user, record, seen) VALUES (?, ?, ?)",
                  {user, text, Json::write(seen)});
    return true;
}

/// Stores the record of the player who sends the request. Throws if it is too large.
void Accounts::storeRecordOrThrow(const std::string& user, const Value& record)
{
    if (!store(user, record))
        throw RequestError{RequestError::TOO_LARGE};
}

Value Accounts::create(const std::string& user)
{
    const Value record = PlayerRecord::create(user, currentCallContext());
    store(user, record);
    return record;
}

/// Returns the record of the player who sends the request. Throws if the secret or the login is not valid.
Value Accounts::findAuthorizedRecord(const Request& request)
{
    const Value record = find(request.user);
    if (record.isNone())
        throw RequestError{RequestError::UNKNOWN_PLAYER};
    if (!_secrets.allowsRequest(request.user, request.secret) || !isSentByPlayer(request.user, request.data))
        throw RequestError{RequestError::NOT_ALLOWED};
    return record;
}

/// Guests have no friends. On this server all members of the social network are friends of each other.
std::vector<std::string> Accounts::socialNetworkMemberIds(const std::string& besides)
{
    std::vector<std::string> members;
    if (besides.starts_with(GUEST_ID_PREFIX))
        return members;
    for (const auto& row : _database.run("SELECT user FROM players WHERE user NOT LIKE 'GUEST%' AND user <> ? "
                                         "ORDER BY user LIMIT 50",
                                         {besides}))
        members.push_back(row[0]);
    for (const auto [id, person] : _options.socialNetworkMembers.members())
        if (id != besides && !person["isInvitable"] && std::ranges::find(members, id) == members.end())
            members.emplace_back(id);
    return members;
}

bool Accounts::claimOrder(const std::string& order, const std::string& user)
{
    _database.run("INSERT OR IGNORE INTO orders (id, user) VALUES (?, ?)", {order, user});
    return _database.run("SELECT user FROM orders WHERE id = ?", {order})[0][0] == user;
}

Value Accounts::findSoldPackage(const std::string& package, const std::string& product)
{
    std::string id = package;
    if (id.empty())
        for (const auto& row :
             _database.run("SELECT id FROM packages WHERE product = ? ORDER BY rowid DESC LIMIT 1", {product}))
            id = row[0];
    const Value sold = readSoldPackage(id);
    if (sold)
        sold.set("award", awardToDeliver(sold));
    return sold;
}

/// Returns whether the login and the player's id in the parameters, if any, belong to the player who sends the request.
bool Accounts::isSentByPlayer(const std::string& user, const Value& params) const
{
    const std::string token = params["token"].text(), name = params["userId"].text();
    return (token.empty() || _options.userOfToken(token) == user) && (name.empty() || name == user);
}

/// After the merge, the device repeats the guest's unanswered batches with the account's id. Some were handled already,
/// and only their responses were lost: `processCalls` has to find these under the account's id.
void Accounts::copyCallBatches(const std::string& guest, const std::string& user)
{
    _database.run("INSERT OR IGNORE INTO batches SELECT ?, id, answer FROM batches WHERE user = ?", {user, guest});
}

/// Creates a new guest with the progress of one who has been merged into an account. This happens when the merged guest
/// still plays on another device.
Value Accounts::continueAsNewGuest(const std::string& guest, const std::string& newGuest)
{
    const auto merged = _database.run("SELECT record FROM merges WHERE guest = ?", {guest});
    const Value record = merged.empty() ? Value() : Json::read(merged[0][0]).value_or(Value());
    if (record.isNone())
        return {};
    record["userData"].set("userId", newGuest);
    record["server"].set("wasGuest", guest);
    store(newGuest, record);
    copyCallBatches(guest, newGuest);
    return find(newGuest);
}

/// Deletes the player, but keeps the ids of the player and of all merged guests: each device still has the progress and
/// learns at its next start that the player was deleted.
void Accounts::remove(const std::string& user)
{
    for (const auto& row : _database.run("SELECT ? UNION SELECT guest FROM merges WHERE user = ?", {user, user})) {
        _database.run("INSERT OR IGNORE INTO deleted (user) VALUES (?)", {row[0]});
        for (const char* table : {"players", "secrets", "open_accounts", "batches", "calls", "merges"})
            _database.run(("DELETE FROM " + std::string(table) + " WHERE user = ?").c_str(), {row[0]});
    }
}

bool Accounts::wasDeleted(const std::string& user)
{
    return !_database.run("SELECT user FROM deleted WHERE user = ?", {user}).empty();
}

/// A player needs a login token or a valid secret. A guest without a valid secret gets a new account, and so does a
/// device that is still signed in as a deleted player.
Value Accounts::initGame(const Request& request)
{
    const std::string token = request.data["token"].text(), login = token.empty() ? "" : _options.userOfToken(token);
    const bool isNobody = request.user == NO_ACCOUNT_ID;
    if (!token.empty() && (login.empty() || (!isNobody && login != request.user)))
        throw RequestError{RequestError::NOT_ALLOWED};
    std::string user = isNobody && !login.empty() ? login : request.user, before;
    const bool isOpen = _secrets.allowsRequest(user, request.secret), isDeleted = wasDeleted(request.user);
    Value record = find(user);
    if (record.isNone() || (!isOpen && (user.starts_with(GUEST_ID_PREFIX) || (isDeleted && login.empty())))) {
        before = std::exchange(user, login.empty() ? GUEST_ID_PREFIX + Secrets::randomHex(12) : login);
        record = isOpen ? continueAsNewGuest(before, user) : Value();
        if (record.isNone()) {
            before.clear();
            record = create(user);
        }
    } else if (!isOpen && login.empty())
        throw RequestError{RequestError::NOT_ALLOWED};
    // the player has been told of the bonus for merging a guest, so `mergeGuest` does not announce it again
    if (!login.empty() && record["server"]["hadMergeBonus"].isText()) {
        record["server"].set("hadMergeBonus", true);
        store(user, record);
    }
    const Value response =
        PlayerRecord::createGameStartResponse({user, record, request.data, currentCallContext(), *this});
    if (!before.empty())
        response.set("wasGuest", before);
    if (isDeleted)
        response.set("isDeleted", true);
    if (!_secrets.isValid(user, request.secret))
        response.set("secret", _secrets.create(user));
    return response;
}

/// The game repeats this call if the response was lost, so a repeated call gets the same response as the first one.
Value Accounts::mergeGuest(const Request& request)
{
    const std::string &user = request.user, guest = request.data["guestId"].text();
    if (request.data["token"].text().empty() || !isSentByPlayer(user, request.data) ||
        !guest.starts_with(GUEST_ID_PREFIX) || !_secrets.allowsRequest(guest, request.data["guestSecret"].text()))
        throw RequestError{RequestError::BAD_REQUEST};
    if (_database.run("SELECT guest FROM merges WHERE guest = ? AND user = ?", {guest, user}).empty())
        mergeIntoAccount(guest, user);
    const int64_t bonus =
        hasEarnedMergeBonus(guest, user) ? toValidAmount(currentCallContext().config()["MERGE_GUEST_BONUS"]) : 0;
    const auto guestCoins = _database.run(
        "SELECT json_extract(record, '$.userData.coins') FROM merges WHERE guest = ? AND user = ?", {guest, user});
    return Value::record({{"secret", _secrets.create(user)},
                          {"bonus", bonus},
                          {"guestCoins", Json::read(guestCoins[0][0]).value_or(Value())}});
}

/// An account gets a bonus for merging a guest only once. Returns true if it was given for this guest, or for an
/// earlier guest whose progress this one has continued (see `continueAsNewGuest`). Returns false once the game has
/// started with the account, since the bonus was announced then.
bool Accounts::hasEarnedMergeBonus(std::string guest, const std::string& user)
{
    const Value bringer = find(user)["server"]["hadMergeBonus"];
    while (!guest.empty() && bringer != guest) {
        const auto merged = _database.run("SELECT record FROM merges WHERE guest = ? AND user = ?", {guest, user});
        const auto record = merged.empty() ? std::nullopt : Json::read(merged[0][0]);
        guest = record ? (*record)["server"]["wasGuest"].text() : "";
    }
    return !guest.empty();
}

/// Returns the part of a guest's record that is not added to the account: the coins and cash that each new player gets,
/// as the account has received its own. If the guest has less left, only that is left out, since otherwise the
/// difference would be taken from the account, which may contain bought coins.
Value Accounts::initialRecord(const Value& guest) const
{
    const Value start = PlayerRecord::create(guest["userData"]["userId"].text(), currentCallContext());
    for (const char* currency : {"coins", "cash"})
        start["userData"].set(
            currency, std::min(guest["server"]["start"][currency].integer(), guest["userData"][currency].integer()));
    return start;
}

/// Merges the guest into the account. If the account has already merged an earlier guest from whom this one has
/// continued, only the difference is added.
void Accounts::mergeIntoAccount(const std::string& guest, const std::string& user)
{
    const Value from = find(guest), known = find(user);
    if (from.isNone())
        throw RequestError{RequestError::BAD_REQUEST};
    const std::string before = Json::write(from);
    const auto earlier = _database.run("SELECT record FROM merges WHERE guest = ? AND user = ?",
                                       {from["server"]["wasGuest"].text(), user});
    const auto shared = earlier.empty() ? std::nullopt : Json::read(earlier[0][0]);
    const Value record = known.isNone() ? from : known;
    if (!known.isNone())
        PlayerRecord::mergeGuest(record, from, shared ? *shared : initialRecord(from), currentCallContext());
    record["userData"].set("userId", user);
    if (!record["server"]["hadMergeBonus"]) {
        record["server"].set("hadMergeBonus", guest);
        addToCount(record["userData"], "coins", toValidAmount(currentCallContext().config()["MERGE_GUEST_BONUS"]));
    }
    storeRecordOrThrow(user, record);
    _database.run("DELETE FROM players WHERE user = ?", {guest});
    _database.run("INSERT INTO merges (guest, user, record) VALUES (?, ?, ?)", {guest, user, before});
    copyCallBatches(guest, user);
    _database.run("UPDATE orders SET user = ? WHERE user = ?", {user, guest});
}

/// Returns the context with the time at which the call was made. The game sends that time ("at"), how long ago it was
/// ("age"), or both if the device's clock may be wrong. Then it also sends the latest time that it has received from
/// the server ("told"), and times before that are ignored. No call can be from the future.
CallContext Accounts::callContextOf(const Value& report) const
{
    CallContext then = currentCallContext();
    std::vector<int64_t> moments;
    if (report.has("at"))
        moments.push_back(report["at"].integer());
    if (report.has("age"))
        moments.push_back(then.arrivalTime - toValidAmount(report["age"]));
    const bool isGuess = report.has("told");
    const int64_t first = std::min(then.arrivalTime, std::max<int64_t>(0, report["told"].integer()));
    if (isGuess)
        std::erase_if(moments, [&](int64_t moment) {
            return moment < first - MAX_CLOCK_DIFFERENCE || moment > then.arrivalTime + MAX_CLOCK_DIFFERENCE;
        });
    if (moments.empty())
        moments = {isGuess ? first : then.arrivalTime, then.arrivalTime};
    then.earliestCallTime = std::clamp(std::ranges::min(moments), first, then.arrivalTime);
    then.callTime = std::clamp(std::ranges::max(moments), first, then.arrivalTime);
    return then;
}

/// A batch that the game sends again because the response was lost gets the same response.
Value Accounts::processCalls(const Request& request)
{
    const auto& [user, id, batch, secret] = request;
    if (!isValidBatch(batch))
        throw RequestError{RequestError::BAD_REQUEST};
    const Value record = findAuthorizedRecord(request);
    const auto known = _database.run("SELECT answer FROM batches WHERE user = ? AND id = ?", {user, id});
    if (!known.empty())
        return Json::read(known[0][0]).value_or(Value());
    Value answer = Value::record({{"success", true}});
    for (const Value& call : batch.items()) {
        const Value endpoint = call["endpoint"], params = call["params"];
        _database.run("INSERT INTO calls (user, endpoint, params) VALUES (?, ?, ?)",
                      {user, endpoint.text(), writeParamsWithoutToken(params)});
        _database.run("DELETE FROM calls WHERE id <= last_insert_rowid() - ?", {std::to_string(MAX_STORED_CALLS)});
        if (!PlayerRecord::canHandleCall(endpoint.view()))
            _options.onUnknownCall(endpoint.text());
        if (!isSentByPlayer(user, params))
            continue;
        if (const Value one =
                PlayerRecord::handleQueuedCall({user, record, params, callContextOf(call), *this}, endpoint.view()))
            answer = one;
    }
    storeRecordOrThrow(user, record);
    if (!id.empty())
        _database.run("INSERT INTO batches (user, id, answer) VALUES (?, ?, ?)", {user, id, Json::write(answer)});
    return answer;
}

Value Accounts::handleDirectCall(const Request& request, Feature::Handler question)
{
    const Value record = findAuthorizedRecord(request);
    const Value answer = question({request.user, record, request.data, currentCallContext(), *this});
    storeRecordOrThrow(request.user, record);
    return answer.isNone() ? Value(false) : answer;
}
