#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "net/HttpRequest.h"
#include "net/HttpResponse.h"

#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <vector>

/// Sends HTTP requests, several at the same time, on the main thread:
///
///     Http::current().send(*this, HttpRequest::get(address), [this](HttpResponse&& response) { … });
/// The callback of each request is called once, in a later frame. A request fails if nothing arrives for 30 seconds,
/// and a download also if it is very slow. A server call (a request with a body or headers) also fails if it takes more
/// than 90 seconds. Only http and https are allowed, also for redirects. Server calls only follow redirects to the same
/// host. In tests (`Clock::isHeld`), responses arrive in the order of their requests, so that tests are repeatable.
class Http : public Current<Http> {
public:
    /// Server calls that take longer fail; downloads don't.
    static constexpr int64_t CALL_TIMEOUT_MS = 90'000;

    /// In tests (`Clock::isHeld`), the game waits for responses. `patience` is the real time without data after which
    /// it no longer waits for a request.
    explicit Http(std::chrono::milliseconds patience = std::chrono::minutes(1));
    ~Http();

    /// `end` gets the response. If the owner is destroyed before, the request is cancelled.
    void send(const Owner& owner, HttpRequest request, std::function<void(HttpResponse&&)> end);

    /// Continues all requests and passes on the responses. The main loop calls it once in each frame.
    void update();
    /// Returns true while a response is pending.
    bool isBusy() const;

    // ---- simulated networks, for tests and debug commands
    void setOnline(bool isOnline) { _isOnline = isOnline; }
    /// Requests reach the server, but their responses are lost.
    void simulateLostResponses(bool isDeaf) { _losesResponses = isDeaf; }
    /// Delays the responses of all requests whose address contains `part`.
    void setResponseDelay(std::chrono::milliseconds delay, std::string part = "")
    {
        _delay = delay;
        _delayedAddressPart = std::move(part);
    }

private:
    struct Request;

    void* const _curlMultiHandle;
    const std::chrono::milliseconds _heldClockTimeout;
    std::vector<std::unique_ptr<Request>> _requests;
    bool _isOnline = true;
    bool _losesResponses = false;
    std::chrono::milliseconds _delay{0};
    std::string _delayedAddressPart; // only requests whose address contains this text are delayed

    void receiveResponses();
    void endTimedOutRequests();
    bool mustWaitForResponse(const Request& call) const;
    bool isDelayed(const Request& call) const;
    static void deliverResponse(Request& call);
};
