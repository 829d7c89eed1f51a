#pragma once

#include <atomic>
#include <chrono>
#include <httplib.h>
#include <list>
#include <map>
#include <mutex>
#include <string>
#include <thread>

/// The library's HTTP server, which nobody can keep busy: each connection has a thread of its own, a request has to be
/// here in a few seconds, and when there are too many connections, one that only waits makes room.
class Listener final : public httplib::Server {
public:
    Listener();

    /// On this machine; 0 takes a free port. Which one it is, or 0 when it is taken.
    int open(int port);

    /// Bytes that have come and gone.
    std::atomic<int64_t> traffic = 0;

private:
    using Moment = std::chrono::steady_clock::time_point;
    class Connection;
    class Threads;

    std::mutex _mutex;
    std::list<Connection*> _connections; // the oldest first
    bool _isClosing = false;

    bool process_and_close_socket(socket_t socket) override;
    void makeRoom();
    void close();
};
