#pragma once

#include <cstdlib>

/// KELMARA_SEED=7 makes a random player's life another one, and the same seed is the same life. Some tests have more
/// such settings.
inline int setting(const char* name, int usual)
{
    const char* wanted = std::getenv(name);
    return wanted ? std::atoi(wanted) : usual;
}
