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

constexpr double TURN = 1.0 / 60;
constexpr ptrdiff_t FADE_IN = 2000; // samples at the beginning of a stream

/// Plays on a held clock and listens to what comes out.
struct MixerTest : testing::Test, Owner {
    Clock clock{Clock::Kind::HELD};
    Random random{1};
    Mixer mixer;
    std::vector<double> completions; // seconds

    MixerTest() { mixer.record(); }

    std::vector<float> hear(double seconds)
    {
        for (const double end = clock.seconds() + seconds; clock.seconds() < end - 1e-6;) {
            clock.advance(std::min(TURN, end - clock.seconds()));
            mixer.update();
        }
        return mixer.takeRecord();
    }
    Ref<SoundChannel> watch(const Ref<SoundChannel>& channel)
    {
        listen(*channel, SoundChannel::COMPLETE, &MixerTest::onComplete);
        return channel;
    }
    void onComplete() { completions.push_back(clock.seconds()); }
};

Ref<SoundStream> stream(std::string_view file)
{
    auto sound = make<SoundStream>();
    sound->append(file);
    sound->finish();
    return sound;
}

/// How far two sounds are apart, at most.
double difference(const std::vector<float>& a, const std::vector<float>& b)
{
    if (a.size() != b.size())
        return INFINITY;
    double greatest = 0;
    for (size_t i = 0; i < a.size(); ++i)
        greatest = std::max(greatest, std::abs(double{a[i]} - b[i]));
    return greatest;
}

TEST_F(MixerTest, plays_a_clip_when_it_is_asked_for)
{
    const auto tone = tones::sine(441, 4410);
    hear(0.5);
    clock.advance(0.1); // also when the mixer's turn has not come yet
    const auto channel = watch(make<SoundClip>(tone)->play());
    std::vector<float> heard = hear(0.05);
    EXPECT_NEAR(channel->position(), 50, 0.1);
    EXPECT_EQ(tones::peak(heard, 0, 4410), 0);
    heard.erase(heard.begin(), heard.begin() + 2 * 4410);
    const auto rest = hear(0.2);
    heard.insert(heard.end(), rest.begin(), rest.end());
    EXPECT_LT(difference(std::vector(heard.begin(), heard.begin() + 2 * 4410), tone), 1e-4);
    EXPECT_EQ(tones::peak(heard, 4410), 0);
    EXPECT_NEAR(completions.at(0), 0.7, TURN + 1e-6);
    EXPECT_EQ(completions.size(), 1u);
    EXPECT_FALSE(channel->isPlaying());
    EXPECT_NEAR(channel->position(), 100, 0.1);
}

TEST_F(MixerTest, repeats_without_a_seam)
{
    const auto tone = tones::sine(441, 4400);
    const auto channel = watch(make<SoundClip>(tone)->play(1, 50, 3));
    const auto heard = hear(0.3);
    EXPECT_LT(tones::steepest(heard), 0.04) << "a seam clicks";
    EXPECT_GT(tones::peak(heard, 10895, 10995), 0.45) << "two and a half times";
    EXPECT_EQ(tones::peak(heard, 10995), 0);
    EXPECT_EQ(completions.size(), 1u);
}

TEST_F(MixerTest, changes_volumes_and_stops_without_a_click)
{
    const auto sound = make<SoundClip>(tones::sine(100, 44100));
    const double smooth = tones::steepest(tones::sine(100, 44100));
    const auto channel = watch(sound->play(0.8));
    std::vector<float> heard;
    const auto goOn = [&] {
        const auto more = hear(0.1025); // up to a crest, where a cut is loudest
        heard.insert(heard.end(), more.begin(), more.end());
        return tones::peak(more, more.size() / 4);
    };
    EXPECT_NEAR(goOn(), 0.4, 0.01);
    channel->setVolume(0.2);
    EXPECT_NEAR(goOn(), 0.1, 0.01);
    mixer.setVolume(0.5);
    EXPECT_NEAR(goOn(), 0.05, 0.01);
    mixer.setVolume(1);
    channel->setVolume(7);
    EXPECT_NEAR(goOn(), 0.5, 0.01);
    channel->stop();
    EXPECT_NEAR(channel->position(), 410, 0.1);
    EXPECT_EQ(goOn(), 0);
    EXPECT_LT(tones::steepest(heard), smooth + 0.002);
    EXPECT_TRUE(completions.empty()) << "a stopped sound is not complete";
}

