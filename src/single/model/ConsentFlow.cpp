/*
 * Leads the consent service through its steps by events: start, update, then load and show a form
 * if needed. Every path ends in finish, which reports one result to the callback.
 */
#include "model/ConsentFlow.h"

#include "native/Consent.h"

void ConsentFlow::start(std::function<void(Result end)> onEnd)
{
    constexpr const char* PLATFORM = "admob";
    _onEnd = std::move(onEnd);
    Consent& consent = Consent::current();
    // Drops the listeners of an earlier start, so that a repeated call doesn't handle each event
    // twice.
    consent.removeListeners(*this);
    listen(consent, Consent::Event::CONSENT_SERVICE_STARTED, &ConsentFlow::onConsentServiceStarted);
    listen(consent, Consent::Event::UPDATED, &ConsentFlow::onConsentInfoUpdated);
    listen(consent, Consent::Event::CONSENT_INFO_FAILED, &ConsentFlow::finishAsFailed);
    listen(consent, Consent::Event::FORM_LOADED, &ConsentFlow::onConsentFormLoaded);
    listen(consent, Consent::Event::FORM_FAILED, &ConsentFlow::finishAsFailed);
    listen(consent, Consent::Event::FORM_CLOSED, &ConsentFlow::finishAsAllowed);
    consent.start(consent.isSupported(PLATFORM) ? PLATFORM : "");
}

void ConsentFlow::onConsentServiceStarted()
{
    Consent::current().update();
}

void ConsentFlow::onConsentInfoUpdated()
{
    Consent& consent = Consent::current();
    // Without a form there is nothing to ask, so the service's present answer decides.
    if (consent.hasForm())
        consent.loadForm();
    else
        finish(consent.canRequestAds() ? Result::ALLOWED : Result::REFUSED);
}

void ConsentFlow::onConsentFormLoaded()
{
    // A loaded form is shown only while consent is still required; otherwise the flow ends as
    // allowed.
    if (Consent::current().status() == Consent::Status::REQUIRED)
        Consent::current().showForm();
    else
        finishAsAllowed();
}

void ConsentFlow::finish(Result end)
{
    Consent::current().removeListeners(*this);
    // The callback is taken out before it is called, so it can start the flow again without its
    // new callback being cleared afterwards.
    if (const auto onEnd = std::exchange(_onEnd, {}))
        onEnd(end);
}
