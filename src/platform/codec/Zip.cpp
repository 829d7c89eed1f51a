/*
 * Reads and writes ZIP archives that are completely in memory. `open` finds the end record,
 * follows it to the directory and notes an entry for each file; the contents stay packed until
 * `read` unpacks and checks one of them. Entries hold offsets into `_bytes` rather than pointers,
 * so a `Zip` can be moved. `write` builds file data and directory side by side and joins them at
 * the end.
 */
#include "codec/Zip.h"

#include "codec/Zlib.h"

#include <algorithm>
#include <zlib.h>

namespace {

constexpr std::string_view FILE_SIGNATURE("PK\3\4", 4);
constexpr std::string_view DIRECTORY_SIGNATURE("PK\1\2", 4);
constexpr std::string_view END_RECORD_SIGNATURE("PK\5\6", 4);
constexpr size_t FILE_HEADER_SIZE = 30;
constexpr size_t DIRECTORY_HEADER_SIZE = 46;
constexpr size_t END_RECORD_SIZE = 22;
constexpr size_t MAX_COMMENT_LENGTH = 0xFFFF;

constexpr uint16_t ENCRYPTED_FLAG = 1;
constexpr uint16_t UTF_8_NAMES_FLAG = 1 << 11;
constexpr uint16_t METHOD_STORED = 0;
constexpr uint16_t METHOD_DEFLATED = 8;

uint32_t checksumOf(std::string_view bytes)
{
    return static_cast<uint32_t>(
        crc32(0, reinterpret_cast<const Bytef*>(bytes.data()), static_cast<uInt>(bytes.size())));
}

/// Reads little-endian numbers. The caller has to check the length before.
class LittleEndianReader {
public:
    explicit LittleEndianReader(std::string_view bytes) : _bytes(bytes) {}
    // The low byte comes first: the bytes 34 12 (hexadecimal) give 0x1234.
    uint16_t uint16At(size_t place) const { return static_cast<uint16_t>(byte(place) | byte(place + 1) << 8); }
    uint32_t uint32At(size_t place) const { return uint16At(place) | static_cast<uint32_t>(uint16At(place + 2)) << 16; }

private:
    std::string_view _bytes;
    // Without the step through `unsigned char`, bytes from 0x80 on would become huge numbers where
    // `char` is signed.
    unsigned byte(size_t place) const { return static_cast<unsigned char>(_bytes[place]); }
};

// Writes the low byte first and drops everything above 16 bits, which `addUint32` relies on.
void addUint16(std::string& bytes, size_t number)
{
    bytes += static_cast<char>(number);
    bytes += static_cast<char>(number >> 8);
}

void addUint32(std::string& bytes, size_t number)
{
    addUint16(bytes, number);
    addUint16(bytes, number >> 16);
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
    if (bytes.size() < END_RECORD_SIZE)
        return false;
    // Searches backwards from the last place where a whole end record fits, since a comment of up
    // to 65535 bytes may follow it.
    const size_t end = bytes.rfind(END_RECORD_SIGNATURE, bytes.size() - END_RECORD_SIZE);
    if (end == std::string_view::npos || bytes.size() - end > END_RECORD_SIZE + MAX_COMMENT_LENGTH)
        return false;

    const LittleEndianReader ending(bytes.substr(end));
    size_t place = ending.uint32At(16);
    for (size_t count = ending.uint16At(10); count > 0; --count) {
        // `place` comes from the file. It is compared with `end` first, because `end - place`
        // would wrap around if it were larger.
        if (place > end || end - place < DIRECTORY_HEADER_SIZE || bytes.substr(place, 4) != DIRECTORY_SIGNATURE)
            return false;
        const LittleEndianReader head(bytes.substr(place));
        const size_t nameLength = head.uint16At(28);
        // The header is followed by name, extra data and comment. With a name of 5 bytes and
        // nothing else, the next header begins 51 bytes further on.
        const size_t length = DIRECTORY_HEADER_SIZE + nameLength + head.uint16At(30) + head.uint16At(32);
        if (end - place < length)
            return false;
        const std::string name(bytes.substr(place + DIRECTORY_HEADER_SIZE, nameLength));
        const Entry entry{.flags = head.uint16At(8),
                          .compressionMethod = head.uint16At(10),
                          .checksum = head.uint32At(16),
                          .packedSize = head.uint32At(20),
                          .size = head.uint32At(24),
                          .offset = head.uint32At(42)};
        // Names that end with a slash are folders and are left out. If a name occurs twice, the
        // first entry counts, and `_names` lists it once.
        if (!name.ends_with('/') && _entries.try_emplace(name, entry).second)
            _names.push_back(name);
        place += length;
    }
    return true;
}

std::optional<std::string> Zip::read(std::string_view name) const
{
    const auto found = _entries.find(name);
    if (found == _entries.end() || found->second.flags & ENCRYPTED_FLAG)
        return std::nullopt;
    const Entry& entry = found->second;
    const std::string_view bytes = _bytes;
    // The offset is checked before the subtraction, which would wrap around otherwise.
    if (entry.offset > bytes.size() || bytes.size() - entry.offset < FILE_HEADER_SIZE ||
        bytes.substr(entry.offset, 4) != FILE_SIGNATURE)
        return std::nullopt;

    // The header in front of each file may have no sizes, so those from the directory are used. Only the lengths of
    // name and extra data are read here, since they may differ from those in the directory.
    const LittleEndianReader head(bytes.substr(entry.offset));
    const size_t begin = entry.offset + FILE_HEADER_SIZE + head.uint16At(26) + head.uint16At(28);
    if (begin > bytes.size() || bytes.size() - begin < entry.packedSize)
        return std::nullopt;
    const std::string_view packed = bytes.substr(begin, entry.packedSize);

    std::optional<std::string> content;
    if (entry.compressionMethod == METHOD_STORED)
        content = std::string(packed);
    else if (entry.compressionMethod == METHOD_DEFLATED)
        content = Zlib::decompress(packed, entry.size, Zlib::Format::RAW);
    // Content is still missing here if the compression method is neither of the two. The size
    // check also covers stored files, whose packed size might differ from the stated one.
    if (!content || content->size() != entry.size || checksumOf(*content) != entry.checksum)
        return std::nullopt;
    return content;
}

std::string Zip::write(const std::vector<std::pair<std::string, std::string>>& files)
{
    constexpr size_t VERSION = 20;
    // 1 January 1980. Real dates are not stored, so that the same files always result in the same archive.
    constexpr size_t FIRST_DOS_DATE = 1 << 5 | 1;
    std::string archive;
    std::string directory;
    for (const auto& [name, content] : files) {
        const std::string packed = Zlib::compress(content, Zlib::Format::RAW);
        // These 26 bytes and the signature make up the 30 bytes of the file header. The directory
        // header has 46: signature 4, another version 2, these 26, zeros 10 and offset 4.
        std::string fields; // part of both headers
        addUint16(fields, VERSION);
        addUint16(fields, UTF_8_NAMES_FLAG);
        addUint16(fields, METHOD_DEFLATED);
        addUint16(fields, 0);
        addUint16(fields, FIRST_DOS_DATE);
        addUint32(fields, checksumOf(content));
        addUint32(fields, packed.size());
        addUint32(fields, content.size());
        addUint16(fields, name.size());
        addUint16(fields, 0);

        directory += DIRECTORY_SIGNATURE;
        addUint16(directory, VERSION);
        // The zeros stand for comment length, disk number and attributes.
        directory += fields + std::string(10, '\0');
        // At this point `archive` ends where this file's header will begin, so its size is the
        // offset. The file must be appended afterwards.
        addUint32(directory, archive.size());
        directory += name;
        archive.append(FILE_SIGNATURE).append(fields).append(name).append(packed);
    }
    // Must be read before the directory is appended, since the end record states where the
    // directory begins.
    const size_t place = archive.size();
    archive += directory;
    archive.append(END_RECORD_SIGNATURE).append(4, '\0');
    // The count is written twice, for this disk and for the whole archive, which are the same
    // here.
    addUint16(archive, files.size());
    addUint16(archive, files.size());
    addUint32(archive, directory.size());
    addUint32(archive, place);
    addUint16(archive, 0);
    return archive;
}
