#pragma once

#include "codec/Value.h"
#include "event/EventSender.h"

#include <functional>
#include <string>

/// An occasion for a tutorial, or its end.
///
/// Whoever sees an occasion triggers; whoever sees that it was used, or has passed, asks to close. The model decides
/// about both and tells the panel.
struct TutorialEvent {
    /// trigger and triggerValue, or the tutorialId of a certain step; callBack
    static constexpr EventType<TutorialEvent> TRIGGER_TUTORIAL{"triggerTutorial"};
    static constexpr EventType<TutorialEvent> CLOSE_TUTORIAL{"closeTutorial"};
    /// There was time to read it, or it was followed.
    static constexpr EventType<TutorialEvent> TUTORIAL_READ{"tutorialRead"};
    static constexpr EventType<TutorialEvent> TUTORIAL_OVER{"tutorialOver"}; // tutorialId, isMoving: its panel goes

    std::string trigger = {};
    Value triggerValue = {};
    std::string tutorialId = {};         // an occasion for this one alone, or its close
    std::function<void()> callBack = {}; // once, when the tutorial ends
    bool isMoving = false;               // it comes back at once, in another place
    bool isDismissed = false;            // a close that the player wants, whatever he has read
};
