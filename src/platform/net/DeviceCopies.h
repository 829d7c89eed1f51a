#pragma once

#include "files/Folder.h"

/// Copies of downloaded files on the device, found by their address. What follows a "?rev=" is the file's revision: one
/// of another revision serves until its successor is here.
///
/// Like the folder in which they lie, this is only a place: work on other threads may use a copy of it.
class DeviceCopies {
public:
    explicit DeviceCopies(Folder folder) : _folder(std::move(folder)) {}

    std::optional<std::string> read(std::string_view address) const;
    bool has(std::string_view address) const { return find(address).has_value(); }
    /// In this very revision.
    bool isPresent(std::string_view address) const { return _folder.has(fileName(address)); }
    /// Takes the place of earlier revisions.
    [[nodiscard]] bool write(std::string_view address, std::string_view bytes) const;

    /// That which would be read.
    void remove(std::string_view address) const;
    /// Removes the copies whose address has a "?rev=" below the given one. Those without a revision stay.
    void removeOlderThan(int64_t revision) const;

private:
    Folder _folder;

    static std::string fileName(std::string_view address);
    /// The name of the wanted copy or, when it is missing, of the latest one.
    std::optional<std::string> find(std::string_view address) const;
};
