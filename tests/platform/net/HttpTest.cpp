/*
 * Checks Http against a real server in a thread of this process, and DownloadCache against a
 * temporary folder. Tests with the fixture send requests through the application and receive the
 * responses while they play some time. The tests for timeouts and lookups have their own Http and
 * held clock and call update() themselves, so that limits of many seconds pass at once while the
 * network runs in real time. A replaced getaddrinfo makes one lookup slow on purpose.
 */
#include "net/Http.h"

#include "app/Application.h"
#include "net/DownloadCache.h"

#include <atomic>
#include <dlfcn.h>
#include <filesystem>
#include <future>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <httplib.h>
#include <netdb.h>

using namespace std::chrono_literals;

/// Replaces the function that looks up host names. The name "late" stands for this machine. If it is looked up twice at
/// the same time, one lookup returns immediately, and the other only after three seconds or the end of the test.
static std::atomic<int> lookupCount;
// Ends the slow lookup early. get_future may be called only once for a promise, which holds
// because a single lookup raises the count to exactly 2.
static std::promise<void> lastLookup;
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** found)
{
    // RTLD_NEXT finds the definition that follows this one, which is the system's own. A call by
    // name would lead back into this function.
    static const auto real = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    // The name may be null if only a service is looked up, and a comparison with null would be
    // undefined.
    const bool isLate = name && name == std::string_view("late");
    // The first lookup sets the count to 1 and waits in the loop below until a second one sets it
    // to 2. That second one is slow and adds 1 when it is done, so a count of 3 means that the
    // slow lookup has ended.
    if (isLate && ++lookupCount == 2) {
        lastLookup.get_future().wait_for(3s);
        ++lookupCount;
    }
    while (isLate && lookupCount < 2)
        std::this_thread::yield();
    return real(isLate ? "127.0.0.1" : name, service, hints, found);
}

namespace {

/// A server on this machine, which runs in its own thread.
struct Server {
    inline static const std::string LONG_TEXT = std::string(100'000, 'x');

    httplib::Server http;
    std::promise<void> silentAnswer; // the server responds to /silent when this is set
    // A shared future, because several requests to /silent may wait for it at the same time, each
    // in a thread of the server.
    std::shared_future<void> silentAnswerDone = silentAnswer.get_future().share();
    // The port is bound before the thread starts, so at() gives valid addresses from the
    // beginning. It needs http, which must be declared before it.
    int port = http.bind_to_any_port("127.0.0.1");
    std::thread thread;

    Server()
    {
        http.Get("/hello",
                 [](const httplib::Request&, httplib::Response& answer) { answer.set_content("hi", "text/plain"); });
        http.Get("/long", [](const httplib::Request&, httplib::Response& answer) {
            answer.set_content(LONG_TEXT, "text/plain");
        });
        http.Get("/away", [](const httplib::Request&, httplib::Response& answer) { answer.set_redirect("/hello"); });
        // A web address that leads to a local file. The client must stop at the redirect and not
        // read the file.
        http.Get("/file", [](const httplib::Request&, httplib::Response& answer) {
            answer.set_redirect("file:///etc/hostname");
        });
        // A status that is neither a success nor an error, and has a body but no new address.
        http.Get("/choice", [](const httplib::Request&, httplib::Response& answer) {
            answer.status = 300;
            answer.set_content("here or there", "text/plain");
        });
        http.Get("/silent", [this](const httplib::Request&, httplib::Response&) { silentAnswerDone.wait(); });
        http.Get("/cut", [](const httplib::Request&, httplib::Response& answer) {
            // A length of 100 bytes is announced, but the connection breaks off after 4.
            answer.set_content_provider(100, "text/plain", [](size_t, size_t, httplib::DataSink& sink) {
                sink.write("half", 4);
                return false;
            });
        });
        // Status 307 keeps the method and the body, so the redirected request is still a POST with
        // its data.
        http.Post("/away",
                  [](const httplib::Request&, httplib::Response& answer) { answer.set_redirect("/echo", 307); });
        http.Post("/elsewhere", [this](const httplib::Request&, httplib::Response& answer) {
            answer.set_redirect("http://localhost:" + std::to_string(port) + "/echo", 307);
        });
        // Audio, because the server compresses text, and would then not send it byte by byte.
        const auto sendSlowly = [](const httplib::Request&, httplib::Response& answer) {
            answer.set_chunked_content_provider("audio/mpeg", [](size_t, httplib::DataSink& sink) {
                std::this_thread::sleep_for(1ms);
                return sink.write("x", 1);
            });
        };
        http.Get("/trickle", sendSlowly);
        http.Post("/trickle", sendSlowly);
        // Answers with the form field, the header and the raw body. A JSON request without the
        // first two gives "||[1]".
        http.Post("/echo", [](const httplib::Request& request, httplib::Response& answer) {
            answer.set_content(request.get_param_value("data") + "|" + request.get_header_value("USERID") + "|" +
                                   request.body,
                               "text/plain");
        });
        thread = std::thread([this] { http.listen_after_bind(); });
        // A stop() before the server is running might have no effect, and join() in the destructor
        // would then wait forever.
        while (!http.is_running())
            std::this_thread::yield();
    }
    ~Server()
    {
        // This must come first. A handler that still waits in /silent would otherwise keep the
        // server's thread from ending.
        silentAnswer.set_value();
        http.stop();
        thread.join();
    }
    std::string at(const std::string& path) const { return "http://127.0.0.1:" + std::to_string(port) + path; }
};

struct HttpTest : testing::Test, Owner {
    // Declared before the application, so that the server still exists while the application ends.
    Server server;
    Application application{{.isClockHeld = true}};
    std::vector<HttpResponse> responses;

