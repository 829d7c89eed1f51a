/*
 * Turns command-line words into a map from option name to value and builds the help text, which
 * `read` also appends to its message about an unknown option.
 */
#include "app/CommandLine.h"

#include <algorithm>
#include <fstream>
#include <stdexcept>

std::map<std::string, std::string> CommandLine::read(std::span<char*> words) const
{
    std::map<std::string, std::string> values;
    for (size_t i = 0; i < words.size(); ++i) {
        const std::string_view word = words[i], name = word.substr(word.starts_with("--") ? 2 : 0);
        if (word == "--help" || word == "-h") {
            values["help"];
            continue;
        }
        if (!word.starts_with("--") || std::ranges::find(options, name, &Option::name) == options.end())
            throw std::invalid_argument("There is no option \"" + std::string(word) + "\". " + help());
        if (++i == words.size())
            throw std::invalid_argument(std::string(word) + " needs something behind it");
        // The value is taken as it is, even if it starts with "--". If an option is repeated, its
        // last value counts.
        values[std::string(name)] = words[i];
    }
    return values;
}

std::string CommandLine::help() const
{
    constexpr size_t OPTION_COLUMN_WIDTH = 26;
    std::string text(purpose);
    for (const Option& option : options) {
        std::string line = "\n  --" + std::string(option.name) + " " + std::string(option.value);
        // The line for "--size 768x1366" has 18 characters with its line break and is filled up to
        // 26. A longer one still gets one space.
        line.resize(std::max(line.size() + 1, OPTION_COLUMN_WIDTH), ' ');
        text += line + std::string(option.description);
    }
    return text;
}

std::string CommandLine::readSecretKey(const std::string& file)
{
    std::string key;
    // Reading stops at white space, so a line end isn't part of the key. An empty file throws,
    // too.
    if (!(std::ifstream(file) >> key))
        throw std::invalid_argument("There is no key in " + file);
    return key;
}
