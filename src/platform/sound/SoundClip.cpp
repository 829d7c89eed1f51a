#include "sound/SoundClip.h"

#include "sound/Mixer.h"
#include "sound/SoundFeed.h"
#include "sound/SoundFile.h"
#include "time/Random.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float FULL = 32767; // of a sample as it is kept

} // namespace

size_t SoundClip::pick()
{
    const size_t others = _takes.size() - (_last ? 1 : 0);
    if (others == 0)
        return *_last;
    const auto choice = static_cast<size_t>(Random::current().next() * static_cast<double>(others));
    _last = _last && choice >= *_last ? choice + 1 : choice;
    return *_last;
}

Ref<SoundChannel> SoundClip::play(double volume, double position, int times)
{
    if (times < 1)
        return nullptr;
    Recording& take = _takes[pick()];
    if (!take.file.empty())
        take.samples = compress(SoundFile::decode(std::exchange(take.file, {})).value_or(Take()));
    std::shared_ptr<const Take> playing = take.playing.lock();
    if (!playing) {
        Take samples(take.samples.size());
        std::ranges::transform(take.samples, samples.begin(), [](int16_t sample) { return sample / FULL; });
        take.playing = playing = std::make_shared<const Take>(std::move(samples));
    }
    return Mixer::current().play(playing, volume, position, times);
}

std::vector<int16_t> SoundClip::compress(const Take& take)
{
    std::vector<int16_t> samples(take.size());
    std::ranges::transform(take, samples.begin(), [](float sample) {
        return static_cast<int16_t>(std::lround(std::clamp(sample, -1.0f, 1.0f) * FULL));
    });
    return samples;
}
