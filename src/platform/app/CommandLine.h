#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

/// The options of a program. Each has a value, such as "--size 768x1366", except "--help".
struct CommandLine {
    struct Option {
        std::string_view name, value, description; // "size", "768x1366", "of the window"
    };
    std::string_view purpose;
    std::vector<Option> options;

    /// Returns the values by option name. Throws `std::invalid_argument` with a message for the user if an option is
    /// wrong.
    std::map<std::string, std::string> read(std::span<char*> words) const;
    std::string help() const;

    /// Reads a secret key from a file. Keys are not passed on the command line, which other users of the machine can
    /// read.
    static std::string readSecretKey(const std::string& file);
};
