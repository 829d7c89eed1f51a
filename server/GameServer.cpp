#include "GameServer.h"

#include "Accounts.h"
#include "HttpServer.h"
#include "codec/Amf3.h"
#include "codec/Hash.h"
#include "codec/Json.h"
#include "codec/Zlib.h"

#include <charconv>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>
#include <set>
#include <stdexcept>
#include <thread>

namespace {

constexpr size_t MAX_REQUEST_BYTES = 4'000'000; // after decompression; larger requests are refused
// of all stored reports together; if they take more space, the oldest are deleted
constexpr int64_t MAX_STORED_REPORT_BYTES = 20'000'000;
constexpr size_t MAX_ID_LENGTH = 200;
constexpr size_t MAX_PARALLEL_REQUESTS_PER_PLAYER = 8; // per player
const std::string GAME_DATA_PATH = "/assets/mobileData.bin";
// Games load their files from the folder of their version. Those of the earlier one have other pictures behind the
// boards, so they get the table for these.
const std::string CONTENT_VERSION = "v15.1", EARLIER_CONTENT_VERSION = "v15.0";
constexpr const char* EARLIER_TABLES = R"({"BACKGROUNDS": [
    20, 40, 60, 100, 120, 140, 160, 200, 220, 240, 260, 300, 350, 400, 450, 450, 500, 550, 600, 600, 645, 690, 735, 780,
    825, 870, 915, 960, 1005, 1050, 1095, 1140, 1190, 1240, 1290, 1340, 1390, 1440, 1490, 1540, 1590, 1640, 1690, 1740,
    1790, 1840, 1890, 1940, 1990, 2040, 2090, 2140, 2190, 2240, 2290, 2340, 2390, 2440, 2490, 2540]})";

std::string textOrNull(const std::string& text)
{
    return text.empty() ? "null" : text;
}

/// Compares in constant time, so that nobody can guess a signature byte by byte from the response times.
bool equalsInConstantTime(const std::string& a, const std::string& b)
{
    unsigned char difference = a.size() != b.size();
    for (size_t i = 0; i < a.size() && i < b.size(); ++i)
        difference |= static_cast<unsigned char>(a[i] ^ b[i]);
    return difference == 0;
}

int64_t systemTime()
{
    using namespace std::chrono;
    return duration_cast<seconds>(system_clock::now().time_since_epoch()).count();
}

/// The time of the latest build of the content, in seconds. The game downloads its data again when this number grows.
int64_t contentRevision(const std::string& content)
{
    std::error_code error;
    const auto time = std::filesystem::last_write_time(content + GAME_DATA_PATH, error);
    if (error)
        return 0;
    using namespace std::chrono;
    return duration_cast<seconds>(file_clock::to_sys(time).time_since_epoch()).count();
}

/// Keeps the event, such as "training" or "festival2", open: it can be joined at any time. Throws if there is no such
/// event.
void keepLiveEventOpen(const Value& events, const std::string& wanted)
{
    constexpr int WEEK = 7 * 86'400;
    std::string names;
    for (const Value& event : events.items()) {
        const std::string category = event["category"].text(), number = event["levels"][size_t{0}]["localeNo"].text(),
                          name = event["type"].view() == "regular" ? category + number : category;
        names += " " + name;
        if (name != wanted)
            continue;
        event.set("opens", Value::list({Value::record({{"weekday", 0}, {"week", 1}, {"of", 1}})}));
        event.set("joinable", WEEK);
        return;
    }
    throw std::invalid_argument("There is no live event \"" + wanted + "\"; there are" + names);
}

