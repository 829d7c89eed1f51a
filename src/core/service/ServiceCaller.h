#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "codec/Value.h"
#include "net/HttpRequest.h"
#include "service/OpenQuestions.h"
#include "service/ServerClock.h"
#include "time/Timer.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

class StorageManager;

/// Talks to the game server. What the game waits for is asked at once: until there is an answer (`askUntilAnswered`),
/// or once (`callAPI`). What it only reports (`postAPI`) stands in a queue on the device until the server has taken it,
/// so that nothing is lost without a network, at a restart or by a change of player.
///
/// What waits goes out as one batch, a long queue as several. Each call is stored with the id of its batch from the
/// first: when it is sent again, since the answer was lost, the game was killed or the device is full, the server
/// counts it only once.
///
/// Each call tells the moment at which it was made, by the server's clock: it counts then, however late it arrives.
///
/// Others may know a player's id. So the server gives each player a secret, which is kept in the player's record and
/// goes with every request.
class ServiceCaller : public Owner, public Current<ServiceCaller> {
public:
    inline static Static<std::string> API_PATH; // without a slash at its end
    inline static Static<std::string> ROUTER_FILE;
    static constexpr const char* BATCH_ENDPOINT = "processCalls";
    inline static Static<std::string> KEY;        // signs the requests
    inline static Static<std::string> SERVER_KEY; // sent as the signature, when there is one
    inline static Static<std::string> CIPHER_KEY;
    inline static Static<bool> USE_SIGNATURE{false};
    inline static Static<bool> USE_MESSAGE_ID{false};
    inline static Static<bool> USE_CIPHER{false};
    /// Who has played for long, with many friends, hears much at once. It is read on another thread, where this puts it
    /// into a form that the game takes quickly.
    inline static Static<void (*)(const Value& answer)> SHORTEN{nullptr};
    /// After so many failures and one more, the failure is told. -1: never, it is tried for ever.
    static constexpr int RETRY_NO = 1;
    inline static Static<std::vector<int>> RETRY_DELAYS{{0, 1, 1, 2, 3, 5, 10}}; // seconds
    inline static Static<int> INTERNET_CONNECTION_TIMEOUT{15};                   // seconds between endless retries
    /// The ids of players who have no account yet hold this word.
    static constexpr std::string_view REGISTERED_GUEST_PREFIX = "GUEST";

    static constexpr size_t LONGEST_BATCH = 500; // calls

    using OnAnswer = std::function<void(const Value& answer)>;
    using OnError = std::function<void()>;

    /// While the test says so, the queue only grows.
    ServiceCaller(StorageManager& storage, std::function<bool()> isDisabled, EventSender& dispatcher);

    /// The player's present token of the social network. It stands in no file: calls that need it get it when they go.
    void setToken(const std::string& token) { _token = token; }

    /// Asks at once, whatever the state of the queue. An answer that is no JSON, or none, false, 0 or "", is an error,
    /// and so is one that tells of an `error`, or would come when somebody else plays.
    void callAPI(const Owner& owner, const std::string& endpoint, const Value& params = {}, OnAnswer onAnswer = {},
                 OnError onError = {});
    /// Hears what the server says, `false` for no, unless another player begins before.
    void askUntilAnswered(const Owner& owner, const std::string& endpoint, const Value& params, OnAnswer onAnswer)
    {
        _openQuestions.ask(owner, endpoint, params, std::move(onAnswer));
    }

    struct Answer {
        Value value;    // none when the server said nothing that can be read
        int status = 0; // 0 when it said nothing at all

        bool isGood() const { return value && !value["error"]; }
        /// The server has understood and will never do it: asking again would be in vain.
        bool isRefused() const { return status == 400 && value["error"]; }
        /// Yes or no.
        bool isFinal() const { return isRefused() || (!value.isNone() && !value["error"]); }
        /// From somebody whom the server does not know.
        bool isOfStranger() const { return (status == 403 || status == 404) && value["error"]; }
        /// For the server, or for something on the way there.
        bool isTooLarge() const { return status == 413; }
    };
    /// Asks in the name of any player, and hears all that there is to hear.
    void ask(const Owner& owner, const std::string& userId, const std::string& endpoint, const Value& params,
             std::function<void(const Answer&)> onEnd);

