#include "GameServer.h"

#include "Database.h"
#include "PlayerRecord.h"
#include "codec/Hash.h"
#include "codec/Json.h"

#include <chrono>
#include <filesystem>
#include <httplib.h>
#include <random>
#include <thread>

namespace {

constexpr size_t LARGEST_REQUEST = 4'000'000; // bytes
constexpr size_t LONGEST_BATCH = 10'000;      // calls
constexpr size_t LONGEST_NAME = 200;
const std::string VERSION = "v15.0"; // of the builds that it serves

std::string orNull(const std::string& text)
{
    return text.empty() ? "null" : text;
}

/// Takes as long for a wrong signature as for a right one.
bool isSame(const std::string& a, const std::string& b)
{
    unsigned char difference = a.size() != b.size();
    for (size_t i = 0; i < a.size() && i < b.size(); ++i)
        difference |= static_cast<unsigned char>(a[i] ^ b[i]);
    return difference == 0;
}

int64_t machineTime()
{
    using namespace std::chrono;
    return duration_cast<seconds>(system_clock::now().time_since_epoch()).count();
}

/// Rises with each new build of the content.
int64_t revisionOf(const std::string& content)
{
    std::error_code error;
    const auto time = std::filesystem::last_write_time(content + "/assets/mobileData.bin", error);
    if (error)
        return 0;
    using namespace std::chrono;
    return duration_cast<seconds>(file_clock::to_sys(time).time_since_epoch()).count();
}

std::string randomBytes()
{
    std::random_device device;
    std::string bytes;
    for (int i = 0; i < 12; ++i)
        bytes += static_cast<char>(device());
    return bytes;
}

/// The one member of the stand-in for the social network.
bool isStandInLogin(const std::string& user, const std::string& token)
{
    return user == "100200300" && token == "stand-in";
}

/// Members of records are changed one by one, everything else is replaced.
void layOver(const Value& record, const Value& changes)
{
    for (const auto [key, value] : changes.members())
        if (record[key].isRecord() && value.isRecord())
            layOver(record[key], value);
        else
            record.set(key, value);
}

bool isCall(const Value& call)
{
    return call.isRecord() && call["endpoint"].isText() && call["endpoint"].view().size() <= LONGEST_NAME;
}

} // namespace

struct GameServer::Implementation {
    const Options options;
    Database database;
    mutable std::mutex mutex; // requests come on several threads
    Value announced = Value::record();
    httplib::Server http;
    int port = 0;
    std::thread thread;

    explicit Implementation(const Options& given) : options(given), database(options.database)
    {
        database.run(
            "CREATE TABLE IF NOT EXISTS calls (id INTEGER PRIMARY KEY, user TEXT, endpoint TEXT, params TEXT)");
        database.run("CREATE TABLE IF NOT EXISTS players (user TEXT PRIMARY KEY, record TEXT)");
        database.run("CREATE TABLE IF NOT EXISTS reports (id INTEGER PRIMARY KEY, report TEXT)");
        offer();
        port = options.port == 0 ? http.bind_to_any_port("127.0.0.1") : options.port;
        if (port < 0 || (options.port != 0 && !http.bind_to_port("127.0.0.1", port)))
            throw std::runtime_error("port " + std::to_string(options.port) + " is taken");
        thread = std::thread([this] { http.listen_after_bind(); });
        while (!http.is_running())
            std::this_thread::yield();
    }
    ~Implementation()
    {
        http.stop();
        thread.join();
    }

    using Answer = Value (Implementation::*)(const std::string& user, const Value& data);

    void offer()
    {
        http.set_payload_max_length(LARGEST_REQUEST);
        const std::pair<const char*, Answer> endpoints[] = {{"processCalls", &Implementation::processCalls},
                                                            {"single/initGame", &Implementation::initGame},
                                                            {"single/mergeGuestToFb", &Implementation::mergeGuest}};
        for (const auto& [name, answer] : endpoints)
            http.Post(std::string("/api/") + name,
                      [this, answer](const httplib::Request& request, httplib::Response& response) {
                          serve(request, response, answer);
                      });
        for (const char* path : {"/api/log", R"(/statistics/postStat/\w*)"})
            http.Post(path, [this](const httplib::Request& request, httplib::Response&) { keepReport(request); });
        if (!options.content.empty())
            http.set_mount_point("/files/" + VERSION, options.content);
    }

    /// Lets the endpoint see nothing but a known player and sound data. None is an error.
    void serve(const httplib::Request& request, httplib::Response& answer, Answer endpoint)
    {
        const std::string user = request.get_header_value("USERID"), data = request.get_param_value("data");
        answer.status = 400;
        if (user.empty() || user.size() > LONGEST_NAME)
            return;
        if (!isSigned(request, user, data)) {
            answer.status = 403;
            return;
        }
        const auto value = Json::read(data);
        const std::lock_guard lock(mutex);
        const Value result = value ? (this->*endpoint)(user, *value) : Value();
        if (result.isNone())
            return;
        answer.status = 200;
        answer.set_content(Json::write(result), "application/json");
    }

