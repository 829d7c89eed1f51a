#include "net/Http.h"

#include "time/Clock.h"

#include <algorithm>
#include <curl/curl.h>

using RealTime = std::chrono::steady_clock;

namespace {

constexpr int64_t LONGEST_SILENCE = 30'000;  // milliseconds without data after which a request fails
constexpr int64_t SLOWEST_DOWNLOAD = 15'000; // bytes that have to arrive within `LONGEST_SILENCE`
constexpr int MOST_REDIRECTS = 10;
constexpr size_t MOST_AT_ONCE = 16'000'000;    // bytes that are reserved at most, even if the server announces more
constexpr size_t LARGEST_ANSWER = 512'000'000; // bytes; a larger response fails
constexpr long FIRST_BAD_STATUS = 300;         // includes redirects that were not followed
constexpr const char* PROTOCOLS = "http,https";

CURLM* makeTransfers()
{
    static const CURLcode isReady = curl_global_init(CURL_GLOBAL_DEFAULT);
    return isReady == CURLE_OK ? curl_multi_init() : nullptr;
}

std::string partOf(const std::string& address, CURLUPart part)
{
    const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> url(curl_url(), curl_url_cleanup);
    char* text = nullptr;
    if (curl_url_set(url.get(), CURLUPART_URL, address.c_str(), 0) != CURLUE_OK ||
        curl_url_get(url.get(), part, &text, 0) != CURLUE_OK)
        return "";
    const std::string found = text;
    curl_free(text);
    return found;
}

/// Whether a call may follow a redirect: only to the same host, and not from https to http.
bool isAsGood(const std::string& address, const std::string& next)
{
    const std::string host = partOf(address, CURLUPART_HOST);
    return !host.empty() && partOf(next, CURLUPART_HOST) == host &&
           (partOf(next, CURLUPART_SCHEME) == "https" || partOf(address, CURLUPART_SCHEME) == "http");
}

/// Formats a header. Control characters are removed, since a line break would start another header.
std::string headerLine(const std::string& name, const std::string& value)
{
    std::string line = value.empty() ? name + ";" : name + ": " + value;
    std::erase_if(line, [](unsigned char character) { return character < ' '; });
    return line;
}

} // namespace

