#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// Reads and writes whole files below one root. Paths are written with "/", with or without one in front. A path with
/// a ".." in it names a missing file, so that no name from outside leads out of the root.
///
/// A folder is only a place: copies of it are the same folder, and work on other threads may use one.
class Folder {
public:
    explicit Folder(std::filesystem::path root) : _root(std::move(root)) {}

    /// The file's bytes, or as many of its first as are wanted; nothing if there is no such file.
    std::optional<std::string> read(std::string_view path, size_t most = std::string::npos) const;
    bool has(std::string_view path) const;
    /// The names of the files that lie directly in here, in order.
    std::vector<std::string> names() const;

    /// Writes a file or replaces it. Whatever happens meanwhile, be it a loss of power, the file is afterwards
    /// either the old or the new one. Only the user who runs the game can read it.
    [[nodiscard]] bool write(std::string_view path, std::string_view bytes) const;
    /// True when no such file is left.
    bool remove(std::string_view path) const;
    /// Clears away what writes left behind here that were cut off.
    void tidy() const;
    /// The files that were written last stay, as many as take no more than so many bytes.
    void keepWithin(uintmax_t bytes) const;

    Folder folder(std::string_view name) const { return Folder(_root / name); }

private:
    std::filesystem::path _root;

    std::optional<std::filesystem::path> find(std::string_view path) const;
};
