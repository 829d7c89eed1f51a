#pragma once

#include "event/EventSender.h"

/// A story begins or ends.
struct StoryEvent {
    static constexpr EventType<StoryEvent> START_STORY{"startStory"};
    static constexpr EventType<StoryEvent> END_STORY{"endStory"};
};
