#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

/// Decodes an MP3 file step by step, also during its download. Skips the silence that encoders add at the beginning and
/// end, if the file contains its length, so that music repeats without a gap.
class Mp3Reader {
public:
    enum class Result { SOUND, NEEDS_MORE_DATA, END };

    Mp3Reader();
    ~Mp3Reader();

    /// Decodes the next MP3 frame and appends its samples to `out` as pairs (left, right). `file` is the part of the
    /// file that has arrived, `isWhole` tells whether that is everything. If `isHeard` is false, the samples are
    /// silent, which is much faster.
    Result read(std::string_view file, bool isWhole, std::vector<float>& out, bool isHeard = true);

    void rewind();

    /// Sample rate in hertz; 0 until the first frame was read.
    int sampleRate() const { return _sampleRate; }

private:
    struct Decoder;
    std::unique_ptr<Decoder> _decoder;
    size_t _position = 0;         // index in the file
    bool _isAtFrameStart = false; // the previous frame was valid, so the next one starts at `_position`
    uint32_t _commonHeaderBits = 0;
    int _sampleRate = 0;
    size_t _silentSamplesLeft = 0; // remaining silence of the encoder, in pairs of samples
    uint64_t _samplesLeft = 0;     // pairs of samples until the end of the sound

    Result findFrame(std::string_view file, bool isWhole, size_t& size);
    bool readInfoFrame(std::string_view frame, size_t samples);
    void decode(std::string_view frame, size_t samples, std::vector<float>& out, bool isHeard);
};
