#pragma once

#include "base/Current.h"
#include "base/Lifetime.h"

#include <functional>
#include <map>
#include <string>
#include <string_view>

class Owner;

/// Commands that control the simulated services of a developer's machine, such as the store, ads and the network. Used
/// by tests, debug keys and the program's command line. A command consists of its name, a space and an argument:
///
///     DebugCommands::current().run("network off");
class DebugCommands : public Current<DebugCommands> {
public:
    using Command = std::function<void(std::string_view argument)>;

    /// `usage` lists the allowed arguments: "on|off|slow SECONDS", where SECONDS can be any text. The command is
    /// removed when `owner` is destroyed.
    void add(const Owner& owner, const std::string& name, std::string usage, Command command);
    /// Returns false if the command is unknown or its argument is not allowed.
    bool run(std::string_view line);
    /// Runs several commands: "purchase cancel; network off". If one is invalid, throws `std::invalid_argument` with a
    /// list of all commands.
    void runAll(std::string_view lines);
    /// Returns a help text with one line per command.
    std::string list() const;

private:
    struct Entry {
        Lifetime owner;
        std::string usage;
        Command command;
    };
    std::map<std::string, Entry, std::less<>> _entries;
};
