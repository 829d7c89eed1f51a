/*
 * Keeps each question in a list until its answer is final. A new question or a changed network
 * status resets the pause and starts a round at once: questions whose asker is gone are dropped,
 * the stored calls go out, then the questions not yet under way. An answer that is not final
 * leaves its question in the list and starts the timer for another round.
 */
#include "service/OpenQuestions.h"

#include "codec/Json.h"
#include "events/ScreenEvent.h"
#include "managers/StorageManager.h"
#include "service/ServiceCaller.h"

#include <algorithm>

bool OpenQuestions::Question::isLike(const Question& other) const
{
    return asker == other.asker && endpoint == other.endpoint && Json::write(params) == Json::write(other.params);
}

OpenQuestions::OpenQuestions(ServiceCaller& caller, EventSender& dispatcher) : _caller(caller)
{
    listen(dispatcher, ScreenEvent::NETWORK_STATUS_CHANGED, &OpenQuestions::tryNow);
}

void OpenQuestions::ask(const Owner& owner, const std::string& endpoint, const Value& params, OnAnswer onAnswer)
{
    auto question = std::make_unique<Question>();
    question->asker = owner.lifetime();
    question->endpoint = endpoint;
    question->params = params;
    question->onAnswer = std::move(onAnswer);
    // Dropping the older question also drops its callback, so only the newest one hears the
    // answer.
    std::erase_if(_questions, [&question](const auto& open) { return open->isLike(*question); });
    _questions.push_back(std::move(question));
    tryNow();
}

void OpenQuestions::tryNow()
{
    _pause.reset();
    tryAll();
}

/// Sends the queued calls first, since the server's answers may depend on them.
void OpenQuestions::tryAll()
{
    _next.stop();
    std::erase_if(_questions, [](const auto& open) { return open->asker.isOver(); });
    if (!_questions.empty())
        _caller.executePostsFromDisk(
            *this, [this](const Value&) { sendAll(); }, [this] { sendAll(); });
}

void OpenQuestions::sendAll()
{
    for (const auto& question : _questions)
        if (!question->isUnderWay)
            send(*question);
}

void OpenQuestions::send(Question& question)
{
    question.isUnderWay = true;
    const auto onEnd = [this, &question](const ServiceCaller::Answer& answer) {
        question.isUnderWay = false;
        if (!answer.isFinal()) {
            // Questions that fail while the timer runs share it: if three fail together, the pause
            // grows by one step, not three.
            if (!_next.isRunning())
                _next = timer(_pause.next(), &OpenQuestions::tryAll);
            return;
        }
        const auto own =
            std::ranges::find_if(_questions, [&question](const auto& open) { return open.get() == &question; });
        // Taken out of the list before the callback runs, because the callback may call `ask`,
        // which changes the list.
        const std::unique_ptr<Question> ended = std::move(*own);
        _questions.erase(own);
        if (!ended->asker.isOver())
            ended->onAnswer(answer.isRefused() ? Value(false) : answer.value);
    };
    _caller.ask(question, StorageManager::current().activeUser(), question.endpoint, question.params, onEnd);
}
