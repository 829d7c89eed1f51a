#pragma once

#include "base/Static.h"

#include <map>
#include <string>
#include <vector>

/// Plays the spoken lines of the world's guide: at the start and end of a level, and for boosters. No line is repeated
/// until all lines of its kind were played. A new line stops the last one.
class VoiceLines {
public:
    static void playStartCurrentSound();
    static void playEndCurrentSound(const std::string& ending);
    static void playHelperSound();
    /// After a change of worlds, all lines of the new world can be played again.
    static void rechargeSounds();

private:
    /// Lines that were not played yet, by kind and world.
    inline static Static<std::map<std::string, std::vector<int>>> _unplayedLines;
    inline static Static<std::string> _lastSoundName;
    inline static Static<int> _mapNo{-1};

    static void play(const std::string& kind);
};
