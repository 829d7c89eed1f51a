#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "codec/Value.h"
#include "net/HttpRequest.h"
#include "service/RepeatedRequests.h"
#include "service/ServerClock.h"
#include "time/Timer.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

class StorageManager;

/// Sends requests to the game server. If the game needs an answer, the request is sent immediately, either once
/// (`callAPI`) or again until there is an answer (`callAPIUntilAnswered`). Changes that the game only reports
/// (`postAPI`) wait in the call queue, which is stored on the device until the server has accepted them. So no change
/// is lost without a network, at a restart or when another player signs in.
///
/// Queued calls are sent in batches. Each call is stored together with the id of its batch. A batch that has to be sent
/// again, because the answer was lost or the game was killed, has the same id, so that the server doesn't count it
/// twice.
///
/// Each call contains the time at which it was made, by the server's clock, so that the server can treat it correctly
/// however late it arrives.
///
/// A player's id is not secret: other players can see it. So the server gives each player a secret, which is stored in
/// the player's record and sent with every request.
class ServiceCaller : public Owner, public Current<ServiceCaller> {
public:
    inline static Static<std::string> API_PATH;    // the server's address, without a slash at its end
    inline static Static<std::string> ROUTER_FILE; // if not empty, inserted between `API_PATH` and the endpoint
    static constexpr const char* BATCH_ENDPOINT = "processCalls";
    inline static Static<std::string> KEY;        // the key with which requests are signed
    inline static Static<std::string> SERVER_KEY; // if not empty, sent instead of a signature
    inline static Static<std::string> CIPHER_KEY;
    inline static Static<bool> USE_SIGNATURE{false};
    inline static Static<bool> USE_MESSAGE_ID{false};
    inline static Static<bool> USE_CIPHER{false};
    /// Converts large answers, such as a player's record with many friends, to a form that the game can process faster.
    /// Called on another thread, so that the game doesn't stutter.
    inline static Static<void (*)(const Value& answer)> CONVERT_ANSWER{nullptr};
    /// A batch is sent again after each failure, up to `RETRY_NO` + 1 times. Then `SERVICE_CALL_RETRY_FAILURE` is sent,
    /// and `LoadController` sends the queue later. -1 would retry forever.
    static constexpr int RETRY_NO = 1;
    /// Seconds before the first retry, the second retry and so on.
    inline static Static<std::vector<int>> RETRY_DELAYS{{0, 1, 1, 2, 3, 5, 10}};
    inline static Static<int> INTERNET_CONNECTION_TIMEOUT{15}; // seconds before each retry if `RETRY_NO` is -1
    /// The ids of players without an account contain this word.
    static constexpr std::string_view REGISTERED_GUEST_PREFIX = "GUEST";

    static constexpr size_t MAX_BATCH_CALLS = 500; // more calls are divided into several batches

    using OnAnswer = std::function<void(const Value& answer)>;
    using OnError = std::function<void()>;

    /// While `isDisabled` returns true, calls are only queued.
    ServiceCaller(StorageManager& storage, std::function<bool()> isDisabled, EventSender& dispatcher);

    /// Sets the player's current access token for the social network. The token is never stored: it is inserted into
    /// the calls that need it when they are sent.
    void setToken(const std::string& token) { _socialNetworkToken = token; }
    const std::string& token() const { return _socialNetworkToken; }

    /// Sends a request immediately, even if calls are queued. `onError` is called if there is no answer, if it is no
    /// JSON, empty, 0 or false, or contains an `error`, or if another player signs in before it arrives.
    void callAPI(const Owner& owner, const std::string& endpoint, const Value& params = {}, OnAnswer onAnswer = {},
                 OnError onError = {});
    /// Sends a request again and again until the server answers. `onAnswer` gets `false` if the server refuses, and is
    /// not called if another player signs in before.
    void callAPIUntilAnswered(const Owner& owner, const std::string& endpoint, const Value& params, OnAnswer onAnswer)
    {
        _repeatedRequests.addRequest(owner, endpoint, params, std::move(onAnswer));
    }

    struct Answer {
        Value value;    // empty if there is no answer or it can't be read
        int status = 0; // the HTTP status, or 0 if there is no answer

        bool isSuccess() const { return value && !value["error"]; }
        /// The server has rejected the request and would do so again.
        bool isRefused() const { return status == 400 && value["error"]; }
        /// The server has either done what was asked or refused it, so the request need not be sent again.
        bool isHandledByServer() const { return isRefused() || (!value.isNone() && !value["error"]); }
        /// The server doesn't know the player, or the player's secret is wrong.
        bool isOfUnknownPlayer() const { return (status == 403 || status == 404) && value["error"]; }
        /// The request was too large for the server or for a proxy on the way.
        bool isTooLarge() const { return status == 413; }
    };
    /// Sends a request for any player, not only the active one. `onEnd` is also called after an error.
    void callAPIForPlayer(const Owner& owner, const std::string& userId, const std::string& endpoint,
                          const Value& params, std::function<void(const Answer&)> onEnd);

    /// The player's secret, or "" if there is none.
    std::string secretOf(const std::string& userId) const;

