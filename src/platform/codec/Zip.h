#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// A zip archive in memory. Files are unpacked one by one, when they are asked for.
class Zip {
public:
    /// Nothing if the bytes are no zip archive, or one that is damaged.
    static std::optional<Zip> open(std::string bytes);

    /// All files in the order of the archive, folders left out.
    const std::vector<std::string>& names() const { return _names; }
    bool has(std::string_view name) const { return _entries.contains(name); }
    /// Nothing if there is no such file, or it is damaged or encrypted.
    std::optional<std::string> read(std::string_view name) const;

    /// Makes an archive of files, each a name and its content.
    static std::string write(const std::vector<std::pair<std::string, std::string>>& files);

private:
    struct Entry {
        uint16_t flags = 0;
        uint16_t method = 0;
        uint32_t checksum = 0;
        uint32_t packedSize = 0;
        uint32_t size = 0;
        uint32_t place = 0;
    };

    std::string _bytes;
    std::vector<std::string> _names;
    std::map<std::string, Entry, std::less<>> _entries;

    bool readDirectory();
};