struct Http::Call {
    Call(const Owner& owner, HttpRequest&& wanted, std::function<void(HttpAnswer&&)>&& end, CURLM* transfers)
        : owner(owner.lifetime()), request(std::move(wanted)), end(std::move(end)), transfers(transfers)
    {
        curl_easy_setopt(transfer, CURLOPT_PRIVATE, this);
        curl_easy_setopt(transfer, CURLOPT_URL, request.address.c_str());
        curl_easy_setopt(transfer, CURLOPT_PROTOCOLS_STR, PROTOCOLS);
        curl_easy_setopt(transfer, CURLOPT_REDIR_PROTOCOLS_STR, PROTOCOLS);
        curl_easy_setopt(transfer, CURLOPT_FOLLOWLOCATION, isCall() ? 0L : 1L);
        curl_easy_setopt(transfer, CURLOPT_MAXREDIRS, static_cast<long>(MOST_REDIRECTS));
        curl_easy_setopt(transfer, CURLOPT_PROXY, "");
        curl_easy_setopt(transfer, CURLOPT_QUICK_EXIT, 1L); // the program's end does not wait for name resolution
        curl_easy_setopt(transfer, CURLOPT_BUFFERSIZE, 256L * 1024);
        curl_easy_setopt(transfer, CURLOPT_ACCEPT_ENCODING, "gzip");
        curl_easy_setopt(transfer, CURLOPT_HTTP_CONTENT_DECODING, request.staysPacked ? 0L : 1L);
        curl_easy_setopt(transfer, CURLOPT_WRITEFUNCTION, &Call::takeBody);
        curl_easy_setopt(transfer, CURLOPT_WRITEDATA, this);
        curl_easy_setopt(transfer, CURLOPT_HEADERFUNCTION, &Call::takeHeader);
        curl_easy_setopt(transfer, CURLOPT_HEADERDATA, this);
        if (request.body) {
            curl_easy_setopt(transfer, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body->size()));
            curl_easy_setopt(transfer, CURLOPT_POSTFIELDS, request.body->data());
            headers =
                curl_slist_append(headers, "Expect:"); // otherwise curl waits a second before it sends a long body
        }
        for (const auto& [name, value] : request.headers)
            headers = curl_slist_append(headers, headerLine(name, value).c_str());
        curl_easy_setopt(transfer, CURLOPT_HTTPHEADER, headers);
        curl_multi_add_handle(transfers, transfer);
    }

    ~Call()
    {
        curl_multi_remove_handle(transfers, transfer);
        curl_easy_cleanup(transfer);
        curl_slist_free_all(headers);
    }

    static size_t takeBody(const char* bytes, size_t size, size_t count, Call* call)
    {
        const size_t length = size * count;
        if (call->arrived.size() + length > LARGEST_ANSWER)
            return 0; // makes curl end the transfer with an error
        if (call->arrived.empty() && !call->request.onPiece)
            call->arrived.reserve(std::min(static_cast<size_t>(call->expected()), MOST_AT_ONCE));
        call->arrived.append(bytes, length);
        call->hasNews = true;
        return length;
    }
    static size_t takeHeader(const char*, size_t size, size_t count, Call* call)
    {
        call->hasNews = true;
        return size * count;
    }

    /// True for a server call, which has a body or headers and may contain the player's id. All others are downloads.
    bool isCall() const { return request.body || !request.headers.empty(); }

    /// Follows a redirect of a server call, if it is allowed. Returns false if there was none. (curl follows those of
    /// downloads by itself.)
    bool goOn()
    {
        const char* next = nullptr;
        curl_easy_getinfo(transfer, CURLINFO_REDIRECT_URL, &next);
        if (!next || !isAsGood(request.address, next) || ++redirects > MOST_REDIRECTS)
            return false;
        request.address = next;
        arrived.clear();
        curl_multi_remove_handle(transfers, transfer);
        curl_easy_setopt(transfer, CURLOPT_URL, request.address.c_str());
        curl_multi_add_handle(transfers, transfer);
        return true;
    }

    /// Whether the request has to be given up, also if single bytes still arrive.
    bool isTooSlow(int64_t now)
    {
        if (isCall())
            return now - begin >= LONGEST_CALL;
        const int64_t count = received();
        if (count > 0 && now - paceFrom < LONGEST_SILENCE)
            return false;
        const bool isSlow = count > 0 && count - receivedBefore < SLOWEST_DOWNLOAD;
        paceFrom = now;
        receivedBefore = count;
        return isSlow;
    }

    long status() const
    {
        long status = 0;
        curl_easy_getinfo(transfer, CURLINFO_RESPONSE_CODE, &status);
        return status;
    }
    // ---- sizes in bytes, compressed if the response is compressed
    int64_t received() const
    {
        curl_off_t length = 0;
        curl_easy_getinfo(transfer, CURLINFO_SIZE_DOWNLOAD_T, &length);
        return length;
    }
    int64_t expected() const
    {
        curl_off_t length = 0;
        curl_easy_getinfo(transfer, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
        return std::max<int64_t>(length, 0);
    }

    void finish(std::string error)
    {
        answer.status = static_cast<int>(status());
        answer.error = std::move(error);
        if (answer.error.empty() && answer.status >= FIRST_BAD_STATUS)
            answer.error = "status " + std::to_string(answer.status);
        isFinished = true;
        curl_multi_remove_handle(transfers, transfer);
    }
    /// Ends the request as failed, without the response that may have arrived.
    void lose(std::string error)
    {
        finish(std::move(error));
        answer.status = 0;
        arrived.clear();
        isLost = true;
    }

    bool isOver() const { return isHandedOver || owner.isOver(); }

    Lifetime owner;
    HttpRequest request;
    std::function<void(HttpAnswer&&)> end;
    CURLM* transfers;
    CURL* transfer = curl_easy_init();
    curl_slist* headers = nullptr;

    std::string arrived; // data that was not passed on yet
    int64_t reported = 0;
    int64_t receivedBefore = 0; // bytes at the last check of the speed
    HttpAnswer answer;
    bool hasNews = false;
    bool isFinished = false;
    bool isLost = false; // failed without a response
    bool isHandedOver = false;
    int redirects = 0;
    const int64_t begin = Clock::current().now();
    int64_t paceFrom = begin;
    int64_t lastNews = begin;
    RealTime::time_point lastRealNews = RealTime::now();
};

