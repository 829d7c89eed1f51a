#pragma once

#include "sound/Sound.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

/// A short sound. Its file is decoded when it is played, and what is decoded goes when it ends: all sounds of the game
/// would be ten times as large as their files. It may have several takes: each play picks one at random, never the last
/// again.
class SoundClip : public Sound {
public:
    /// Pairs of samples, left and right, 44,100 a second.
    using Take = std::vector<float>;

    SoundClip() = default;
    explicit SoundClip(Take take) { add(std::move(take)); }

    void add(Take take) { _takes.push_back({.given = std::make_shared<const Take>(std::move(take))}); }
    void add(std::string file) { _takes.push_back({.file = std::move(file)}); }
    Ref<SoundChannel> play(double volume = 1, double position = 0, int times = 1) override;

private:
    using Samples = std::shared_ptr<const Take>;
    struct Recording {
        Samples given = {}; // or else there is a file
        std::string file = {};
        std::weak_ptr<const Take> playing = {};

        Samples samples();
    };
    std::vector<Recording> _takes;
    std::optional<size_t> _last;

    size_t pick();
};