    /// Adds a call to the queue and sends the queue. With `postponeCall`, the call waits until the queue is sent for
    /// another reason.
    void postAPI(const std::string& endpoint, const Value& params = {}, bool postponeCall = false);
    /// Adds a call whose answer is needed, even if the call waits in the queue for a long time.
    void postAPI(const Owner& owner, const std::string& endpoint, const Value& params, OnAnswer onAnswer);
    /// Completes the current batch. Later calls belong to the next one.
    void closeBatch() { _openBatchCapacity = 0; }
    /// Sends the queued calls, unless a batch is already being sent.
    void executePostCalls();
    /// Sends all calls of the active player now, even if a retry was planned for later. `onAnswer` is called when the
    /// queue is empty. Use this before a request whose answer depends on those calls.
    void executePostsFromDisk(const Owner& owner, OnAnswer onAnswer, OnError onError = {});
    bool hasCallsInQueue() const { return _queue.size() > 0; }
    /// A number that rises with each request, each queued call and each answer. If it has changed since the player's
    /// record was requested, the received record may be out of date.
    int serverActivityCount() const { return _serverActivityCount; }
    /// Whether another owner is waiting for an answer. The server may already have changed the player's record for that
    /// request, while the game has not.
    bool hasRequestsOfOtherOwners(const Owner& owner) const;

    /// Stops or continues sending queued calls. They have to wait while the player signs in.
    void setQueuePaused(bool isHeld);
    /// Moves all queued calls of one player to the queue of another, for example when a guest signs in.
    void moveCalls(const std::string& from, const std::string& to);
    /// Deletes the player's queued calls. For when the server learns of these changes in another way.
    void deleteCalls(const std::string& user);
    /// Deletes the player's calls and record from the device, except for the secret, without which the server wouldn't
    /// accept his requests.
    void deletePlayerData(const std::string& user);

    /// Sends a request to any server, without the player's id and signature.
    void call(const Owner& owner, HttpRequest request, std::function<void(const std::string& body)> onComplete = {},
              OnError onError = {});

private:
    enum class State { IDLE, IN_FLIGHT, WAITING_FOR_RETRY, FAILED };
    struct OpenRequest {
        Lifetime owner;
        std::string player; // the active player who sent the request; "" if it was sent for another player
        std::function<void(const Answer&)> onEnd;
    };
    /// The callbacks of a caller who waits until the server has accepted one or all queued calls.
    struct CallsAcceptedCallback {
        Lifetime owner;
        OnAnswer onAnswer;
        OnError onError;
        Value call = {}; // the call whose answer is needed; empty if the caller waits for the whole queue
        /// Only for callers who wait for the whole queue: a batch has been sent since they began to wait, so its
        /// failure concerns them.
        bool wasBatchSent = false;

        bool waitsForQueue() const { return call.isNone(); }
        void succeed(const Value& answer) const;
        void fail() const;
    };

    StorageManager& _storage;
    std::function<bool()> _isDisabled;
    EventSender& _dispatcher;
    ServerClock _clock{_dispatcher};
    std::string _socialNetworkToken;

    std::string _queueUser; // the player to whom `_queue` belongs
    Value _queue = Value::list();
    State _state = State::IDLE;
    bool _isPaused = false;
    Value _queueOfSentCalls;       // the queue that contains `_sentCalls`; `_queue` can be another player's by now
    std::vector<Value> _sentCalls; // removed from their queue when the server has accepted them
    std::string _openBatchId;      // the id of the batch to which new calls belong
    size_t _openBatchCapacity = 0; // how many more calls can be added to that batch
    int _failedBatchCount = 0;     // how many batches have failed since the last success
    int _serverActivityCount = 0;
    std::map<int, OpenRequest> _openRequests; // by the value of `_lastRequestNumber` when they were sent
    int _lastRequestNumber = 0;
    Timer _retryTimer;
    std::vector<CallsAcceptedCallback> _callsAcceptedCallbacks;
    RepeatedRequests _repeatedRequests{*this, _dispatcher};

    HttpRequest makeRequest(const std::string& userId, const std::string& endpoint, const std::string& json,
                            const std::string& messageId) const;
    void send(const Owner& owner, HttpRequest request, std::function<void(const Answer&)> onEnd);
    void storeSecret(const std::string& userId, const Value& answer);
    void updateServerTime(const std::string& userId, const Value& answer, int64_t asked);
    void compressLastBatch();
    void decompressFirstBatch() const;
    void storeClockReadings(const Value& call) const;
    static void writeCallAge(const Value& call);

    void onPlayerActivated();
    void switchToActivePlayersQueue();
    bool canSendBatch() const;
    void sendNextBatch();
    void sendBatch();
    std::string selectBatchAndGetId();
    std::string writeBatch() const;
    bool isInSentBatch(const Value& call) const;
    void onBatchEnd(const Answer& answer);
    void onBatchSuccess(const Value& answer);
    void onBatchRefused();
    void onBatchFailure(const Answer& answer);
    std::vector<CallsAcceptedCallback>
    takeCallsAcceptedCallbacks(const std::function<bool(const CallsAcceptedCallback&)>& which);
};