Http::Http(std::chrono::milliseconds patience) : _transfers(makeTransfers()), _patience(patience) {}

Http::~Http()
{
    _calls.clear();
    curl_multi_cleanup(_transfers);
}

void Http::send(const Owner& owner, HttpRequest request, std::function<void(HttpAnswer&&)> end)
{
    if (owner.lifetime().isOver())
        return;
    _calls.push_back(std::make_unique<Call>(owner, std::move(request), std::move(end), _transfers));
    int running = 0;
    if (_isOnline)
        curl_multi_perform(_transfers, &running); // sends the request immediately instead of in the next frame
}

void Http::update()
{
    std::erase_if(_calls, [](const auto& call) { return call->isOver(); });
    receive();
    endSlowOnes();
    if (Clock::current().isHeld() && std::ranges::any_of(_calls, [&](const auto& call) { return isAnswering(*call); }))
        return;
    const size_t count = _calls.size(); // a callback may send further requests
    for (size_t i = 0; i < count; ++i)
        if (!isOnItsWay(*_calls[i]))
            handOver(*_calls[i]);
    std::erase_if(_calls, [](const auto& call) { return call->isOver(); });
}

bool Http::isBusy() const
{
    return std::ranges::any_of(_calls, [&](const auto& call) {
        return !call->isOver() && (call->isFinished ? !isOnItsWay(*call) : isAnswering(*call));
    });
}

void Http::receive()
{
    int count = 0;
    if (_isOnline)
        curl_multi_perform(_transfers, &count);
    while (const CURLMsg* message = curl_multi_info_read(_transfers, &count)) {
        const CURLcode result = message->data.result;
        Call* call = nullptr;
        curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &call);
        if (result == CURLE_OK && call->goOn())
            continue;
        if (_isDeaf)
            call->lose("lost");
        else
            call->finish(result == CURLE_OK ? "" : curl_easy_strerror(result));
    }
}

void Http::endSlowOnes()
{
    const int64_t now = Clock::current().now();
    for (const auto& call : _calls) {
        if (call->isFinished && !isOnItsWay(*call))
            continue;
        if (!_isOnline) {
            call->lose("no network");
        } else if (call->isTooSlow(now)) {
            call->lose("too slow");
        } else if (!isOnItsWay(*call) && std::exchange(call->hasNews, false)) {
            call->lastNews = now;
            call->lastRealNews = RealTime::now();
        } else if (now - call->lastNews >= LONGEST_SILENCE) {
            call->lose("no answer");
        }
    }
}

bool Http::isOnItsWay(const Call& call) const
{
    return !call.isLost && Clock::current().now() - call.begin < _delay.count() &&
           call.request.address.find(_delayed) != std::string::npos;
}

bool Http::isAnswering(const Call& call) const
{
    return !call.isFinished && RealTime::now() - call.lastRealNews < _patience;
}

void Http::handOver(Call& call)
{
    const HttpRequest& request = call.request;
    if (const int64_t received = call.received(); request.onProgress && received != call.reported && !call.isOver()) {
        call.reported = received;
        request.onProgress(received, call.expected());
    }
    if (request.onPiece && !call.arrived.empty() && call.status() < FIRST_BAD_STATUS && !call.isOver())
        request.onPiece(std::exchange(call.arrived, {}));
    if (!call.isFinished || call.isOver())
        return;
    call.isHandedOver = true;
    call.answer.body = std::move(call.arrived);
    call.end(std::move(call.answer));
}
