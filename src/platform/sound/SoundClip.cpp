#include "sound/SoundClip.h"

#include "sound/Mixer.h"
#include "sound/SoundFeed.h"
#include "sound/SoundFile.h"
#include "time/Random.h"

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
    if (!take.samples)
        take.samples = std::make_shared<const Take>(SoundFile::decode(std::exchange(take.file, {})).value_or(Take()));
    return Mixer::current().play(take.samples, volume, position, times);
}
