#include "LevelFile.h"

#include <cstdio>
#include <filesystem>
#include <fstream>

LevelFile::LevelFile(int levelNo)
{
    char fileName[16];
    std::snprintf(fileName, sizeof fileName, "%03d.level", levelNo);
    path = std::string("content/levels/") + fileName;
    for (const auto& world : std::filesystem::directory_iterator("content/levels"))
        if (std::filesystem::exists(world.path() / fileName))
            path = (world.path() / fileName).string();
    std::ifstream lines(path);
    for (std::string line; std::getline(lines, line) && !line.empty();) {
        const std::string value = line.substr(line.find(' ') + 1);
        if (line.starts_with("name "))
            name = value;
        if (line.starts_with("feel "))
            difficulty = value;
    }
}
