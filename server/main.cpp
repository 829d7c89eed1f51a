// A game server on this machine; "--help" tells its options.
#include "GameServer.h"
#include "app/CommandLine.h"

#include <charconv>
#include <csignal>
#include <filesystem>
#include <iostream>

namespace {

constexpr int USUAL_PORT = 8123;

const CommandLine LINE{
    .purpose = "A game server on this machine, for developers.",
    .options = {{"database", "FILE", "keeps what players did; kelmara.db if not told"},
                {"port", "NUMBER", "8123 if not told, or any other when that is taken"},
                {"content", "FOLDER", "of the built content, which the game is offered"},
                {"event", "NAME", "a live event that is open all the time: training, festival2 …"},
                {"friends", "FILE", "people whom whoever signs in has as friends, such as server/friends.json"},
                {"key", "FILE", "with the key that signs the game's requests: others are turned away"}}};

int portOf(const std::string& text)
{
    constexpr int LAST = 65'535;
    int port = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), port);
    if (error != std::errc() || end != text.data() + text.size() || port < 0 || port > LAST)
        throw std::invalid_argument("There is no port " + text + "; the last one is " + std::to_string(LAST));
    return port;
}

std::unique_ptr<GameServer> begin(std::map<std::string, std::string>& told)
{
    for (const char* name : {"content", "friends"})
        if (told.contains(name) && !std::filesystem::exists(told[name]))
            throw std::invalid_argument("There is no " + told[name]);
    GameServer::Options options{.database = told.contains("database") ? told["database"] : "kelmara.db",
                                .port = told.contains("port") ? portOf(told["port"]) : USUAL_PORT,
                                .signingKey = told.contains("key") ? CommandLine::readKey(told["key"]) : "",
                                .content = told["content"],
                                .event = told["event"],
                                .friends = told["friends"]};
    try {
        return std::make_unique<GameServer>(options);
    } catch (const GameServer::PortTaken&) {
        if (told.contains("port"))
            throw;
        options.port = 0;
        return std::make_unique<GameServer>(options);
    }
}

} // namespace

int main(int count, char** arguments)
try {
    auto told = LINE.read({arguments + 1, static_cast<size_t>(count - 1)});
    if (told.contains("help")) {
        std::cout << LINE.help() << '\n';
        return 0;
    }
    sigset_t signals; // blocked before the server's threads begin, so that this one alone hears them
    sigemptyset(&signals);
    sigaddset(&signals, SIGINT);
    sigaddset(&signals, SIGTERM);
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);

    const auto server = begin(told);
    std::cout << "The game server listens at " << server->address() << std::endl;
    int signal;
    sigwait(&signals, &signal);
    return 0;
} catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
}
