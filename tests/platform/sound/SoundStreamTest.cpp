#include "sound/SoundStream.h"

#include "files/Files.h"
#include "platform/files/TemporaryFolder.h"
#include "platform/sound/Tones.h"
#include "sound/Mixer.h"
#include "time/Clock.h"
#include "work/Workers.h"

#include <gtest/gtest.h>

namespace {

struct SoundStreamTest : testing::Test, Owner {
    Clock clock{Clock::Kind::HELD};
    Mixer mixer;
    Workers workers;
    TemporaryFolder folder;
    Files files{folder.path, folder.path};
    std::string heard;

    Ref<SoundStream> load(const std::string& address)
    {
        auto stream = SoundStream::load(address);
        listen(*stream, SoundStream::LOADED, &SoundStreamTest::onLoaded);
        listen(*stream, SoundStream::FAILED, &SoundStreamTest::onFailed);
        return stream;
    }
    void onLoaded() { heard += "loaded "; }
    void onFailed() { heard += "failed "; }

    void waitFor(const std::function<bool()>& isDone)
    {
        while (!isDone()) {
            workers.update();
        }
    }
};

TEST_F(SoundStreamTest, comes_from_a_packaged_file)
{
    ASSERT_TRUE(files.own.write("music/song.mp3", tones::mp3(tones::sine(440, 4410))));
    const auto song = load("music/song.mp3");
    const auto missing = load("music/other.mp3");
    waitFor([&] { return song->isComplete() && missing->isComplete(); });
    EXPECT_EQ(heard, "loaded failed ");
    EXPECT_TRUE(song->play());
    EXPECT_FALSE(missing->play());
}

} // namespace
