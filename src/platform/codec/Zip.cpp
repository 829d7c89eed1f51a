#include "codec/Zip.h"

#include "codec/Zlib.h"

#include <algorithm>
#include <zlib.h>

namespace {

constexpr std::string_view FILE_MARK("PK\3\4", 4);
constexpr std::string_view DIRECTORY_MARK("PK\1\2", 4);
constexpr std::string_view END_MARK("PK\5\6", 4);
constexpr size_t FILE_HEAD = 30;
constexpr size_t DIRECTORY_HEAD = 46;
constexpr size_t END_HEAD = 22;
constexpr size_t LONGEST_COMMENT = 0xFFFF;

constexpr uint16_t ENCRYPTED = 1;
constexpr uint16_t UTF_8_NAMES = 1 << 11;
constexpr uint16_t STORED = 0;
constexpr uint16_t DEFLATED = 8;

uint32_t checksumOf(std::string_view bytes)
{
    return static_cast<uint32_t>(
        crc32(0, reinterpret_cast<const Bytef*>(bytes.data()), static_cast<uInt>(bytes.size())));
}

/// Reads little-endian numbers. The caller has to check the length before.
class Fields {
public:
    explicit Fields(std::string_view bytes) : _bytes(bytes) {}
    uint16_t two(size_t place) const { return static_cast<uint16_t>(byte(place) | byte(place + 1) << 8); }
    uint32_t four(size_t place) const { return two(place) | static_cast<uint32_t>(two(place + 2)) << 16; }

private:
    std::string_view _bytes;
    unsigned byte(size_t place) const { return static_cast<unsigned char>(_bytes[place]); }
};

void addTwo(std::string& bytes, size_t number)
{
    bytes += static_cast<char>(number);
    bytes += static_cast<char>(number >> 8);
}

void addFour(std::string& bytes, size_t number)
{
    addTwo(bytes, number);
    addTwo(bytes, number >> 16);
}

} // namespace

std::optional<Zip> Zip::open(std::string bytes)
{
    Zip zip;
    zip._bytes = std::move(bytes);
    return zip.readDirectory() ? std::optional(std::move(zip)) : std::nullopt;
}

bool Zip::readDirectory()
{
    const std::string_view bytes = _bytes;
    if (bytes.size() < END_HEAD)
        return false;
    const size_t end = bytes.rfind(END_MARK, bytes.size() - END_HEAD);
    if (end == std::string_view::npos || bytes.size() - end > END_HEAD + LONGEST_COMMENT)
        return false;

    const Fields ending(bytes.substr(end));
    size_t place = ending.four(16);
    for (size_t count = ending.two(10); count > 0; --count) {
        if (place > end || end - place < DIRECTORY_HEAD || bytes.substr(place, 4) != DIRECTORY_MARK)
            return false;
        const Fields head(bytes.substr(place));
        const size_t nameLength = head.two(28);
        const size_t length = DIRECTORY_HEAD + nameLength + head.two(30) + head.two(32);
        if (end - place < length)
            return false;
        const std::string name(bytes.substr(place + DIRECTORY_HEAD, nameLength));
        const Entry entry{.flags = head.two(8),
                          .method = head.two(10),
                          .checksum = head.four(16),
                          .packedSize = head.four(20),
                          .size = head.four(24),
                          .place = head.four(42)};
        if (!name.ends_with('/') && _entries.try_emplace(name, entry).second)
            _names.push_back(name);
        place += length;
    }
    return true;
}

std::optional<std::string> Zip::read(std::string_view name) const
{
    const auto found = _entries.find(name);
    if (found == _entries.end() || found->second.flags & ENCRYPTED)
        return std::nullopt;
    const Entry& entry = found->second;
    const std::string_view bytes = _bytes;
    if (entry.place > bytes.size() || bytes.size() - entry.place < FILE_HEAD ||
        bytes.substr(entry.place, 4) != FILE_MARK)
        return std::nullopt;

    // The header in front of each file may have no sizes, so those from the directory are used. Only the lengths of
    // name and extra data are read here, since they may differ from those in the directory.
    const Fields head(bytes.substr(entry.place));
    const size_t begin = entry.place + FILE_HEAD + head.two(26) + head.two(28);
    if (begin > bytes.size() || bytes.size() - begin < entry.packedSize)
        return std::nullopt;
    const std::string_view packed = bytes.substr(begin, entry.packedSize);

    std::optional<std::string> content;
    if (entry.method == STORED)
        content = std::string(packed);
    else if (entry.method == DEFLATED)
        content = Zlib::unpack(packed, entry.size, Zlib::Format::BARE);
    if (!content || content->size() != entry.size || checksumOf(*content) != entry.checksum)
        return std::nullopt;
    return content;
}

std::string Zip::write(const std::vector<std::pair<std::string, std::string>>& files)
{
    constexpr size_t VERSION = 20;
    // 1 January 1980. Real dates are not stored, so that the same files always result in the same archive.
    constexpr size_t DATE = 1 << 5 | 1;
    std::string archive;
    std::string directory;
    for (const auto& [name, content] : files) {
        const std::string packed = Zlib::pack(content, Zlib::Format::BARE);
        std::string fields; // part of both headers
        addTwo(fields, VERSION);
        addTwo(fields, UTF_8_NAMES);
        addTwo(fields, DEFLATED);
        addTwo(fields, 0);
        addTwo(fields, DATE);
        addFour(fields, checksumOf(content));
        addFour(fields, packed.size());
        addFour(fields, content.size());
        addTwo(fields, name.size());
        addTwo(fields, 0);

        directory += DIRECTORY_MARK;
        addTwo(directory, VERSION);
        directory += fields + std::string(10, '\0');
        addFour(directory, archive.size());
        directory += name;
        archive.append(FILE_MARK).append(fields).append(name).append(packed);
    }
    const size_t place = archive.size();
    archive += directory;
    archive.append(END_MARK).append(4, '\0');
    addTwo(archive, files.size());
    addTwo(archive, files.size());
    addFour(archive, directory.size());
    addFour(archive, place);
    addTwo(archive, 0);
    return archive;
}
