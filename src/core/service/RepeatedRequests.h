#pragma once

#include "base/Owner.h"
#include "codec/Value.h"
#include "time/RetryDelay.h"
#include "time/Timer.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

class ServiceCaller;

/// Sends requests again until the server answers them, with longer and longer delays between the tries. When a new
/// request is added or the network has changed, all are tried immediately.
class RepeatedRequests : public Owner {
public:
    using OnAnswer = std::function<void(const Value& answer)>;

    RepeatedRequests(ServiceCaller& caller, EventSender& dispatcher);

    /// Adds a request. It replaces an equal one of the same owner.
    void addRequest(const Owner& owner, const std::string& endpoint, const Value& params, OnAnswer onAnswer);
    /// Drops all open requests when another player signs in: the new player's record contains the answers.
    void clear() { _requests.clear(); }

private:
    /// A request that the server has not answered yet. It owns its callback, so deleting it cancels the request.
    struct Request : Owner {
        Lifetime requester;
        std::string endpoint;
        Value params;
        OnAnswer onAnswer;
        bool isAwaitingAnswer = false;

        bool isSameAs(const Request& other) const;
    };

    ServiceCaller& _serviceCaller;
    std::vector<std::unique_ptr<Request>> _requests;
    Timer _retryTimer;
    RetryDelay _retryDelay;

    void retryNow();
    void sendAfterQueuedCalls();
    void sendAll();
    void send(Request& question);
};
