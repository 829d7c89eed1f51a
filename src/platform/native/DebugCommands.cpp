#include "native/DebugCommands.h"

#include "base/Owner.h"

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

std::string DebugCommands::list() const
{
    std::string text;
    for (const auto& [name, entry] : _entries)
        text += name + " " + entry.use + "\n";
    return text;
}
