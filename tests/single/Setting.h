#pragma once

#include <cstdlib>

/// A number from an environment variable, or the default. Tests use the same random numbers in each run, unless
/// KELMARA_SEED is set. They have to pass with any seed. Some tests read more variables.
inline int numberFromEnvironment(const char* name, int defaultValue)
{
    const char* value = std::getenv(name);
    return value ? std::atoi(value) : defaultValue;
}
