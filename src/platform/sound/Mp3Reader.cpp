#include "sound/Mp3Reader.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <limits>
#include <mp3.h>

namespace {

uint32_t readBigEndian(std::string_view bytes, size_t at, int count = 4)
{
    uint32_t value = 0;
    for (int i = 0; i < count; ++i)
        value = value << 8 | static_cast<uint8_t>(bytes[at + i]);
    return value;
}

/// The four bytes at the beginning of each MP3 frame.
struct Header {
    uint32_t bits;

    bool isMpeg1() const { return (bits >> 19 & 3) == 3; }
    bool isMono() const { return (bits >> 6 & 3) == 3; }
    /// The bits that are the same in all frames of a file: sync word, version, layer and sample rate.
    uint32_t format() const { return bits & 0xfffe0c00; }

    bool isValid() const
    {
        return bits >> 21 == 0x7ff && (bits >> 19 & 3) != 1 && (bits >> 17 & 3) == 1 && bitrate() != 0 &&
               (bits >> 10 & 3) != 3;
    }
    int rate() const
    {
        constexpr std::array SAMPLE_RATES{44100, 48000, 32000};
        const int halvings = isMpeg1() ? 0 : (bits >> 19 & 3) == 2 ? 1 : 2;
        return SAMPLE_RATES[bits >> 10 & 3] >> halvings;
    }
    int bitrate() const
    {
        constexpr std::array MPEG1_BITRATES{0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 0};
        constexpr std::array MPEG2_BITRATES{0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160, 0};
        return (isMpeg1() ? MPEG1_BITRATES : MPEG2_BITRATES)[bits >> 12 & 15];
    }
    size_t samples() const { return isMpeg1() ? 1152 : 576; }
    size_t size() const { return samples() * 125 * bitrate() / rate() + (bits >> 9 & 1); }
};

/// The length of the ID3 tag (title, artist …) at the beginning of the file, or 0.
size_t id3Length(std::string_view file)
{
    if (!file.starts_with("ID3") || file.size() < 10)
        return 0;
    size_t length = 0;
    for (int i = 6; i < 10; ++i)
        length = length << 7 | (file[i] & 0x7f);
    return length + 10;
}

} // namespace

struct Mp3Reader::Decoder {
    Mp3Decoder* state = mp3_create();
    std::array<uint8_t, 2048> frame{}; // a frame has at most 1,441 bytes; the decoder may read beyond its end
    std::array<float, MP3_MOST_SAMPLES> samples;

    ~Decoder() { mp3_destroy(state); }
};

Mp3Reader::Mp3Reader() : _decoder(std::make_unique<Decoder>())
{
    rewind();
}

Mp3Reader::~Mp3Reader() = default;

void Mp3Reader::rewind()
{
    mp3_reset(_decoder->state);
    _position = 0;
    _isAtFrameStart = false;
    _commonHeaderBits = 0;
    _silentSamplesLeft = 0;
    _samplesLeft = std::numeric_limits<uint64_t>::max();
}

/// Finds the next MP3 frame and its size. After damaged data, a frame is only accepted if another one follows it, since
/// its header could occur by chance.
Mp3Reader::Result Mp3Reader::findFrame(std::string_view file, bool isWhole, size_t& size)
{
    if (_position == 0) {
        if (file.size() < 10 && !isWhole)
            return Result::NEEDS_MORE_DATA;
        _position = id3Length(file);
    }
    for (; _position + 4 <= file.size(); ++_position, _isAtFrameStart = false) {
        const Header header{readBigEndian(file, _position)};
        if (!header.isValid() || (_commonHeaderBits != 0 && header.format() != _commonHeaderBits))
            continue;
        size = header.size();
        const size_t next = _position + size;
        if (next > file.size() || (!_isAtFrameStart && !isWhole && next + 4 > file.size())) {
            if (!isWhole)
                return Result::NEEDS_MORE_DATA;
            continue;
        }
        if (_isAtFrameStart || next + 4 > file.size() || Header{readBigEndian(file, next)}.format() == header.format())
            return Result::SOUND;
    }
    return isWhole ? Result::END : Result::NEEDS_MORE_DATA;
}

/// Reads a "Xing" or "Info" frame, which has no sound. It contains the number of frames and the silence that the
/// encoder has added. Returns false if the frame is a normal one.
bool Mp3Reader::readInfoFrame(std::string_view frame, size_t samples)
{
    constexpr size_t DECODER_DELAY = 529; // samples of silence that every MP3 decoder adds
    const Header header{readBigEndian(frame, 0)};
    const size_t at = 4 + (header.isMpeg1() ? (header.isMono() ? 17 : 32) : (header.isMono() ? 9 : 17));
    if (at + 8 > frame.size() || (frame.substr(at, 4) != "Xing" && frame.substr(at, 4) != "Info"))
        return false;
    const uint32_t flags = readBigEndian(frame, at + 4);
    const size_t frames = at + 8;
    const size_t silence =
        frames + (flags & 1 ? 4 : 0) + (flags & 2 ? 4 : 0) + (flags & 4 ? 100 : 0) + (flags & 8 ? 4 : 0) + 21;
    if (!(flags & 1) || silence + 3 > frame.size())
        return true;
    const uint64_t all = uint64_t{readBigEndian(frame, frames)} * samples;
    const uint32_t before = readBigEndian(frame, silence, 3) >> 12;
    const uint32_t behind = readBigEndian(frame, silence, 3) & 0xfff;
    if (before + behind == 0 || before + behind >= all)
        return true;
    _silentSamplesLeft = before + DECODER_DELAY;
    _samplesLeft = all - before - behind;
    return true;
}

void Mp3Reader::decode(std::string_view frame, size_t samples, std::vector<float>& out, bool isHeard)
{
    Decoder& decoder = *_decoder;
    std::memcpy(decoder.frame.data(), frame.data(), frame.size());
    std::memset(decoder.frame.data() + frame.size(), 0, 64);
    int channels = 0;
    const int count = mp3_decode(decoder.state, decoder.frame.data(), static_cast<int>(frame.size()),
                                 isHeard ? decoder.samples.data() : nullptr, &channels);
    const size_t skipped = std::min(_silentSamplesLeft, samples);
    const size_t kept = static_cast<size_t>(std::min<uint64_t>(samples - skipped, _samplesLeft));
    _silentSamplesLeft -= skipped;
    _samplesLeft -= kept;
    const size_t start = out.size();
    out.resize(start + 2 * kept); // a damaged frame becomes silence of the same length
    if (!isHeard || static_cast<size_t>(count) != samples)
        return;
    const int right = channels == 2 ? 1 : 0;
    const float* from = decoder.samples.data() + skipped * channels;
    for (size_t i = 0; i < kept; ++i, from += channels) {
        out[start + 2 * i] = from[0];
        out[start + 2 * i + 1] = from[right];
    }
}

Mp3Reader::Result Mp3Reader::read(std::string_view file, bool isWhole, std::vector<float>& out, bool isHeard)
{
    if (_samplesLeft == 0)
        return Result::END;
    size_t size = 0;
    if (const Result step = findFrame(file, isWhole, size); step != Result::SOUND)
        return step;
    const std::string_view frame = file.substr(_position, size);
    const Header header{readBigEndian(frame, 0)};
    const bool isFirst = _commonHeaderBits == 0;
    _position += size;
    _isAtFrameStart = true;
    _commonHeaderBits = header.format();
    _sampleRate = header.rate();
    if (!isFirst || !readInfoFrame(frame, header.samples()))
        decode(frame, header.samples(), out, isHeard);
    return Result::SOUND;
}
