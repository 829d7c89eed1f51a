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
    Http http{std::chrono::milliseconds(20)}; // delivers data after 20 ms, although the game's clock doesn't move
    TestFolder folder;
    Files files{folder.path(), folder.path()};
    std::string events;

    Ref<SoundStream> load(const std::string& path, const std::string& server = "")
    {
        auto stream = SoundStream::load(path, server);
        listen(*stream, SoundStream::SOUND_LOADED, &SoundStreamTest::onLoaded);
        listen(*stream, SoundStream::FAILED, &SoundStreamTest::onFailed);
        return stream;
    }
    void onLoaded() { events += "loaded "; }
    void onFailed() { events += "failed "; }

    void waitFor(const std::function<bool()>& isDone)
    {
        while (!isDone()) {
            workers.update();
            Http::current().update();
        }
    }
};

TEST_F(SoundStreamTest, loads_a_packaged_file)
{
    ASSERT_TRUE(files.writableFolder.write("music/song.mp3", tones::mp3(tones::sine(440, 4410))));
    const auto song = load("music/song.mp3");
    const auto missing = load("music/other.mp3");
    waitFor([&] { return song->isComplete() && missing->isComplete(); });
    EXPECT_EQ(events, "loaded failed ");
    EXPECT_TRUE(song->play());
    EXPECT_FALSE(missing->play());
}

/// Sends the second half of /slow.mp3 only after `isPlaying` was set.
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
        http.set_keep_alive_max_count(1); // otherwise the server would wait for more requests before it stops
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

TEST_F(SoundStreamTest, plays_while_it_is_being_downloaded)
{
    MusicServer server;
    mixer.startRecording();
    const auto song = load("/slow.mp3", server.address);
    waitFor([&] { return song->file().size() >= server.file.size() / 2; });
    song->play();
    clock.advance(0.4);
    EXPECT_GT(tones::peak(mixer.takeRecording()), 0.45);
    EXPECT_EQ(events, "");
    server.isPlaying.set_value();
    waitFor([&] { return song->isComplete(); });
    const auto missing = load("/other.mp3", server.address);
    waitFor([&] { return missing->isComplete(); });
    EXPECT_EQ(events, "loaded failed ");
}

TEST_F(SoundStreamTest, does_not_download_files_that_are_on_the_device)
{
    MusicServer server;
    Http httpWithoutTimeout; // waits for each response, even on a busy machine
    ASSERT_TRUE(files.writableFolder.write("packaged.mp3", server.file));
    const struct {
        const char* path;
        bool isHeard;
        int requests;
    } starts[] = {
        {"/packaged.mp3", true, 0},       // comes with the game
        {"/song.mp3", true, 1},           // not on the device yet
        {"/song.mp3", true, 0},           // stored by the last start
        {"/song.mp3?rev=2", true, 1},     // a new revision, while the earlier one is playing
        {"/song.mp3?rev=2", true, 0},     // stored by the last start
        {"/packaged.mp3?rev=2", true, 1}, // the server has no new revision of this file
        {"/packaged.mp3?rev=2", true, 1}, // but it is asked again, since it may have one later
        {"/login.mp3", false, 1},         // a network that answers with its login page
        {"/login.mp3", false, 1},         // the login page was not stored
    };
    for (const auto& [path, isHeard, requests] : starts) {
        server.requests = 0;
        const auto song = load(path, server.address);
        waitFor([&] { return song->isComplete() && !httpWithoutTimeout.isBusy() && !workers.isBusy(); });
        EXPECT_EQ(!song->hasFailed(), isHeard) << path;
        EXPECT_EQ(server.requests, requests) << path;
    }
    const auto offline = load("/song.mp3");
    waitFor([&] { return offline->isComplete(); });
    EXPECT_FALSE(offline->hasFailed());
}

} // namespace
