#pragma once

#include "event/EventSender.h"

/// What the game asks of its sounds as a whole. Sent on the bus.
struct SoundEvent {
    static constexpr EventType<SoundEvent> UPDATE_SCREEN{"updateScreen"}; // another state, perhaps other music
    static constexpr EventType<SoundEvent> TOGGLE_MUSIC{"toggleMusic"};
    static constexpr EventType<SoundEvent> TOGGLE_SOUNDS{"toggleSounds"};
    static constexpr EventType<SoundEvent> PAUSE_SOUNDS{"pauseSounds"}; // silence for an advert
    static constexpr EventType<SoundEvent> UN_PAUSE_SOUNDS{"unPauseSounds"};
};
