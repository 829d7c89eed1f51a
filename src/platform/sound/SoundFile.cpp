/*
 * Turns the bytes of a complete sound file into samples at the output rate. `decode` looks at the
 * header and chooses the WAV or the MP3 path. Both give up on input they can't use or that lasts
 * longer than `MAX_SECONDS`, and resample through `convert` if the rate differs. The functions
 * share no state: what they need comes in as arguments.
 */
#include "sound/SoundFile.h"

#include "sound/Mp3Reader.h"
#include "sound/Resampler.h"

#include <cstdint>

namespace {

using Samples = std::vector<float>;

// Goes from the last byte to the first, so that the highest one is shifted furthest: the bytes 44
// AC become 0xAC44, which is 44,100. The caller has to make sure that `at + count` lies within the
// bytes.
uint32_t readLittleEndian(std::string_view bytes, size_t at, int count)
{
    uint32_t value = 0;
    for (int i = count - 1; i >= 0; --i)
        value = value << 8 | static_cast<uint8_t>(bytes[at + i]);
    return value;
}

DecodedSound convert(const Samples& pairs, int rate)
{
    if (rate == Resampler::OUTPUT_RATE)
        return pairs;
    Resampler resampler(rate);
    Samples converted;
    resampler.convert(pairs.data(), pairs.size() / 2, converted);
    resampler.finish(converted);
    return converted;
}

/// Returns the content of a chunk of a WAV file, or nothing if it is missing or incomplete.
std::string_view findChunk(std::string_view file, std::string_view name)
{
    // The chunks follow the 12 bytes of the RIFF header. Each starts with a name and a size of 4
    // bytes each, hence the 8.
    for (size_t at = 12; at + 8 <= file.size();) {
        const size_t size = readLittleEndian(file, at + 4, 4);
        if (file.substr(at, 4) == name)
            return size <= file.size() - at - 8 ? file.substr(at + 8, size) : std::string_view();
        // Chunks are padded to an even length, which their size doesn't include: one of 5 bytes
        // takes 8 + 5 + 1 = 14.
        at += 8 + size + (size & 1);
    }
    return {};
}

std::optional<DecodedSound> decodeWav(std::string_view file)
{
    const std::string_view format = findChunk(file, "fmt ");
    const std::string_view data = findChunk(file, "data");
    if (format.size() < 16 || data.empty())
        return std::nullopt;
    const uint32_t kind = readLittleEndian(format, 0, 2);
    const uint32_t channels = readLittleEndian(format, 2, 2);
    const uint32_t rate = readLittleEndian(format, 4, 4);
    const uint32_t bits = readLittleEndian(format, 14, 2);
    if ((kind != 1 && kind != 0xfffe) || channels < 1 || channels > 2 || bits != 16 || !Resampler::canConvert(rate))
        return std::nullopt;
    // An incomplete frame at the end is dropped: 10 bytes of stereo are 2 frames.
    const size_t frames = data.size() / (2 * channels);
    if (frames > size_t{rate} * SoundFile::MAX_SECONDS)
        return std::nullopt;

    DecodedSound sound;
    sound.channels = static_cast<int>(channels);
    sound.samples.resize(frames * channels);
    // The cast to 16 bits restores the sign: 0xFFFF becomes -1.
    for (size_t i = 0; i < sound.samples.size(); ++i)
        sound.samples[i] = static_cast<int16_t>(readLittleEndian(data, 2 * i, 2));
    if (rate == Resampler::OUTPUT_RATE)
        return sound;
    // The resampler takes pairs, so a mono sample is written twice: `i / 2` is 0 for both 0 and 1.
    Samples pairs(2 * frames);
    for (size_t i = 0; i < pairs.size(); ++i)
        pairs[i] = static_cast<float>(sound.samples[channels == 2 ? i : i / 2]) / DecodedSound::SAMPLE_RANGE;
    return convert(pairs, static_cast<int>(rate));
}

std::optional<DecodedSound> decodeMp3(std::string_view file)
{
    Mp3Reader reader;
    Samples pairs;
    // `read` appends to `pairs`, so their size is the length so far. Checking it after each step
    // stops a long file early, before all of it takes up memory.
    while (reader.read(file, true, pairs) == Mp3Reader::Result::SOUND)
        if (pairs.size() / 2 > size_t(reader.sampleRate()) * SoundFile::MAX_SECONDS)
            return std::nullopt;
    if (pairs.empty())
        return std::nullopt;
    return convert(pairs, reader.sampleRate());
}

} // namespace

bool SoundFile::isCompressed(std::string_view file)
{
    // The length is checked first, since `substr` throws if it starts behind the end.
    return file.size() < 12 || !file.starts_with("RIFF") || file.substr(8, 4) != "WAVE";
}

std::optional<DecodedSound> SoundFile::decode(std::string_view file)
{
    return isCompressed(file) ? decodeMp3(file) : decodeWav(file);
}
