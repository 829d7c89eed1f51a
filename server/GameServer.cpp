#include "GameServer.h"

#include "Database.h"
#include "PlayerRecord.h"
#include "codec/Hash.h"
#include "codec/Json.h"

#include <charconv>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <httplib.h>
#include <random>
#include <thread>

namespace {

constexpr size_t LARGEST_REQUEST = 4'000'000; // bytes, unpacked
constexpr size_t LARGEST_RECORD = 1'000'000;
constexpr size_t LONGEST_BATCH = 10'000; // calls
constexpr size_t LONGEST_NAME = 200;
constexpr size_t MOST_CONNECTIONS = 64;
constexpr int LONGEST_SILENCE = 3;   // seconds, within a request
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

/// The game's tuning numbers; none without the content.
Value readConfig(const std::string& content)
{
    std::ifstream file(content + "/assets/mobileData.json", std::ios::binary);
    const std::string text((std::istreambuf_iterator<char>(file)), {});
    return Json::read(text).value_or(Value())["CONFIG"];
}

/// "a%20b+c" is "a b c".
std::string decode(std::string_view text)
{
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        unsigned char byte = 0;
        if (text[i] == '%' && i + 2 < text.size() &&
            std::from_chars(&text[i + 1], &text[i + 1] + 2, byte, 16).ptr == &text[i + 1] + 2) {
            plain += static_cast<char>(byte);
            i += 2;
        } else
            plain += text[i] == '+' ? ' ' : text[i];
    }
    return plain;
}

/// A field of a form, "" when it has none of that name.
std::string fieldOf(std::string_view form, std::string_view name)
{
    while (!form.empty()) {
        const std::string_view field = form.substr(0, form.find('&'));
        if (field.starts_with(name) && field.substr(name.size()).starts_with('='))
            return decode(field.substr(name.size() + 1));
        form.remove_prefix(std::min(form.size(), field.size() + 1));
    }
    return "";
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

/// What is thrown instead of an answer. The game never asks again after BAD.
struct Refusal {
    static constexpr int BAD = 400, NOT_SIGNED = 403, UNKNOWN_PLAYER = 404, TOO_LARGE = 413;
    int status;
};

/// One port is one server: the library itself would let a second one listen there too.
void reusePort(socket_t socket)
{
    const int yes = 1;
    setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof(yes)); // right after a server has ended
}

} // namespace

struct GameServer::Implementation {
    const Options options;
    const Value config;
    Database database;
    mutable std::mutex mutex; // requests come on several threads
    Value announced = Value::record();
    httplib::Server http;
    int port = 0;
    std::thread thread;

