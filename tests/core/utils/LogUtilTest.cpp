/*
 * Checks logging to the console, as structured text, to a server and on the screen. The console
 * test redirects `std::clog`, while the remote test runs a real HTTP server on its own thread and
 * inspects the form fields it received. Tests that need time advance a held clock with `play`, so
 * the timestamps are predictable.
 */
#include "utils/LogUtil.h"

#include "app/Application.h"
#include "codec/Json.h"
#include "display/Container.h"
#include "managers/StorageManager.h"
#include "service/ServiceCaller.h"
#include "text/TextField.h"
#include "utils/OnScreenLogger.h"

#include <gtest/gtest.h>
#include <httplib.h>

namespace {

/// Captures what is written to `std::clog`.
struct ConsoleCapture {
    std::ostringstream text;
    // `rdbuf` installs the new buffer and returns the old one, so `text` must be declared first.
    std::streambuf* before = std::clog.rdbuf(text.rdbuf());
    // Runs before `text` is destroyed, so `std::clog` is never left with a dead buffer.
    ~ConsoleCapture() { std::clog.rdbuf(before); }
};

TEST(LogUtil, log_writes_all_values_in_one_line)
{
    const ConsoleCapture console;
    LogUtil::log("a", 1, Value());
    // A null value becomes empty text and a list is joined with commas, hence the leading comma in
    // ",1.5,true,b".
    LogUtil::log(Value::list({Value(), 1.5, true}), "b");
    LogUtil::log();
    EXPECT_EQ(console.text.str(), "a,1,\n,1.5,true,b\n\n");
}

TEST(LogUtil, dump_writes_a_line_for_each_member)
{
    // The member `dump` is missing from the expected text, and the empty value is written as null.
    const Value level = Value::record({{"no", 3}, {"dump", 1}, {"task", Value::record({{"type", "gem"}, {"by", {}}})}});
    EXPECT_EQ(LogUtil::dump(level), "object {\n"
                                    "    no: 3\n"
                                    "    task: object {\n"
                                    "        type: gem\n"
                                    "        by: null\n"
                                    "    }\n"
                                    "}\n");
}

/// A server that stores the error reports that it receives.
struct LogServer {
    httplib::Server http;
    std::mutex mutex;
    // The server thread appends to this list while it holds `mutex`.
    std::vector<httplib::Params> reports;
    // Binding before the thread starts makes the port known to the test, whichever one the system
    // picks.
    int port = http.bind_to_any_port("127.0.0.1");
    std::thread thread;

    LogServer()
    {
        http.Post("/log", [this](const httplib::Request& request, httplib::Response&) {
            const std::lock_guard lock(mutex);
            reports.push_back(request.params);
        });
        thread = std::thread([this] { http.listen_after_bind(); });
        while (!http.is_running())
            std::this_thread::yield();
    }
    ~LogServer()
    {
        // `stop` makes `listen_after_bind` return; joining first would wait forever.
        http.stop();
        thread.join();
    }
};

TEST(LogUtil, sends_error_reports_as_soon_as_the_address_is_known)
{
    LogServer server;
    Application application{{.isClockHeld = true}};
    StorageManager storage;
    EventSender dispatcher;
    ServiceCaller caller(storage, {}, dispatcher);
    const Value error = Value::record({{"type", "Merge Error"}, {"code", 4}});
    // Exactly one of the three calls leads to a report: this one has no address yet, and the last
    // one contains the filtered word.
    LogUtil::logRemotely(error);
    LogUtil::REMOTE_LOGGING_ENDPOINT = "http://127.0.0.1:" + std::to_string(server.port) + "/log";
    storage.setActiveUser("mara");
    LogUtil::ver = "1.2";
    LogUtil::REMOTE_ERRORS_FILTER = {"timeout"};
    LogUtil::logRemotely(error);
    LogUtil::logRemotely(Value::record({{"timeout", 1}}));
    application.play(0.2);

    ASSERT_EQ(server.reports.size(), 1u);
    const auto field = [&](const char* name) { return server.reports[0].find(name)->second; };
    EXPECT_EQ(field("log"), R"({"type":"Merge Error","code":4})");
    EXPECT_EQ(field("userId") + " " + field("ver") + " " + field("firstRun"), "mara 1.2 false");
    EXPECT_EQ(field("platform"), "Android");
    EXPECT_EQ(Json::read(field("platformInfo")).value_or(Value())["os"], "Android");
}

TEST(OnScreenLogger, shows_the_last_50_lines)
{
    Application application{{.isClockHeld = true}};
    EventSender bus;
    OnScreenLogger::log("nobody", "sees");
    OnScreenLogger::createDebugWindow(bus);
    application.play(1);
    for (int line = 1; line <= 51; ++line)
        OnScreenLogger::log("line", line);
    const Container& overlay = Window::current().overlay();
    const auto* field = dynamic_cast<const TextField*>(overlay.childAt(overlay.childCount() - 1));
    ASSERT_TRUE(field);
    EXPECT_TRUE(field->text().starts_with("1000: line 2 \n"));
    EXPECT_TRUE(field->text().ends_with("1000: line 51 \n"));
}

} // namespace
