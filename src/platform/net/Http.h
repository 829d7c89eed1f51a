#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "net/HttpAnswer.h"
#include "net/HttpRequest.h"

#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <vector>

/// Asks servers, several at once, without a thread of its own:
///
///     Http::current().send(*this, HttpRequest::get(address), [this](HttpAnswer&& answer) { … });
///
/// Each request has one outcome, in a later turn of the main loop. It fails when for 30 seconds nothing arrives, or too
/// little of a download; a call of the game, which has a body or headers, when it takes more than 90 seconds in all.
/// Only http and https addresses are asked, also when a server sends us on to another one. Calls stay at their host.
///
/// With a held clock, answers wait for each other and arrive in the order of their requests, so that a game played
/// by a test comes out the same each time.
class Http : public Current<Http> {
public:
    static constexpr int64_t LONGEST_CALL = 90'000; // milliseconds of the game's clock

    /// A request on which nothing arrives for the time of `patience` no longer holds a held clock back. That is real
    /// time: a server on a busy machine may well need some seconds.
    explicit Http(std::chrono::milliseconds patience = std::chrono::minutes(1));
    ~Http();

    /// `end` is not called once the owner has ended; the request is given up then.
    void send(const Owner& owner, HttpRequest request, std::function<void(HttpAnswer&&)> end);

    /// Moves all requests on and hands over what has arrived; called once in each turn of the main loop.
    void update();
    /// Whether an answer is still to come, or to be handed over.
    bool isBusy() const;

    /// Without a network every request fails. For a test or a debug command.
    void setOnline(bool isOnline) { _isOnline = isOnline; }
    /// Requests arrive, and the answers are lost on their way.
    void setDeaf(bool isDeaf) { _isDeaf = isDeaf; }
    /// Requests arrive, and so do the answers, but not earlier than this after their request: all, or those whose
    /// address holds this text.
    void setDelay(std::chrono::milliseconds delay, std::string part = "")
    {
        _delay = delay;
        _delayed = std::move(part);
    }

private:
    struct Call;

    void* const _transfers;
    const std::chrono::milliseconds _patience;
    std::vector<std::unique_ptr<Call>> _calls;
    bool _isOnline = true;
    bool _isDeaf = false;
    std::chrono::milliseconds _delay{0};
    std::string _delayed; // is in their addresses

    void receive();
    void endSlowOnes();
    bool isAnswering(const Call& call) const;
    bool isOnItsWay(const Call& call) const;
    static void handOver(Call& call);
};