std::string readFile(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

/// Returns none if the file is missing or damaged.
Value readJson(const std::string& path)
{
    return Json::read(readFile(path)).value_or(Value());
}

/// Returns the tables of the game data with this server's changes, or only the changes if there is no content.
Value readTables(const GameServer::Options& options)
{
    const Value tables = readJson(options.contentFolder + "/assets/serverData.json");
    applyChanges(tables, options.tableChanges);
    if (!options.event.empty())
        keepLiveEventOpen(tables["SERVER_LIVE_OPS"], options.event);
    return tables;
}

/// Decodes the text of a form field: "a%20b+c" becomes "a b c".
std::string decodeFormText(std::string_view text)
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

/// Returns the value of a form field, or "" if it is missing.
std::string formField(std::string_view form, std::string_view name)
{
    while (!form.empty()) {
        const std::string_view field = form.substr(0, form.find('&'));
        if (field.starts_with(name) && field.substr(name.size()).starts_with('='))
            return decodeFormText(field.substr(name.size() + 1));
        form.remove_prefix(std::min(form.size(), field.size() + 1));
    }
    return "";
}

/// Returns the member to whom a token of the simulated social network belongs: "stand-in" is Mara's, "stand-in-eleni"
/// is Eleni's. A token may end with the number of the login, such as ":1". ":0" stands for a login that was revoked.
std::string parseStandInToken(const std::string& token)
{
    constexpr std::string_view TOKEN_PREFIX = "stand-in-";
    const std::string name = token.substr(0, token.find(':'));
    if (token.ends_with(":0"))
        return "";
    return name == "stand-in" ? "100200300" : name.starts_with(TOKEN_PREFIX) ? name.substr(TOKEN_PREFIX.size()) : "";
}

} // namespace

struct GameServer::Implementation {
    using RequestError = Accounts::RequestError;

    const Options options;
    const Value socialMembers;
    Accounts accounts;
    mutable std::mutex mutex; // protects all members that requests use, since they run on several threads
    Value startResponseChanges = Value::record();
    std::mutex activeRequestsMutex;
    std::multiset<std::string> activeRequests; // one entry for each request that is being handled, with its player
    std::set<std::string> unknownCalls;        // names of calls that this server does not know, each reported once
    std::map<std::string, int64_t> tokenTimes; // when each token of the simulated social network was first used
    int64_t reportBytes = 0;
    // the compressed game data with all changes; empty if the content's own file is used
    std::string changedGameData;
    int64_t releaseCount = 0;
    HttpServer http;
    int port = 0;
    std::thread thread;

    explicit Implementation(const Options& given)
        : options(given),
          socialMembers(options.friends.empty() ? Value() : readJson(options.friends)),
          accounts({.databaseFile = options.databaseFile,
                    .tables = readTables(options),
                    .socialNetworkMembers = socialMembers,
                    .now = options.now ? options.now : systemTime,
                    .userOfToken = options.userOfToken
                                       ? options.userOfToken
                                       : [this](const std::string& token) { return findMemberByToken(token); },
                    .onUnknownCall = [this](const std::string& endpoint) { reportUnknownCall(endpoint); }})
    {
        countReportBytes();
        addRoutes();
        port = http.bindTo(options.port);
        if (port == 0)
            throw PortInUse("Port " + std::to_string(options.port) + " is taken");
        for (const auto [id, person] : socialMembers.members())
            if (person["photoPath"].view().starts_with('/'))
                person.set("photoPath", address() + "/files/" + CONTENT_VERSION + person["photoPath"].text());
        thread = std::thread([this] { http.listen_after_bind(); });
        while (!http.is_running())
            std::this_thread::yield();
    }
    ~Implementation()
    {
        http.stop();
        thread.join();
    }

    std::string address() const { return "http://127.0.0.1:" + std::to_string(port); }

    /// Returns the member of the simulated social network to whom the login token belongs, or "" if it is not valid. A
    /// token expires sixty days after its first use, by the server's clock.
    std::string findMemberByToken(const std::string& token)
    {
        constexpr int64_t TOKEN_LIFETIME = 60 * 86'400;
        const int64_t now = accounts.currentCallContext().callTime;
        return now < tokenTimes.try_emplace(token, now).first->second + TOKEN_LIFETIME ? parseStandInToken(token) : "";
    }

