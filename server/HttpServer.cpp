#include "HttpServer.h"

#include <algorithm>
#include <arpa/inet.h>
#include <array>
#include <atomic>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

using namespace std::chrono_literals;
using RealTime = std::chrono::steady_clock;

namespace {

constexpr size_t MAX_CONNECTIONS = 100;
constexpr size_t MAX_REQUESTS_PER_CONNECTION = 1000;
constexpr auto IDLE_TIMEOUT = 5s;                // a connection without a new request is closed after this time
constexpr auto REQUEST_TIMEOUT = 10s;            // a request has to arrive completely within this time
constexpr size_t MAX_REQUEST_BYTES = 16'000'000; // a connection that sends a longer request is closed
constexpr auto WRITE_TIMEOUT = 5s;               // a response is given up if the client accepts no data for so long

/// Replaces the library's socket options, which would allow a second server on the same port.
void setSocketOptions(socket_t socket)
{
    const int yes = 1;
    // allows a restart while old connections are still closing
    setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof(yes));
}

} // namespace

/// A connection that counts its traffic and has time limits.
class HttpServer::Connection final : public httplib::Stream {
public:
    Connection(socket_t socket, std::atomic<int64_t>& traffic) : _socket(socket), _traffic(traffic)
    {
        get_remote_ip_and_port(address, _port);
    }

    std::string address;

    /// Returns false if the client sends no further request in time.
    bool awaitRequest()
    {
        const bool isHere = _bufferStart < _bufferEnd || waitUntilReady(POLLIN, RealTime::now() + IDLE_TIMEOUT);
        _deadline = RealTime::now() + REQUEST_TIMEOUT;
        _requestBytes = 0;
        return isHere;
    }
    bool isWaiting() const { return _isWaitingForLogin && !_isClosed; }
    /// Closes the connection, which also ends a read or write that is waiting.
    void disconnect()
    {
        _isClosed = true;
        ::shutdown(_socket, SHUT_RDWR);
    }
    /// Accepts no further requests. A response that is being sent continues.
    void stopReading() const { ::shutdown(_socket, SHUT_RD); }

    bool is_readable() const override { return _bufferStart < _bufferEnd || waitUntilReady(POLLIN, _deadline); }
    bool is_writable() const override { return waitUntilReady(POLLOUT, RealTime::now() + WRITE_TIMEOUT); }
    ssize_t read(char* bytes, size_t size) override
    {
        if (_bufferStart == _bufferEnd) {
            const bool isHere = _requestBytes < MAX_REQUEST_BYTES && is_readable();
            const ssize_t got = isHere ? ::recv(_socket, _buffer.data(), _buffer.size(), 0) : -1;
            if (got <= 0)
                return got;
            _requestBytes += static_cast<size_t>(got);
            _traffic += got;
            _bufferStart = 0;
            _bufferEnd = static_cast<size_t>(got);
        }
        const size_t count = std::min(size, _bufferEnd - _bufferStart);
        std::copy_n(_buffer.data() + _bufferStart, count, bytes);
        _bufferStart += count;
        return static_cast<ssize_t>(count);
    }
    ssize_t write(const char* bytes, size_t size) override
    {
        const ssize_t sent = is_writable() ? ::send(_socket, bytes, size, MSG_NOSIGNAL) : -1;
        _traffic += std::max<ssize_t>(sent, 0);
        return sent;
    }
    void get_remote_ip_and_port(std::string& ip, int& port) const override { readAddress(::getpeername, ip, port); }
    void get_local_ip_and_port(std::string& ip, int& port) const override { readAddress(::getsockname, ip, port); }
    socket_t socket() const override { return _socket; }

private:
    const socket_t _socket;
    std::atomic<int64_t>& _traffic;
    int _port = 0;
    TimePoint _deadline = RealTime::now() + IDLE_TIMEOUT;
    mutable std::atomic<bool> _isWaitingForLogin = false;
    std::atomic<bool> _isClosed = false;
    std::array<char, 16'384> _buffer;
    size_t _bufferStart = 0, _bufferEnd = 0; // the part of the buffer that has not been read yet
    size_t _requestBytes = 0;                // received so far of the current request

