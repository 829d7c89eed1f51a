#pragma once

#include "base/Owner.h"
#include "sound/DecodedSound.h"
#include "sound/Sound.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

/// A short sound. It may have several variants: `play` chooses one at random, but never the same twice in a row.
///
/// Compressed files are only decoded when they are played, on another thread, which delays the sound a little. Call
/// `prepare` to avoid that. Decoded sounds are released when they have ended, since all together would take ten times
/// as much memory as their files.
class SoundClip : public Sound, private Owner {
public:
    SoundClip() = default;
    explicit SoundClip(DecodedSound sound) { add(std::move(sound)); }

    void add(DecodedSound sound);
    /// Adds the content of a WAV or MP3 file, not its path.
    void add(std::string file);
    Ref<SoundChannel> play(double volume = 1, double position = 0, int times = 1) override;
    Prepared prepare() override;

private:
    struct Decoded;
    struct Variant {
        std::string file;
        std::weak_ptr<Decoded> decoded;
        /// Keeps a sound that was added without a file, since it can't be decoded again.
        std::shared_ptr<Decoded> permanentSound;
    };
    std::vector<Variant> _variants;
    std::optional<size_t> _lastVariantIndex;

    size_t chooseVariant();
    std::shared_ptr<Decoded> decode(Variant& variant);
};
