/*
 * Loads libraries from zip files of generated tones and checks in the mixer's recording what would
 * be heard. The held clock moves only when a test advances it, and the workers hand over their
 * results in `update`, so a test decides whether decoding or playback gets ahead. A typical test
 * loads, starts recording, plays, finishes the work, advances the clock and takes the recording.
 */
#include "sound/SoundLibrary.h"

#include "TestFolder.h"
#include "base/Static.h"
#include "codec/Zip.h"
#include "files/Files.h"
#include "platform/sound/Tones.h"
#include "sound/Mixer.h"
#include "time/Clock.h"
#include "time/Random.h"
#include "work/Workers.h"

#include <gtest/gtest.h>

namespace {

struct SoundLibraryTest : testing::Test, Owner {
    ProgramRun run; // records the report about the broken sound
    Clock clock{Clock::Kind::HELD};
    Random random{1};
    Mixer mixer;
    Workers workers;
    TestFolder folder;
    Files files{folder.path(), folder.path()};

    Ref<SoundLibrary> load(const std::string& content)
    {
        EXPECT_TRUE(files.writableFolder.write("sounds.zip", content));
        // Stays empty until the callback has run, so a null library ends the loop below too.
        std::optional<Ref<SoundLibrary>> loaded;
        SoundLibrary::load("sounds.zip", *this, [&](Ref<SoundLibrary> library) { loaded = library; });
        EXPECT_FALSE(loaded) << "the callback must not be called inside `load`";
        while (!loaded)
            workers.update();
        return *loaded;
    }
    void finishWork()
    {
        while (workers.isBusy())
            workers.update();
    }
};

TEST_F(SoundLibraryTest, finds_sounds_by_name)
{
    const std::string tone = tones::wav(tones::sine(441, 4410));
    const auto library = load(Zip::write({{"tap~1.wav", tone},
                                          {"gong.mp3", tones::mp3(tones::sine(441, 4410))},
                                          {"tap~2.wav", tone},
                                          {"broken.wav", tone.substr(0, 99)}}));
    ASSERT_TRUE(library);
    // The part from "~" on and the extension are dropped, so both tap files share one name. The
    // broken file is listed too and can be played, but must add nothing to the recording.
    EXPECT_EQ(library->names(), (std::vector<std::string>{"broken", "gong", "tap"}));
    EXPECT_FALSE(library->sound("bell"));
    mixer.startRecording();
    library->sound("broken")->play();
    library->sound("gong")->play();
    library->sound("tap")->play(0.5);
    finishWork();
    clock.advance(0.1);
    // The tones have the same frequency and start together, so their peaks add up: 0.5 for the
    // gong and 0.5 * 0.5 for the tap.
    EXPECT_NEAR(tones::peak(mixer.takeRecording()), 0.75, 0.05);
}

/// A compressed sound starts when it has been decoded, or immediately if it was prepared before.
TEST_F(SoundLibraryTest, compressed_sounds_are_decoded_on_another_thread)
{
    const auto tone = tones::sine(441, 4410);
    const Ref<Sound> gong = load(Zip::write({{"gong.mp3", tones::mp3(tone)}}))->sound("gong");
    mixer.startRecording();
    const auto peakDuring = [this](double seconds) {
        clock.advance(seconds);
        mixer.update();
        return tones::peak(mixer.takeRecording());
    };
    const auto late = gong->play(), again = gong->play(), stopped = gong->play();
    EXPECT_EQ(peakDuring(0.05), 0);
    stopped->stop();
    finishWork();
    EXPECT_NEAR(peakDuring(0.05), 0.92, 0.05) << "two of the sounds must be heard, slightly compressed";
    // Playback counts from the end of decoding, not from `play`: the clock has moved by 0.1
    // seconds, but only half of the tone was heard.
    EXPECT_TRUE(late->isPlaying());
    peakDuring(0.1);
    EXPECT_FALSE(late->isPlaying());
    EXPECT_FALSE(again->isPlaying());
    EXPECT_NEAR(late->position(), 100, 0.1);

    Sound::Prepared ready = gong->prepare();
    finishWork();
    gong->play();
    EXPECT_FALSE(workers.isBusy());
    EXPECT_NEAR(peakDuring(0.05), 0.5, 0.05);
    ready = nullptr;
    // Lets the sound that is still playing end, since it may need the decoded samples until then.
    peakDuring(0.1);
    gong->play();
    EXPECT_TRUE(workers.isBusy()) << "the decoded sound was released, so it must be decoded again";
}

TEST_F(SoundLibraryTest, returns_null_if_there_is_no_library)
{
    EXPECT_FALSE(load("no zip"));
    EXPECT_FALSE(load(Zip::write({})));
}

} // namespace
