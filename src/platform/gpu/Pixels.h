#pragma once

#include <cstdint>
#include <vector>

/// Pixels in memory: 4 bytes each, red, green, blue, alpha, the colours multiplied by alpha; rows from the top.
struct Pixels {
    int width = 0;
    int height = 0;
    std::vector<uint8_t> rgba;
};
