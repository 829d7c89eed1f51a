#pragma once

#include <cstdlib>

/// Chance plays the same in each test. KELMARA_SEED=7 makes it play otherwise, and a random player's life another one:
/// all tests hold for any seed. Some have more such settings.
inline int setting(const char* name, int usual)
{
    const char* wanted = std::getenv(name);
    return wanted ? std::atoi(wanted) : usual;
}
