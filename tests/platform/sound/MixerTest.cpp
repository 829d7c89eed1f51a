/*
 * Checks the mixer by recording its output and comparing it with calculated tones. The clock is
 * held, and play() moves it frame by frame, updates the mixer and returns the samples that were
 * added. The output has 44100 positions per second with two samples each, left and right, so an
 * index into a vector is twice the position that the functions in tones use. Clocks count seconds
 * here, while channel positions are in milliseconds. Only the last test uses a real device and a
 * running clock.
 */
#include "sound/Mixer.h"

#include "base/Owner.h"
#include "platform/sound/Tones.h"
#include "sound/SoundClip.h"
#include "sound/SoundStream.h"
#include "time/Clock.h"
#include "time/Random.h"

#include <cmath>
#include <gtest/gtest.h>
#include <set>

namespace {

constexpr double FRAME_SECONDS = 1.0 / 60;
// The count includes both sides, so the fade takes 1000 positions, or about 23 ms.
constexpr ptrdiff_t FADE_IN_SAMPLES = 2000; // how many samples at the start of a stream are faded in

/// Records the mixer's output while the test moves the clock.
struct MixerTest : testing::Test, Owner {
    Clock clock{Clock::Kind::HELD};
    Random random{1};
    Mixer mixer;
    std::vector<double> completions; // when the sounds have ended, in seconds

    MixerTest() { mixer.startRecording(); }

