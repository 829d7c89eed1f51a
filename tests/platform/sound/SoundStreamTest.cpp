#include "sound/SoundStream.h"

#include "TestFolder.h"
#include "files/Files.h"
#include "net/Http.h"
#include "platform/sound/Tones.h"
#include "sound/Mixer.h"
#include "time/Clock.h"
#include "work/Workers.h"

#include <future>
#include <gtest/gtest.h>
#include <httplib.h>
#include <thread>

namespace {

struct SoundStreamTest : testing::Test, Owner {
    Clock clock{Clock::Kind::HELD};
    Mixer mixer;
    Workers workers;
    Http http{std::chrono::milliseconds(20)}; // hands pieces over soon, though the clock is held
    TestFolder folder;
    Files files{folder.path(), folder.path()};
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
            http.update();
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

TEST_F(SoundStreamTest, plays_while_it_comes_from_the_network)
{
    const std::string file = tones::mp3(tones::sine(440, 44100));
    std::promise<void> isPlaying;
    httplib::Server server;
    server.set_keep_alive_max_count(1); // or it would wait for more requests before it stops
    server.Get("/song.mp3", [&](const httplib::Request&, httplib::Response& response) {
        response.set_content_provider(file.size(), "audio/mpeg", [&](size_t at, size_t, httplib::DataSink& sink) {
            const size_t half = file.size() / 2;
            if (at > 0)
                isPlaying.get_future().wait();
            return at == 0 ? sink.write(file.data(), half) : sink.write(file.data() + at, file.size() - at);
        });
    });
    const int port = server.bind_to_any_port("127.0.0.1");
    std::thread serving([&] { server.listen_after_bind(); });
    const std::string root = "http://127.0.0.1:" + std::to_string(port);

    mixer.record();
    const auto song = load(root + "/song.mp3");
    song->play();
    waitFor([&] { return song->file().size() >= file.size() / 2; });
    clock.advance(0.4);
    EXPECT_GT(tones::peak(mixer.takeRecord()), 0.45);
    EXPECT_EQ(heard, "");
    isPlaying.set_value();
    waitFor([&] { return song->isComplete(); });
    const auto missing = load(root + "/other.mp3");
    waitFor([&] { return missing->isComplete(); });
    EXPECT_EQ(heard, "loaded failed ");

    server.stop();
    serving.join();
}

} // namespace