    bool isSigned(const httplib::Request& request, const std::string& user, const std::string& data) const
    {
        const std::string signedText = user + data + orNull(request.get_header_value("MESSAGEID"));
        return options.signingKey.empty() || isSame(request.get_header_value("SIGNATURE"),
                                                    Hash::hex(Hash::hmacSha256(options.signingKey, signedText)));
    }

    bool isLogin(const std::string& user, const Value& token) const
    {
        return options.isLogin ? options.isLogin(user, token.text()) : isStandInLogin(user, token.text());
    }

    Value find(const std::string& user)
    {
        const auto rows = database.run("SELECT record FROM players WHERE user = ?", {user});
        return rows.empty() ? Value() : Json::read(rows[0][0]).value_or(Value());
    }

    void store(const std::string& user, const Value& record)
    {
        database.run("INSERT OR REPLACE INTO players (user, record) VALUES (?, ?)", {user, Json::write(record)});
    }

    /// Whoever has no account gets one: a guest's, or that of the social network's login.
    Value initGame(const std::string& user, const Value& data)
    {
        std::string id = user;
        Value record = find(id);
        if (record.isNone() && !isLogin(user, data["token"]))
            id = "GUEST" + Hash::hex(randomBytes());
        if (record.isNone()) {
            record = PlayerRecord::make(id);
            store(id, record);
        }
        const Value scores = record["userData"]["highScores"];
        const int64_t revision = revisionOf(options.content);
        const std::string address = "http://127.0.0.1:" + std::to_string(port);
        const Value login = Value::record({{"iOS", "1"}, {"Android", "1"}});
        Value answer = record.copy();
        layOver(answer,
                Value::record(
                    {{"currentTime", options.now ? options.now() : machineTime()},
                     {"firstRun", scores.size() == 0},
                     {"debug", true},
                     {"isBuyer", false},
                     {"fbData", Value::record({{"appFriends", Value::list()}, {"gifts", Value::list()}})},
                     {"products", Value::list()},
                     {"assetsPath", address + "/files/"},
                     {"revisions", Value::record({{"dataRev", revision}, {"graphicsRev", revision}, {"soundsRev", 0}})},
                     {"config", Value::record({{"loggingEndpoint", address + "/api/log"},
                                               {"third_party_login", Value::record({{"guest_login", login},
                                                                                    {"facebook_login", login},
                                                                                    {"apple_login", login}})}})}}));
        layOver(answer, announced);
        return answer;
    }

    Value mergeGuest(const std::string& user, const Value& data)
    {
        const std::string guest = data["guestId"].text();
        const Value from = find(guest);
        if (!isLogin(user, data["token"]) || from.isNone() || !guest.starts_with("GUEST"))
            return {};
        const Value known = find(user), record = known.isNone() ? PlayerRecord::make(user) : known;
        PlayerRecord::merge(record, from);
        Database::Transaction transaction(database);
        store(user, record);
        database.run("DELETE FROM players WHERE user = ?", {guest});
        transaction.commit();
        return true;
    }

    /// Takes a whole batch or, when one of its calls is no call, nothing.
    Value processCalls(const std::string& user, const Value& batch)
    {
        if (!batch.isList() || batch.size() > LONGEST_BATCH || !std::ranges::all_of(batch.items(), isCall))
            return {};
        const Value record = find(user);
        Database::Transaction transaction(database);
        for (const Value& call : batch.items()) {
            database.run("INSERT INTO calls (user, endpoint, params) VALUES (?, ?, ?)",
                         {user, call["endpoint"].text(), Json::write(call["params"])});
            if (!record.isNone())
                PlayerRecord::apply(record, call["endpoint"].text(), call["params"]);
        }
        if (!record.isNone())
            store(user, record);
        transaction.commit();
        return Value::record({{"success", true}});
    }

    void keepReport(const httplib::Request& request)
    {
        const std::lock_guard lock(mutex);
        const std::string text = request.get_param_value(request.has_param("log") ? "log" : "data");
        database.run("INSERT INTO reports (report) VALUES (?)", {text});
    }
};

GameServer::GameServer(const Options& options) : _implementation(std::make_unique<Implementation>(options)) {}
GameServer::~GameServer() = default;

int GameServer::port() const
{
    return _implementation->port;
}

void GameServer::announce(const Value& changes)
{
    const std::lock_guard lock(_implementation->mutex);
    _implementation->announced = changes.copy();
}

std::vector<GameServer::Call> GameServer::calls() const
{
    const std::lock_guard lock(_implementation->mutex);
    std::vector<Call> calls;
    for (const auto& row : _implementation->database.run("SELECT user, endpoint, params FROM calls ORDER BY id"))
        calls.push_back({row[0], row[1], row[2]});
    return calls;
}

std::vector<std::string> GameServer::reports() const
{
    const std::lock_guard lock(_implementation->mutex);
    std::vector<std::string> reports;
    for (const auto& row : _implementation->database.run("SELECT report FROM reports ORDER BY id"))
        reports.push_back(row[0]);
    return reports;
}

Value GameServer::player(const std::string& user) const
{
    const std::lock_guard lock(_implementation->mutex);
    return _implementation->find(user);
}
