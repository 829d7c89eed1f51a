#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

/// What a program is started with, in pairs: "--size 768x1366". "--help" stands alone.
struct CommandLine {
    struct Option {
        std::string_view name, value, about; // "size", "768x1366", "of the window"
    };
    std::string_view purpose;
    std::vector<Option> options;

    /// The values by their names. Throws the mistake when there is one.
    std::map<std::string, std::string> read(std::span<char*> words) const;
    std::string help() const;

    /// What stands in a file. Everybody on the machine can read a command line, so a key is not on it.
    static std::string readKey(const std::string& file);
};