TEST_F(MixerTest, loses_nothing_when_forty_effects_play_at_once)
{
    std::vector<float> sum(2 * 44100);
    for (int i = 0; i < 40; ++i) {
        const auto tone = tones::sine(200 + 50 * i, 8820, 0.015);
        const size_t start = 441 * i;
        for (size_t k = 0; k < tone.size(); ++k)
            sum[2 * start + k] += tone[k];
    }
    std::vector<float> heard;
    for (int i = 0; i < 40; ++i) {
        watch(make<SoundClip>(tones::sine(200 + 50 * i, 8820, 0.015))->play());
        const auto more = hear(0.01);
        heard.insert(heard.end(), more.begin(), more.end());
    }
    const auto rest = hear(0.6);
    heard.insert(heard.end(), rest.begin(), rest.end());
    EXPECT_LT(difference(heard, sum), 1e-3);
    EXPECT_EQ(completions.size(), 40u);
}

TEST_F(MixerTest, never_clips)
{
    const auto sound = make<SoundClip>(tones::sine(441, 4410, 0.9));
    for (int i = 0; i < 20; ++i)
        sound->play();
    const auto heard = hear(0.1);
    EXPECT_LT(tones::peak(heard), 1);
    EXPECT_GT(tones::peak(heard), 0.95);
}

TEST_F(MixerTest, picks_another_take_each_time)
{
    const auto sound = make<SoundClip>(std::vector<float>(200, 0.1f));
    sound->add(std::vector<float>(200, 0.2f));
    sound->add(std::vector<float>(200, 0.3f));
    std::set<int> takes;
    for (int i = 0, last = 0; i < 40; ++i) {
        sound->play();
        const int take = static_cast<int>(std::lround(10 * tones::peak(hear(0.01))));
        EXPECT_NE(take, last);
        takes.insert(last = take);
    }
    EXPECT_EQ(takes, (std::set{1, 2, 3}));
}

/// Music is made as a ring: what is heard is the same tone going on, without the silence that an encoder adds.
TEST_F(MixerTest, repeats_a_stream_without_a_seam)
{
    struct Case {
        int rate;
        const char* options;
    };
    for (const auto& [rate, options] :
         {Case{44100, "-b 128"}, {44100, "-V 4"}, {44100, "-m m -b 64"}, {48000, "-b 128"}, {24000, "-b 64"}}) {
        SCOPED_TRACE(std::to_string(rate) + " " + options);
        completions.clear();
        const auto file = tones::mp3(tones::sine(440, rate, 0.5, rate), rate, options);
        ASSERT_FALSE(file.empty());
        const auto channel = watch(stream(file)->play(1, 0, 3));
        const auto heard = hear(2.5);
        EXPECT_NEAR(channel->position(), 500, 0.1);
        const auto expected = tones::sine(440, 110250);
        EXPECT_LT(difference({heard.begin() + FADE_IN, heard.end()}, {expected.begin() + FADE_IN, expected.end()}),
                  0.03);
        const auto end = hear(1);
        EXPECT_GT(tones::peak(end, 21950, 22050), 0.45);
        EXPECT_LT(tones::peak(end, 22070), 0.001);
        EXPECT_EQ(completions.size(), 1u);
    }
}

TEST_F(MixerTest, begins_a_stream_in_the_middle)
{
    auto song = tones::sine(440, 44100);
    const auto later = tones::sine(880, 44100);
    song.insert(song.end(), later.begin(), later.end());
    const auto channel = watch(stream(tones::mp3(song))->play(1, 1500.3));
    const auto heard = hear(0.4);
    EXPECT_NEAR(channel->position(), 1900.3, 0.1);
    const std::vector<float> expected(later.begin() + 44126, later.begin() + 44126 + 2 * 17640);
    EXPECT_LT(tones::steepest(heard), 0.07) << "it begins with a click";
    EXPECT_LT(difference({heard.begin() + FADE_IN, heard.end()}, {expected.begin() + FADE_IN, expected.end()}), 0.03);
    hear(0.2);
    EXPECT_EQ(completions.size(), 1u);
}

