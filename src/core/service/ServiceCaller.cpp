#include "service/ServiceCaller.h"

#include "codec/Hash.h"
#include "codec/Json.h"
#include "codec/XorCipher.h"
#include "codec/Zlib.h"
#include "events/ServiceErrorEvent.h"
#include "managers/StorageManager.h"
#include "net/Http.h"
#include "service/CompressedCalls.h"
#include "time/Clock.h"
#include "utils/LogUtil.h"
#include "utils/StringUtil.h"
#include "work/Workers.h"

#include <algorithm>
#include <optional>

namespace {

// ---- fields of a player's record (`QUEUE`, `SECRET`) and of the calls in its queue

constexpr const char *QUEUE = "callsQueue", *BATCH_ID = "batch", *SECRET = "secret";
constexpr const char* CALL_TIME = "at"; // when a call was made, by the server's clock
// If the server's time was unknown when a call was made, the call contains these: the time of the device's clock, the
// last known time of the server, the id of the device's boot, and the time since that boot.
constexpr const char *DEVICE_TIME = "time", *LAST_SERVER_TIME = "told", *BOOT_ID = "boot",
                     *TIME_SINCE_BOOT = "sinceBoot";
constexpr const char* AGE = "age"; // in seconds; only in calls that are sent
constexpr size_t MESSAGE_ID_LENGTH = 8;

std::string createMessageId()
{
    return StringUtil::getRandomString(MESSAGE_ID_LENGTH);
}

/// Removes these calls from a queue, but not others with the same content.
void removeCalls(const Value& queue, const std::vector<Value>& calls)
{
    for (const Value& call : calls) {
        const auto all = queue.items();
        if (const auto place = std::ranges::find(all, call); place != all.end())
            queue.remove(static_cast<size_t>(place - all.begin()));
    }
}

/// How many seconds ago a call was made, or nothing if the device has been rebooted since. Uses the time since the
/// boot, which the player can't change.
std::optional<int64_t> ageOfCall(const Value& guessed)
{
    const Clock& clock = Clock::current();
    if (guessed[BOOT_ID] != clock.bootId())
        return {};
    return (clock.timeSinceBoot() - guessed[TIME_SINCE_BOOT].integer()) / 1000;
}

/// Sets a call's exact time or age, and removes the fields from which it was estimated.
void replaceClockReadings(const Value& call, const char* key, int64_t time)
{
    for (const char* guess : {CALL_TIME, DEVICE_TIME, LAST_SERVER_TIME, BOOT_ID, TIME_SINCE_BOOT})
        call.remove(guess);
    call.set(key, time);
}

/// Corrects the times of queued calls that were made before the server's time was known. Compressed calls only have to
/// be decompressed for this if they were made since the device's last boot.
void correctCallTimes(const Value& queue, int64_t now)
{
    const auto correct = [now](const Value& calls) {
        for (const Value& call : calls.items())
            if (const auto age = ageOfCall(call))
                replaceClockReadings(call, CALL_TIME, now - *age);
    };
    for (size_t i = 0; i < queue.size(); ++i)
        if (!CompressedCalls::isCompressed(queue[i])) {
            correct(Value::list({queue[i]}));
        } else if (queue[i][BOOT_ID] == Clock::current().bootId()) {
            const Value calls = CompressedCalls::decompress(queue[i]);
            correct(calls);
            queue.set(i, CompressedCalls::compress(calls.items()));
        }
}

Value findOrAddQueue(const Value& record)
{
    if (!record[QUEUE].isList())
        record.set(QUEUE, Value::list());
    return record[QUEUE];
}

ServiceCaller::Answer readAnswer(const HttpResponse& answer, const std::optional<XorCipher>& cipher)
{
    const bool isPacked = answer.body.starts_with("\x1f\x8b"); // the first bytes of gzip data
    const std::string body =
        isPacked ? Zlib::decompress(answer.body, Zlib::MAX_DECOMPRESSED_SIZE, Zlib::Format::GZIP).value_or("")
                 : answer.body;
    const auto text = cipher ? cipher->decrypt(body) : std::optional(body);
    const Value value = (text ? Json::read(*text) : std::nullopt).value_or(Value());
    // After an HTTP error, only a message from the game server itself counts, not the page of a proxy.
    return {answer.isSuccess() || value["error"] ? value : Value(), answer.status};
}

std::string textOrNull(const std::string& text)
{
    return text.empty() ? "null" : text;
}

} // namespace

