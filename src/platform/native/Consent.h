/*
 * Declares the interface for asking the player's consent to ads. The requests return nothing;
 * their outcome comes as an event or is read from the query methods.
 */
#pragma once

#include "base/Current.h"
#include "event/EventSender.h"

#include <string>

/// The player's consent to personalised ads, as privacy laws require.
class Consent : public EventSender, public Current<Consent> {
public:
    // The explicit numbers keep their values if the names are reordered.
    enum class Status { UNKNOWN = 0, NOT_REQUIRED = 1, REQUIRED = 2, OBTAINED = 3 };

    struct Event {
        static constexpr EventType<Event> CONSENT_SERVICE_STARTED{"started"};
        static constexpr EventType<Event> UPDATED{"updated"};
        static constexpr EventType<Event> CONSENT_INFO_FAILED{"updateFailed"};
        static constexpr EventType<Event> FORM_LOADED{"formLoaded"};
        static constexpr EventType<Event> FORM_FAILED{"formFailed"};
        static constexpr EventType<Event> FORM_CLOSED{"formClosed"}; // the player has made a choice

        // The default lets events without an error omit it.
        std::string errorText = {};
    };

    virtual bool isSupported(const std::string& platform) const = 0;
    /// Only call this if `isSupported(platform)`.
    virtual void start(const std::string& platform) = 0;

    virtual void update() = 0;
    virtual Status status() const = 0;
    // Asked separately from `status`, so callers need not derive the answer from the status
    // themselves.
    virtual bool canRequestAds() const = 0;
    virtual bool hasForm() const = 0;
    virtual void loadForm() = 0;
    virtual void showForm() = 0;
};