    /// Tells the developer about a call with an unknown name: it is misspelt, or this server has no handler for it yet.
    void reportUnknownCall(const std::string& endpoint)
    {
        constexpr size_t MAX_REPORTED_CALLS = 100; // invented names must not fill the log
        if (unknownCalls.size() >= MAX_REPORTED_CALLS || !unknownCalls.insert(endpoint).second)
            return;
        reportToDeveloper("The game calls " + Json::write(endpoint.substr(0, MAX_ID_LENGTH)) +
                          ", which the server does not know");
    }

    void reportToDeveloper(const std::string& text) const
    {
        if (options.reportProblem)
            options.reportProblem(text);
        else
            std::cerr << text << std::endl;
    }

    using CallHandler = std::function<Value(const Accounts::Request&)>;

    void addRoutes()
    {
        http.set_payload_max_length(MAX_REQUEST_BYTES);
        http.set_error_handler([this](const httplib::Request& request, httplib::Response& response) {
            if (const std::string reason = response.get_header_value("EXCEPTION_WHAT"); !reason.empty()) {
                const std::lock_guard lock(mutex);
                reportToDeveloper("The request " + Json::write(request.path) + " failed: " + reason);
            }
            response.set_content(R"({"error": "status )" + std::to_string(response.status) + R"("})",
                                 "application/json");
        });
        addCallRoute("single/initGame",
                     [this](const auto& request) { return addServerSettings(accounts.initGame(request)); });
        addCallRoute("single/mergeGuestToFb", [this](const auto& request) { return accounts.mergeGuest(request); });
        addCallRoute("processCalls", [this](const auto& request) { return accounts.processCalls(request); });
        for (const Feature* theme : Feature::all())
            for (const auto& [endpoint, question] : theme->directCalls)
                addCallRoute(endpoint, [this, question = question](const auto& request) {
                    return accounts.handleDirectCall(request, question);
                });
        // posts on the social network are accepted and ignored
        addCallRoute(R"(service_og_post.php/\w+)", [](const auto&) { return Value(true); });
        addPostRoute("/api/log", [this](const auto&, const auto& form, auto&) { storeReport(formField(form, "log")); });
        addPostRoute(R"(/statistics/postStat/\w*)",
                     [this](const auto&, const auto& form, auto&) { storeReport(formField(form, "data")); });
        // matches all calls for which no route was added above
        addPostRoute("/api/(.*)", [this](const auto& request, const auto&, auto& response) {
            const std::lock_guard lock(mutex);
            reportUnknownCall(request.matches[1]);
            response.status = RequestError::UNKNOWN_CALL;
        });
        if (!options.contentFolder.empty())
            for (const std::string& version : {CONTENT_VERSION, EARLIER_CONTENT_VERSION})
                http.set_mount_point("/files/" + version, options.contentFolder);
        if (!options.tableChanges.isNone())
            changedGameData = gameDataWith(options.tableChanges);
        http.set_pre_routing_handler([this](const httplib::Request& request, httplib::Response& response) {
            const std::lock_guard lock(mutex);
            const auto isForGameDataOf = [&request](const std::string& version) {
                return request.path == "/files/" + version + GAME_DATA_PATH;
            };
            std::string data;
            if (isForGameDataOf(CONTENT_VERSION))
                data = changedGameData;
            else if (isForGameDataOf(EARLIER_CONTENT_VERSION) && !options.contentFolder.empty())
                data = gameDataWith(*Json::read(EARLIER_TABLES));
            if (data.empty())
                return httplib::Server::HandlerResponse::Unhandled;
            response.set_content(data, "application/octet-stream");
            return httplib::Server::HandlerResponse::Handled;
        });
    }

    /// Returns the compressed game data with these changes. Games download it, so that they use the same tables as the
    /// server.
    std::string gameDataWith(const Value& changes) const
    {
        const auto plain = Zlib::decompress(changedGameData.empty() ? readFile(options.contentFolder + GAME_DATA_PATH)
                                                                    : changedGameData);
        const Value tables = (plain ? Amf3::read(*plain) : std::nullopt).value_or(Value::record());
        applyChanges(tables, changes);
        return Zlib::compress(Amf3::write(tables));
    }

