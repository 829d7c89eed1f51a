#pragma once

#include "event/EventSender.h"

#include <string>

/// Controls the speech bubble of the guide on the map.
struct DialogueEvent {
    static constexpr EventType<DialogueEvent> CHARGE{"dialogueCharge"}; // chooses what the guide says next
    static constexpr EventType<DialogueEvent> STOP{"stopAnimation"};
    static constexpr EventType<DialogueEvent> START_MOVING{"startMoving"};

    int levelNo = 0;
    bool isPoi = false;
    bool isEgl = false;
    bool isLiveOps = false;
    bool isCompleted = false;
    std::string dialogue = {}; // the key of the text; empty to choose one that suits the level
};
