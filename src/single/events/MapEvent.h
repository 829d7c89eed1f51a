#pragma once

#include "event/EventSender.h"
#include "events/MapCharacterInit.h"

#include <functional>
#include <vector>

/// What happens on the world map, and what it is asked to do.
struct MapEvent {
    /// A level after which the map goes on.
    struct Level {
        int levelNo = 0;
        bool isCompleted = false;
        bool fromStartPanel = false; // it was only looked at
    };
    static constexpr EventType<Level> CHECK_NEW_STORY{"openNewStory"};
    static constexpr EventType<Level> MAP_STABLE{"updateMapZoom"};
    static constexpr EventType<Level> CHECK_TUTORIAL{"mapCheckTutorial"};
    static constexpr EventType<Level> LIVE_OPS_MAP_STABLE{"liveOpsUpdateMapZoom"};

    static constexpr EventType<MapCharacterInit> MAP_CHARACTER{"mapCharacter"};
    static constexpr EventType<MapCharacterInit> LIVE_OPS_MAP_CHARACTER{"liveOpsMapCharacter"};

    /// Moves the camera to the next level, and goes on once it is there.
    struct Focus {
        std::function<void()> then = {};
    };
    static constexpr EventType<Focus> SET_FOCUS_AND_RUN_FUNCTION{"setFocusAndRunFunction"};
    struct Highlight {
        std::vector<int> levelNos = {};
    };
    static constexpr EventType<Highlight> SET_FOCUS_AND_HIGHLIGHT{"setFocusAndHighlight"};

    static constexpr EventType<MapEvent> SHOW_COLLECTED_ITEM{"showCollectedItem"};
    static constexpr EventType<MapEvent> CHECK_MAP_AVAILABLE{"checkMapAvailable"};
    static constexpr EventType<MapEvent> CHECK_SUBSCRIPTION_AWARD{"checkSubscriptionAward"};
    static constexpr EventType<MapEvent> CHECK_AWARD_CHEST{"checkAwardChest"};
};
