#include "net/Http.h"

#include "time/Clock.h"

#include <algorithm>
#include <curl/curl.h>

using RealTime = std::chrono::steady_clock;

namespace {

constexpr int64_t SILENCE_TIMEOUT_MS = 30'000;    // milliseconds without data after which a request fails
constexpr int64_t MIN_BYTES_PER_TIMEOUT = 15'000; // bytes that have to arrive within `SILENCE_TIMEOUT_MS`
constexpr int MAX_REDIRECTS = 10;
constexpr size_t MAX_RESERVED_BYTES = 16'000'000;  // bytes that are reserved at most, even if the server announces more
constexpr size_t MAX_RESPONSE_BYTES = 512'000'000; // bytes; a larger response fails
constexpr long FIRST_ERROR_STATUS = 300;           // includes redirects that were not followed
constexpr const char* ALLOWED_PROTOCOLS = "http,https";

CURLM* createMultiHandle()
{
    static const CURLcode isReady = curl_global_init(CURL_GLOBAL_DEFAULT);
    return isReady == CURLE_OK ? curl_multi_init() : nullptr;
}

std::string extractAddressPart(const std::string& address, CURLUPart part)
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
bool isAllowedRedirect(const std::string& address, const std::string& next)
{
    const std::string host = extractAddressPart(address, CURLUPART_HOST);
    return !host.empty() && extractAddressPart(next, CURLUPART_HOST) == host &&
           (extractAddressPart(next, CURLUPART_SCHEME) == "https" ||
            extractAddressPart(address, CURLUPART_SCHEME) == "http");
}

/// Formats a header. Control characters are removed, since a line break would start another header.
std::string headerLine(const std::string& name, const std::string& value)
{
    std::string line = value.empty() ? name + ";" : name + ": " + value;
    std::erase_if(line, [](unsigned char character) { return character < ' '; });
    return line;
}

} // namespace

