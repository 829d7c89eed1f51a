#include "sound/SoundClip.h"

#include "sound/Mixer.h"
#include "sound/SoundFeed.h"

#include <random>

size_t SoundClip::pick()
{
    static std::minstd_rand random;
    const size_t others = _takes.size() - (_isFresh ? 0 : 1);
    if (others == 0)
        return 0;
    const size_t choice = random() % others;
    const size_t taken = choice + (!_isFresh && choice >= _last ? 1 : 0);
    _isFresh = false;
    return _last = taken;
}

Ref<SoundChannel> SoundClip::play(double volume, double position, int times)
{
    if (times < 1)
        return nullptr;
    return Mixer::current().play(_takes[pick()], volume, position, times);
}
