#pragma once

#include "event/EventSender.h"

/// Sent when a story opens and closes.
struct StoryEvent {
    static constexpr EventType<StoryEvent> START_STORY{"startStory"};
    static constexpr EventType<StoryEvent> END_STORY{"endStory"};
};
