#pragma once

#include <optional>
#include <string_view>
#include <vector>

/// Decodes whole sound files: WAV with 16 bits a sample, and MP3.
class SoundFile {
public:
    static constexpr int LONGEST = 120; // seconds; what is longer is music, and that is streamed

    /// Pairs of samples, left and right, 44,100 a second; none when the file is broken or too long. Any thread may call
    /// it.
    static std::optional<std::vector<float>> decode(std::string_view file);
};
