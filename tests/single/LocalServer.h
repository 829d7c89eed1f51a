#pragma once

#include <httplib.h>
#include <string>
#include <thread>

/// An HTTP server on this machine, for tests that define its responses. The constructor of a derived class registers
/// handlers with `http` and calls `open`. Its destructor calls `close`, so that no handler runs when the members that
/// it uses are gone.
class LocalServer {
public:
    LocalServer(const LocalServer&) = delete;
    LocalServer& operator=(const LocalServer&) = delete;

    std::string address() const { return "http://127.0.0.1:" + std::to_string(_port); }

protected:
    httplib::Server http;

    LocalServer() = default;
    ~LocalServer() = default;
    void open()
    {
        _port = http.bind_to_any_port("127.0.0.1");
        _thread = std::thread([this] { http.listen_after_bind(); });
        while (!http.is_running())
            std::this_thread::yield();
    }
    void close()
    {
        http.stop();
        _thread.join();
    }

private:
    int _port = 0;
    std::thread _thread;
};
