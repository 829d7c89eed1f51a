#include "sound/SoundClip.h"

#include "sound/Mixer.h"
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

SoundClip::Samples SoundClip::Recording::samples()
{
    if (given)
        return given;
    Samples samples = playing.lock();
    if (!samples)
        playing = samples = std::make_shared<const Take>(SoundFile::decode(file).value_or(Take()));
    return samples;
}

Ref<SoundChannel> SoundClip::play(double volume, double position, int times)
{
    return times < 1 ? nullptr : Mixer::current().play(_takes[pick()].samples(), volume, position, times);
}
