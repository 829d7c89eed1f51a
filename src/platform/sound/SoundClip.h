#pragma once

#include "sound/Sound.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

/// A short sound, decoded as a whole, at the latest when it is first played. It may have several takes: each play picks
/// one at random, never the last again.
class SoundClip : public Sound {
public:
    /// Pairs of samples, left and right, 44,100 a second.
    using Take = std::vector<float>;

    SoundClip() = default;
    explicit SoundClip(const Take& take) { add(take); }

    void add(const Take& take) { _takes.push_back({compress(take)}); }
    void add(std::string file) { _takes.push_back({.file = std::move(file)}); }
    Ref<SoundChannel> play(double volume = 1, double position = 0, int times = 1) override;

private:
    struct Recording {
        std::vector<int16_t> samples = {}; // half as large as a take
        std::string file = {};             // as long as it is not decoded
        std::weak_ptr<const Take> playing = {};
    };
    std::vector<Recording> _takes;
    std::optional<size_t> _last;

    size_t pick();
    static std::vector<int16_t> compress(const Take& take);
};
