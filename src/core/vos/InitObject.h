#pragma once

#include "base/Missing.h"
#include "utils/Fields.h"

#include <any>

/// The type of `Panel::Init` for panels without parameters.
struct NoInit {};

/// The parameters with which a panel or a screen is opened: a record of any type, or a `Value` from game data that is
/// converted to such a record by its table of fields. A panel reads them with `initObj.as<LevelInit>()`.
class InitObject {
public:
    InitObject() = default;
    template <class T>
    requires(!std::is_same_v<T, InitObject>) InitObject(T record) : _content(std::move(record)) {}

    bool isNone() const { return !_content.has_value(); }

    /// Returns the record, or a default one if there are no parameters. Parameters of another type are reported as an
    /// error.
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
