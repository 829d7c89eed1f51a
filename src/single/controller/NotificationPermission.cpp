/*
 * Runs the callback as soon as notifications are authorised, at once if they already are.
 * Otherwise the system is asked, and its answer arrives as an event whose listener removes itself
 * and repeats the whole check with the new status.
 */
#include "controller/NotificationPermission.h"

#include "controller/SetupMap.h"
#include "services/Context.h"

void NotificationPermission::request(Notifications& service, std::function<void()> onAuthorised)
{
    using Status = Notifications::Authorisation;
    const Status status = service.authorisation();
    const bool mayAskAgain = status == Status::DENIED && SetupMap::FIRST_RUN && !SetupMap::ASKED_FOR_NOTIFY;
    if (status == Status::AUTHORISED)
        return onAuthorised();
    if (status != Status::NOT_DETERMINED && !mayAskAgain)
        return;
    // Set before asking, so that after a refusal in the first run the repeated check stops here
    // instead of asking endlessly.
    SetupMap::ASKED_FOR_NOTIFY = true;
    service.addListener<Notifications::Event>(Notifications::Event::AUTHORISATION_CHANGED, Context::current(),
                                              [&service, onAuthorised](const Notifications::Event&) {
                                                  service.removeListeners(Context::current());
                                                  request(service, onAuthorised);
                                              });
    service.requestAuthorisation();
}
