#pragma once

#include "base/Owner.h"
#include "native/Consent.h"
#include "native/DebugCommands.h"
#include "time/Timer.h"

/// Simulates the consent service. Consent is not needed until the command `consent required`; then the form is
/// immediately accepted. `consent fail` makes all requests fail, after `consent silent` there is no response.
class StandInConsent final : public Consent, public Owner {
public:
    StandInConsent()
    {
        DebugCommands::current().add(*this, "consent", "required|none|fail|silent", [this](std::string_view state) {
            _neverResponds = state == "silent";
            _failsRequests = state == "fail";
            _status = state == "required" ? Status::REQUIRED : Status::NOT_REQUIRED;
        });
    }

    bool isSupported(const std::string&) const override { return true; }
    void start(const std::string&) override { respond(Event::CONSENT_SERVICE_STARTED); }
    void update() override { respond(_failsRequests ? Event::CONSENT_INFO_FAILED : Event::UPDATED); }
    Status status() const override { return _status; }
    bool canRequestAds() const override { return _status != Status::REQUIRED && !_failsRequests; }
    bool hasForm() const override { return _status == Status::REQUIRED; }
    void loadForm() override { respond(_failsRequests ? Event::FORM_FAILED : Event::FORM_LOADED); }
    void showForm() override
    {
        _status = Status::OBTAINED;
        respond(Event::FORM_CLOSED);
    }

private:
    Status _status = Status::NOT_REQUIRED;
    bool _failsRequests = false, _neverResponds = false;

    void respond(EventType<Event> type)
    {
        if (_neverResponds)
            return;
        timer(std::chrono::milliseconds(200),
              [this, type] { send(type, {.errorText = _failsRequests ? "the consent service is broken" : ""}); });
    }
};
