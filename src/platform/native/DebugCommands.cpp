#include "native/DebugCommands.h"

#include "base/Owner.h"

#include <stdexcept>

void DebugCommands::add(const Owner& owner, const std::string& name, std::string use, Command command)
{
    _entries.insert_or_assign(name, Entry{owner.lifetime(), std::move(use), std::move(command)});
}

bool DebugCommands::run(std::string_view line)
{
    const size_t blank = std::min(line.find(' '), line.size());
    const auto entry = _entries.find(line.substr(0, blank));
    if (entry == _entries.end() || entry->second.owner.isOver())
        return false;
    const Command command = entry->second.command; // it may add others
    command(line.substr(std::min(blank + 1, line.size())));
    return true;
}

void DebugCommands::runAll(std::string_view lines)
{
    while (!lines.empty()) {
        std::string_view line = lines.substr(0, lines.find(';'));
        lines.remove_prefix(std::min(line.size() + 1, lines.size()));
        line.remove_prefix(std::min(line.find_first_not_of(' '), line.size()));
        line = line.substr(0, line.find_last_not_of(' ') + 1);
        if (!run(line))
            throw std::invalid_argument("There is no command \"" + std::string(line) + "\"; there are\n" + list());
    }
}

std::string DebugCommands::list() const
{
    std::string text;
    for (const auto& [name, entry] : _entries)
        text += name + " " + entry.use + "\n";
    return text;
}
