/*
 * Makes a folder with a unique name in the system's temporary directory and deletes it with its
 * contents at the end.
 */
#pragma once

#include <cstdlib>
#include <filesystem>

/// An empty folder that goes with this object.
class TemporaryFolder {
public:
    TemporaryFolder()
    {
        // mkdtemp writes the final name into this buffer, so the text must be modifiable.
        std::string name = (std::filesystem::temp_directory_path() / "kelmara-XXXXXX").string();
        path = mkdtemp(name.data());
    }
    ~TemporaryFolder() { std::filesystem::remove_all(path); }
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    std::filesystem::path path;
};