    /// Registers a server call under its name and under the beginning of the name's MD5 hash, which the game can send
    /// instead.
    void addCallRoute(const std::string& endpoint, const CallHandler& answer)
    {
        const std::string alias = Hash::hex(Hash::md5(endpoint)).substr(0, 8);
        for (const std::string& name : {endpoint, alias})
            addPostRoute("/api/" + name, [this, answer](const auto& request, const auto& form, auto& response) {
                handleRequest(request, formField(form, "data"), response, answer);
            });
    }

    using FormHandler = std::function<void(const httplib::Request&, const std::string& form, httplib::Response&)>;

    /// Reads the form piece by piece, because the library refuses forms of more than 8 KB. A device that was offline
    /// for long sends larger ones.
    void addPostRoute(const std::string& path, const FormHandler& taker)
    {
        http.Post(path, [taker](const httplib::Request& request, httplib::Response& response,
                                const httplib::ContentReader& read) {
            std::string form;
            const auto append = [&](const char* bytes, size_t size) {
                if (form.size() + size > MAX_REQUEST_BYTES)
                    return false;
                form.append(bytes, size);
                return true;
            };
            if (request.is_multipart_form_data())
                response.status = RequestError::BAD_REQUEST;
            else if (read(append))
                taker(request, form, response);
            else
                response.status = RequestError::TOO_LARGE;
        });
    }

    /// Counts a player's parallel requests while it exists. Throws if there are too many, so that one player can't
    /// block the others.
    class RequestSlot {
    public:
        RequestSlot(Implementation& server, const std::string& user) : _server(server)
        {
            const std::lock_guard lock(_server.activeRequestsMutex);
            if (user != Accounts::NO_ACCOUNT_ID &&
                _server.activeRequests.count(user) >= MAX_PARALLEL_REQUESTS_PER_PLAYER)
                throw RequestError{RequestError::TOO_MANY};
            _place = _server.activeRequests.insert(user);
        }
        ~RequestSlot()
        {
            const std::lock_guard lock(_server.activeRequestsMutex);
            _server.activeRequests.erase(_place);
        }

    private:
        Implementation& _server;
        std::multiset<std::string>::iterator _place;
    };

    /// Checks the headers, the signature and the JSON data, and calls the handler within a database transaction.
    void handleRequest(const httplib::Request& request, const std::string& data, httplib::Response& response,
                       const CallHandler& answer)
    try {
        const std::string user = request.get_header_value("USERID"), id = request.get_header_value("MESSAGEID");
        if (user.empty() || user.size() > MAX_ID_LENGTH || id.size() > MAX_ID_LENGTH)
            throw RequestError{RequestError::BAD_REQUEST};
        if (!isSigned(request, user, data))
            throw RequestError{RequestError::NOT_ALLOWED};
        const auto value = Json::read(data);
        if (!value)
            throw RequestError{RequestError::BAD_REQUEST};
        const RequestSlot slot(*this, user);
        const std::lock_guard lock(mutex);
        Database::Transaction transaction(accounts.database());
        const Value result = answer({user, id, *value, request.get_header_value("SECRET")});
        transaction.commit();
        response.set_content(Json::write(result), "application/json");
    } catch (const RequestError& refusal) {
        response.status = refusal.status;
    }

    bool isSigned(const httplib::Request& request, const std::string& user, const std::string& data) const
    {
        const std::string signedText = user + data + textOrNull(request.get_header_value("MESSAGEID"));
        return options.signingKey.empty() ||
               equalsInConstantTime(request.get_header_value("SIGNATURE"),
                                    Hash::hex(Hash::hmacSha256(options.signingKey, signedText)));
    }