    void ask(HttpRequest request)
    {
        Http::current().send(*this, std::move(request),
                             [this](HttpResponse&& answer) { responses.push_back(std::move(answer)); });
    }
    HttpResponse waitForResponse(HttpRequest request)
    {
        responses.clear();
        ask(std::move(request));
        EXPECT_TRUE(responses.empty()) << "the response must not arrive inside the call that sends the request";
        application.play(0.02);
        EXPECT_EQ(responses.size(), 1u);
        // Without a response, an empty one is returned, so that the test fails at its checks
        // instead of crashing.
        return responses.empty() ? HttpResponse{} : responses.front();
    }
    void endOwner() { removeCallbacks(); }
};

TEST_F(HttpTest, each_request_gets_one_response)
{
    // Status 0 means that no server has answered, as with a file address. The redirect of /away is
    // followed to its end, while /file and /elsewhere stay at their own 302 and 307.
    const struct {
        HttpRequest request;
        int status;
        std::string body;
        bool isGood;
    } cases[] = {
        {HttpRequest::get(server.at("/hello")), 200, "hi", true},
        {HttpRequest::get(server.at("/away")), 200, "hi", true},
        {HttpRequest::get(server.at("/nowhere")), 404, "", false},
        {HttpRequest::get(server.at("/file")), 302, "", false},
        {HttpRequest::get("file:///etc/hostname"), 0, "", false},
        {HttpRequest::get("http://127.0.0.1:1/"), 0, "", false},
        {HttpRequest::get("no address"), 0, "", false},
        {HttpRequest::json(server.at("/echo"), "[1]"), 200, "||[1]", true},
        {HttpRequest::json(server.at("/away"), "[1]"), 200, "||[1]", true},
        {HttpRequest::json(server.at("/elsewhere"), "[1]"), 307, "", false},
    };
    for (const auto& [request, status, body, isGood] : cases) {
        const HttpResponse answer = waitForResponse(request);
        EXPECT_EQ(answer.status, status) << request.address;
        EXPECT_EQ(answer.isSuccess(), isGood) << request.address << ": " << answer.error;
        // The body is compared only for successes, because the text of an error page does not
        // matter here.
        EXPECT_EQ(isGood ? answer.body : "", body) << request.address;
    }
    // A body that ends too early must not count as a success, even though the response began
    // normally.
    EXPECT_FALSE(waitForResponse(HttpRequest::get(server.at("/cut"))).isSuccess());
}

TEST_F(HttpTest, calls_onData_only_for_successful_responses)
{
    // The body of /choice must not arrive either. The target of onData may be a file, which must
    // not be filled with the text of an error or a redirect.
    for (const auto& [path, expected] :
         {std::pair("/hello", "hi"), {"/away", "hi"}, {"/nowhere", ""}, {"/choice", ""}}) {
        std::string arrived;
        HttpRequest request = HttpRequest::get(server.at(path));
        request.onData = [&arrived](std::string&& bytes) { arrived += bytes; };
        waitForResponse(std::move(request));
        EXPECT_EQ(arrived, expected) << path;
    }
}

TEST_F(HttpTest, long_texts_are_transferred_compressed)
{
    int64_t received = 0, expected = 0;
    HttpRequest request = HttpRequest::get(server.at("/long"));
    request.onProgress = [&](int64_t count, int64_t of) {
        received = count;
        expected = of;
    };
    EXPECT_EQ(waitForResponse(std::move(request)).body, Server::LONG_TEXT);
    // The progress counts the bytes on the network, not those of the unpacked text. A text of
    // 100,000 equal letters shrinks to far less than 1000 bytes.
    EXPECT_LT(received, 1000);
    EXPECT_EQ(received, expected);
}

TEST_F(HttpTest, sends_the_fields_of_a_form_correctly)
{
    HttpRequest request = HttpRequest::form(server.at("/echo"), {{"data", "{\"a\": \"1 & 2 = 3 é\"}"}});
    // The line break would start a second header. It must be removed, so that the rest becomes
    // part of the value, "guestX-Other: 1".
    request.headers.push_back({"USERID", "guest\r\nX-Other: 1"});
    // Only the beginning is compared, since the same character can be encoded in more than one way
    // in the raw body.
    EXPECT_THAT(waitForResponse(request).body, testing::StartsWith("{\"a\": \"1 & 2 = 3 é\"}|guestX-Other: 1|data="));
}

TEST_F(HttpTest, responses_arrive_in_the_order_of_their_requests)
{
    // The failed request stands in the middle, so its place shows the order. The last one takes
    // two requests because of its redirect.
    for (const char* path : {"/hello", "/nowhere", "/away"})
        ask(HttpRequest::get(server.at(path)));
    application.play(0.02);
    ASSERT_EQ(responses.size(), 3u);
    EXPECT_EQ(responses[1].status, 404);
}

TEST_F(HttpTest, a_request_is_cancelled_when_its_owner_is_deleted)
{
    ask(HttpRequest::get(server.at("/hello")));
    endOwner();
    // Enough time for the response to arrive if the request were still alive.
    application.play(0.1);
    EXPECT_TRUE(responses.empty());
}

TEST_F(HttpTest, requests_fail_without_a_network)
{
    Http::current().setOnline(false);
    EXPECT_FALSE(waitForResponse(HttpRequest::get(server.at("/hello"))).isSuccess());
}

TEST_F(HttpTest, responses_can_be_delayed_for_tests)
{
    const struct {
        int delay;
        double before, after;
        // A delay of 8 seconds ends in a success between 7.9 and 8.1. A delay of an hour is longer
        // than the limit of 30 seconds, so the request fails between 29.9 and 30.1.
        bool isGood;
    } cases[] = {{8, 7.9, 8.1, true}, {3600, 29.9, 30.1, false}};
    for (const auto& [delay, before, after, isGood] : cases) {
        responses.clear();
        Http::current().setResponseDelay(std::chrono::seconds(delay));
        ask(HttpRequest::get(server.at("/hello")));
        application.play(before);
        EXPECT_TRUE(responses.empty()) << delay;
        application.play(after - before);
        ASSERT_EQ(responses.size(), 1u) << delay;
        EXPECT_EQ(responses.front().isSuccess(), isGood) << delay;
    }
    // The delay of an hour still applies, so this request waits until the delay is set to zero.
    // Its response then joins the one from the last case, which makes two.
    ask(HttpRequest::get(server.at("/hello")));
    application.play(1);
    Http::current().setResponseDelay(0s);
    application.play(0.02);
    EXPECT_EQ(responses.size(), 2u) << "without the delay, waiting responses must arrive immediately";
}

TEST(HttpTimeout, a_request_without_a_response_fails_after_30_seconds)
{
    struct Requester : Owner {
        std::string error;
    } requester;
    Server server;
    Clock clock(Clock::Kind::HELD);
    Http http(50ms);
    http.send(requester, HttpRequest::get(server.at("/silent")),
              [&](HttpResponse&& answer) { requester.error = answer.error; });
    while (http.isBusy()) // ends when nothing has arrived for 50 ms
        http.update();
    // The loop above took real time only, and the held clock has not moved. These two steps reach
    // 29.9 and 30.1 seconds, on either side of the limit.
    clock.advance(29.9);
    http.update();
    EXPECT_EQ(requester.error, "");
    clock.advance(0.2);
    http.update();
    EXPECT_EQ(requester.error, "no answer");
}

TEST(HttpLookup, the_game_does_not_wait_for_the_lookup_of_a_host_name)
{
    struct Requester : Owner {
    } requester;
    Server server;
    Clock clock(Clock::Kind::HELD);
    Http http(1s);
    int answers = 0;
    // Two requests are necessary, because the first lookup of "late" returns only after a second
    // one has begun.
    for (int i = 0; i < 2; ++i)
        http.send(requester, HttpRequest::get("http://late:" + std::to_string(server.port) + "/hello"),
                  [&answers](HttpResponse&& answer) { answers += answer.isSuccess() ? 1 : 0; });
    while (http.isBusy())
        http.update();
    http.update();
    EXPECT_EQ(answers, 2) << "both requests must use the result of the quick lookup";
    EXPECT_EQ(lookupCount, 2) << "the requests must not wait for the slow lookup";
    // Releases the slow lookup now, so that nothing has to wait for it when http is destroyed.
    lastLookup.set_value();
}

/// The server sends one byte every ten seconds.
TEST(HttpTimeout, a_request_with_a_very_slow_response_fails)
{
    struct Requester : Owner {
        std::string error;
    };
    // A download and a call with a JSON body are both tested, as both need a limit for slow
    // responses.
    for (const bool isCall : {false, true}) {
        Server server;
        Clock clock(Clock::Kind::HELD);
        Http http(0ms);
        Requester requester;
        int64_t received = 0;
        HttpRequest request =
            isCall ? HttpRequest::json(server.at("/trickle"), "{}") : HttpRequest::get(server.at("/trickle"));
        request.onProgress = [&](int64_t count, int64_t) { received = count; };
        http.send(requester, request, [&](HttpResponse&& answer) { requester.error = answer.error; });
        int seconds = 0;
        // Each round updates until another byte or an error has arrived, and then moves the clock
        // by ten seconds. If the request did not fail, the loop would end at 200 seconds.
        for (; requester.error.empty() && seconds < 200; seconds += 10, clock.advance(10))
            for (const int64_t before = received; received == before && requester.error.empty();)
                http.update();
        EXPECT_EQ(requester.error, "too slow") << isCall;
        EXPECT_LE(seconds, 110) << isCall;
    }
}

TEST(DownloadCacheTest, returns_an_earlier_revision_until_the_current_one_is_stored)
{
    // The id of the process keeps test programs that run at the same time out of each other's
    // folder.
    const std::filesystem::path root = std::filesystem::temp_directory_path() / ("copies" + std::to_string(getpid()));
    const DownloadCache copies{Folder(root)};
    // The third address has no revision, and its ".." must not lead out of the root.
    const std::string old = "http://a/b.png?rev=4", present = "http://a/b.png?rev=12", plain = "http://a/../../c";
    ASSERT_TRUE(copies.write(old, "old"));
    ASSERT_TRUE(copies.write(plain, "plain"));
    EXPECT_FALSE(copies.has("http://a/c.png?rev=4"));
    EXPECT_FALSE(copies.hasRevision(present));
    EXPECT_EQ(copies.read(present), "old");
    ASSERT_TRUE(copies.write(present, "new"));
    EXPECT_TRUE(copies.hasRevision(present));
    EXPECT_FALSE(copies.hasRevision(old));
    // The revisions of an address share one copy. Revision 12 has replaced revision 4, so even the
    // old address now gives the new content.
    EXPECT_EQ(copies.read(old), "new");
    // Revision 12 is below 13 and is deleted. The address without a revision has no age to compare
    // and stays.
    copies.removeOlderThan(13);
    EXPECT_FALSE(copies.has(present));
    EXPECT_EQ(copies.read(plain), "plain");
    std::filesystem::remove_all(root);
}

} // namespace
