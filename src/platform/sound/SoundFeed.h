#pragma once

#include "base/Ref.h"
#include "sound/Mp3Reader.h"
#include "sound/Resampler.h"

#include <optional>

class SoundStream;
struct Voice;

/// Decodes a stream a little ahead of its voice, on the game's thread, into a ring that the voice plays.
class SoundFeed {
public:
    /// Begins at a frame, and repeats the whole `times` - 1 times.
    SoundFeed(Ref<SoundStream> stream, uint64_t start, int times);
    ~SoundFeed();

    void connect(Voice& voice);
    /// Sees to it that so many frames lie ready, as far as the stream has arrived.
    void fill(Voice& voice, size_t frames, bool isHeard);

    /// Frames of the whole stream; 0 until its end has been seen.
    double length() const { return _length; }

    static constexpr size_t RING = 1 << 16; // frames: one and a half seconds in which the game's thread may be late

private:
    const Ref<SoundStream> _stream;
    const uint64_t _start;
    int _times;
    Mp3Reader _reader;
    std::optional<Resampler> _resampler;
    size_t _enough = 0; // bytes of the file with which it begins, or goes on
    uint64_t _read = 0; // of this pass, in frames of the file's own rate
    bool _isFirst = true;
    double _length = 0;
    std::vector<float> _decoded;
    std::vector<float> _converted;
    std::vector<int16_t> _ring;

    uint64_t firstToPlay() const;
    bool decode(bool isHeard);
    bool endPass();
    void write(Voice& voice);
};