ServiceCaller::ServiceCaller(StorageManager& storage, std::function<bool()> isDisabled, EventSender& dispatcher)
    : _storage(storage), _isDisabled(std::move(isDisabled)), _dispatcher(dispatcher)
{
    listen(storage, StorageManager::PlayerEvent::PLAYER_ACTIVATED, &ServiceCaller::onPlayerActivated);
    const Value players = storage.data()["users"];
    for (const auto [id, record] : players.members())
        _clock.load(record);
}

// ---- immediate requests

void ServiceCaller::callAPI(const Owner& owner, const std::string& endpoint, const Value& params, OnAnswer onAnswer,
                            OnError onError)
{
    callAPIForPlayer(owner, _storage.activeUser(), endpoint, params,
                     [onAnswer = std::move(onAnswer), onError = std::move(onError)](const Answer& answer) {
                         if (answer.isSuccess() && onAnswer)
                             onAnswer(answer.value);
                         else if (!answer.isSuccess() && onError)
                             onError();
                     });
}

void ServiceCaller::callAPIForPlayer(const Owner& owner, const std::string& userId, const std::string& endpoint,
                                     const Value& params, std::function<void(const Answer&)> onEnd)
{
    ++_serverActivityCount;
    std::erase_if(_openRequests, [](const auto& each) { return each.second.owner.hasEnded(); });
    const int number = ++_lastRequestNumber;
    _openRequests[number] = {owner.lifetime(), userId == _storage.activeUser() ? userId : "", std::move(onEnd)};
    send(owner, makeRequest(userId, endpoint, params.isNone() ? "{}" : Json::write(params), createMessageId()),
         [this, userId, number, asked = Clock::current().now()](const Answer& answer) {
             ++_serverActivityCount; // the request may have changed the player's record
             updateServerTime(userId, answer.value, asked);
             storeSecret(userId, answer.value);
             if (const auto question = _openRequests.extract(number))
                 question.mapped().onEnd(answer);
         });
}

bool ServiceCaller::hasRequestsOfOtherOwners(const Owner& owner) const
{
    return std::ranges::any_of(_openRequests, [&owner](const auto& each) {
        const Lifetime& life = each.second.owner;
        return !life.hasEnded() && !(life == owner.lifetime());
    });
}

std::string ServiceCaller::secretOf(const std::string& userId) const
{
    return _storage.data()["users"][userId][SECRET].text();
}

/// Stores a secret that the server has sent. It belongs to the player in the answer, who may have been created by this
/// request.
void ServiceCaller::storeSecret(const std::string& userId, const Value& answer)
{
    if (!answer[SECRET])
        return;
    const std::string named = answer["userData"]["userId"].text();
    _storage.getUserData(named.empty() ? userId : named).set(SECRET, answer[SECRET]);
    _storage.flushData();
    answer.remove(SECRET);
}

/// Sets the server clock by the answer, and corrects the times of all players' queued calls that were made before the
/// server's time was known.
void ServiceCaller::updateServerTime(const std::string& userId, const Value& answer, int64_t asked)
{
    const int64_t told = answer["currentTime"].integer();
    if (told <= 0)
        return;
    _clock.synchronize(told, Clock::current().now() - asked);
    const Value players = _storage.data()["users"];
    for (const auto [id, record] : players.members())
        correctCallTimes(record[QUEUE], _clock.now());
    const std::string named = answer["userData"]["userId"].text();
    _clock.store(_storage.getUserData(named.empty() ? userId : named));
    _storage.flushData();
}

void ServiceCaller::call(const Owner& owner, HttpRequest request, std::function<void(const std::string&)> onComplete,
                         OnError onError)
{
    if (request.address.empty())
        return;
    Http::current().send(owner, std::move(request), [onComplete, onError](HttpResponse&& answer) {
        if (answer.isSuccess() && onComplete)
            onComplete(answer.body);
        else if (!answer.isSuccess() && onError)
            onError();
    });
}