    /// Adds the server's settings to the response to a starting game.
    Value addServerSettings(const Value& answer) const
    {
        const int64_t revision = contentRevision(options.contentFolder);
        const Value login = Value::record({{"iOS", "1"}, {"Android", "1"}}),
                    tables = accounts.currentCallContext().tables;
        const auto isWon = [](const Value& stars) { return stars.integer() > 0; };
        applyChanges(
            answer,
            Value::record(
                {{"currentTime", accounts.currentCallContext().callTime},
                 {"firstRun", !std::ranges::any_of(answer["userData"]["levelStars"].items(), isWon)},
                 {"debug", true},
                 {"autoPop", tables["SERVER_AUTO_POP"]},
                 {"ads", tables["SERVER_ADS"]},
                 {"assetsPath", address() + "/files/"},
                 {"revisions",
                  Value::record({{"dataRev", revision + releaseCount}, {"graphicsRev", revision}, {"soundsRev", 0}})},
                 {"config", Value::record({{"loggingEndpoint", address() + "/api/log"},
                                           {"enableLifeGift", true},
                                           {"selectAllFriends", 2},
                                           {"third_party_login", Value::record({{"guest_login", login},
                                                                                {"facebook_login", login},
                                                                                {"apple_login", login}})}})}}));
        applyChanges(answer, startResponseChanges);
        return answer;
    }

    /// Stores a report. Deletes the oldest ones if they take too much space, since reports can be sent without an
    /// account.
    void storeReport(const std::string& report)
    {
        const std::lock_guard lock(mutex);
        accounts.database().run("INSERT INTO reports (report) VALUES (?)", {report});
        reportBytes += static_cast<int64_t>(report.size());
        while (reportBytes > MAX_STORED_REPORT_BYTES) {
            accounts.database().run("DELETE FROM reports WHERE id <= (SELECT (MIN(id) + MAX(id)) / 2 FROM reports)");
            countReportBytes();
        }
    }
    void countReportBytes()
    {
        reportBytes = std::stoll(
            accounts.database().run("SELECT IFNULL(SUM(LENGTH(CAST(report AS BLOB))), 0) FROM reports")[0][0]);
    }
};

GameServer::GameServer(const Options& options) : _implementation(std::make_unique<Implementation>(options)) {}
GameServer::~GameServer() = default;

int GameServer::port() const
{
    return _implementation->port;
}

void GameServer::changeGameStartResponses(const Value& changes)
{
    const std::lock_guard lock(_implementation->mutex);
    _implementation->startResponseChanges = changes.copy();
}

void GameServer::releaseGameData(const Value& tables)
{
    const std::lock_guard lock(_implementation->mutex);
    applyChanges(_implementation->accounts.currentCallContext().tables, tables.copy());
    _implementation->changedGameData = _implementation->gameDataWith(tables);
    ++_implementation->releaseCount;
}

void GameServer::createPlayer(const std::string& user)
{
    const std::lock_guard lock(_implementation->mutex);
    _implementation->accounts.create(user);
    _implementation->accounts.secrets().allowRequestsWithoutSecret(user);
}

void GameServer::deletePlayer(const std::string& user)
{
    const std::lock_guard lock(_implementation->mutex);
    Database::Transaction transaction(_implementation->accounts.database());
    _implementation->accounts.remove(user);
    transaction.commit();
}

std::vector<GameServer::Call> GameServer::receivedCalls() const
{
    const std::lock_guard lock(_implementation->mutex);
    std::vector<Call> calls;
    for (const auto& row :
         _implementation->accounts.database().run("SELECT user, endpoint, params FROM calls ORDER BY id"))
        calls.push_back({row[0], row[1], row[2]});
    return calls;
}

std::vector<std::string> GameServer::receivedReports() const
{
    const std::lock_guard lock(_implementation->mutex);
    std::vector<std::string> reports;
    for (const auto& row : _implementation->accounts.database().run("SELECT report FROM reports ORDER BY id"))
        reports.push_back(row[0]);
    return reports;
}

int64_t GameServer::trafficBytes() const
{
    return _implementation->http.trafficBytes;
}

Value GameServer::playerRecord(const std::string& user) const
{
    const std::lock_guard lock(_implementation->mutex);
    return _implementation->accounts.find(user);
}
