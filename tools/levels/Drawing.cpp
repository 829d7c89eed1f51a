#include "Drawing.h"

#include <cstdio>
#include <fstream>

Drawing::Drawing(int levelNo)
{
    char number[16];
    std::snprintf(number, sizeof number, "%03d", levelNo);
    file = std::string("content/levels/") + number + ".level";
    std::ifstream lines(file);
    for (std::string line; std::getline(lines, line) && !line.empty();) {
        const std::string value = line.substr(line.find(' ') + 1);
        if (line.starts_with("name "))
            name = value;
        if (line.starts_with("feel "))
            feel = value;
    }
}