HttpRequest ServiceCaller::makeRequest(const std::string& userId, const std::string& endpoint, const std::string& json,
                                       const std::string& messageId) const
{
    const std::string router = ROUTER_FILE->empty() ? "" : *ROUTER_FILE + "/";
    HttpRequest request = HttpRequest::form(*API_PATH + "/" + router + endpoint,
                                            {{"data", USE_CIPHER ? XorCipher(CIPHER_KEY).encrypt(json) : json}});
    const std::string id = USE_MESSAGE_ID ? messageId : "";
    std::string signature;
    if (!SERVER_KEY->empty())
        signature = SERVER_KEY;
    else if (USE_SIGNATURE)
        signature = Hash::hex(Hash::hmacSha256(*KEY, textOrNull(userId) + json + textOrNull(id)));
    request.headers.insert(request.headers.end(), {{"USERID", userId}, {"SIGNATURE", signature}, {"MESSAGEID", id}});
    if (const std::string secret = secretOf(userId); !secret.empty())
        request.headers.emplace_back("SECRET", secret);
    return request;
}

/// Sends a request. If the device was asleep before the answer could be read, the answer counts as lost, because the
/// server's time in it would be too old.
void ServiceCaller::send(const Owner& owner, HttpRequest request, std::function<void(const Answer&)> onEnd)
{
    constexpr size_t MAX_BYTES_ON_MAIN_THREAD = 2000; // longer answers are read on another thread
    request.keepsResponseCompressed = true;
    const auto end = [onEnd = std::move(onEnd), asked = Clock::current().now()](const Answer& answer) {
        onEnd(Clock::current().now() - asked < Http::CALL_TIMEOUT_MS ? answer : Answer());
    };
    Http::current().send(owner, std::move(request),
                         [&owner, end, cipher = USE_CIPHER ? std::optional(XorCipher(CIPHER_KEY)) : std::nullopt](
                             HttpResponse&& answer) {
                             if (answer.body.size() < MAX_BYTES_ON_MAIN_THREAD)
                                 return end(readAnswer(answer, cipher));
                             Workers::current().run(
                                 owner,
                                 [answer = std::move(answer), cipher, shorten = *CONVERT_ANSWER] {
                                     Answer read = readAnswer(answer, cipher);
                                     if (shorten)
                                         shorten(read.value);
                                     return read;
                                 },
                                 end);
                         });
}

// ---- call queue

void ServiceCaller::postAPI(const std::string& endpoint, const Value& params, bool postponeCall)
{
    switchToActivePlayersQueue();
    const Value kept = params.copy();
    if (kept.has("token"))
        kept.set("token", {});
    if (_openBatchCapacity == 0) {
        compressLastBatch();
        _openBatchId = createMessageId();
        _openBatchCapacity = MAX_BATCH_CALLS;
    }
    --_openBatchCapacity;
    const Value call = Value::record({{"endpoint", endpoint},
                                      {"params", kept},
                                      {"isEncrypted", *USE_CIPHER},
                                      {"pendingAnswer", false},
                                      {CALL_TIME, _clock.now()},
                                      {BATCH_ID, _openBatchId}});
    if (!_clock.isSynchronized())
        storeClockReadings(call);
    _queue.add(call);
    ++_serverActivityCount;
    _storage.flushData();
    if (!postponeCall)
        executePostCalls();
}

/// Compresses the calls of the last batch, which is complete. Does nothing if the batch is being sent or if a caller
/// waits for the answer to its last call.
void ServiceCaller::compressLastBatch()
{
    constexpr size_t MIN_CALLS_TO_COMPRESS = 50; // fewer calls are not worth compressing
    const auto all = _queue.items();
    size_t first = all.size();
    while (first > 0 && !CompressedCalls::isCompressed(all[first - 1]) &&
           all[first - 1][BATCH_ID] == all.back()[BATCH_ID])
        --first;
    const auto calls = all.subspan(first);
    const auto isAwaited = [&calls](const CallsAcceptedCallback& one) { return one.call == calls.back(); };
    if (calls.size() < MIN_CALLS_TO_COMPRESS || isInSentBatch(calls.back()) ||
        std::ranges::any_of(_callsAcceptedCallbacks, isAwaited))
        return;
    const Value packed = CompressedCalls::compress(calls);
    if (const auto guessed = std::ranges::find_if(calls, [](const Value& call) { return call.has(BOOT_ID); });
        guessed != calls.end())
        packed.set(BOOT_ID, (*guessed)[BOOT_ID]);
    while (_queue.size() > first)
        _queue.remove(_queue.size() - 1);
    _queue.add(packed);
}

