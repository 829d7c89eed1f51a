#pragma once

#include "event/EventSender.h"
#include "vos/InitObject.h"

/// What happens on the world map, and what it is asked to do.
struct MapEvent {
    static constexpr EventType<MapEvent> SET_FLATTEN{"setFlatten"};
    static constexpr EventType<MapEvent> SET_UNFLATTEN{"setUnflatten"};
    static constexpr EventType<MapEvent> UPDATE_FLATTEN{"updateFlatten"}; // instantFlatten
    static constexpr EventType<MapEvent> CHECK_NEW_STORY{"openNewStory"}; // initObj: the level
    static constexpr EventType<MapEvent> MAP_STABLE{"updateMapZoom"};     // levelNo, isCompleted
    static constexpr EventType<MapEvent> MAP_CHARACTER{"mapCharacter"};   // initObj: what he does
    static constexpr EventType<MapEvent> SHOW_COLLECTED_ITEM{"showCollectedItem"};
    static constexpr EventType<MapEvent> CHECK_MAP_AVAILABLE{"checkMapAvailable"};
    static constexpr EventType<MapEvent> SET_FOCUS{"setFocus"};                            // initObj: an OpenPanelEvent
    static constexpr EventType<MapEvent> SET_FOCUS_AND_OPEN_PANEL{"setFocusAndOpenPanel"}; // initObj: as above
    static constexpr EventType<MapEvent> SET_FOCUS_AND_HIGHLIGHT{"setFocusAndHighlight"};  // initObj: levels
    static constexpr EventType<MapEvent> SET_FOCUS_AND_RUN_FUNCTION{"setFocusAndRunFunction"};
    static constexpr EventType<MapEvent> REMEMBER_MAP_POS{"rememberMapPos"};
    static constexpr EventType<MapEvent> CHECK_TUTORIAL{"mapCheckTutorial"}; // levelNo, isCompleted
    static constexpr EventType<MapEvent> CHECK_SUBSCRIPTION_AWARD{"checkSubscriptionAward"};
    static constexpr EventType<MapEvent> CHECK_AWARD_CHEST{"checkAwardChest"};
    static constexpr EventType<MapEvent> LIVE_OPS_MAP_CHARACTER{"liveOpsMapCharacter"}; // initObj: what he does
    static constexpr EventType<MapEvent> LIVE_OPS_MAP_STABLE{"liveOpsUpdateMapZoom"};   // isCompleted

    InitObject initObj = {};
    int levelNo = 0;
    bool isCompleted = false;
    bool fromStartPanel = false;
    bool instantFlatten = false;
};
