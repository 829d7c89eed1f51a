/*
 * Encodes generated tones as WAV or MP3 files in memory, decodes them with SoundFile and compares
 * the result with the tone. WAV must come back almost exactly, while lossy MP3 gets a wider
 * tolerance. Further tests cover the conversion to 44100 Hz and files that are cut short or have
 * flipped bits.
 */
#include "sound/SoundFile.h"

#include "platform/sound/Tones.h"

#include <cmath>
#include <gtest/gtest.h>
#include <random>

namespace {

/// The largest difference between the sound and the tone at the same position.
double maxDifference(const std::optional<DecodedSound>& take, const std::vector<float>& tone)
{
    const std::vector<float> sound = tones::toStereoSamples(take.value_or(DecodedSound()));
    // A refused file becomes a default sound, so its size differs from the tone's and INFINITY
    // fails the comparison with any limit.
    if (sound.size() != tone.size())
        return INFINITY;
    double largest = 0;
    for (size_t i = 0; i < tone.size(); ++i)
        largest = std::max(largest, std::abs(double{sound[i]} - tone[i]));
    return largest;
}

TEST(SoundFile, decodes_wav_and_mp3_files)
{
    const auto tone = tones::sine(441, 4400);
    EXPECT_LT(maxDifference(SoundFile::decode(tones::wav(tone)), tone), 1e-4);
    EXPECT_LT(maxDifference(SoundFile::decode(tones::wav(tone, 44100, 1)), tone), 1e-4)
        << "a mono sound must be the same on both sides";
    EXPECT_LT(maxDifference(SoundFile::decode(tones::mp3(tone)), tone), 0.05);
    EXPECT_LT(maxDifference(SoundFile::decode(tones::mp3(tone, 44100, "-m m -p")), tone), 0.05);
}

TEST(SoundFile, converts_other_sample_rates)
{
    for (const int rate : {8000, 22050, 24000, 32000, 48000, 96000}) {
        SCOPED_TRACE(rate);
        // A tenth of a second at each rate: 8000 Hz gives 800 frames, which must become 4410.
        const auto take = SoundFile::decode(tones::wav(tones::sine(500, rate / 10, 0.5, rate), rate));
        ASSERT_TRUE(take);
        ASSERT_EQ(take->frames(), 4410u);
        const auto sound = tones::toStereoSamples(*take), tone = tones::sine(500, 4410);
        // Counts samples, not frames, so 500 frames at each end are not compared.
        for (size_t i = 1000; i < sound.size() - 1000; ++i)
            ASSERT_NEAR(sound[i], tone[i], 0.002) << i;
    }
}

TEST(SoundFile, removes_frequencies_that_are_too_high_for_the_lower_sample_rate)
{
    // 30000 Hz is above 22050, half of the resulting rate. Without a filter it would come back as
    // a tone of 44100 - 30000 = 14100 Hz.
    const auto sound = SoundFile::decode(tones::wav(tones::sine(30000, 9600, 0.5, 96000), 96000));
    ASSERT_TRUE(sound);
    EXPECT_LT(tones::peak(tones::toStereoSamples(*sound), 500, 3900), 0.001);
}

TEST(SoundFile, does_not_crash_with_broken_files)
{
    const auto tone = tones::sine(441, 3000);
    std::minstd_rand random;
    for (const std::string& file : {tones::wav(tone).substr(0, 600), tones::wav(tone), tones::mp3(tone, 44100, "-b 64"),
                                    tones::mp3(tone, 24000, "-V 5")}) {
        for (size_t length = 0; length < file.size(); length += 1 + file.size() / 300)
            SoundFile::decode(std::string(file, 0, length));
        for (int i = 0; i < 200; ++i) {
            std::string broken = file;
            // Flips one to eight bits, in odd rounds anywhere, in even rounds within the first 200
            // bytes, where the header is.
            for (int flips = 0; flips < 1 + i % 8; ++flips)
                broken[random() % (i % 2 ? broken.size() : 200)] ^= static_cast<char>(1 << random() % 8);
            SoundFile::decode(broken);
        }
    }
    EXPECT_FALSE(SoundFile::decode(tones::wav(tone).substr(0, 5000))) << "an incomplete file must be refused";
    EXPECT_FALSE(SoundFile::decode("RIFF    WAVE"));
    EXPECT_FALSE(SoundFile::decode(""));
}

} // namespace
