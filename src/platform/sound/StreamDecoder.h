#pragma once

#include "base/Ref.h"
#include "sound/Mp3Reader.h"
#include "sound/Resampler.h"

#include <optional>

class SoundStream;
struct Voice;

/// Decodes music on the main thread into a ring buffer, from which a `Voice` plays it.
class StreamDecoder {
public:
    /// `start` is an audio frame. The stream is played `times` times in total.
    StreamDecoder(Ref<SoundStream> stream, uint64_t start, int times);
    ~StreamDecoder();

    void connect(Voice& voice);
    /// Decodes until the ring buffer contains this number of unplayed frames, if enough of the file has arrived.
    void fillRingBuffer(Voice& voice, size_t frames, bool isHeard);

    /// The number of audio frames in the stream; 0 until its end was decoded once.
    double length() const { return _lengthInFrames; }

    static constexpr size_t RING_BUFFER_FRAMES = 1 << 16; // about 1.5 seconds

private:
    const Ref<SoundStream> _stream;
    const uint64_t _startOutputFrame;
    int _repetitionsLeft;
    Mp3Reader _reader;
    std::optional<Resampler> _resampler;
    size_t _bytesNeededToPlay = 0; // bytes of the file that must have arrived before playback starts or continues
    uint64_t _decodedFrames = 0;   // frames decoded in this repetition, at the file's own sample rate
    bool _isFirstRepetition = true;
    double _lengthInFrames = 0;
    std::vector<float> _decodedSamples;
    std::vector<float> _convertedSamples;
    std::vector<int16_t> _ringBuffer;

    uint64_t startFrame() const;
    bool decode(bool isHeard);
    bool startNextRepetition();
    void writeToRingBuffer(Voice& voice);
};
