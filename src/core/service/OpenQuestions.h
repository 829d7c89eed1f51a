#pragma once

#include "base/Owner.h"
#include "codec/Value.h"
#include "time/GrowingPause.h"
#include "time/Timer.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

class ServiceCaller;

/// What the game asks until the server says yes or no, however often a request or its answer gets lost: soon again, and
/// then less and less often. Something new to ask, or another network, is a reason to try all at once.
class OpenQuestions : public Owner {
public:
    using OnAnswer = std::function<void(const Value& answer)>;

    OpenQuestions(ServiceCaller& caller, EventSender& dispatcher);

    /// Asked again by the same owner, a question takes the place of the one before.
    void ask(const Owner& owner, const std::string& endpoint, const Value& params, OnAnswer onAnswer);
    /// Another player's record tells him all.
    void forget() { _questions.clear(); }

private:
    /// Its request ends with it.
    struct Question : Owner {
        Lifetime asker;
        std::string endpoint;
        Value params;
        OnAnswer onAnswer;
        bool isUnderWay = false;

        bool isLike(const Question& other) const;
    };

    ServiceCaller& _caller;
    std::vector<std::unique_ptr<Question>> _questions;
    Timer _next;
    GrowingPause _pause; // before it

    void tryNow();
    void tryAll();
    void sendAll();
    void send(Question& question);
};
