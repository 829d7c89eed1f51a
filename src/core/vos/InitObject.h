#pragma once

#include "base/Missing.h"
#include "utils/Fields.h"

#include <any>

/// Says that a panel needs nothing to be opened.
struct NoInit {};

/// What a panel or a screen is opened with: a record of its own type, or data from outside that becomes one by the
/// record's table of fields. A panel reads it as `initObj.as<LevelInit>()`.
class InitObject {
public:
    InitObject() = default;
    template <class T>
    requires(!std::is_same_v<T, InitObject>) InitObject(T record) : _content(std::move(record)) {}

    bool isNone() const { return !_content.has_value(); }

    /// The record as it was given; a fresh one when there is none. One of another type is a mistake, and reported.
    template <class T>
    T as() const
    {
        if (const T* record = std::any_cast<T>(&_content))
            return *record;
        if constexpr (HasFields<T>)
            if (const Value* data = std::any_cast<Value>(&_content))
                return fromValue<T>(*data);
        if (!isNone())
            Missing::report("record", std::string("to open with: ") + typeid(T).name());
        return {};
    }

private:
    std::any _content;
};
