/*
 * Keeps debug commands by name and runs them from text. `runAll` splits its text at semicolons and
 * passes each trimmed line to `run`, which checks the owner and the argument before calling the
 * command.
 */
#include "native/DebugCommands.h"

#include "base/Owner.h"

#include <stdexcept>

namespace {

/// Checks an argument against a list of alternatives: "slow 8" matches "on|off|slow SECONDS". Words in capitals match
/// any text.
bool isArgumentAllowed(std::string_view usage, std::string_view argument)
{
    const std::string_view choice = usage.substr(0, usage.find('|'));
    // The number of characters before the first capital, which must match exactly: 5 for "slow
    // SECONDS", so "slow 8" passes. For "on" it is the full length, so "one" fails.
    const size_t fixed = std::min(choice.find_first_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ"), choice.size());
    if (argument.substr(0, fixed) == choice.substr(0, fixed) && (fixed < choice.size() || argument.size() == fixed))
        return true;
    return choice.size() < usage.size() && isArgumentAllowed(usage.substr(choice.size() + 1), argument);
}

} // namespace

void DebugCommands::add(const Owner& owner, const std::string& name, std::string usage, Command command)
{
    // A second command with the same name replaces the first.
    _entries.insert_or_assign(name, Entry{owner.lifetime(), std::move(usage), std::move(command)});
}

bool DebugCommands::run(std::string_view line)
{
    const size_t blank = std::min(line.find(' '), line.size());
    // Without a space, `blank` is the line's length and the argument is empty.
    const std::string_view argument = line.substr(std::min(blank + 1, line.size()));
    const auto entry = _entries.find(line.substr(0, blank));
    if (entry == _entries.end() || entry->second.owner.hasEnded() || !isArgumentAllowed(entry->second.usage, argument))
        return false;
    const Command command = entry->second.command; // a copy, since the command may add others
    command(argument);
    return true;
}

void DebugCommands::runAll(std::string_view lines)
{
    while (!lines.empty()) {
        std::string_view line = lines.substr(0, lines.find(';'));
        // Also removes the semicolon, which the last command may lack.
        lines.remove_prefix(std::min(line.size() + 1, lines.size()));
        line.remove_prefix(std::min(line.find_first_not_of(' '), line.size()));
        // For a blank line the search gives `npos`, and adding 1 makes the length 0.
        line = line.substr(0, line.find_last_not_of(' ') + 1);
        // The commands before the invalid one have already run.
        if (!run(line))
            throw std::invalid_argument("There is no command \"" + std::string(line) + "\"; there are\n" + list());
    }
}

std::string DebugCommands::list() const
{
    std::string text;
    for (const auto& [name, entry] : _entries)
        text += name + " " + entry.usage + "\n";
    return text;
}
