/*
 * Stores a sound as one channel if left and right are equal throughout, which halves its samples.
 */
#include "sound/DecodedSound.h"

DecodedSound::DecodedSound(const std::vector<float>& pairs)
{
    bool isOnBothSides = true;
    for (size_t i = 0; i + 1 < pairs.size(); i += 2)
        isOnBothSides &= pairs[i] == pairs[i + 1];
    channels = isOnBothSides ? 1 : 2;
    samples.reserve(pairs.size() / 2 * static_cast<size_t>(channels));
    // An odd last value is dropped.
    for (size_t i = 0; i < pairs.size() / 2 * 2; i += isOnBothSides ? 2 : 1)
        samples.push_back(toSample(pairs[i]));
}