struct Http::Request {
    Request(const Owner& owner, HttpRequest&& wanted, std::function<void(HttpResponse&&)>&& end, CURLM* transfers)
        : owner(owner.lifetime()), request(std::move(wanted)), end(std::move(end)), transfers(transfers)
    {
        curl_easy_setopt(transfer, CURLOPT_PRIVATE, this);
        curl_easy_setopt(transfer, CURLOPT_URL, request.address.c_str());
        curl_easy_setopt(transfer, CURLOPT_PROTOCOLS_STR, ALLOWED_PROTOCOLS);
        curl_easy_setopt(transfer, CURLOPT_REDIR_PROTOCOLS_STR, ALLOWED_PROTOCOLS);
        curl_easy_setopt(transfer, CURLOPT_FOLLOWLOCATION, isServerCall() ? 0L : 1L);
        curl_easy_setopt(transfer, CURLOPT_MAXREDIRS, static_cast<long>(MAX_REDIRECTS));
        curl_easy_setopt(transfer, CURLOPT_PROXY, "");
        curl_easy_setopt(transfer, CURLOPT_QUICK_EXIT, 1L); // the program's end does not wait for name resolution
        curl_easy_setopt(transfer, CURLOPT_BUFFERSIZE, 256L * 1024);
        curl_easy_setopt(transfer, CURLOPT_ACCEPT_ENCODING, "gzip");
        curl_easy_setopt(transfer, CURLOPT_HTTP_CONTENT_DECODING, request.keepsResponseCompressed ? 0L : 1L);
        curl_easy_setopt(transfer, CURLOPT_WRITEFUNCTION, &Request::takeBody);
        curl_easy_setopt(transfer, CURLOPT_WRITEDATA, this);
        curl_easy_setopt(transfer, CURLOPT_HEADERFUNCTION, &Request::takeHeader);
        curl_easy_setopt(transfer, CURLOPT_HEADERDATA, this);
        if (request.body) {
            curl_easy_setopt(transfer, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body->size()));
            curl_easy_setopt(transfer, CURLOPT_POSTFIELDS, request.body->data());
            // Without this header, curl would wait a second before it sends a long body.
            headers = curl_slist_append(headers, "Expect:");
        }
        for (const auto& [name, value] : request.headers)
            headers = curl_slist_append(headers, headerLine(name, value).c_str());
        curl_easy_setopt(transfer, CURLOPT_HTTPHEADER, headers);
        curl_multi_add_handle(transfers, transfer);
    }

    ~Request()
    {
        curl_multi_remove_handle(transfers, transfer);
        curl_easy_cleanup(transfer);
        curl_slist_free_all(headers);
    }

    static size_t takeBody(const char* bytes, size_t size, size_t count, Request* call)
    {
        const size_t length = size * count;
        if (call->pendingData.size() + length > MAX_RESPONSE_BYTES)
            return 0; // makes curl end the transfer with an error
        if (call->pendingData.empty() && !call->request.onData)
            call->pendingData.reserve(std::min(static_cast<size_t>(call->expected()), MAX_RESERVED_BYTES));
        call->pendingData.append(bytes, length);
        call->hasNewData = true;
        return length;
    }
    static size_t takeHeader(const char*, size_t size, size_t count, Request* call)
    {
        call->hasNewData = true;
        return size * count;
    }

    /// True for a server call, which has a body or headers and may contain the player's id. All others are downloads.
    bool isServerCall() const { return request.body || !request.headers.empty(); }

    /// Follows a redirect of a server call, if it is allowed. Returns false if there was none. (curl follows those of
    /// downloads by itself.)
    bool followRedirect()
    {
        const char* next = nullptr;
        curl_easy_getinfo(transfer, CURLINFO_REDIRECT_URL, &next);
        if (!next || !isAllowedRedirect(request.address, next) || ++redirects > MAX_REDIRECTS)
            return false;
        request.address = next;
        pendingData.clear();
        curl_multi_remove_handle(transfers, transfer);
        curl_easy_setopt(transfer, CURLOPT_URL, request.address.c_str());
        curl_multi_add_handle(transfers, transfer);
        return true;
    }

    /// Whether the request has to be given up, also if single bytes still arrive. The time for which the device sleeps
    /// counts, too, because a response from before that may be out of date.
    bool isTooSlow(int64_t now)
    {
        if (isServerCall())
            return now - begin >= CALL_TIMEOUT_MS;
        const int64_t count = received();
        if (count > 0 && now - lastSpeedCheck < SILENCE_TIMEOUT_MS)
            return false;
        const bool isSlow = count > 0 && count - receivedBefore < MIN_BYTES_PER_TIMEOUT;
        lastSpeedCheck = now;
        receivedBefore = count;
        return isSlow;
    }

    long status() const
    {
        long status = 0;
        curl_easy_getinfo(transfer, CURLINFO_RESPONSE_CODE, &status);
        return status;
    }
    // The size of the response in bytes, as it is transferred: so far, and in total (0 if unknown). A compressed
    // response counts with its compressed size.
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
        if (answer.error.empty() && answer.status >= FIRST_ERROR_STATUS)
            answer.error = "status " + std::to_string(answer.status);
        isFinished = true;
        curl_multi_remove_handle(transfers, transfer);
    }
    /// Ends the request as failed, without the response that may have arrived.
    void failWithoutResponse(std::string error)
    {
        finish(std::move(error));
        answer.status = 0;
        pendingData.clear();
        isLost = true;
    }

    bool isDone() const { return isDelivered || owner.hasEnded(); }

    Lifetime owner;
    HttpRequest request;
    std::function<void(HttpResponse&&)> end;
    CURLM* transfers;
    CURL* transfer = curl_easy_init();
    curl_slist* headers = nullptr;

    std::string pendingData; // received data that no callback has got yet
    int64_t reported = 0;
    int64_t receivedBefore = 0; // bytes at the last check of the speed
    HttpResponse answer;
    bool hasNewData = false;
    bool isFinished = false;
    bool isLost = false; // failed without a response
    bool isDelivered = false;
    int redirects = 0;
    const int64_t begin = Clock::current().now();
    int64_t lastSpeedCheck = begin;
    int64_t lastData = begin;
    RealTime::time_point lastDataRealTime = RealTime::now();
};

