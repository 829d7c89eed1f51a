#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// A zip archive in memory. Each file is only decompressed by `read`.
class Zip {
public:
    /// Returns nothing if the bytes are not a valid zip archive.
    static std::optional<Zip> open(std::string bytes);

    /// The names of all files in the order of the archive, without folders.
    const std::vector<std::string>& names() const { return _names; }
    bool has(std::string_view name) const { return _entries.contains(name); }
    /// Returns nothing if the file does not exist, is damaged or encrypted.
    std::optional<std::string> read(std::string_view name) const;

    /// Creates an archive from pairs of file names and contents.
    static std::string write(const std::vector<std::pair<std::string, std::string>>& files);

private:
    struct Entry {
        uint16_t flags = 0;
        uint16_t compressionMethod = 0;
        uint32_t checksum = 0;
        uint32_t packedSize = 0;
        uint32_t size = 0;
        uint32_t offset = 0;
    };

    std::string _bytes;
    std::vector<std::string> _names;
    std::map<std::string, Entry, std::less<>> _entries;

    bool readDirectory();
};