TEST_F(MixerTest, plays_a_stream_while_it_arrives)
{
    const std::string file = tones::mp3(tones::sine(440, 20 * 44100));
    const auto sound = make<SoundStream>();
    const auto channel = watch(sound->play());
    EXPECT_EQ(tones::peak(hear(0.5)), 0);
    EXPECT_EQ(channel->position(), 0) << "it waits for the first piece";
    sound->append(std::string_view(file).substr(0, file.size() / 2));
    EXPECT_GT(tones::peak(hear(0.5)), 0.45);
    EXPECT_NEAR(channel->position(), 500, 0.1);
    hear(11);
    EXPECT_NEAR(channel->position(), 10'000, 60) << "it waits for the rest";
    sound->append(std::string_view(file).substr(file.size() / 2));
    sound->finish();
    hear(9.9);
    EXPECT_TRUE(completions.empty());
    hear(0.2);
    EXPECT_EQ(completions.size(), 1u);
}

/// At half the pace at which it plays.
TEST_F(MixerTest, music_from_a_weak_network_is_not_heard_in_scraps)
{
    constexpr int SECONDS = 60;
    const std::string file = tones::mp3(tones::sine(440, SECONDS * 44100));
    const auto sound = make<SoundStream>();
    const auto channel = sound->play();
    int breaks = 0;
    for (int tenth = 0; tenth < 20 * SECONDS; ++tenth) {
        const size_t arrived = file.size() * tenth / (20 * SECONDS);
        sound->append(std::string_view(file).substr(sound->file().size(), arrived - sound->file().size()));
        const double before = channel->position();
        const bool wasHeard = tones::peak(hear(0.1)) > 0;
        breaks += wasHeard && channel->position() - before < 99;
    }
    EXPECT_GT(channel->position(), 30'000);
    EXPECT_LE(breaks, 4);
}

TEST_F(MixerTest, a_stream_begins_and_goes_on_without_a_click)
{
    auto song = tones::sine(100, 44100 * 21 / 2);
    song.erase(song.begin(), song.begin() + 2 * 110); // it begins at a crest, and goes on near one
    const std::string file = tones::mp3(song);
    const size_t half = file.size() / 2;
    const auto sound = make<SoundStream>();
    std::vector<float> heard = hear(0.1);
    const auto goOn = [&](double seconds) {
        const auto more = hear(seconds);
        heard.insert(heard.end(), more.begin(), more.end());
        return tones::steepest(heard);
    };
    sound->append(std::string_view(file).substr(0, half));
    sound->play();
    EXPECT_LT(goOn(1), 0.02);
    hear(8);
    heard = hear(0.1); // it has run dry
    sound->append(std::string_view(file).substr(half));
    sound->finish();
    EXPECT_LT(goOn(1), 0.02);
}

TEST_F(MixerTest, ends_a_stream_that_fails)
{
    const std::string file = tones::mp3(tones::sine(440, 88200));
    const auto sound = make<SoundStream>();
    sound->append(std::string_view(file).substr(0, file.size() / 2));
    watch(sound->play(1, 0, 99999));
    hear(0.5);
    sound->fail();
    hear(0.7);
    EXPECT_EQ(completions.size(), 1u);
    EXPECT_FALSE(sound->play());

    const auto page = stream("<html>Not found</html>");
    EXPECT_TRUE(page->hasFailed());
}

TEST_F(MixerTest, agrees_with_the_clock_for_ten_minutes)
{
    const auto effect = make<SoundClip>(tones::sine(441, 44100));
    const auto music = stream(tones::mp3(tones::sine(440, 132300)))->play(1, 0, 99999);
    mixer.record();
    for (int second = 0; second < 600; second += 2) {
        const auto channel = watch(effect->play());
        hear(0.5);
        EXPECT_NEAR(channel->position(), 500, 1);
        hear(1.5);
        EXPECT_NEAR(std::remainder(music->position() - clock.seconds() * 1000, 3000), 0, 1);
    }
    EXPECT_EQ(completions.size(), 300u);
}

/// The one test with a device, which takes its sound on a thread of its own.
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
    Listener clip(*make<SoundClip>(tones::sine(441, 2205))->play());
    Listener music(*stream(file)->play(1, 0, 2));
    while (clock.now() < 5000 && !(clip.isComplete && music.isComplete)) {
        clock.tick();
        mixer.update();
    }
    EXPECT_TRUE(clip.isComplete);
    EXPECT_TRUE(music.isComplete);
    EXPECT_GE(clock.now(), 50);
}

} // namespace
