#pragma once

#include <atomic>
#include <chrono>
#include <httplib.h>
#include <list>
#include <map>
#include <mutex>
#include <string>
#include <thread>

/// An HTTP server that slow clients can't block: each connection has its own thread, each request has a time limit, and
/// idle connections are closed when there are too many.
class HttpServer final : public httplib::Server {
public:
    HttpServer();

    /// Listens on this machine; 0 uses any free port. Returns the port, or 0 if it is already in use.
    int bindTo(int port);

    /// Bytes received and sent since the server has started.
    std::atomic<int64_t> trafficBytes = 0;

private:
    using TimePoint = std::chrono::steady_clock::time_point;
    class Connection;
    class ConnectionThreads;

    std::mutex _mutex;
    std::list<Connection*> _connections; // the oldest first
    bool _isClosing = false;

    bool process_and_close_socket(socket_t socket) override;
    void closeIdleConnection();
    void closeConnections();
};
