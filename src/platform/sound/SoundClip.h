#pragma once

#include "sound/Sound.h"

#include <memory>
#include <optional>
#include <vector>

/// A short sound, decoded as a whole. It may have several takes: each play picks one at random, never the last again.
class SoundClip : public Sound {
public:
    /// Pairs of samples, left and right, 44,100 a second.
    using Take = std::vector<float>;

    explicit SoundClip(Take take) { add(std::move(take)); }

    void add(Take take) { _takes.push_back(std::make_shared<const Take>(std::move(take))); }
    Ref<SoundChannel> play(double volume = 1, double position = 0, int times = 1) override;

private:
    std::vector<std::shared_ptr<const Take>> _takes;
    std::optional<size_t> _last;

    size_t pick();
};
