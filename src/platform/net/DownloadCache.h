#pragma once

#include "files/Folder.h"

/// A cache of downloaded files on the device. The part of an address behind "?rev=" is the file's revision: another
/// revision is used until the requested one is downloaded. The object only holds the path of its folder, so copies of
/// it can be used on other threads.
class DownloadCache {
public:
    explicit DownloadCache(Folder folder) : _folder(std::move(folder)) {}

    std::optional<std::string> read(std::string_view address) const;
    bool has(std::string_view address) const { return findFile(address).has_value(); }
    /// Returns true if exactly this revision is cached.
    bool hasRevision(std::string_view address) const { return _folder.has(fileName(address)); }
    /// Writes the file and removes its other revisions.
    [[nodiscard]] bool write(std::string_view address, std::string_view bytes) const;

    /// Removes the file that `read` would return.
    void remove(std::string_view address) const;
    /// Removes the copies whose address has a "?rev=" below the given one. Those without a revision stay.
    void removeOlderThan(int64_t revision) const;

private:
    Folder _folder;

    static std::string fileName(std::string_view address);
    /// The name of the cached file: the requested revision, otherwise the latest one.
    std::optional<std::string> findFile(std::string_view address) const;
};
