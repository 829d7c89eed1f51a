#include "service/ServiceCaller.h"

#include "codec/Hash.h"
#include "codec/Json.h"
#include "codec/XorCipher.h"
#include "events/ServiceErrorEvent.h"
#include "managers/StorageManager.h"
#include "net/Http.h"
#include "utils/StringUtil.h"

#include <algorithm>

namespace {

constexpr const char* QUEUE = "callsQueue";
constexpr size_t MESSAGE_ID_LENGTH = 8;

/// Takes these very calls out of a queue; others that say the same stay.
void removeCalls(const Value& queue, const std::vector<Value>& calls)
{
    for (size_t i = queue.size(); i-- > 0;)
        if (std::ranges::find(calls, queue[i]) != calls.end())
            queue.remove(i);
}

std::string textOrNull(const std::string& text)
{
    return text.empty() ? "null" : text;
}

} // namespace

void ServiceCaller::Callbacks::answer(const Value& answer) const
{
    if (onAnswer)
        onAnswer(answer);
}

void ServiceCaller::Callbacks::fail() const
{
    if (onError)
        onError();
}

ServiceCaller::ServiceCaller(StorageManager& storage, std::function<bool()> isDisabled, EventSender& dispatcher)
    : _storage(storage), _isDisabled(std::move(isDisabled)), _dispatcher(dispatcher)
{
}

void ServiceCaller::callAPI(const Owner& owner, const std::string& endpoint, const Value& params, OnAnswer onAnswer,
                            OnError onError)
{
    const Callbacks callbacks{std::move(onAnswer), std::move(onError)};
    const std::string json = params.isNone() ? "{}" : Json::write(params);
    call(
        owner, makeRequest(endpoint, json),
        [callbacks, isEncrypted = *USE_CIPHER](const std::string& body) {
            const Value answer = readAnswer(body, isEncrypted);
            if (answer)
                callbacks.answer(answer);
            else
                callbacks.fail();
        },
        [callbacks] { callbacks.fail(); });
}

void ServiceCaller::call(const Owner& owner, HttpRequest request, std::function<void(const std::string&)> onComplete,
                         OnError onError)
{
    if (request.address.empty())
        return;
    Http::current().send(owner, std::move(request), [onComplete, onError](HttpAnswer&& answer) {
        if (answer.isGood() && onComplete)
            onComplete(answer.body);
        else if (!answer.isGood() && onError)
            onError();
    });
}

HttpRequest ServiceCaller::makeRequest(const std::string& endpoint, const std::string& json) const
{
    const std::string router = ROUTER_FILE->empty() ? "" : *ROUTER_FILE + "/";
    HttpRequest request = HttpRequest::form(*API_PATH + "/" + router + endpoint,
                                            {{"data", USE_CIPHER ? XorCipher(CIPHER_KEY).encrypt(json) : json}});
    const std::string messageId = USE_MESSAGE_ID ? StringUtil::getRandomString(MESSAGE_ID_LENGTH) : "";
    std::string signature;
    if (!SERVER_KEY->empty())
        signature = SERVER_KEY;
    else if (USE_SIGNATURE)
        signature = Hash::hex(Hash::hmacSha256(*KEY, textOrNull(_userId) + json + textOrNull(messageId)));
    request.headers.insert(request.headers.end(),
                           {{"USERID", _userId}, {"SIGNATURE", signature}, {"MESSAGEID", messageId}});
    return request;
}

/// None for whatever counts as a failure.
Value ServiceCaller::readAnswer(const std::string& body, bool isEncrypted)
{
    const auto text = isEncrypted ? XorCipher(CIPHER_KEY).decrypt(body) : std::optional(body);
    return text ? Json::read(*text).value_or(Value()) : Value();
}

void ServiceCaller::postAPI(const std::string& endpoint, const Value& params, bool postponeCall)
{
    takeActiveQueue();
    const Value kept = params.copy();
    if (kept.has("token"))
        kept.set("token", {});
    _queue.add(Value::record(
        {{"endpoint", endpoint}, {"params", kept}, {"isEncrypted", *USE_CIPHER}, {"pendingAnswer", false}}));
    store();
    if (!postponeCall)
        executePostCalls();
}