Http::Http(std::chrono::milliseconds patience) : _curlMultiHandle(createMultiHandle()), _heldClockTimeout(patience) {}

Http::~Http()
{
    _requests.clear();
    curl_multi_cleanup(_curlMultiHandle);
}

void Http::send(const Owner& owner, HttpRequest request, std::function<void(HttpResponse&&)> end)
{
    if (owner.lifetime().hasEnded())
        return;
    _requests.push_back(std::make_unique<Request>(owner, std::move(request), std::move(end), _curlMultiHandle));
    int running = 0;
    if (_isOnline)
        curl_multi_perform(_curlMultiHandle, &running); // sends the request immediately instead of in the next frame
}

void Http::update()
{
    std::erase_if(_requests, [](const auto& call) { return call->isDone(); });
    receiveResponses();
    endTimedOutRequests();
    if (Clock::current().isHeld() &&
        std::ranges::any_of(_requests, [&](const auto& call) { return mustWaitForResponse(*call); }))
        return;
    const size_t count = _requests.size(); // a callback may send further requests
    for (size_t i = 0; i < count; ++i)
        if (!isDelayed(*_requests[i]))
            deliverResponse(*_requests[i]);
    std::erase_if(_requests, [](const auto& call) { return call->isDone(); });
}

bool Http::isBusy() const
{
    return std::ranges::any_of(_requests, [&](const auto& call) {
        return !call->isDone() && (call->isFinished ? !isDelayed(*call) : mustWaitForResponse(*call));
    });
}

void Http::receiveResponses()
{
    int count = 0;
    if (_isOnline)
        curl_multi_perform(_curlMultiHandle, &count);
    while (const CURLMsg* message = curl_multi_info_read(_curlMultiHandle, &count)) {
        const CURLcode result = message->data.result;
        Request* call = nullptr;
        curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &call);
        if (result == CURLE_OK && call->followRedirect())
            continue;
        if (_losesResponses)
            call->failWithoutResponse("lost");
        else
            call->finish(result == CURLE_OK ? "" : curl_easy_strerror(result));
    }
}

void Http::endTimedOutRequests()
{
    const int64_t now = Clock::current().now();
    for (const auto& call : _requests) {
        if (call->isFinished && !isDelayed(*call))
            continue;
        if (!_isOnline) {
            call->failWithoutResponse("no network");
        } else if (call->isTooSlow(now)) {
            call->failWithoutResponse("too slow");
        } else if (!isDelayed(*call) && std::exchange(call->hasNewData, false)) {
            call->lastData = now;
            call->lastDataRealTime = RealTime::now();
        } else if (now - call->lastData >= SILENCE_TIMEOUT_MS) {
            call->failWithoutResponse("no answer");
        }
    }
}

bool Http::isDelayed(const Request& call) const
{
    return !call.isLost && Clock::current().now() - call.begin < _delay.count() &&
           call.request.address.find(_delayedAddressPart) != std::string::npos;
}

bool Http::mustWaitForResponse(const Request& call) const
{
    return !call.isFinished && RealTime::now() - call.lastDataRealTime < _heldClockTimeout;
}

void Http::deliverResponse(Request& call)
{
    const HttpRequest& request = call.request;
    if (const int64_t received = call.received(); request.onProgress && received != call.reported && !call.isDone()) {
        call.reported = received;
        request.onProgress(received, call.expected());
    }
    if (request.onData && !call.pendingData.empty() && call.status() < FIRST_ERROR_STATUS && !call.isDone())
        request.onData(std::exchange(call.pendingData, {}));
    if (!call.isFinished || call.isDone())
        return;
    call.isDelivered = true;
    call.answer.body = std::move(call.pendingData);
    call.end(std::move(call.answer));
}
