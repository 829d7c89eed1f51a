#pragma once

#include "codec/Value.h"
#include "event/EventSender.h"

#include <functional>
#include <string>

/// Starts and ends tutorials.
/// Views send `TRIGGER_TUTORIAL` when something appears that a tutorial may explain, and `CLOSE_TUTORIAL` when the
/// player has used this object or when it has disappeared. `TutorialsModel` decides whether a tutorial opens or closes.
struct TutorialEvent {
    /// Needs `trigger` and `triggerValue`, or the `tutorialId` of a certain tutorial.
    static constexpr EventType<TutorialEvent> TRIGGER_TUTORIAL{"triggerTutorial"};
    static constexpr EventType<TutorialEvent> CLOSE_TUTORIAL{"closeTutorial"};
    /// The player has followed the tutorial or had enough time to read it.
    static constexpr EventType<TutorialEvent> TUTORIAL_READ{"tutorialRead"};
    /// The panel of a tutorial closes; sets `tutorialId` and `willReopen`.
    static constexpr EventType<TutorialEvent> TUTORIAL_CLOSED{"tutorialOver"};

    std::string trigger = {};
    Value triggerValue = {};
    std::string tutorialId = {};         // the only tutorial that the event is about; empty for any
    std::function<void()> callBack = {}; // called once, when the tutorial ends
    bool willReopen = false;             // an alert covers the tutorial, which opens again afterwards
    bool isDismissed = false;            // the player has closed the tutorial, even if there was no time to read it
};