bool ServiceCaller::canSendBatch() const
{
    if (_isPaused || _isDisabled())
        return false;
    decompressFirstBatch();
    return hasCallsInQueue();
}

/// Decompresses the first batch of the queue. A damaged batch is removed, so that it doesn't block the others.
void ServiceCaller::decompressFirstBatch() const
{
    while (CompressedCalls::isCompressed(_queue[size_t{0}])) {
        const Value calls = CompressedCalls::decompress(_queue[size_t{0}]);
        for (const Value& place : _queue.items().subspan(1))
            calls.add(place);
        _queue.clear();
        for (const Value& call : calls.items())
            _queue.add(call);
    }
}

void ServiceCaller::storeClockReadings(const Value& call) const
{
    const Clock& clock = Clock::current();
    call.set(DEVICE_TIME, clock.unixTime());
    call.set(LAST_SERVER_TIME, _clock.lastSyncTime());
    call.set(BOOT_ID, clock.bootId());
    call.set(TIME_SINCE_BOOT, clock.timeSinceBoot());
    if (_clock.isDeviceClockSetBack())
        call.remove(CALL_TIME);
}

/// Ends all requests of the last player without an answer. The callbacks are called in the next frame, when all models
/// have already read the new player's record.
void ServiceCaller::onPlayerActivated()
{
    const std::string player = _storage.activeUser();
    if (player == _queueUser)
        return;
    _repeatedRequests.clear();
    std::vector<OpenRequest> ended;
    for (const auto& [number, question] : _openRequests)
        if (!question.player.empty() && question.player != player)
            ended.push_back(question);
    std::erase_if(_openRequests,
                  [&player](const auto& each) { return !each.second.player.empty() && each.second.player != player; });
    timer(0ms, [ended = std::move(ended), waiting = std::exchange(_callsAcceptedCallbacks, {})] {
        for (const OpenRequest& question : ended)
            if (!question.owner.hasEnded())
                question.onEnd({});
        for (const CallsAcceptedCallback& one : waiting)
            one.fail();
    });
    switchToActivePlayersQueue();
    if (_state == State::IN_FLIGHT)
        return;
    _retryTimer.stop();
    _state = State::IDLE;
}

/// The server's answer to a batch is the answer to its last call. So this call is the last one of its batch.
void ServiceCaller::postAPI(const Owner& owner, const std::string& endpoint, const Value& params, OnAnswer onAnswer)
{
    postAPI(endpoint, params, true);
    _callsAcceptedCallbacks.push_back({owner.lifetime(), std::move(onAnswer), {}, _queue.items().back()});
    _openBatchCapacity = 0;
    executePostCalls();
}

/// Uses the queue in the active player's record. Calls that were made before the server had given the player an id are
/// added to it.
void ServiceCaller::switchToActivePlayersQueue()
{
    const std::string user = _storage.activeUser();
    if (user == _queueUser)
        return;
    if (user != StorageManager::UNIDENTIFIED_ACCOUNT)
        moveCalls(StorageManager::UNIDENTIFIED_ACCOUNT, user);
    _queueUser = user;
    _openBatchCapacity = 0;
    _queue = findOrAddQueue(_storage.getUserData(user));
}

void ServiceCaller::moveCalls(const std::string& from, const std::string& to)
{
    const Value old = findOrAddQueue(_storage.getUserData(from)), queue = findOrAddQueue(_storage.getUserData(to));
    if (old.size() == 0)
        return;
    for (const Value& call : old.items())
        queue.add(call);
    old.clear();
    _storage.flushData();
}

void ServiceCaller::deleteCalls(const std::string& user)
{
    findOrAddQueue(_storage.getUserData(user)).clear();
    _storage.flushData();
}

void ServiceCaller::deletePlayerData(const std::string& user)
{
    deleteCalls(user);
    const Value record = _storage.getUserData(user), queue = record[QUEUE], secret = record[SECRET];
    record.clear();
    record.set(QUEUE, queue);
    record.set(SECRET, secret);
    _clock.store(record);
}

void ServiceCaller::executePostCalls()
{
    switchToActivePlayersQueue();
    if (_state == State::IN_FLIGHT || _state == State::WAITING_FOR_RETRY || !canSendBatch())
        return;
    _failedBatchCount = 0;
    sendBatch();
}

