/*
 * Plays one of several variants of a sound, chosen at random, and decodes files on a worker thread
 * when they are first needed. All plays of a variant share one `Decoded`, to which the variant
 * itself has only a weak reference. It is therefore released when no channel, prepared result or
 * running decoding uses it, and decoded again later. Channels that start too early wait in its
 * list until the samples arrive.
 */
#include "sound/SoundClip.h"

#include "base/Missing.h"
#include "sound/Mixer.h"
#include "sound/SoundFile.h"
#include "time/Random.h"
#include "work/Workers.h"

struct SoundClip::Decoded {
    struct Play {
        Ref<SoundChannel> channel;
        int times;
    };
    DecodedSound sound;
    bool isReady = false;
    std::vector<Play> waiting;

    static std::shared_ptr<const DecodedSound> soundOf(const std::shared_ptr<Decoded>& decoded)
    {
        // Points to the sound but shares ownership of the whole `Decoded`, so that a playing
        // channel also lets `decode` find it again.
        return {decoded, &decoded->sound};
    }
};

void SoundClip::add(DecodedSound sound)
{
    const auto kept = std::make_shared<Decoded>();
    kept->sound = std::move(sound);
    kept->isReady = true;
    // `permanentSound` keeps the samples, because there is no file from which they could be
    // decoded again.
    _variants.push_back({.file = {}, .decoded = kept, .permanentSound = kept});
}

void SoundClip::add(std::string file)
{
    _variants.push_back({.file = std::move(file), .decoded = {}, .permanentSound = {}});
}

// Avoids playing the same variant twice in a row, if there are others. `_variants` must not be
// empty.
size_t SoundClip::chooseVariant()
{
    const size_t others = _variants.size() - (_lastVariantIndex ? 1 : 0);
    if (others == 0)
        return *_lastVariantIndex;
    const auto choice = static_cast<size_t>(Random::current().next() * static_cast<double>(others));
    // Skips the last variant: if it was 1 of 3, the choices 0 and 1 become 0 and 2.
    _lastVariantIndex = _lastVariantIndex && choice >= *_lastVariantIndex ? choice + 1 : choice;
    return *_lastVariantIndex;
}

/// Starts to decode a file on another thread, unless that was done already. A damaged file is reported as missing and
/// becomes silence.
std::shared_ptr<SoundClip::Decoded> SoundClip::decode(Variant& variant)
{
    if (auto decoded = variant.decoded.lock())
        return decoded;
    auto decoded = std::make_shared<Decoded>();
    variant.decoded = decoded;
    const auto work = [file = variant.file] { return SoundFile::decode(file); };
    // Part of the error message. It shows whether a path was passed to `add` instead of the file's content.
    const std::string beginning = variant.file.substr(0, 80);
    // The references to the clip and to `decoded` keep both alive until the result is there, even
    // if nobody else does.
    Workers::current().run(*this, work, [=, clip = Ref<SoundClip>(this)](std::optional<DecodedSound>&& sound) {
        if (sound)
            decoded->sound = std::move(*sound);
        else
            Missing::report("sound", "that can be decoded: " + beginning);
        // Also set after a failure, so that channels get an empty sound and end instead of waiting
        // forever.
        decoded->isReady = true;
        for (const auto& [channel, times] : std::exchange(decoded->waiting, {}))
            if (channel->isPlaying())
                Mixer::setSound(*channel, Decoded::soundOf(decoded), times);
    });
    return decoded;
}

Ref<SoundChannel> SoundClip::play(double volume, double position, int times)
{
    if (_variants.empty())
        Missing::report("sound", "in an empty clip");
    // `Mixer::setSound` relies on at least one repetition; with 0, its number of frames could wrap
    // around.
    if (times < 1 || _variants.empty())
        return nullptr;
    const auto decoded = decode(_variants[chooseVariant()]);
    if (decoded->isReady)
        return Mixer::current().play(Decoded::soundOf(decoded), volume, position, times);
    // Occupies a voice at once, so the caller can already stop the channel or change its volume.
    const Ref<SoundChannel> channel = Mixer::current().play(nullptr, volume, position, times);
    if (channel)
        decoded->waiting.push_back({channel, times});
    return channel;
}

Sound::Prepared SoundClip::prepare()
{
    std::vector<std::shared_ptr<Decoded>> all;
    for (Variant& variant : _variants)
        all.push_back(decode(variant));
    // The result owns every `Decoded`, so `play` finds them for as long as the caller keeps it.
    return std::make_shared<const std::vector<std::shared_ptr<Decoded>>>(std::move(all));
}
