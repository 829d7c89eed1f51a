/*
 * Holds requests until the server has handled them. Adding one or a change of the network status
 * begins a round immediately, and a failed try begins one after a delay. Each round first lets the
 * call queue run and then sends what is not already awaiting an answer. A handled request leaves
 * the list before its callback is called.
 */
#include "service/RepeatedRequests.h"

#include "codec/Json.h"
#include "events/ScreenEvent.h"
#include "managers/StorageManager.h"
#include "service/ServiceCaller.h"

#include <algorithm>

bool RepeatedRequests::Request::isSameAs(const Request& other) const
{
    // The parameters are compared as JSON text, so records that were built separately but have the
    // same content count as equal.
    return requester == other.requester && endpoint == other.endpoint &&
           Json::write(params) == Json::write(other.params);
}

RepeatedRequests::RepeatedRequests(ServiceCaller& caller, EventSender& dispatcher) : _serviceCaller(caller)
{
    listen(dispatcher, ScreenEvent::NETWORK_STATUS_CHANGED, &RepeatedRequests::retryNow);
}

void RepeatedRequests::addRequest(const Owner& owner, const std::string& endpoint, const Value& params,
                                  OnAnswer onAnswer)
{
    auto question = std::make_unique<Request>();
    question->requester = owner.lifetime();
    question->endpoint = endpoint;
    question->params = params;
    question->onAnswer = std::move(onAnswer);
    std::erase_if(_requests, [&question](const auto& open) { return open->isSameAs(*question); });
    _requests.push_back(std::move(question));
    retryNow();
}

void RepeatedRequests::retryNow()
{
    _retryDelay.reset();
    sendAfterQueuedCalls();
}

/// Sends the queued calls first, since the server's answers may depend on them.
void RepeatedRequests::sendAfterQueuedCalls()
{
    // This round replaces the scheduled one. With the timer stopped, a failure in this round can
    // schedule the next try with the current delay.
    _retryTimer.stop();
    std::erase_if(_requests, [](const auto& open) { return open->requester.hasEnded(); });
    // Both callbacks lead to `sendAll`, so a failing queue does not hold the requests back.
    if (!_requests.empty())
        _serviceCaller.executePostsFromDisk(
            *this, [this](const Value&) { sendAll(); }, [this] { sendAll(); });
}

void RepeatedRequests::sendAll()
{
    for (const auto& question : _requests)
        if (!question->isAwaitingAnswer)
            send(*question);
}

void RepeatedRequests::send(Request& question)
{
    question.isAwaitingAnswer = true;
    const auto onEnd = [this, &question](const ServiceCaller::Answer& answer) {
        question.isAwaitingAnswer = false;
        if (!answer.isHandledByServer()) {
            if (!_retryTimer.isRunning())
                _retryTimer = timer(_retryDelay.next(), &RepeatedRequests::sendAfterQueuedCalls);
            return;
        }
        const auto own =
            std::ranges::find_if(_requests, [&question](const auto& open) { return open.get() == &question; });
        const std::unique_ptr<Request> ended = std::move(*own);
        _requests.erase(own);
        // A refusal also ends the request; its callback then gets `false` instead of a value.
        if (!ended->requester.hasEnded())
            ended->onAnswer(answer.isRefused() ? Value(false) : answer.value);
    };
    // The request itself is the owner of the call, so `onEnd` must not outlive it: it holds a
    // reference to the request. The active user is read anew at each try.
    _serviceCaller.callAPIForPlayer(question, StorageManager::current().activeUser(), question.endpoint,
                                    question.params, onEnd);
}
