/*
 * Names the events that mark a story's start and its end.
 */
#pragma once

#include "event/EventSender.h"

struct StoryEvent {
    static constexpr EventType<StoryEvent> START_STORY{"startStory"};
    static constexpr EventType<StoryEvent> END_STORY{"endStory"};
};
