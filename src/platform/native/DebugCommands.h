#pragma once

#include "base/Current.h"
#include "base/Lifetime.h"

#include <functional>
#include <map>
#include <string>
#include <string_view>

class Owner;

/// Plays the other side of what this machine lacks: the store, an advert, the network. A test, a key or the program's
/// command line names a command and, after a blank, its argument:
///
///     DebugCommands::current().run("network off");
class DebugCommands : public Current<DebugCommands> {
public:
    using Command = std::function<void(std::string_view argument)>;

    /// The use lists what may follow the name: "on|off|slow SECONDS", where SECONDS is any text.
    void add(const Owner& owner, const std::string& name, std::string use, Command command);
    /// False if there is no such command, or if its use does not list the argument.
    bool run(std::string_view line);
    /// Several, with ";" between them: "purchase cancel; network off". Throws an `invalid_argument` that names all
    /// commands if there is no such one.
    void runAll(std::string_view lines);
    /// One line for each command, to be read by a developer.
    std::string list() const;

private:
    struct Entry {
        Lifetime owner;
        std::string use;
        Command command;
    };
    std::map<std::string, Entry, std::less<>> _entries;
};
