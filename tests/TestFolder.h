#pragma once

#include <filesystem>
#include <string>
#include <unistd.h>

/// A new empty folder, which is deleted with this object.
class TestFolder {
public:
    TestFolder()
    {
        static int count = 0;
        _path = std::filesystem::temp_directory_path() /
                ("kelmara-test-" + std::to_string(getpid()) + "-" + std::to_string(++count));
        std::filesystem::remove_all(_path); // may be left over from a killed process with the same id
        std::filesystem::create_directories(_path);
    }
    ~TestFolder() { std::filesystem::remove_all(_path); }
    std::string path() const { return _path.string(); }
    /// Replaces the content by that of another folder.
    void copyFrom(const TestFolder& from) const
    {
        std::filesystem::remove_all(_path);
        std::filesystem::copy(from._path, _path, std::filesystem::copy_options::recursive);
    }

private:
    std::filesystem::path _path;
};
