#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "codec/Value.h"
#include "net/HttpRequest.h"
#include "time/Timer.h"

#include <functional>
#include <string>
#include <vector>

class StorageManager;

/// Talks to the game server. What the game waits for is asked at once (`callAPI`). What it only reports (`postAPI`)
/// stands in a queue on the device until the server has taken it, so that nothing is lost without a network, at a
/// restart or by a change of player; all that waits goes out as one batch.
class ServiceCaller : public Owner, public Current<ServiceCaller> {
public:
    inline static Static<std::string> API_PATH; // without a slash at its end
    inline static Static<std::string> ROUTER_FILE;
    inline static Static<std::string> BATCH_ENDPOINT{"processCalls"};
    inline static Static<std::string> KEY;        // signs the requests
    inline static Static<std::string> SERVER_KEY; // sent as the signature, when there is one
    inline static Static<std::string> CIPHER_KEY;
    inline static Static<bool> USE_SIGNATURE{false};
    inline static Static<bool> USE_MESSAGE_ID{false};
    inline static Static<bool> USE_CIPHER{false};
    /// After so many failures and one more, the failure is told. -1: never, it is tried for ever.
    inline static Static<int> RETRY_NO{1};
    inline static Static<std::vector<int>> RETRY_DELAYS{{0, 1, 1, 2, 3, 5, 10}}; // seconds
    inline static Static<int> INTERNET_CONNECTION_TIMEOUT{15};                   // seconds between endless retries
    /// The ids of players who have no account yet hold this word: whoever signs in takes their calls over.
    inline static Static<std::string> REGISTERED_GUEST_PREFIX{"GUEST"};

    using OnAnswer = std::function<void(const Value& answer)>;
    using OnError = std::function<void()>;

    /// While the test says so, the queue only grows.
    ServiceCaller(StorageManager& storage, std::function<bool()> isDisabled, EventSender& dispatcher);

    /// Whose requests these are.
    void setUserId(const std::string& userId) { _userId = userId; }
    /// The player's present token of the social network. It stands in no file: calls that need it get it when they go.
    void setToken(const std::string& token) { _token = token; }

    /// Asks at once, whatever the state of the queue. An answer that is no JSON, or none, false, 0 or "", is an error.
    void callAPI(const Owner& owner, const std::string& endpoint, const Value& params = {}, OnAnswer onAnswer = {},
                 OnError onError = {});

    /// Reports a change; with `postponeCall` it goes out with the next batch.
    void postAPI(const std::string& endpoint, const Value& params = {}, bool postponeCall = false);
    /// Sends what waits. `onAnswer` comes at once, with none, when there is nothing to do now.
    void executePostCalls(OnAnswer onAnswer = {}, OnError onError = {});
    /// Begins anew with what is stored for the active player; before each first call of a session.
    void executePostsFromDisk(OnAnswer onAnswer, OnError onError = {});
    bool hasCallsInQueue() const { return _queue.size() > 0; }

    /// Any request, to any server.
    void call(const Owner& owner, HttpRequest request, std::function<void(const std::string& body)> onComplete = {},
              OnError onError = {});

private:
    enum class State { IDLE, IN_FLIGHT, WAITING, FAILED };
    struct Callbacks {
        OnAnswer onAnswer;
        OnError onError;
        void answer(const Value& answer) const;
        void fail() const;
    };

    StorageManager& _storage;
    std::function<bool()> _isDisabled;
    EventSender& _dispatcher;
    std::string _userId;
    std::string _token;

    std::string _queueUser; // in whose record the queue is stored
    Value _queue = Value::list();
    State _state = State::IDLE;
    Value _sentFrom;          // the queue from which the batch in flight was made
    std::vector<Value> _sent; // its calls
    int _failures = 0;        // since the last success
    Timer _retry;
    std::vector<Callbacks> _reloads; // wait for the batch in flight

    HttpRequest makeRequest(const std::string& endpoint, const std::string& json) const;
    static Value readAnswer(const std::string& body, bool isEncrypted);

    void takeActiveQueue();
    void store();
    void sendBatch(const Callbacks& callbacks);
    Value makeBatch() const;
    void onBatchSuccess(const Callbacks& callbacks, const Value& answer);
    void onBatchFailure(const Callbacks& callbacks);
    bool reloadInstead();
    void reload(const Callbacks& callbacks);
};
