// Runs the game server for developers on this machine. "--help" lists the options.
#include "GameServer.h"
#include "app/CommandLine.h"

#include <charconv>
#include <csignal>
#include <filesystem>
#include <iostream>

namespace {

constexpr int DEFAULT_PORT = 8123;

// The names here are the keys under which `startServer` looks up the given values, so a renamed
// option must be renamed there too.
const CommandLine COMMAND_LINE{
    .purpose = "Runs a game server for developers on this machine.",
    .options = {
        {"database", "FILE", "the players' database; default: kelmara.db"},
        {"port", "NUMBER", "default: 8123, or any free port if that is taken"},
        {"content", "FOLDER", "the built content, which the game downloads from this server"},
        {"event", "NAME", "keeps a live event open all the time: training, festival2 …"},
        {"friends", "FILE", "the friends of every player who signs in, such as server/friends.json"},
        {"key", "FILE", "the key that signs the game's requests; requests without a valid signature are refused"}}};

// `from_chars` stops at the first character that is not a digit, so "80a" parses as 80 and is only
// refused because `end` is not the end of the text. Empty text fails with an error, and 70000 fits
// an `int` but exceeds the highest port. 0 is accepted and lets the system choose a free port.
int readPort(const std::string& text)
{
    constexpr int MAX_PORT = 65'535;
    int port = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), port);
    if (error != std::errc() || end != text.data() + text.size() || port < 0 || port > MAX_PORT)
        throw std::invalid_argument("Not a port: " + text + "; the highest is " + std::to_string(MAX_PORT));
    return port;
}

std::unique_ptr<GameServer> startServer(std::map<std::string, std::string>& given)
{
    // Checked before the server is built, so that a mistyped path ends in a message that names it.
    for (const char* name : {"content", "friends"})
        if (given.contains(name) && !std::filesystem::exists(given[name]))
            throw std::invalid_argument("File not found: " + given[name]);
    // Reading a missing option with `[]` inserts an empty entry into the map, which is why `given`
    // is not const. The port is read only after `contains`, because the handler below asks again
    // whether it was given.
    GameServer::Options options{.databaseFile = given.contains("database") ? given["database"] : "kelmara.db",
                                .port = given.contains("port") ? readPort(given["port"]) : DEFAULT_PORT,
                                .signingKey = given.contains("key") ? CommandLine::readSecretKey(given["key"]) : "",
                                .contentFolder = given["content"],
                                .event = given["event"],
                                .friends = given["friends"]};
    try {
        return std::make_unique<GameServer>(options);
    } catch (const GameServer::PortInUse&) {
        // A port that was asked for is not silently replaced: the exception goes on to `main`,
        // which prints it and returns 1. Only the default port gives way to a free one.
        if (given.contains("port"))
            throw;
        options.port = 0;
        return std::make_unique<GameServer>(options);
    }
}

} // namespace

int main(int count, char** arguments)
try {
    auto given = COMMAND_LINE.read({arguments + 1, static_cast<size_t>(count - 1)});
    if (given.contains("help")) {
        std::cout << COMMAND_LINE.help() << '\n';
        return 0;
    }
    // blocked before the server's threads start, which inherit this: only `sigwait` below receives the signals
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGINT);
    sigaddset(&signals, SIGTERM);
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);

    // Owned by `main`, so the server is destroyed in the normal way when a signal has ended the
    // wait below.
    const auto server = startServer(given);
    // The address is printed because the port may differ from the default. `endl` flushes it
    // before the thread blocks in `sigwait`, so it also appears at once in a pipe.
    std::cout << "The game server listens at " << server->address() << std::endl;
    int signal;
    sigwait(&signals, &signal);
    return 0;
} catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
}