    explicit Implementation(const Options& given)
        : options(given), config(readConfig(options.content)), database(options.database)
    {
        database.run(
            "CREATE TABLE IF NOT EXISTS calls (id INTEGER PRIMARY KEY, user TEXT, endpoint TEXT, params TEXT)");
        database.run("CREATE TABLE IF NOT EXISTS players (user TEXT PRIMARY KEY, record TEXT)");
        database.run("CREATE TABLE IF NOT EXISTS merges (guest TEXT PRIMARY KEY, user TEXT)");
        database.run("CREATE TABLE IF NOT EXISTS batches (user TEXT, id TEXT, answer TEXT, PRIMARY KEY (user, id))");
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

    struct Request {
        std::string user;
        std::string messageId;
        Value data;
    };
    using Answer = Value (Implementation::*)(const Request& request);

    void offer()
    {
        http.set_socket_options(reusePort);
        http.set_payload_max_length(LARGEST_REQUEST);
        http.set_read_timeout(LONGEST_SILENCE);
        http.new_task_queue = [] { return new httplib::ThreadPool(MOST_CONNECTIONS); };
        http.set_error_handler([](const httplib::Request&, httplib::Response& response) {
            response.set_content(R"({"error": "status )" + std::to_string(response.status) + R"("})",
                                 "application/json");
        });
        const std::pair<const char*, Answer> endpoints[] = {{"processCalls", &Implementation::processCalls},
                                                            {"single/initGame", &Implementation::initGame},
                                                            {"single/mergeGuestToFb", &Implementation::mergeGuest}};
        for (const auto& [name, answer] : endpoints)
            take(std::string("/api/") + name, [this, answer](const auto& request, const auto& form, auto& response) {
                serve(request, fieldOf(form, "data"), response, answer);
            });
        take("/api/log", [this](const auto&, const auto& form, auto&) { keepReport(fieldOf(form, "log")); });
        take(R"(/statistics/postStat/\w*)",
             [this](const auto&, const auto& form, auto&) { keepReport(fieldOf(form, "data")); });
        if (!options.content.empty())
            http.set_mount_point("/files/" + VERSION, options.content);
    }

    using Taker = std::function<void(const httplib::Request&, const std::string& form, httplib::Response&)>;

    /// The library itself takes no form of more than 8 KB, which the reports of a long journey are.
    void take(const std::string& path, const Taker& taker)
    {
        http.Post(path, [taker](const httplib::Request& request, httplib::Response& response,
                                const httplib::ContentReader& read) {
            std::string form;
            const auto append = [&](const char* bytes, size_t size) {
                if (form.size() + size > LARGEST_REQUEST)
                    return false;
                form.append(bytes, size);
                return true;
            };
            if (request.is_multipart_form_data())
                response.status = Refusal::BAD;
            else if (read(append))
                taker(request, form, response);
            else
                response.status = Refusal::TOO_LARGE;
        });
    }

    /// Lets the endpoint see nothing but a named player and sound data. What it does is done whole or not at all.
    void serve(const httplib::Request& request, const std::string& data, httplib::Response& answer, Answer endpoint)
    try {
        const std::string user = request.get_header_value("USERID"), id = request.get_header_value("MESSAGEID");
        if (user.empty() || user.size() > LONGEST_NAME || id.size() > LONGEST_NAME)
            throw Refusal{Refusal::BAD};
        if (!isSigned(request, user, data))
            throw Refusal{Refusal::NOT_SIGNED};
        const auto value = Json::read(data);
        if (!value)
            throw Refusal{Refusal::BAD};
        const std::lock_guard lock(mutex);
        Database::Transaction transaction(database);
        const Value result = (this->*endpoint)({user, id, *value});
        transaction.commit();
        answer.set_content(Json::write(result), "application/json");
    } catch (const Refusal& refusal) {
        answer.status = refusal.status;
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

    PlayerRecord::World world() const { return {config, options.now ? options.now() : machineTime()}; }

    /// None when there is no such player. What older records lack is filled in.
    Value find(const std::string& user)
    {
        const auto rows = database.run("SELECT record FROM players WHERE user = ?", {user});
        const auto stored = rows.empty() ? std::nullopt : Json::read(rows[0][0]);
        if (!stored)
            return {};
        const Value record = PlayerRecord::make(user);
        layOver(record, *stored);
        return record;
    }

    /// One that has grown out of all reason is refused.
    void store(const std::string& user, const Value& record)
    {
        const std::string text = Json::write(record);
        if (text.empty() || text.size() > LARGEST_RECORD)
            throw Refusal{Refusal::BAD};
        database.run("INSERT OR REPLACE INTO players (user, record) VALUES (?, ?)", {user, text});
    }

    Value makePlayer(const std::string& user)
    {
        const Value record = PlayerRecord::make(user);
        record.set("livesTime", world().now);
        store(user, record);
        return record;
    }

    bool isMerged(const std::string& guest)
    {
        return !database.run("SELECT guest FROM merges WHERE guest = ?", {guest}).empty();
    }

    /// Whoever has no account gets one: a guest's, or that of the social network's login. A guest whose progress has
    /// moved into an account is no new player: the game must learn of that account first.
    Value initGame(const Request& request)
    {
        const std::string& user = request.user;
        Value answer = find(user);
        if (answer.isNone() && isMerged(user))
            throw Refusal{Refusal::UNKNOWN_PLAYER};
        if (answer.isNone()) {
            const std::string id = isLogin(user, request.data["token"]) ? user : "GUEST" + Hash::hex(randomBytes());
            answer = makePlayer(id);
        }
        PlayerRecord::growLives(answer, world());
        answer.remove("livesTime");
        layOver(answer, startOf(answer["userData"]["highScores"].size() == 0));
        layOver(answer, announced);
        return answer;
    }

    /// What a starting game is told besides the player's record.
    Value startOf(bool isFirstRun) const
    {
        const int64_t revision = revisionOf(options.content);
        const std::string address = "http://127.0.0.1:" + std::to_string(port);
        const Value login = Value::record({{"iOS", "1"}, {"Android", "1"}});
        return Value::record(
            {{"currentTime", world().now},
             {"firstRun", isFirstRun},
             {"debug", true},
             {"isBuyer", false},
             {"fbData",
              Value::record(
                  {{"appFriends", Value::list()}, {"invitableFriends", Value::list()}, {"gifts", Value::list()}})},
             {"products", Value::record()},
             {"assetsPath", address + "/files/"},
             {"revisions", Value::record({{"dataRev", revision}, {"graphicsRev", revision}, {"soundsRev", 0}})},
             {"config", Value::record({{"loggingEndpoint", address + "/api/log"},
                                       {"third_party_login", Value::record({{"guest_login", login},
                                                                            {"facebook_login", login},
                                                                            {"apple_login", login}})}})}});
    }

    /// A guest is taken over once. Who asks again, since the answer was lost, hears the same.
    Value mergeGuest(const Request& request)
    {
        const std::string &user = request.user, guest = request.data["guestId"].text();
        if (!isLogin(user, request.data["token"]) || !guest.starts_with("GUEST") || guest == user)
            throw Refusal{Refusal::BAD};
        if (!database.run("SELECT guest FROM merges WHERE guest = ? AND user = ?", {guest, user}).empty())
            return true;
        const Value from = find(guest), known = find(user), record = known.isNone() ? PlayerRecord::make(user) : known;
        if (from.isNone())
            throw Refusal{Refusal::BAD};
        PlayerRecord::merge(record, from);
        store(user, record);
        database.run("DELETE FROM players WHERE user = ?", {guest});
        database.run("INSERT INTO merges (guest, user) VALUES (?, ?)", {guest, user});
        database.run("UPDATE OR IGNORE batches SET user = ? WHERE user = ?", {user, guest});
        return true;
    }

    /// Takes a whole batch, and each only once: the game sends it again when the answer was lost.
    Value processCalls(const Request& request)
    {
        const auto& [user, id, batch] = request;
        if (!batch.isList() || batch.size() > LONGEST_BATCH || !std::ranges::all_of(batch.items(), isCall))
            throw Refusal{Refusal::BAD};
        const auto known = database.run("SELECT answer FROM batches WHERE user = ? AND id = ?", {user, id});
        if (!known.empty())
            return Json::read(known[0][0]).value_or(Value());
        const Value record = find(user);
        if (record.isNone())
            throw Refusal{Refusal::UNKNOWN_PLAYER};
        const PlayerRecord::World now = world();
        for (const Value& call : batch.items()) {
            database.run("INSERT INTO calls (user, endpoint, params) VALUES (?, ?, ?)",
                         {user, call["endpoint"].text(), Json::write(call["params"])});
            PlayerRecord::apply(record, call["endpoint"].text(), call["params"], now);
        }
        store(user, record);
        const Value answer = Value::record({{"success", true}});
        if (!id.empty())
            database.run("INSERT INTO batches (user, id, answer) VALUES (?, ?, ?)", {user, id, Json::write(answer)});
        return answer;
    }

    void keepReport(const std::string& report)
    {
        const std::lock_guard lock(mutex);
        database.run("INSERT INTO reports (report) VALUES (?)", {report});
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

void GameServer::makePlayer(const std::string& user)
{
    const std::lock_guard lock(_implementation->mutex);
    _implementation->makePlayer(user);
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