void ServiceCaller::executePostsFromDisk(const Owner& owner, OnAnswer onAnswer, OnError onError)
{
    _callsAcceptedCallbacks.push_back({owner.lifetime(), std::move(onAnswer), std::move(onError)});
    if (_state == State::IN_FLIGHT) // the callbacks are called after the batch that is being sent
        return;
    _failedBatchCount = 0;
    sendNextBatch();
}

void ServiceCaller::setQueuePaused(bool isHeld)
{
    _isPaused = isHeld;
    if (_state != State::IN_FLIGHT)
        sendNextBatch();
}

/// Sends the next batch of the active player, or reports to callers that the queue is empty.
void ServiceCaller::sendNextBatch()
{
    _retryTimer.stop();
    _state = State::IDLE;
    switchToActivePlayersQueue();
    if (canSendBatch())
        sendBatch();
    else
        for (const CallsAcceptedCallback& one : takeCallsAcceptedCallbacks(&CallsAcceptedCallback::waitsForQueue))
            one.succeed({});
}

void ServiceCaller::sendBatch()
{
    _state = State::IN_FLIGHT;
    for (CallsAcceptedCallback& one : _callsAcceptedCallbacks)
        one.wasBatchSent = one.waitsForQueue();
    const std::string id = selectBatchAndGetId();
    _storage.flushData();
    // Sent in the next frame, because the batch's id has to be stored on the device before.
    timer(0ms, [this, request = makeRequest(_queueUser, BATCH_ENDPOINT, writeBatch(), id)] {
        send(*this, request, [this](const Answer& answer) { onBatchEnd(answer); });
    });
}

/// Selects the calls of the first batch and returns its id. No more calls can be added to the batch after that. Calls
/// that an earlier version of the game has stored may have no batch id yet.
std::string ServiceCaller::selectBatchAndGetId()
{
    const Value known = _queue[size_t{0}][BATCH_ID];
    const std::string id = known ? known.text() : createMessageId();
    _queueOfSentCalls = _queue;
    _sentCalls.clear();
    for (size_t i = 0; i < std::min(_queue.size(), MAX_BATCH_CALLS) && _queue[i][BATCH_ID] == known; ++i)
        _sentCalls.push_back(_queue[i]);
    for (const Value& call : _sentCalls)
        call.set(BATCH_ID, id);
    if (id == _openBatchId)
        _openBatchCapacity = 0;
    return id;
}

/// Returns the JSON text of the batch. Inserts the access token, which is not stored with the calls, and the age of
/// calls that were made when the server's time was unknown.
std::string ServiceCaller::writeBatch() const
{
    Value batch = Value::list();
    for (const Value& stored : _sentCalls) {
        const Value call = stored.copy();
        call.remove(BATCH_ID);
        if (stored.has(DEVICE_TIME))
            writeCallAge(call);
        if (call["params"].has("token"))
            call["params"].set("token", _socialNetworkToken);
        batch.add(call);
    }
    return Json::write(batch);
}

/// Writes how long ago a call was made. If the device has been rebooted since, that is not certain. Then the server
/// gets the estimated time of the call, its age by the device's clock, and the last server time that was known when it
/// was made. Earlier versions of the game stored only some of these fields.
void ServiceCaller::writeCallAge(const Value& call)
{
    if (const auto age = ageOfCall(call))
        return replaceClockReadings(call, AGE, *age);
    const int64_t byDevice = (Clock::current().unixTime() - call[DEVICE_TIME].integer()) / 1000;
    for (const char* own : {DEVICE_TIME, BOOT_ID, TIME_SINCE_BOOT})
        call.remove(own);
    call.set(LAST_SERVER_TIME, call[LAST_SERVER_TIME].integer());
    if (byDevice >= 0)
        call.set(AGE, byDevice);
}

bool ServiceCaller::isInSentBatch(const Value& call) const
{
    return std::ranges::find(_sentCalls, call) != _sentCalls.end();
}

/// Whether the server has accepted a batch. A record must contain `success`: otherwise it may come from a proxy or a
/// login page. A list or a number is the answer to the last call.
static bool isAccepted(const ServiceCaller::Answer& answer)
{
    return answer.isSuccess() && (!answer.value.isRecord() || answer.value["success"]);
}

void ServiceCaller::onBatchEnd(const Answer& answer)
{
    _state = State::IDLE;
    if (isAccepted(answer))
        onBatchSuccess(answer.value);
    else if (answer.isRefused() || (answer.isTooLarge() && _sentCalls.size() > 1))
        onBatchRefused();
    else
        onBatchFailure(answer);
}

