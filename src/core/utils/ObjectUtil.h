#pragma once

#include "codec/Value.h"

#include <string>
#include <vector>

/// Converts values from the game data that may be a text, a number or a boolean. To read a whole record, use
/// `utils/Fields.h`.
struct ObjectUtil {
    static bool isEmptyObject(const Value& value) { return value.isNone() || (value.isRecord() && value.size() == 0); }

    static std::string toString(const Value& value, const std::string& defaultValue = "");
    /// "true" and "1" are true, "false" and "0" are false. Returns the default for everything else.
    static bool toBoolean(const Value& value, bool defaultValue = false);
    /// Returns the number at the beginning of a text: 12.5 for "12.5px".
    static double toNumber(const Value& value, double defaultValue = 0);
    /// Returns the integer at the beginning of a text, also a hexadecimal one: 31 for "0x1F".
    static int64_t toInt(const Value& value, int64_t defaultValue = 0, int radix = 0);
    /// `value` is a list, or a text with commas between the entries.
    static std::vector<Value> toArray(const Value& value, std::vector<Value> defaultValue = {});

    /// Creates a globally unique id from the time and a random number: "1700000000000-4821337".
    static std::string getGUID();
};
