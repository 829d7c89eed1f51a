#pragma once

#include <iosfwd>

class Value;

/// A failing test shows JSON instead of bytes.
void PrintTo(const Value& value, std::ostream* out);
