#pragma once

#include "sound/SoundTake.h"

#include <optional>
#include <string_view>

/// Decodes whole sound files: WAV with 16 bits a sample, and MP3.
class SoundFile {
public:
    static constexpr int LONGEST = 120; // seconds; what is longer is music, and that is streamed

    /// None when the file is broken or too long. Any thread may call it.
    static std::optional<SoundTake> decode(std::string_view file);
    /// Decoded it would be many times as large.
    static bool isPacked(std::string_view file);
};
