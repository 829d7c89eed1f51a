#pragma once

#include "base/Ref.h"
#include "sound/SoundChannel.h"

/// Something to be heard: a clip of a library or streamed music. It can be played several times at once.
class Sound : public Counted {
public:
    /// Begins on a channel of its own, at a position in milliseconds, and plays so many times; all but the first time
    /// from the beginning, without a gap. None when it can't be played or far too much is playing already.
    virtual Ref<SoundChannel> play(double volume = 1, double position = 0, int times = 1) = 0;
};
