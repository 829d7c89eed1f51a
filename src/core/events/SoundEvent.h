#pragma once

#include "event/EventSender.h"

/// Sent on the event bus to change the music or all sounds.
struct SoundEvent {
    static constexpr EventType<SoundEvent> UPDATE_SCREEN{"updateScreen"}; // other music may have to be played now
    static constexpr EventType<SoundEvent> TOGGLE_MUSIC{"toggleMusic"};
    static constexpr EventType<SoundEvent> TOGGLE_SOUNDS{"toggleSounds"};
    static constexpr EventType<SoundEvent> PAUSE_SOUNDS{"pauseSounds"}; // sent before an ad
    static constexpr EventType<SoundEvent> UN_PAUSE_SOUNDS{"unPauseSounds"};
};
