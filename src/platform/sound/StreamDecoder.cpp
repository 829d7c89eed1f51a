#include "sound/StreamDecoder.h"

#include "sound/DecodedSound.h"
#include "sound/SoundStream.h"
#include "sound/Voice.h"

#include <algorithm>

namespace {

// Audio frames that one step may produce. An MP3 frame at 8,000 Hz results in the most.
constexpr size_t MAX_AUDIO_FRAMES_PER_DECODING = 8192;
// Audio frames that are decoded in advance in each frame of the main loop. More would delay the game when music starts.
constexpr size_t MAX_AUDIO_FRAMES_PER_DISPLAY_FRAME = 8820;
// When the music has stopped because the download was too slow, it continues after this many more bytes: about ten
// seconds.
constexpr size_t MIN_BYTES_TO_RESUME = 150'000;

} // namespace

StreamDecoder::StreamDecoder(Ref<SoundStream> stream, uint64_t start, int times)
    : _stream(std::move(stream)), _startOutputFrame(start), _repetitionsLeft(times), _ringBuffer(2 * RING_BUFFER_FRAMES)
{
}

StreamDecoder::~StreamDecoder() = default;

void StreamDecoder::connect(Voice& voice)
{
    voice.samples = _ringBuffer.data();
    voice.channels = 2;
    voice.length = RING_BUFFER_FRAMES;
    voice.startFrame = 0;
    voice.writtenFrames = 0;
    voice.isComplete = false;
}

/// If playback has caught up with the download, it pauses until about ten more seconds have arrived. Otherwise music on
/// a slow network would be interrupted all the time.
void StreamDecoder::fillRingBuffer(Voice& voice, size_t frames, bool isHeard)
{
    if (!_stream->isComplete() && _stream->file().size() < _bytesNeededToPlay)
        return;
    frames =
        std::min({frames, RING_BUFFER_FRAMES - MAX_AUDIO_FRAMES_PER_DECODING,
                  static_cast<size_t>(voice.writtenFrames - voice.playedFrames) + MAX_AUDIO_FRAMES_PER_DISPLAY_FRAME});
    while (!voice.isComplete && voice.writtenFrames - voice.playedFrames < frames) {
        _convertedSamples.clear();
        const bool goesOn = decode(isHeard);
        writeToRingBuffer(voice);
        if (_repetitionsLeft == 0)
            voice.isComplete = true;
        if (!goesOn && !voice.isComplete && voice.writtenFrames == voice.playedFrames)
            _bytesNeededToPlay = _stream->file().size() + MIN_BYTES_TO_RESUME;
        if (!goesOn)
            return;
    }
}

/// The frame at which the current repetition starts, at the file's own sample rate.
uint64_t StreamDecoder::startFrame() const
{
    return _isFirstRepetition ? _startOutputFrame * _reader.sampleRate() / Resampler::OUTPUT_RATE : 0;
}

/// Decodes the next part. Returns false if the file has ended or more of it has to be downloaded first.
bool StreamDecoder::decode(bool isHeard)
{
    // The frames directly before the start are decoded, too, since MP3 frames depend on their predecessors.
    const bool isFarBefore = _decodedFrames + 4000 < startFrame();
    _decodedSamples.clear();
    switch (_reader.read(_stream->file(), _stream->isComplete(), _decodedSamples, isHeard && !isFarBefore)) {
    case Mp3Reader::Result::NEEDS_MORE_DATA:
        return false;
    case Mp3Reader::Result::END:
        return startNextRepetition();
    case Mp3Reader::Result::SOUND:
        break;
    }
    if (!_resampler)
        _resampler.emplace(_reader.sampleRate());
    const size_t frames = _decodedSamples.size() / 2;
    const uint64_t first = startFrame();
    const size_t dropped =
        first > _decodedFrames ? static_cast<size_t>(std::min<uint64_t>(first - _decodedFrames, frames)) : 0;
    _decodedFrames += frames;
    _resampler->convert(_decodedSamples.data() + 2 * dropped, frames - dropped, _convertedSamples);
    return true;
}

/// Starts the next repetition, if there is one. Keeps the resampler, so that no click is heard in between.
bool StreamDecoder::startNextRepetition()
{
    if (_decodedFrames > 0)
        _lengthInFrames = static_cast<double>(_decodedFrames) * Resampler::OUTPUT_RATE / _reader.sampleRate();
    _repetitionsLeft = _decodedFrames == 0 || _stream->hasFailed() ? 0 : _repetitionsLeft - 1;
    _isFirstRepetition = false;
    _decodedFrames = 0;
    _reader.rewind();
    if (_repetitionsLeft == 0 && _resampler)
        _resampler->finish(_convertedSamples);
    return _repetitionsLeft > 0;
}

void StreamDecoder::writeToRingBuffer(Voice& voice)
{
    uint64_t at = voice.writtenFrames;
    for (size_t done = 0; done < _convertedSamples.size();) {
        const size_t to = at % RING_BUFFER_FRAMES;
        const size_t piece = std::min(_convertedSamples.size() / 2 - done / 2, RING_BUFFER_FRAMES - to);
        std::transform(_convertedSamples.data() + done, _convertedSamples.data() + done + 2 * piece,
                       _ringBuffer.data() + 2 * to, DecodedSound::toSample);
        done += 2 * piece;
        at += piece;
    }
    voice.writtenFrames.store(at, std::memory_order_release);
}
