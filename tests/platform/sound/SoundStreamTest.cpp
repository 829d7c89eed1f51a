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

    Ref<SoundStream> load(const std::string& path, const std::string& server = "")
    {
        auto stream = SoundStream::load(path, server);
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
            Http::current().update();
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

/// Sends the second half of a song only when it is told to.
struct MusicServer {
    const std::string file = tones::mp3(tones::sine(440, 44100));
    std::atomic<int> requests = 0;
    std::promise<void> isPlaying;
    httplib::Server http;
    const int port = http.bind_to_any_port("127.0.0.1");
    const std::string address = "http://127.0.0.1:" + std::to_string(port);
    std::thread thread;

    MusicServer()
    {
        http.set_keep_alive_max_count(1); // or it would wait for more requests before it stops
        http.Get("/slow.mp3", [this](const httplib::Request&, httplib::Response& response) {
            response.set_content_provider(file.size(), "audio/mpeg", [&](size_t at, size_t, httplib::DataSink& sink) {
                const size_t half = file.size() / 2;
                if (at > 0)
                    isPlaying.get_future().wait();
                return at == 0 ? sink.write(file.data(), half) : sink.write(file.data() + at, file.size() - at);
            });
        });
        http.Get("/song.mp3", [this](const httplib::Request&, httplib::Response& response) {
            ++requests;
            response.set_content(file, "audio/mpeg");
        });
        http.Get("/packaged.mp3", [this](const httplib::Request&, httplib::Response& response) {
            ++requests;
            response.status = 204;
        });
        http.Get("/login.mp3", [this](const httplib::Request&, httplib::Response& response) {
            ++requests;
            response.set_content("<html>Who are you?</html>", "text/html");
        });
        thread = std::thread([this] { http.listen_after_bind(); });
        while (!http.is_running())
            std::this_thread::yield();
    }
    ~MusicServer()
    {
        http.stop();
        thread.join();
    }
};

TEST_F(SoundStreamTest, plays_while_it_comes_from_the_network)
{
    MusicServer server;
    mixer.record();
    const auto song = load("/slow.mp3", server.address);
    waitFor([&] { return song->file().size() >= server.file.size() / 2; });
    song->play();
    clock.advance(0.4);
    EXPECT_GT(tones::peak(mixer.takeRecord()), 0.45);
    EXPECT_EQ(heard, "");
    server.isPlaying.set_value();
    waitFor([&] { return song->isComplete(); });
    const auto missing = load("/other.mp3", server.address);
    waitFor([&] { return missing->isComplete(); });
    EXPECT_EQ(heard, "loaded failed ");
}

/// Each row is the next start of the game.
TEST_F(SoundStreamTest, nothing_is_fetched_that_the_device_has)
{
    MusicServer server;
    Http whole; // waits for each answer, however busy the machine is
    ASSERT_TRUE(files.own.write("packaged.mp3", server.file));
    const struct {
        const char* path;
        bool isHeard;
        int requests;
    } starts[] = {
        {"/packaged.mp3", true, 0},       {"/song.mp3", true, 1}, // missing
        {"/song.mp3", true, 0},                                   // kept
        {"/song.mp3?rev=2", true, 1},                             // while the earlier one plays
        {"/song.mp3?rev=2", true, 0},                             // kept
        {"/packaged.mp3?rev=2", true, 1},                         // of which the server has nothing
        {"/packaged.mp3?rev=2", true, 1},                         // and still may have it later
        {"/login.mp3", false, 1},                                 // a network that wants a login first
        {"/login.mp3", false, 1},                                 // and is not kept
    };
    for (const auto& [path, isHeard, requests] : starts) {
        server.requests = 0;
        const auto song = load(path, server.address);
        waitFor([&] { return song->isComplete() && !whole.isBusy() && !workers.isBusy(); });
        EXPECT_EQ(!song->hasFailed(), isHeard) << path;
        EXPECT_EQ(server.requests, requests) << path;
    }
    const auto offline = load("/song.mp3");
    waitFor([&] { return offline->isComplete(); });
    EXPECT_FALSE(offline->hasFailed());
}

} // namespace
