#pragma once

#include "codec/Value.h"

#include <cmath>
#include <limits>
#include <optional>
#include <string>
#include <type_traits>
#include <vector>

/// A struct with a static function `fields`, which lists its members and their names in game data, stored files and the
/// server's answers. `readFields` and `writeFields` use this list:
///
///     struct TaskVO {
///         std::string type;
///         int amount = 0;
///         static void fields(auto&& field)
///         {
///             field("type", &TaskVO::type);
///             field("amount", &TaskVO::amount);
///         }
///     };
template <class T>
concept HasFields = requires
{
    &T::template fields<int>; // any type will do: this only checks that there is such a template
};

/// A type with its own conversion from and to a `Value`: `static T read(const Value&)` and `Value write() const`.
template <class T>
concept HasConversion = requires(const T& member, const Value& value)
{
    T(T::read(value));
    Value(member.write());
};

template <HasFields T>
void readFields(T& record, const Value& source);
template <HasFields T>
Value writeFields(const T& record);

/// Converts a value to the type of a member. An integer loses its fraction. An empty value becomes 0, NaN (for floating
/// point numbers), false or "".
template <class T>
T fromValue(const Value& value)
{
    if constexpr (std::is_same_v<T, Value>)
        return value;
    else if constexpr (std::is_same_v<T, bool>)
        return static_cast<bool>(value);
    else if constexpr (std::is_integral_v<T>)
        return static_cast<T>(value.integer());
    else if constexpr (std::is_floating_point_v<T>)
        return value.isNone() ? std::numeric_limits<T>::quiet_NaN() : static_cast<T>(value.number());
    else if constexpr (std::is_same_v<T, std::string>)
        return value.text();
    else if constexpr (HasConversion<T>)
        return T::read(value);
    else if constexpr (HasFields<T>) {
        T record;
        readFields(record, value);
        return record;
    } else if constexpr (requires {
                             typename T::value_type;
                             std::declval<T>().has_value();
                         }) // std::optional
        return value.isNone() ? T() : T(fromValue<typename T::value_type>(value));
    else {
        T list;
        for (const Value& item : value.items())
            list.push_back(fromValue<typename T::value_type>(item));
        return list;
    }
}

template <class T>
Value toValue(const T& member)
{
    if constexpr (HasConversion<T>)
        return member.write();
    else if constexpr (HasFields<T>)
        return writeFields(member);
    else if constexpr (std::is_constructible_v<Value, const T&>)
        return Value(member);
    else if constexpr (requires { member.has_value(); })
        return member ? toValue(*member) : Value();
    else {
        Value list = Value::list();
        for (const auto& item : member)
            list.add(toValue<typename T::value_type>(item));
        return list;
    }
}

/// Reads all members of `source` that the record declares. Members that are missing in `source` keep their values.
template <HasFields T>
void readFields(T& record, const Value& source)
{
    if (source.isNone())
        return;
    T::fields([&]<class Member>(std::string_view name, Member T::*member) {
        if (source.has(name))
            record.*member = fromValue<Member>(source[name]);
    });
}

/// Returns a `Value` with all declared members, in the order of `fields`.
template <HasFields T>
Value writeFields(const T& record)
{
    Value value = Value::record();
    T::fields([&](std::string_view name, auto member) { value.set(name, toValue(record.*member)); });
    return value;
}
