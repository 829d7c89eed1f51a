#pragma once

#include <cstring>

/// A pointer to a method of any class. It can only be compared. An empty one equals nothing, not even another empty
/// one.
class Method {
public:
    Method() = default;
    template <class M>
    explicit Method(M method)
    {
        static_assert(sizeof method <= sizeof _bytes);
        std::memcpy(_bytes, &method, sizeof method);
        _isSet = true;
    }
    bool operator==(const Method& other) const
    {
        return _isSet && other._isSet && std::memcmp(_bytes, other._bytes, sizeof _bytes) == 0;
    }

private:
    unsigned char _bytes[2 * sizeof(void*)] = {};
    bool _isSet = false;
};