    /// "" without one.
    std::string secretOf(const std::string& userId) const;

    /// Reports a change; with `postponeCall` it goes out with the next batch.
    void postAPI(const std::string& endpoint, const Value& params = {}, bool postponeCall = false);
    /// Reports a change whose answer somebody waits for, however long the call does.
    void postAPI(const Owner& owner, const std::string& endpoint, const Value& params, OnAnswer onAnswer);
    /// What is reported from now on belongs to the next batch.
    void closeBatch() { _room = 0; }
    /// Sends what waits, unless that is under way.
    void executePostCalls();
    /// Begins anew with all that the active player has to report, before the server is asked what depends on it;
    /// answers when it has arrived.
    void executePostsFromDisk(const Owner& owner, OnAnswer onAnswer, OnError onError = {});
    bool hasCallsInQueue() const { return _queue.size() > 0; }
    /// How much the server was told and asked so far, and has answered. What it said of the player before is out of
    /// date.
    int requests() const { return _requests; }
    /// Somebody else waits for an answer. The server may have counted already what the game takes from it.
    bool isAskedBesides(const Owner& owner) const;

    /// While somebody's account changes, calls only wait.
    void hold(bool isHeld);
    /// Makes what one player has reported the calls of another.
    void moveCalls(const std::string& from, const std::string& to);
    /// The server hears in another way what this player has to report.
    void forgetCalls(const std::string& user);
    /// Of all that the device has of him, only that stays by which the server knows him.
    void forgetPlayer(const std::string& user);

    /// Any request, to any server.
    void call(const Owner& owner, HttpRequest request, std::function<void(const std::string& body)> onComplete = {},
              OnError onError = {});

private:
    enum class State { IDLE, IN_FLIGHT, WAITING, FAILED };
    /// Not answered yet.
    struct Question {
        Lifetime owner;
        std::string player; // who asked for himself; "" in the name of another
        std::function<void(const Answer&)> onEnd;
    };
    /// Whoever waits for calls to arrive.
    struct Waiting {
        Lifetime owner;
        OnAnswer onAnswer;
        OnError onError;
        Value call = {};      // whose answer he waits for, however long that takes; none: all that there are
        bool isTried = false; // a batch went out since he waits for all

        bool isForAll() const { return call.isNone(); }
        void answer(const Value& answer) const;
        void fail() const;
    };

    StorageManager& _storage;
    std::function<bool()> _isDisabled;
    EventSender& _dispatcher;
    ServerClock _clock{_dispatcher};
    std::string _token;

    std::string _queueUser; // in whose record the queue is stored
    Value _queue = Value::list();
    State _state = State::IDLE;
    bool _isHeld = false;
    Value _sentFrom;          // the queue from which the batch in flight was made
    std::vector<Value> _sent; // its calls
    std::string _openBatch;   // of what is reported now
    size_t _room = 0;         // calls that it still takes
    int _failures = 0;        // since the last success
    int _requests = 0;
    std::map<int, Question> _questions; // by their numbers
    int _lastQuestion = 0;
    Timer _retry;
    std::vector<Waiting> _waiting;
    OpenQuestions _openQuestions{*this, _dispatcher};

    HttpRequest makeRequest(const std::string& userId, const std::string& endpoint, const std::string& json,
                            const std::string& messageId) const;
    void send(const Owner& owner, HttpRequest request, std::function<void(const Answer&)> onEnd);
    void keepSecret(const std::string& userId, const Value& answer);
    void keepTime(const std::string& userId, const Value& answer, int64_t asked);
    void packLast();
    void openFirst() const;
    void noteGuess(const Value& call) const;
    static void writeTime(const Value& call);

    void onPlayer();
    void takeActiveQueue();
    bool canSend() const;
    void sendNext();
    void sendBatch();
    std::string chooseCalls();
    std::string writeBatch() const;
    bool wasSent(const Value& call) const;
    void onBatchEnd(const Answer& answer);
    void onBatchSuccess(const Value& answer);
    void onBatchRefused();
    void onBatchFailure(const Answer& answer);
    std::vector<Waiting> takeThose(const std::function<bool(const Waiting&)>& which);
};
