#include "sound/SoundFeed.h"

#include "sound/SoundStream.h"
#include "sound/SoundTake.h"
#include "sound/Voice.h"

#include <algorithm>

namespace {

// Audio frames that one step may produce. An MP3 frame at 8,000 Hz results in the most.
constexpr size_t MOST_AT_ONCE = 8192;
// Audio frames that are decoded in advance in each frame of the main loop. More would delay the game when music starts.
constexpr size_t PORTION = 8820;
constexpr size_t A_WHILE = 150'000; // bytes, about ten seconds of music

} // namespace

SoundFeed::SoundFeed(Ref<SoundStream> stream, uint64_t start, int times)
    : _stream(std::move(stream)), _start(start), _times(times), _ring(2 * RING)
{
}

SoundFeed::~SoundFeed() = default;

void SoundFeed::connect(Voice& voice)
{
    voice.samples = _ring.data();
    voice.channels = 2;
    voice.length = RING;
    voice.first = 0;
    voice.written = 0;
    voice.isWhole = false;
}

/// If playback has caught up with the download, it pauses until about ten more seconds have arrived. Otherwise music on
/// a slow network would be interrupted all the time.
void SoundFeed::fill(Voice& voice, size_t frames, bool isHeard)
{
    if (!_stream->isComplete() && _stream->file().size() < _enough)
        return;
    frames = std::min({frames, RING - MOST_AT_ONCE, static_cast<size_t>(voice.written - voice.played) + PORTION});
    while (!voice.isWhole && voice.written - voice.played < frames) {
        _converted.clear();
        const bool goesOn = decode(isHeard);
        write(voice);
        if (_times == 0)
            voice.isWhole = true;
        if (!goesOn && !voice.isWhole && voice.written == voice.played)
            _enough = _stream->file().size() + A_WHILE;
        if (!goesOn)
            return;
    }
}

/// The frame at which the current repetition starts, at the file's own sample rate.
uint64_t SoundFeed::firstToPlay() const
{
    return _isFirst ? _start * _reader.rate() / Resampler::RATE : 0;
}

/// Decodes the next part. Returns false if the file has ended or more of it has to be downloaded first.
bool SoundFeed::decode(bool isHeard)
{
    // The frames directly before the start are decoded, too, since MP3 frames depend on their predecessors.
    const bool isFarBefore = _read + 4000 < firstToPlay();
    _decoded.clear();
    switch (_reader.read(_stream->file(), _stream->isComplete(), _decoded, isHeard && !isFarBefore)) {
    case Mp3Reader::Step::WAITING:
        return false;
    case Mp3Reader::Step::END:
        return endPass();
    case Mp3Reader::Step::SOUND:
        break;
    }
    if (!_resampler)
        _resampler.emplace(_reader.rate());
    const size_t frames = _decoded.size() / 2;
    const uint64_t first = firstToPlay();
    const size_t dropped = first > _read ? static_cast<size_t>(std::min<uint64_t>(first - _read, frames)) : 0;
    _read += frames;
    _resampler->convert(_decoded.data() + 2 * dropped, frames - dropped, _converted);
    return true;
}

/// Starts the next repetition, if there is one. Keeps the resampler, so that no click is heard in between.
bool SoundFeed::endPass()
{
    if (_read > 0)
        _length = static_cast<double>(_read) * Resampler::RATE / _reader.rate();
    _times = _read == 0 || _stream->hasFailed() ? 0 : _times - 1;
    _isFirst = false;
    _read = 0;
    _reader.rewind();
    if (_times == 0 && _resampler)
        _resampler->finish(_converted);
    return _times > 0;
}

void SoundFeed::write(Voice& voice)
{
    uint64_t at = voice.written;
    for (size_t done = 0; done < _converted.size();) {
        const size_t to = at % RING;
        const size_t piece = std::min(_converted.size() / 2 - done / 2, RING - to);
        std::transform(_converted.data() + done, _converted.data() + done + 2 * piece, _ring.data() + 2 * to,
                       SoundTake::sample);
        done += 2 * piece;
        at += piece;
    }
    voice.written.store(at, std::memory_order_release);
}
