#pragma once

#include "event/EventSender.h"
#include "events/MapCharacterInit.h"

#include <functional>
#include <vector>

/// What happens on the world map, and what it is asked to do.
struct MapEvent {
    struct Flatten {
        bool instantFlatten = false;
    };
    static constexpr EventType<MapEvent> SET_FLATTEN{"setFlatten"};
    static constexpr EventType<MapEvent> SET_UNFLATTEN{"setUnflatten"};
    static constexpr EventType<Flatten> UPDATE_FLATTEN{"updateFlatten"};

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

    /// Moves the camera to a level, and then opens what belongs to it.
    struct Focus {
        int levelNo = 0;
        std::function<void()> open = {};
    };
    static constexpr EventType<Focus> SET_FOCUS{"setFocus"}; // opens nothing
    static constexpr EventType<Focus> SET_FOCUS_AND_OPEN_PANEL{"setFocusAndOpenPanel"};
    static constexpr EventType<Focus> SET_FOCUS_AND_RUN_FUNCTION{"setFocusAndRunFunction"}; // to the next level
    struct Highlight {
        std::vector<int> levelNos = {};
    };
    static constexpr EventType<Highlight> SET_FOCUS_AND_HIGHLIGHT{"setFocusAndHighlight"};

    static constexpr EventType<MapEvent> SHOW_COLLECTED_ITEM{"showCollectedItem"};
    static constexpr EventType<MapEvent> CHECK_MAP_AVAILABLE{"checkMapAvailable"};
    static constexpr EventType<MapEvent> REMEMBER_MAP_POS{"rememberMapPos"};
    static constexpr EventType<MapEvent> CHECK_SUBSCRIPTION_AWARD{"checkSubscriptionAward"};
    static constexpr EventType<MapEvent> CHECK_AWARD_CHEST{"checkAwardChest"};
};
