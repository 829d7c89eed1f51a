#pragma once

#include "base/Owner.h"
#include "sound/Sound.h"
#include "sound/SoundTake.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

/// A short sound. It may have several takes: each play picks one at random, never the last again.
///
/// A take that is given as a file is decoded beside the game when it is played, and then begins a moment later; whoever
/// needs it in time prepares it. What is decoded goes when it ends, since all sounds together would be ten times as
/// large as their files.
class SoundClip : public Sound, private Owner {
public:
    SoundClip() = default;
    explicit SoundClip(SoundTake take) { add(std::move(take)); }

    void add(SoundTake take);
    /// The content of a WAV or MP3 file, not its path.
    void add(std::string file);
    Ref<SoundChannel> play(double volume = 1, double position = 0, int times = 1) override;
    Ready prepare() override;

private:
    struct Decoded;
    struct Take {
        std::string file;
        std::weak_ptr<Decoded> decoded;
        std::shared_ptr<Decoded> kept; // what was no file
    };
    std::vector<Take> _takes;
    std::optional<size_t> _last;

    size_t pick();
    std::shared_ptr<Decoded> decode(Take& take);
};
