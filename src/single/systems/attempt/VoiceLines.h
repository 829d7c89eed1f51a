#pragma once

#include "base/Static.h"

#include <map>
#include <string>
#include <vector>

/// What the guide of the world says around a level. All lines of a kind are heard before one comes again, and never two
/// at once.
class VoiceLines {
public:
    static void playStartCurrentSound();
    static void playEndCurrentSound(const std::string& ending);
    static void playHelperSound();
    /// In another world its guide begins anew.
    static void rechargeSounds();

private:
    inline static Static<std::map<std::string, std::vector<int>>> _bags; // lines not heard yet, by kind and world
    inline static Static<std::string> _lastSoundName;
    inline static Static<int> _mapNo{-1};

    static void play(const std::string& kind);
};
