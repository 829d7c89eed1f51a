#pragma once

#include "sound/DecodedSound.h"

#include <optional>
#include <string_view>

/// Decodes WAV files with 16 bits per sample, and MP3 files.
class SoundFile {
public:
    static constexpr int MAX_SECONDS = 120; // longer files have to be played with `SoundStream`

    /// Returns nothing if the file is damaged or too long. Can be called on any thread.
    static std::optional<DecodedSound> decode(std::string_view file);
    /// Returns true for all files that are not WAV files.
    static bool isCompressed(std::string_view file);
};
