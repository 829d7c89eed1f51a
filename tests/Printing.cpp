/*
 * Serialises a value for GoogleTest, which finds this `PrintTo` through argument-dependent lookup.
 */
#include "Printing.h"

#include "codec/Json.h"

#include <ostream>

void PrintTo(const Value& value, std::ostream* out)
{
    *out << Json::write(value);
}
