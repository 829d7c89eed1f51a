/*
 * Names copies by the hash of their address and appends the revision in plain digits, so that
 * outdated ones can be told by name, without opening a file.
 */
#include "net/DeviceCopies.h"

#include <charconv>
#include <mbedtls/sha256.h>

namespace {

/// The number that follows the mark, if there is one.
std::optional<int64_t> numberAfter(std::string_view mark, std::string_view text)
{
    const size_t place = text.rfind(mark);
    if (place == text.npos)
        return {};
    text.remove_prefix(place + mark.size());
    int64_t number = 0;
    const auto end = std::from_chars(text.data(), text.data() + text.size(), number);
    // Parsing stops at the first character that is no digit, so "412&a=1" gives 412. No number at
    // all, or one beyond 64 bits, gives nothing.
    return end.ec == std::errc() ? std::optional(number) : std::nullopt;
}

} // namespace

/// A hash of the address, with its revision behind: "0c5e….412".
std::string DeviceCopies::fileName(std::string_view address)
{
    unsigned char hash[32];
    mbedtls_sha256_ret(reinterpret_cast<const unsigned char*>(address.data()), address.size(), hash, 0);
    std::string name;
    // Hex digits contain no dot, so the first dot in the name starts the revision.
    for (const unsigned char byte : hash)
        name += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
    if (const auto revision = numberAfter("?rev=", address))
        name += "." + std::to_string(*revision);
    return name;
}

void DeviceCopies::removeOlderThan(int64_t revision) const
{
    _folder.tidy();
    for (const std::string& name : _folder.names())
        if (const auto own = numberAfter(".", name); own && *own < revision)
            _folder.remove(name);
}
