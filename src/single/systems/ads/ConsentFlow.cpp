/*
 * Leads the consent service step by step: the event that reports one step sets off the next call,
 * from the start through the update and the loading of the form to showing it. The flow closes in
 * end(), which stops listening and then answers the caller.
 */
#include "systems/ads/ConsentFlow.h"

#include "native/Consent.h"

void ConsentFlow::start(std::function<void(bool mayShow)> onEnd)
{
    constexpr const char* PLATFORM = "admob";
    _onEnd = std::move(onEnd);
    Consent& consent = Consent::current();
    listen(consent, Consent::Event::STARTED, &ConsentFlow::onStarted);
    listen(consent, Consent::Event::UPDATED, &ConsentFlow::onUpdated);
    listen(consent, Consent::Event::UPDATE_FAILED, &ConsentFlow::refuse);
    listen(consent, Consent::Event::FORM_LOADED, &ConsentFlow::onFormLoaded);
    listen(consent, Consent::Event::FORM_FAILED, &ConsentFlow::refuse);
    listen(consent, Consent::Event::FORM_CLOSED, &ConsentFlow::allow);
    consent.start(consent.isSupported(PLATFORM) ? PLATFORM : "");
}

void ConsentFlow::onStarted()
{
    Consent::current().update();
}

void ConsentFlow::onUpdated()
{
    Consent& consent = Consent::current();
    // Without a form there is nothing to ask, so canRequestAds() alone decides the answer.
    if (consent.hasForm())
        consent.loadForm();
    else
        end(consent.canRequestAds());
}

void ConsentFlow::onFormLoaded()
{
    if (Consent::current().status() == Consent::Status::REQUIRED)
        Consent::current().showForm();
    else
        allow();
}

void ConsentFlow::end(bool mayShow)
{
    Consent::current().removeListeners(*this);
    // Emptied before the call, so the callback may start the flow anew without its new callback
    // being wiped, and a second end() calls nobody.
    if (const auto onEnd = std::exchange(_onEnd, {}))
        onEnd(mayShow);
}
