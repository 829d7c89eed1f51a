#pragma once

#include "codec/Value.h"
#include "event/EventSender.h"

#include <functional>
#include <string>

/// An occasion for a tutorial, or its end.
struct TutorialEvent {
    static constexpr EventType<TutorialEvent> TRIGGER_TUTORIAL{"triggerTutorial"}; // trigger, triggerValue, callBack
    static constexpr EventType<TutorialEvent> CLOSE_TUTORIAL{"closeTutorial"};

    std::string trigger = {};
    Value triggerValue = {};
    std::string tutorialId = {};         // a close concerns only this one
    std::function<void()> callBack = {}; // when the tutorial ends
};
