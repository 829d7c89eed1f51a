#pragma once

#include "codec/Value.h"

#include <string>
#include <vector>

/// Reads settings that may be written as text, number or flag. Records with declared fields are filled by
/// `utils/Fields.h`, data is copied by `Value::copy`.
struct ObjectUtil {
    static bool isEmptyObject(const Value& value) { return value.isNone() || (value.isRecord() && value.size() == 0); }

    static std::string toString(const Value& value, const std::string& defaultValue = "");
    /// "true" and "1" are true, "false" and "0" false, all else is the default.
    static bool toBoolean(const Value& value, bool defaultValue = false);
    /// The number at the beginning of the text: "12.5px" is 12.5.
    static double toNumber(const Value& value, double defaultValue = 0);
    /// The same for whole numbers; "0x1F" is 31.
    static int64_t toInt(const Value& value, int64_t defaultValue = 0, int radix = 0);
    /// A list, or a text of entries with commas between.
    static std::vector<Value> toArray(const Value& value, std::vector<Value> defaultValue = {});

    /// An id that no other device makes: "1700000000000-4821337".
    static std::string getGUID();
};
