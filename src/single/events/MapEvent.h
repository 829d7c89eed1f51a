#pragma once

#include "event/EventSender.h"
#include "events/MapCharacterInit.h"

#include <functional>
#include <vector>

struct MapEvent {
    /// The level after which the map has to be updated.
    struct Level {
        int levelNo = 0;
        bool isCompleted = false;
        bool fromStartPanel = false; // the player has only closed the level's start panel
    };
    static constexpr EventType<Level> CHECK_NEW_STORY{"openNewStory"};
    /// Sent when nothing is open above the map any more: the map then shows the player where to go on.
    static constexpr EventType<Level> MAP_STABLE{"updateMapZoom"};
    static constexpr EventType<Level> CHECK_TUTORIAL{"mapCheckTutorial"};
    static constexpr EventType<Level> LIVE_OPS_MAP_STABLE{"liveOpsUpdateMapZoom"};

    static constexpr EventType<MapCharacterInit> MAP_CHARACTER{"mapCharacter"};
    static constexpr EventType<MapCharacterInit> LIVE_OPS_MAP_CHARACTER{"liveOpsMapCharacter"};

    /// Scrolls the map to the next level, then calls `then`.
    struct Focus {
        std::function<void()> then = {};
    };
    static constexpr EventType<Focus> SET_FOCUS_AND_RUN_FUNCTION{"setFocusAndRunFunction"};
    struct Highlight {
        std::vector<int> levelNos = {};
    };
    static constexpr EventType<Highlight> SET_FOCUS_AND_HIGHLIGHT{"setFocusAndHighlight"};

    static constexpr EventType<MapEvent> SHOW_COLLECTED_ITEM{"showCollectedItem"};
    /// Sent when the map may have to begin or stop taking touches.
    static constexpr EventType<MapEvent> CHECK_MAP_AVAILABLE{"checkMapAvailable"};
    static constexpr EventType<MapEvent> CHECK_SUBSCRIPTION_AWARD{"checkSubscriptionAward"};
    static constexpr EventType<MapEvent> CHECK_AWARD_CHEST{"checkAwardChest"};
};
