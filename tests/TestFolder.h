#pragma once

#include <filesystem>
#include <string>
#include <unistd.h>

/// An empty folder that goes with the test.
class TestFolder {
public:
    TestFolder()
    {
        static int count = 0;
        _path = std::filesystem::temp_directory_path() /
                ("kelmara-test-" + std::to_string(getpid()) + "-" + std::to_string(++count));
        std::filesystem::remove_all(_path); // left by a killed test whose process had the same number
        std::filesystem::create_directories(_path);
    }
    ~TestFolder() { std::filesystem::remove_all(_path); }
    std::string path() const { return _path.string(); }
    /// Holds from now on what the other one does.
    void copy(const TestFolder& from) const
    {
        std::filesystem::remove_all(_path);
        std::filesystem::copy(from._path, _path, std::filesystem::copy_options::recursive);
    }

private:
    std::filesystem::path _path;
};
