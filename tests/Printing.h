#pragma once

#include <iosfwd>

class Value;

/// Lets failed tests print values as JSON.
void PrintTo(const Value& value, std::ostream* out);
