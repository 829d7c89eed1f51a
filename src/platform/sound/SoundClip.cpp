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
    SoundTake take;
    bool isReady = false;
    std::vector<Play> waiting;

    static std::shared_ptr<const SoundTake> takeOf(const std::shared_ptr<Decoded>& decoded)
    {
        return {decoded, &decoded->take};
    }
};

void SoundClip::add(SoundTake sound)
{
    const auto kept = std::make_shared<Decoded>();
    kept->take = std::move(sound);
    kept->isReady = true;
    _takes.push_back({.file = {}, .decoded = kept, .kept = kept});
}

void SoundClip::add(std::string file)
{
    _takes.push_back({.file = std::move(file), .decoded = {}, .kept = {}});
}

size_t SoundClip::pick()
{
    const size_t others = _takes.size() - (_last ? 1 : 0);
    if (others == 0)
        return *_last;
    const auto choice = static_cast<size_t>(Random::current().next() * static_cast<double>(others));
    _last = _last && choice >= *_last ? choice + 1 : choice;
    return *_last;
}

/// Starts to decode a file on another thread, unless that was done already. A damaged file is reported as missing and
/// becomes silence.
std::shared_ptr<SoundClip::Decoded> SoundClip::decode(Take& variant)
{
    if (auto decoded = variant.decoded.lock())
        return decoded;
    auto decoded = std::make_shared<Decoded>();
    variant.decoded = decoded;
    const auto work = [file = variant.file] { return SoundFile::decode(file); };
    // Shows the mistake if a path was passed to `add` instead of the file's content.
    const std::string beginning = variant.file.substr(0, 80);
    Workers::current().run(*this, work, [=, clip = Ref<SoundClip>(this)](std::optional<SoundTake>&& sound) {
        if (sound)
            decoded->take = std::move(*sound);
        else
            Missing::report("sound", "that can be decoded: " + beginning);
        decoded->isReady = true;
        for (const auto& [channel, times] : std::exchange(decoded->waiting, {}))
            if (channel->isPlaying())
                Mixer::give(*channel, Decoded::takeOf(decoded), times);
    });
    return decoded;
}

Ref<SoundChannel> SoundClip::play(double volume, double position, int times)
{
    if (_takes.empty())
        Missing::report("sound", "in an empty clip");
    if (times < 1 || _takes.empty())
        return nullptr;
    const auto decoded = decode(_takes[pick()]);
    if (decoded->isReady)
        return Mixer::current().play(Decoded::takeOf(decoded), volume, position, times);
    const Ref<SoundChannel> channel = Mixer::current().play(nullptr, volume, position, times);
    if (channel)
        decoded->waiting.push_back({channel, times});
    return channel;
}

Sound::Ready SoundClip::prepare()
{
    std::vector<std::shared_ptr<Decoded>> all;
    for (Take& variant : _takes)
        all.push_back(decode(variant));
    return std::make_shared<const std::vector<std::shared_ptr<Decoded>>>(std::move(all));
}