/// The queue belongs to the player in whose record it is stored. Only the calls of somebody without an account move on
/// to the account that takes over.
void ServiceCaller::takeActiveQueue()
{
    const std::string user = _storage.activeUser();
    if (user == _queueUser)
        return;
    const Value record = _storage.getUserData();
    if (!record[QUEUE].isList())
        record.set(QUEUE, Value::list());
    const Value queue = record[QUEUE];
    const bool isGuest = _queueUser == *StorageManager::UNIDENTIFIED_ACCOUNT ||
                         _queueUser.find(*REGISTERED_GUEST_PREFIX) != std::string::npos;
    if (isGuest && _queue.size() > 0) {
        for (const Value& call : _queue.items())
            queue.add(call);
        _queue.clear();
        _storage.flushData();
    }
    _queue = queue;
    _queueUser = user;
}

void ServiceCaller::store()
{
    _storage.getUserData(_queueUser).set(QUEUE, _queue);
    _storage.flushData();
}

void ServiceCaller::executePostCalls(OnAnswer onAnswer, OnError onError)
{
    takeActiveQueue();
    const Callbacks callbacks{std::move(onAnswer), std::move(onError)};
    if (_queue.size() == 0 || _state != State::IDLE || _isDisabled())
        return callbacks.answer({});
    _failures = 0;
    sendBatch(callbacks);
}

void ServiceCaller::sendBatch(const Callbacks& callbacks)
{
    if (_queue.size() == 0) {
        _state = State::IDLE;
        return;
    }
    _state = State::IN_FLIGHT;
    _sentFrom = _queue;
    _sent.assign(_queue.items().begin(), _queue.items().end());
    callAPI(
        *this, BATCH_ENDPOINT, makeBatch(),
        [this, callbacks](const Value& answer) { onBatchSuccess(callbacks, answer); },
        [this, callbacks] { onBatchFailure(callbacks); });
}

/// The calls as they are stored, but for the token, which is put in here.
Value ServiceCaller::makeBatch() const
{
    Value batch = Value::list();
    for (const Value& stored : _queue.items()) {
        const Value call = stored.copy();
        if (call["params"].has("token"))
            call["params"].set("token", _token);
        batch.add(call);
    }
    return batch;
}

void ServiceCaller::onBatchSuccess(const Callbacks& callbacks, const Value& answer)
{
    _dispatcher.send(ServiceErrorEvent::SERVICE_CALL_RETRY_FAILURE, {.pType = "close"});
    _failures = 0;
    removeCalls(_sentFrom, _sent);
    removeCalls(_queue, _sent); // where a guest's calls may have moved meanwhile
    _sent.clear();
    _storage.flushData();
    _state = State::IDLE;
    if (!reloadInstead())
        executePostCalls();
    callbacks.answer(answer);
}

void ServiceCaller::onBatchFailure(const Callbacks& callbacks)
{
    _sent.clear();
    const int failures = _failures++;
    if (reloadInstead())
        return callbacks.fail();
    if (RETRY_NO == -1 || failures <= RETRY_NO) {
        _state = State::WAITING;
        const size_t last = RETRY_DELAYS->size() - 1;
        const int delay =
            RETRY_NO == -1 ? INTERNET_CONNECTION_TIMEOUT : RETRY_DELAYS->at(std::min(size_t(failures), last));
        _retry = timer(std::chrono::seconds(delay), [this] { sendBatch({}); });
    } else {
        _state = State::FAILED;
        _dispatcher.send(ServiceErrorEvent::SERVICE_CALL_RETRY_FAILURE,
                         {.pType = "smartError", .lKey = "alert_serverError_service", .callBack = [this] {
                              if (_state == State::FAILED)
                                  sendBatch({});
                          }});
    }
    callbacks.fail();
}

void ServiceCaller::executePostsFromDisk(OnAnswer onAnswer, OnError onError)
{
    const Callbacks callbacks{std::move(onAnswer), std::move(onError)};
    if (_state == State::IN_FLIGHT)
        _reloads.push_back(callbacks); // the server may have those calls already
    else
        reload(callbacks);
}

/// What waited for the batch in flight; false if nothing did.
bool ServiceCaller::reloadInstead()
{
    const std::vector<Callbacks> reloads = std::exchange(_reloads, {});
    for (const Callbacks& callbacks : reloads)
        reload(callbacks);
    return !reloads.empty();
}

void ServiceCaller::reload(const Callbacks& callbacks)
{
    _retry.stop();
    if (_state != State::IN_FLIGHT)
        _state = State::IDLE;
    takeActiveQueue();
    executePostCalls(callbacks.onAnswer, callbacks.onError);
}
