#pragma once

#include "base/Ref.h"
#include "sound/SoundChannel.h"

#include <memory>

/// Something to be heard: a clip of a library or streamed music. It can be played several times at once.
class Sound : public Counted {
public:
    /// Plays `times` times without a gap on a channel of its own. The first time it begins at the position, in
    /// milliseconds. None when it can't be played or far too much is playing already.
    virtual Ref<SoundChannel> play(double volume = 1, double position = 0, int times = 1) = 0;

    /// As long as somebody holds what it gives, the sound begins in the moment in which it is played.
    using Ready = std::shared_ptr<const void>;
    virtual Ready prepare() { return nullptr; }
};