    std::vector<float> play(double seconds)
    {
        // The tolerance absorbs rounding errors, which could otherwise add a tiny extra frame. The
        // last frame is shortened to meet the end: 0.1025 seconds are six whole frames and one of
        // 0.0025.
        for (const double end = clock.seconds() + seconds; clock.seconds() < end - 1e-6;) {
            clock.advance(std::min(FRAME_SECONDS, end - clock.seconds()));
            mixer.update();
        }
        return mixer.takeRecording();
    }
    Ref<SoundChannel> recordCompletion(const Ref<SoundChannel>& channel)
    {
        // The fixture is the owner of the callback, so a test need not keep the channel to learn
        // of its end.
        listen(*channel, SoundChannel::COMPLETE, &MixerTest::onComplete);
        return channel;
    }
    void onComplete() { completions.push_back(clock.seconds()); }
};

Ref<SoundStream> createStream(std::string_view file)
{
    auto sound = make<SoundStream>();
    sound->append(file);
    sound->finish();
    return sound;
}

/// The largest difference between samples at the same position, or infinity if the lengths differ.
double maxDifference(const std::vector<float>& a, const std::vector<float>& b)
{
    if (a.size() != b.size())
        return INFINITY;
    double largest = 0;
    for (size_t i = 0; i < a.size(); ++i)
        largest = std::max(largest, std::abs(double{a[i]} - b[i]));
    return largest;
}

TEST_F(MixerTest, starts_a_clip_immediately)
{
    const auto tone = tones::sine(441, 4410);
    play(0.5);
    // The mixer is at 0.5 and the clock at 0.6 when the clip starts. The next output therefore
    // covers 0.15 seconds: 4410 silent positions that the mixer must catch up on, and then 50 ms
    // of the tone.
    clock.advance(0.1); // the mixer has not been updated for this time yet
    const auto channel = recordCompletion(make<SoundClip>(tone)->play());
    std::vector<float> output = play(0.05);
    EXPECT_NEAR(channel->position(), 50, 0.1);
    EXPECT_EQ(tones::peak(output, 0, 4410), 0);
    // Removes the silence, so that the tone starts at index 0 and can be compared directly.
    output.erase(output.begin(), output.begin() + 2 * 4410);
    const auto rest = play(0.2);
    output.insert(output.end(), rest.begin(), rest.end());
    EXPECT_LT(maxDifference(std::vector(output.begin(), output.begin() + 2 * 4410), tone), 1e-4);
    EXPECT_EQ(tones::peak(output, 4410), 0);
    // The clip starts at 0.6 and lasts 0.1 seconds. Its end is noticed in an update, which can be
    // up to one frame later.
    EXPECT_NEAR(completions.at(0), 0.7, FRAME_SECONDS + 1e-6);
    EXPECT_EQ(completions.size(), 1u);
    EXPECT_FALSE(channel->isPlaying());
    EXPECT_NEAR(channel->position(), 100, 0.1);
}

TEST_F(MixerTest, repeats_a_clip_without_a_click)
{
    // At 441 Hz a wave has 100 positions, so 4400 of them are 44 whole waves and the end fits the
    // beginning.
    const auto tone = tones::sine(441, 4400);
    const auto channel = recordCompletion(make<SoundClip>(tone)->play(1, 50, 3));
    const auto output = play(0.3);
    EXPECT_LT(tones::maxStep(output), 0.04) << "there is a click between two repetitions";
    // The offset of 50 ms skips 2205 positions. Three times 4400 less 2205 is 10995, where the
    // sound must end.
    EXPECT_GT(tones::peak(output, 10895, 10995), 0.45)
        << "the sound starts in its middle and is played two and a half times";
    EXPECT_EQ(tones::peak(output, 10995), 0);
    EXPECT_EQ(completions.size(), 1u);
}

TEST_F(MixerTest, changes_the_volume_and_stops_without_a_click)
{
    const auto sound = make<SoundClip>(tones::sine(100, 44100));
    const double smooth = tones::maxStep(tones::sine(100, 44100));
    const auto channel = recordCompletion(sound->play(0.8));
    std::vector<float> output;
    const auto playOn = [&] {
        const auto more = play(0.1025); // ends at the highest point of a wave, where a click would be loudest
        output.insert(output.end(), more.begin(), more.end());
        // Only the second half is measured, when the gradual change of the volume is over.
        return tones::peak(more, more.size() / 4);
    };
    // The tone has a peak of 0.5, so a volume of 0.8 gives 0.4. The values below follow in the
    // same way, and the volume of 7 is limited to 1.
    EXPECT_NEAR(playOn(), 0.4, 0.01);
    channel->setVolume(0.2);
    EXPECT_NEAR(playOn(), 0.1, 0.01);
    mixer.setVolume(0.5);
    EXPECT_NEAR(playOn(), 0.05, 0.01);
    mixer.setVolume(1);
    channel->setVolume(7);
    EXPECT_NEAR(playOn(), 0.5, 0.01);
    channel->stop();
    // Four periods of 102.5 ms have been played. The position remains after the stop.
    EXPECT_NEAR(channel->position(), 410, 0.1);
    EXPECT_EQ(playOn(), 0);
    // The steps may be only slightly larger than those of the tone itself, as each change of
    // volume is spread over many samples.
    EXPECT_LT(tones::maxStep(output), smooth + 0.002);
    EXPECT_TRUE(completions.empty()) << "a stopped sound must not be reported as complete";
}

TEST_F(MixerTest, plays_forty_sounds_at_once)
{
    std::vector<float> sum(2 * 44100);
    // Adds up the expected output. A tone lasts 200 ms and starts 10 ms after the one before, so
    // up to 20 overlap. Their sum is at most 0.3, too quiet for the compression of loud sounds to
    // change it.
    for (int i = 0; i < 40; ++i) {
        const auto tone = tones::sine(200 + 50 * i, 8820, 0.015);
        const size_t start = 441 * i;
        for (size_t k = 0; k < tone.size(); ++k)
            sum[2 * start + k] += tone[k];
    }
    std::vector<float> output;
    for (int i = 0; i < 40; ++i) {
        recordCompletion(make<SoundClip>(tones::sine(200 + 50 * i, 8820, 0.015))->play());
        const auto more = play(0.01);
        output.insert(output.end(), more.begin(), more.end());
    }
    // Forty steps of 0.01 seconds and these 0.6 make one second, the length of sum. With another
    // length, maxDifference would return infinity.
    const auto rest = play(0.6);
    output.insert(output.end(), rest.begin(), rest.end());
    EXPECT_LT(maxDifference(output, sum), 1e-3);
    EXPECT_EQ(completions.size(), 40u);
}

TEST_F(MixerTest, loud_sounds_are_compressed_instead_of_clipped)
{
    const auto sound = make<SoundClip>(tones::sine(441, 4410, 0.9));
    // All twenty start at the same moment, so their waves add up to a peak of 18.
    for (int i = 0; i < 20; ++i)
        sound->play();
    const auto output = play(0.1);
    EXPECT_LT(tones::peak(output), 1);
    EXPECT_GT(tones::peak(output), 0.95);
}

TEST_F(MixerTest, chooses_another_variant_each_time)
{
    // Each variant has a constant level, so its loudness tells which one was played: a peak of 0.2
    // gives take 2.
    const auto sound = make<SoundClip>(std::vector<float>(200, 0.1f));
    sound->add(std::vector<float>(200, 0.2f));
    sound->add(std::vector<float>(200, 0.3f));
    std::set<int> takes;
    // No variant has the number 0, so the first choice is free.
    for (int i = 0, last = 0; i < 40; ++i) {
        sound->play();
        const int take = static_cast<int>(std::lround(10 * tones::peak(play(0.01))));
        EXPECT_NE(take, last);
        takes.insert(last = take);
    }
    EXPECT_EQ(takes, (std::set{1, 2, 3}));
}

/// The repeated music has to sound like one long tone. For that, the silence that an MP3 encoder adds at both ends must
/// be removed.
TEST_F(MixerTest, repeats_a_stream_without_a_gap)
{
    struct Case {
        int rate;
        const char* options;
    };
    // The mixer's output stays at 44100 Hz, so the files with other rates must also be converted.
    for (const auto& [rate, options] :
         {Case{44100, "-b 128"}, {44100, "-V 4"}, {44100, "-m m -b 64"}, {48000, "-b 128"}, {24000, "-b 64"}}) {
        SCOPED_TRACE(std::to_string(rate) + " " + options);
        completions.clear();
        // The file lasts one second at its own rate and holds 440 whole waves, so a correct
        // repetition continues the tone exactly.
        const auto file = tones::mp3(tones::sine(440, rate, 0.5, rate), rate, options);
        ASSERT_FALSE(file.empty());
        const auto channel = recordCompletion(createStream(file)->play(1, 0, 3));
        const auto output = play(2.5);
        EXPECT_NEAR(channel->position(), 500, 0.1);
        const auto expected = tones::sine(440, 110250);
        // The start is left out because it is faded in. The tolerance covers what the MP3
        // compression changes.
        EXPECT_LT(maxDifference({output.begin() + FADE_IN_SAMPLES, output.end()},
                                {expected.begin() + FADE_IN_SAMPLES, expected.end()}),
                  0.03);
        const auto end = play(1);
        // Of the three seconds, half a second or 22050 positions is left. The tone must last to
        // the end of these and be silent 20 positions later.
        EXPECT_GT(tones::peak(end, 21950, 22050), 0.45);
        EXPECT_LT(tones::peak(end, 22070), 0.001);
        EXPECT_EQ(completions.size(), 1u);
    }
}

TEST_F(MixerTest, starts_a_stream_at_an_offset)
{
    auto song = tones::sine(440, 44100);
    const auto later = tones::sine(880, 44100);
    song.insert(song.end(), later.begin(), later.end());
    const auto channel = recordCompletion(createStream(tones::mp3(song))->play(1, 1500.3));
    const auto output = play(0.4);
    EXPECT_NEAR(channel->position(), 1900.3, 0.1);
    // The offset lies 500.3 ms after the start of the second tone. At 44100 Hz this is position
    // 22063, or index 44126.
    const std::vector<float> expected(later.begin() + 44126, later.begin() + 44126 + 2 * 17640);
    EXPECT_LT(tones::maxStep(output), 0.07) << "the stream begins with a click";
    EXPECT_LT(maxDifference({output.begin() + FADE_IN_SAMPLES, output.end()},
                            {expected.begin() + FADE_IN_SAMPLES, expected.end()}),
              0.03);
    // The position was 1900.3 and the song lasts 2000 ms, so it ends within this time.
    play(0.2);
    EXPECT_EQ(completions.size(), 1u);
}

TEST_F(MixerTest, plays_a_stream_while_it_is_loading)
{
    const std::string file = tones::mp3(tones::sine(440, 20 * 44100));
    const auto sound = make<SoundStream>();
    const auto channel = recordCompletion(sound->play());
    EXPECT_EQ(tones::peak(play(0.5)), 0);
    EXPECT_EQ(channel->position(), 0) << "the stream must wait for the first part of its file";
    sound->append(std::string_view(file).substr(0, file.size() / 2));
    EXPECT_GT(tones::peak(play(0.5)), 0.45);
    EXPECT_NEAR(channel->position(), 500, 0.1);
    play(11);
    // After 11.5 seconds only about 10 have arrived. The tolerance allows for a cut inside an MP3
    // frame, which lasts about 26 ms.
    EXPECT_NEAR(channel->position(), 10'000, 60) << "the stream must wait for the rest of its file";
    sound->append(std::string_view(file).substr(file.size() / 2));
    sound->finish();
    // This leads to about 19.9 of 20 seconds, just before the end.
    play(9.9);
    EXPECT_TRUE(completions.empty());
    play(0.2);
    EXPECT_EQ(completions.size(), 1u);
}

/// The file arrives at half the speed at which it is played.
TEST_F(MixerTest, a_slow_stream_pauses_seldom)
{
    constexpr int STREAM_SECONDS = 60;
    const std::string file = tones::mp3(tones::sine(440, STREAM_SECONDS * 44100));
    const auto sound = make<SoundStream>();
    const auto channel = sound->play();
    int breaks = 0;
    // The loop runs for 120 seconds in steps of a tenth, while 60 seconds of music arrive evenly.
    for (int tenth = 0; tenth < 20 * STREAM_SECONDS; ++tenth) {
        const size_t arrived = file.size() * tenth / (20 * STREAM_SECONDS);
        // The stream keeps all bytes received so far, so the size of its file tells where the next
        // part begins.
        sound->append(std::string_view(file).substr(sound->file().size(), arrived - sound->file().size()));
        const double before = channel->position();
        const bool wasHeard = tones::peak(play(0.1)) > 0;
        // Counts a tenth that was heard but moved on by less than its 100 ms. Tenths that are
        // silent throughout are not counted, so a long pause does not add to the number.
        breaks += wasHeard && channel->position() - before < 99;
    }
    EXPECT_GT(channel->position(), 30'000);
    EXPECT_LE(breaks, 4);
}

TEST_F(MixerTest, a_stream_starts_and_continues_without_a_click)
{
    auto song = tones::sine(100, 44100 * 21 / 2);
    // A wave has 441 positions, and 110 of them are a quarter. Without a fade, the first sample
    // would jump from 0 to about 0.5.
    song.erase(song.begin(), song.begin() + 2 * 110); // the tone starts at the highest point of a wave
    const std::string file = tones::mp3(song);
    const size_t half = file.size() / 2;
    const auto sound = make<SoundStream>();
    // The output begins with silence, so that maxStep also sees the step from silence to the first
    // sound.
    std::vector<float> output = play(0.1);
    const auto playOn = [&](double seconds) {
        const auto more = play(seconds);
        output.insert(output.end(), more.begin(), more.end());
        return tones::maxStep(output);
    };
    sound->append(std::string_view(file).substr(0, half));
    sound->play();
    // The tone itself has steps of about 0.007, so a click would clearly exceed the limit.
    EXPECT_LT(playOn(1), 0.02);
    play(8);
    output = play(0.1); // silence: the first half has been played
    sound->append(std::string_view(file).substr(half));
    sound->finish();
    EXPECT_LT(playOn(1), 0.02);
}

TEST_F(MixerTest, completes_a_stream_that_has_failed)
{
    const std::string file = tones::mp3(tones::sine(440, 88200));
    const auto sound = make<SoundStream>();
    sound->append(std::string_view(file).substr(0, file.size() / 2));
    // So many repetitions would take days. Only the failure can complete the sound within this
    // test.
    recordCompletion(sound->play(1, 0, 99999));
    play(0.5);
    sound->fail();
    // About one second of the music had arrived. The 1.2 seconds played in all go beyond it, so
    // the sound ends after the part that is there.
    play(0.7);
    EXPECT_EQ(completions.size(), 1u);
    EXPECT_FALSE(sound->play());

    const auto page = createStream("<html>Not found</html>");
    EXPECT_TRUE(page->hasFailed());
}

TEST_F(MixerTest, stays_synchronised_with_the_clock_for_ten_minutes)
{
    const auto effect = make<SoundClip>(tones::sine(441, 44100));
    const auto music = createStream(tones::mp3(tones::sine(440, 132300)))->play(1, 0, 99999);
    mixer.startRecording();
    for (int second = 0; second < 600; second += 2) {
        const auto channel = recordCompletion(effect->play());
        play(0.5);
        EXPECT_NEAR(channel->position(), 500, 1);
        play(1.5);
        // The music lasts 3000 ms and began at zero, so its position may differ from the clock
        // only by a multiple of that. The remainder is near 0 even if one of them is just before a
        // repetition and the other just after it.
        EXPECT_NEAR(std::remainder(music->position() - clock.seconds() * 1000, 3000), 0, 1);
    }
    EXPECT_EQ(completions.size(), 300u);
}

/// The only test with a sound device, which requests the sound from its own thread.
TEST(Mixer, plays_to_a_device)
{
    struct Listener : Owner {
        bool isComplete = false;
        Listener(SoundChannel& channel) { listen(channel, SoundChannel::COMPLETE, &Listener::onComplete); }
        void onComplete() { isComplete = true; }
    };
    Clock clock;
    Random random{1};
    Mixer mixer;
    const auto file = tones::mp3(tones::sine(440, 2205));
    // The returned reference to the channel ends with this statement. The mixer has to keep the
    // channel alive while it plays, or its end would not be reported.
    Listener clip(*make<SoundClip>(tones::sine(441, 2205))->play());
    Listener music(*createStream(file)->play(1, 0, 2));
    // The limit of five seconds ends the test if the device requests no sound.
    while (clock.now() < 5000 && !(clip.isComplete && music.isComplete)) {
        clock.tick();
        mixer.update();
    }
    EXPECT_TRUE(clip.isComplete);
    EXPECT_TRUE(music.isComplete);
    // The clip lasts 50 ms and the music is played twice, so an earlier end would mean that the
    // sounds were skipped.
    EXPECT_GE(clock.now(), 50);
}

} // namespace
