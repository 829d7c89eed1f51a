/*
 * Caches files under a name made of two parts: a hash that all revisions of an address share, and
 * the revision's number. Reading and removing look for the exact name first and then fall back to
 * the highest revision with the same hash, while writing removes the others. The file names are
 * the only index, so there is no separate list to keep in step.
 */
#include "net/DownloadCache.h"

#include <charconv>
#include <mbedtls/sha256.h>

namespace {

constexpr std::string_view REVISION_PARAMETER = "?rev=";

/// The number behind the last `mark` in `text`, if there is one.
std::optional<int64_t> findNumberAfter(std::string_view mark, std::string_view text)
{
    const size_t place = text.rfind(mark);
    if (place == text.npos)
        return {};
    text.remove_prefix(place + mark.size());
    int64_t number = 0;
    const auto end = std::from_chars(text.data(), text.data() + text.size(), number);
    return end.ec == std::errc() ? std::optional(number) : std::nullopt;
}

} // namespace

/// A hash of the address, followed by the revision: "0c5e….412".
std::string DownloadCache::fileName(std::string_view address)
{
    const auto revision = findNumberAfter(REVISION_PARAMETER, address);
    // The mark and all that follows it stay out of the hash; otherwise the revisions of a file
    // could not find each other. If no number follows the mark, the whole address is hashed.
    const std::string_view file = revision ? address.substr(0, address.rfind(REVISION_PARAMETER)) : address;
    unsigned char hash[32];
    mbedtls_sha256_ret(reinterpret_cast<const unsigned char*>(file.data()), file.size(), hash, 0);
    std::string name;
    for (const unsigned char byte : hash)
        name += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
    return revision ? name + "." + std::to_string(*revision) : name;
}

std::optional<std::string> DownloadCache::findFile(std::string_view address) const
{
    const std::string wanted = fileName(address), file = wanted.substr(0, wanted.find('.'));
    if (_folder.has(wanted))
        return wanted;
    // A name without a revision counts as 0. Numbers are compared, not texts: of 7 and 12, 12
    // wins, although "7" sorts behind "12".
    std::optional<std::string> latest;
    for (const std::string& name : _folder.fileNames())
        if (name.substr(0, name.find('.')) == file &&
            (!latest || findNumberAfter(".", name).value_or(0) > findNumberAfter(".", *latest).value_or(0)))
            latest = name;
    return latest;
}

std::optional<std::string> DownloadCache::read(std::string_view address) const
{
    const auto name = findFile(address);
    return name ? _folder.read(*name) : std::nullopt;
}

bool DownloadCache::write(std::string_view address, std::string_view bytes) const
{
    const std::string own = fileName(address);
    // Earlier revisions go only after the new one is written, so a failed write leaves them in
    // place.
    if (!_folder.write(own, bytes))
        return false;
    for (const std::string& name : _folder.fileNames())
        if (name != own && name.substr(0, name.find('.')) == own.substr(0, own.find('.')))
            _folder.remove(name);
    return true;
}

void DownloadCache::remove(std::string_view address) const
{
    if (const auto name = findFile(address))
        _folder.remove(*name);
}

void DownloadCache::removeOlderThan(int64_t revision) const
{
    _folder.removeTemporaryFiles();
    for (const std::string& name : _folder.fileNames())
        if (const auto own = findNumberAfter(".", name); own && *own < revision)
            _folder.remove(name);
}
