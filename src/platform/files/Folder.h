#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// Reads and writes whole files below a root folder. A path uses "/" and may begin with one. A path that contains ".."
/// is treated as a missing file, so that no path from outside can leave the root. The object only holds the path, so it
/// can be copied and used on other threads.
class Folder {
public:
    explicit Folder(std::filesystem::path root) : _root(std::move(root)) {}

    /// Returns the file's content, at most the first `most` bytes; nothing if the file does not exist.
    std::optional<std::string> read(std::string_view path, size_t most = std::string::npos) const;
    bool has(std::string_view path) const;
    /// The sorted names of the files in this folder, without subfolders.
    std::vector<std::string> fileNames() const;

    /// Creates or replaces a file atomically: after a crash or a loss of power the file has either the old or the new
    /// content. Only the user who runs the game can read it.
    [[nodiscard]] bool write(std::string_view path, std::string_view bytes) const;
    /// Returns true if the file no longer exists, also if it never did.
    bool remove(std::string_view path) const;
    /// Removes temporary files of interrupted writes.
    void removeTemporaryFiles() const;
    /// Deletes the oldest files until the rest takes at most `bytes` bytes.
    void limitTotalSize(uintmax_t bytes) const;

    Folder subfolder(std::string_view name) const { return Folder(_root / name); }

private:
    std::filesystem::path _root;

    std::optional<std::filesystem::path> resolvePath(std::string_view path) const;
};
