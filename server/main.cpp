// A game server on this machine:   kelmara-server [FILE [PORT [CONTENT [EVENT [FRIENDS [KEY]]]]]]
// FILE keeps what players did (kelmara.db); PORT is 8080 if not told; CONTENT is the folder of the built content;
// EVENT is a live event that is open all the time: training, festival2 …; FRIENDS names people whom whoever signs in
// has as friends, like friends.json beside this file; KEY is a file with the key that signs the game's requests: others
// are turned away then.
#include "GameServer.h"

#include <csignal>
#include <cstdlib>
#include <fstream>
#include <iostream>

/// Not on the command line, which everybody on the machine can read.
static std::string readKey(const char* file)
{
    std::string key;
    if (!(std::ifstream(file) >> key))
        throw std::runtime_error(std::string("There is no key in ") + file);
    return key;
}

int main(int count, char** arguments)
try {
    sigset_t signals; // blocked before the server's threads begin, so that this one alone hears them
    sigemptyset(&signals);
    sigaddset(&signals, SIGINT);
    sigaddset(&signals, SIGTERM);
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);

    const GameServer server({.database = count > 1 ? arguments[1] : "kelmara.db",
                             .port = count > 2 ? std::atoi(arguments[2]) : 8080,
                             .signingKey = count > 6 ? readKey(arguments[6]) : "",
                             .content = count > 3 ? arguments[3] : "",
                             .event = count > 4 ? arguments[4] : "",
                             .friends = count > 5 ? arguments[5] : ""});
    std::cout << "The game server listens at " << server.address() << std::endl;
    int signal;
    sigwait(&signals, &signal);
    return 0;
} catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
}
