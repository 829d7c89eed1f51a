#include "GameServer.h"

#include "Database.h"
#include "codec/Hash.h"
#include "codec/Json.h"

#include <httplib.h>
#include <thread>

namespace {

constexpr size_t LARGEST_REQUEST = 4'000'000; // bytes
constexpr size_t LONGEST_BATCH = 10'000;      // calls
constexpr size_t LONGEST_NAME = 200;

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

bool isCall(const Value& call)
{
    return call.isRecord() && call["endpoint"].isText() && call["endpoint"].view().size() <= LONGEST_NAME;
}

} // namespace

struct GameServer::Implementation {
    Database database;
    const std::string signingKey;
    std::mutex mutex; // requests come on several threads
    httplib::Server http;
    int port = 0;
    std::thread thread;

    explicit Implementation(const Options& options) : database(options.database), signingKey(options.signingKey)
    {
        database.run(
            "CREATE TABLE IF NOT EXISTS calls (id INTEGER PRIMARY KEY, user TEXT, endpoint TEXT, params TEXT)");
        http.set_payload_max_length(LARGEST_REQUEST);
        http.Post("/api/processCalls", [this](const httplib::Request& request, httplib::Response& answer) {
            serve(request, answer, &Implementation::processCalls);
        });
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
        return signingKey.empty() ||
               isSame(request.get_header_value("SIGNATURE"), Hash::hex(Hash::hmacSha256(signingKey, signedText)));
    }

    /// Takes a whole batch or, when one of its calls is no call, nothing.
    Value processCalls(const std::string& user, const Value& batch)
    {
        if (!batch.isList() || batch.size() > LONGEST_BATCH || !std::ranges::all_of(batch.items(), isCall))
            return {};
        Database::Transaction transaction(database);
        for (const Value& call : batch.items())
            database.run("INSERT INTO calls (user, endpoint, params) VALUES (?, ?, ?)",
                         {user, call["endpoint"].text(), Json::write(call["params"])});
        transaction.commit();
        return Value::record({{"success", true}});
    }
};

GameServer::GameServer(const Options& options) : _implementation(std::make_unique<Implementation>(options)) {}
GameServer::~GameServer() = default;

int GameServer::port() const
{
    return _implementation->port;
}

std::vector<GameServer::Call> GameServer::calls() const
{
    const std::lock_guard lock(_implementation->mutex);
    std::vector<Call> calls;
    for (const auto& row : _implementation->database.run("SELECT user, endpoint, params FROM calls ORDER BY id"))
        calls.push_back({row[0], row[1], row[2]});
    return calls;
}
