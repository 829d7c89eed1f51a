#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

/// Reads an MP3 step by step, also while the end of the file is still on its way. The silence that an encoder puts
/// before and behind the sound is left out where the file says how much it is, so that music repeats without a seam.
class Mp3Reader {
public:
    enum class Step { SOUND, WAITING, END };

    Mp3Reader();
    ~Mp3Reader();

    /// Appends the next few pairs of samples to `out`. `file` is all of the file that there is so far, `isWhole` tells
    /// that nothing follows. When it isn't heard, the same number of silent samples comes out, at a fraction of the
    /// cost.
    Step read(std::string_view file, bool isWhole, std::vector<float>& out, bool isHeard = true);

    /// Begins again.
    void rewind();

    /// Frames a second; 0 until the first sound.
    int rate() const { return _rate; }

private:
    struct Decoder;
    std::unique_ptr<Decoder> _decoder;
    size_t _at = 0;         // in the file
    bool _isInStep = false; // the last frame ended where the next one should begin
    uint32_t _format = 0;   // what all headers of the file have in common
    int _rate = 0;
    size_t _toSkip = 0; // silence of the encoder, in pairs of samples
    uint64_t _left = 0; // pairs of samples until the sound ends

    Step find(std::string_view file, bool isWhole, size_t& size);
    bool readTag(std::string_view frame, size_t samples);
    void decode(std::string_view frame, size_t samples, std::vector<float>& out, bool isHeard);
};
