#pragma once

#include "files/Folder.h"

/// Copies of downloaded files on the device, found by their complete address.
///
/// Like the folder in which they lie, this is only a place: work on other threads may use a copy of it.
class DeviceCopies {
public:
    explicit DeviceCopies(Folder folder) : _folder(std::move(folder)) {}

    std::optional<std::string> read(std::string_view address) const { return _folder.read(fileName(address)); }
    bool has(std::string_view address) const { return _folder.has(fileName(address)); }
    [[nodiscard]] bool write(std::string_view address, std::string_view bytes) const
    {
        return _folder.write(fileName(address), bytes);
    }

    void remove(std::string_view address) const { _folder.remove(fileName(address)); }
    /// Removes the copies whose address has a "?rev=" below the given one. Those without a revision stay.
    void removeOlderThan(int64_t revision) const;

private:
    Folder _folder;

    static std::string fileName(std::string_view address);
};