void ServiceCaller::onBatchSuccess(const Value& answer)
{
    _dispatcher.send(ServiceErrorEvent::SERVICE_CALL_RETRY_FAILURE, {.pType = "close"});
    _failedBatchCount = 0;
    removeCalls(_queueOfSentCalls, _sentCalls);
    _storage.flushData();
    switchToActivePlayersQueue();
    const auto hasArrived = [this](const CallsAcceptedCallback& one) {
        return one.waitsForQueue() ? one.wasBatchSent && _queue.size() == 0 : isInSentBatch(one.call);
    };
    for (const CallsAcceptedCallback& one : takeCallsAcceptedCallbacks(hasArrived))
        one.succeed(answer);
    if (_state == State::IDLE)
        sendNextBatch();
}

/// The server has rejected the whole batch, because one of its calls is invalid or the batch is too large. The batch is
/// divided into two halves, again and again, until the invalid call is alone and can be deleted; otherwise it would
/// block the queue forever. A single call that is too large is not deleted, since it contains the player's progress.
/// The halves get ids that depend only on the id of the batch, so that the server recognises them if they are sent
/// twice.
void ServiceCaller::onBatchRefused()
{
    std::vector<CallsAcceptedCallback> refused;
    if (_sentCalls.size() == 1) {
        LogUtil::logRemotely(Value::record({{"type", "Refused call"}, {"endpoint", _sentCalls[0]["endpoint"]}}));
        removeCalls(_queueOfSentCalls, _sentCalls);
        refused =
            takeCallsAcceptedCallbacks([this](const CallsAcceptedCallback& one) { return isInSentBatch(one.call); });
    }
    const std::string id = _sentCalls[0][BATCH_ID].text();
    for (size_t i = 0; i < _sentCalls.size(); ++i)
        _sentCalls[i].set(BATCH_ID, id + (i < _sentCalls.size() / 2 ? "a" : "b"));
    _storage.flushData();
    sendNextBatch();
    for (const CallsAcceptedCallback& one : refused)
        one.succeed(false);
}

void ServiceCaller::onBatchFailure(const Answer& answer)
{
    const std::vector<CallsAcceptedCallback> failed = takeCallsAcceptedCallbacks(&CallsAcceptedCallback::wasBatchSent);
    if (std::ranges::any_of(_callsAcceptedCallbacks, &CallsAcceptedCallback::waitsForQueue))
        sendNextBatch(); // `executePostsFromDisk` was called while the batch was being sent
    else if (const int failures = _failedBatchCount++; RETRY_NO == -1 || failures <= RETRY_NO) {
        const size_t last = RETRY_DELAYS->size() - 1;
        const int delay =
            RETRY_NO == -1 ? INTERNET_CONNECTION_TIMEOUT : RETRY_DELAYS->at(std::min(size_t(failures), last));
        _state = State::WAITING_FOR_RETRY;
        _retryTimer = timer(std::chrono::seconds(delay), &ServiceCaller::sendNextBatch);
    } else {
        _state = State::FAILED;
        _dispatcher.send(ServiceErrorEvent::SERVICE_CALL_RETRY_FAILURE,
                         {.pType = "smartError",
                          .lKey = "alert_serverError_service",
                          .callBack =
                              [this] {
                                  if (_state == State::FAILED)
                                      sendNextBatch();
                              },
                          .isUnknownPlayer = answer.isOfUnknownPlayer()});
    }
    for (const CallsAcceptedCallback& one : failed)
        one.fail();
}

std::vector<ServiceCaller::CallsAcceptedCallback>
ServiceCaller::takeCallsAcceptedCallbacks(const std::function<bool(const CallsAcceptedCallback&)>& which)
{
    std::vector<CallsAcceptedCallback> those;
    std::ranges::copy_if(_callsAcceptedCallbacks, std::back_inserter(those), which);
    std::erase_if(_callsAcceptedCallbacks, which);
    return those;
}

void ServiceCaller::CallsAcceptedCallback::succeed(const Value& answer) const
{
    if (onAnswer && !owner.hasEnded())
        onAnswer(answer);
}

void ServiceCaller::CallsAcceptedCallback::fail() const
{
    if (onError && !owner.hasEnded())
        onError();
}
