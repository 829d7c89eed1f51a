/*
 * Reads, writes and deletes files below one root folder with POSIX calls. Each access by path
 * first goes through `resolvePath`, which refuses paths that could climb out of the root. A write
 * fills a temporary file beside its destination, flushes it and renames it, so that a reader finds
 * no half-written content. The ending of temporary names lets listings skip them and the clean-up
 * find those that were left behind.
 */
#include "files/Folder.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace fs = std::filesystem;

namespace {

// Owns a file descriptor, which is -1 after a failed `open` or after `close`.
class OpenFile {
public:
    OpenFile(const fs::path& path, int flags) : _file(::open(path.c_str(), flags | O_CLOEXEC, S_IRUSR | S_IWUSR)) {}
    ~OpenFile() { close(); }
    OpenFile(const OpenFile&) = delete;
    OpenFile& operator=(const OpenFile&) = delete;

    explicit operator bool() const { return _file >= 0; }

    // The size is taken once: a file that grows meanwhile is cut off there, and one that shrinks
    // gives nothing, since `::read` returns 0 too early.
    std::optional<std::string> read(size_t most) const
    {
        struct stat about;
        if (::fstat(_file, &about) != 0 || !S_ISREG(about.st_mode))
            return {};
        std::string bytes(std::min(static_cast<size_t>(about.st_size), most), '\0');
        size_t filled = 0;
        while (filled < bytes.size()) {
            const ssize_t count = ::read(_file, bytes.data() + filled, bytes.size() - filled);
            if (count < 0 && errno == EINTR)
                continue;
            if (count <= 0)
                return {};
            filled += static_cast<size_t>(count);
        }
        return bytes;
    }

    bool write(std::string_view bytes) const
    {
        while (!bytes.empty()) {
            const ssize_t count = ::write(_file, bytes.data(), bytes.size());
            if (count < 0 && errno == EINTR)
                continue;
            if (count <= 0)
                return false;
            bytes.remove_prefix(static_cast<size_t>(count));
        }
        return true;
    }

    bool flush() const { return ::fsync(_file) == 0; }
    // The -1 keeps the destructor from closing the number again, which may by then belong to
    // another thread's file.
    bool close() { return _file < 0 || ::close(std::exchange(_file, -1)) == 0; }

private:
    int _file;
};

void makeFolders(const fs::path& path)
{
    std::error_code error;
    if (path.empty() || fs::exists(path, error))
        return;
    makeFolders(path.parent_path());
    ::mkdir(path.c_str(), S_IRWXU);
}

/// A unique temporary name for each write, so that two threads never write the same file.
fs::path temporaryName(const fs::path& file)
{
    static std::atomic<unsigned> count = 0;
    fs::path other = file;
    // For example `a.txt.812-3.new`. It stays in the same folder because `rename` can't move a
    // file to another file system.
    other += "." + std::to_string(::getpid()) + "-" + std::to_string(++count) + ".new";
    return other;
}

// No lasting file may have this ending: `fileNames` would hide it, and `removeTemporaryFiles`
// would delete it after a minute.
bool isTemporary(std::string_view name)
{
    return name.ends_with(".new");
}

/// A temporary file that is older than a minute: its process has ended before the write was complete.
bool isAbandonedTemporaryFile(const fs::directory_entry& file)
{
    std::error_code error;
    return isTemporary(file.path().filename().string()) && file.is_regular_file(error) &&
           fs::file_time_type::clock::now() - file.last_write_time(error) > std::chrono::minutes(1);
}

} // namespace

std::optional<fs::path> Folder::resolvePath(std::string_view path) const
{
    // `open` would end the path at the null character and so use a different file.
    if (path.find('\0') != path.npos)
        return {};
    fs::path found = _root;
    while (!path.empty()) {
        const size_t end = std::min(path.find_first_of("/\\"), path.size());
        const std::string_view segment = path.substr(0, end);
        path.remove_prefix(std::min(end + 1, path.size()));
        if (segment == "..")
            return {};
        // `/a//./b` becomes `a/b` below the root. A segment has no slash, so `/=` can't take it
        // for an absolute path and drop the root.
        if (!segment.empty() && segment != ".")
            found /= segment;
    }
    return found;
}

std::optional<std::string> Folder::read(std::string_view path, size_t most) const
{
    const auto place = resolvePath(path);
    if (!place)
        return {};
    // Without O_NONBLOCK, opening a named pipe would wait for a writer.
    const OpenFile file(*place, O_RDONLY | O_NONBLOCK);
    return file ? file.read(most) : std::nullopt;
}

bool Folder::has(std::string_view path) const
{
    std::error_code error;
    const auto place = resolvePath(path);
    return place && fs::is_regular_file(*place, error);
}

std::vector<std::string> Folder::fileNames() const
{
    std::vector<std::string> names;
    std::error_code error;
    for (fs::directory_iterator entry(_root, error), end; !error && entry != end; entry.increment(error))
        if (std::string name = entry->path().filename().string(); entry->is_regular_file() && !isTemporary(name))
            names.push_back(std::move(name));
    std::ranges::sort(names);
    return names;
}

bool Folder::write(std::string_view path, std::string_view bytes) const
{
    const auto place = resolvePath(path);
    if (!place)
        return false;
    makeFolders(place->parent_path());
    const fs::path fresh = temporaryName(*place);
    // An earlier process with the same id may have left a file of this name, which is overwritten.
    OpenFile file(fresh, O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW);
    if (!file)
        return false;
    // The content has to be on the disk before the rename; otherwise a loss of power could leave
    // an incomplete file under the final name.
    const bool isWritten = file.write(bytes) && file.flush();
    if (!file.close() || !isWritten || ::rename(fresh.c_str(), place->c_str()) != 0) {
        ::unlink(fresh.c_str());
        return false;
    }
    // Flushing the folder makes the rename itself last. If that fails, the result is false
    // although the new content is already in place.
    const OpenFile folder(place->parent_path(), O_RDONLY | O_DIRECTORY);
    // EINVAL: this file system can't flush folders and doesn't need to.
    return !folder || folder.flush() || errno == EINVAL;
}

void Folder::removeTemporaryFiles() const
{
    std::error_code error;
    for (fs::directory_iterator entry(_root, error), end; !error && entry != end; entry.increment(error))
        if (isAbandonedTemporaryFile(*entry))
            ::unlink(entry->path().c_str());
}

void Folder::limitTotalSize(uintmax_t bytes) const
{
    removeTemporaryFiles();
    std::error_code error;
    std::vector<std::pair<fs::file_time_type, fs::path>> files;
    for (const std::string& name : fileNames())
        files.emplace_back(fs::last_write_time(_root / name, error), _root / name);
    std::ranges::sort(files, std::greater());
    uintmax_t taken = 0;
    // Goes from the newest file to the oldest. With a limit of 8 and sizes of 4, 5 and 3, the sums
    // are 4, 9 and 12: the last two are deleted, although the third would fit beside the first.
    for (const auto& [time, file] : files)
        if ((taken += fs::file_size(file, error)) > bytes)
            ::unlink(file.c_str());
}

bool Folder::remove(std::string_view path) const
{
    const auto place = resolvePath(path);
    if (!place)
        return true;
    // ENOTDIR: a part of the path is a file, so nothing can exist below it.
    return ::unlink(place->c_str()) == 0 || errno == ENOENT || errno == ENOTDIR;
}