    bool waitUntilReady(short what, TimePoint until) const
    {
        const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(until - RealTime::now());
        pollfd place = {.fd = _socket, .events = what};
        if (left <= 0ms || ::poll(&place, 1, 0) > 0)
            return left > 0ms;
        _isWaitingForLogin = true;
        const bool isReady = ::poll(&place, 1, static_cast<int>(left.count())) > 0;
        _isWaitingForLogin = false;
        return isReady;
    }
    void readAddress(int (*ask)(int, sockaddr*, socklen_t*), std::string& ip, int& port) const
    {
        sockaddr_in place = {};
        socklen_t size = sizeof(place);
        if (ask(_socket, reinterpret_cast<sockaddr*>(&place), &size) != 0)
            return;
        std::array<char, INET_ADDRSTRLEN> text = {};
        ip = ::inet_ntop(AF_INET, &place.sin_addr, text.data(), text.size());
        port = ntohs(place.sin_port);
    }
};

/// Starts a thread for each connection and joins it afterwards.
class HttpServer::ConnectionThreads final : public httplib::TaskQueue {
public:
    explicit ConnectionThreads(HttpServer& listener) : _listener(listener) {}

    void enqueue(std::function<void()> serve) override
    {
        joinFinished();
        if (_threads.size() >= MAX_CONNECTIONS)
            _listener.closeIdleConnection();
        for (; _threads.size() >= 2 * MAX_CONNECTIONS; joinFinished())
            std::this_thread::sleep_for(1ms);
        auto& [isOver, thread] = _threads.emplace_back();
        thread = std::thread([&isOver, serve = std::move(serve)] {
            serve();
            isOver = true;
        });
    }
    void shutdown() override
    {
        _listener.closeConnections();
        for (auto& [isOver, thread] : _threads)
            thread.join();
        _threads.clear();
    }

private:
    struct Thread {
        std::atomic<bool> isOver = false;
        std::thread thread;
    };

    HttpServer& _listener;
    std::list<Thread> _threads;

    void joinFinished()
    {
        _threads.remove_if([](Thread& one) {
            if (one.isOver)
                one.thread.join();
            return one.isOver.load();
        });
    }
};

HttpServer::HttpServer()
{
    new_task_queue = [this] { return new ConnectionThreads(*this); };
    set_socket_options(setSocketOptions);
    set_keep_alive_max_count(MAX_REQUESTS_PER_CONNECTION);
    set_tcp_nodelay(true); // without this, responses on an open connection are delayed by 28 ms
}

int HttpServer::bindTo(int port)
{
    constexpr const char* HOST = "127.0.0.1";
    // connections that the operating system keeps until they are accepted; the library's own limit is 5
    constexpr int MAX_PENDING_CONNECTIONS = 4096;
    const int taken = port == 0 ? bind_to_any_port(HOST) : bind_to_port(HOST, port) ? port : -1;
    return taken >= 0 && ::listen(svr_sock_, MAX_PENDING_CONNECTIONS) == 0 ? taken : 0;
}

/// Serves the requests of one connection. A request for several ranges of a file gets the whole file, so that a small
/// request can't ask for the same large range many times.
bool HttpServer::process_and_close_socket(socket_t socket)
{
    Connection connection(socket, trafficBytes);
    const auto place = [&] {
        const std::lock_guard lock(_mutex);
        if (_isClosing)
            connection.stopReading();
        return _connections.insert(_connections.end(), &connection);
    }();
    bool isClosed = false;
    const auto takeOneRange = [](httplib::Request& request) {
        if (request.ranges.size() > 1)
            request.ranges.clear();
    };
    for (size_t left = MAX_REQUESTS_PER_CONNECTION; left > 0 && !isClosed && connection.awaitRequest(); --left)
        if (!process_request(connection, left == 1, isClosed, takeOneRange))
            break;
    const std::lock_guard lock(_mutex);
    _connections.erase(place);
    connection.disconnect();
    ::close(socket);
    return true;
}

/// Makes room for a new connection: closes the oldest idle one of the address that has the most idle connections.
void HttpServer::closeIdleConnection()
{
    const std::lock_guard lock(_mutex);
    std::map<std::string, int> counts;
    for (const Connection* one : _connections)
        counts[one->address] += one->isWaiting();
    const auto most = std::ranges::max_element(counts, {}, [](const auto& count) { return count.second; });
    const auto waits = [&](const Connection* one) { return one->isWaiting() && one->address == most->first; };
    if (const auto one = std::ranges::find_if(_connections, waits); one != _connections.end())
        (*one)->disconnect();
}

/// Closes all idle connections. The others can still send their response.
void HttpServer::closeConnections()
{
    const std::lock_guard lock(_mutex);
    _isClosing = true;
    for (Connection* one : _connections)
        if (one->isWaiting())
            one->disconnect();
        else
            one->stopReading();
}
