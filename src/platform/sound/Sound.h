#pragma once

#include "base/Ref.h"
#include "sound/SoundChannel.h"

#include <memory>

/// Base class of short sounds (`SoundClip`) and music (`SoundStream`). A sound can be played several times at once.
class Sound : public RefCounted {
public:
    /// Plays the sound on a new channel and repeats it without a gap, `times` times in total. `position` is the start
    /// of the first repetition, in milliseconds. Returns null if the sound has failed to load or if too many sounds are
    /// playing.
    virtual Ref<SoundChannel> play(double volume = 1, double position = 0, int times = 1) = 0;

    /// Decodes the sound in advance, so that `play` starts without delay. The decoded sound stays in memory as long as
    /// the caller keeps the result.
    using Prepared = std::shared_ptr<const void>;
    virtual Prepared prepare() { return nullptr; }
};
