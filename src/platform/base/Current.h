#pragma once

#include <cassert>
#include <utility>

/// Base of a service that can be reached from everywhere, such as `Clock::current()`. One object owns the service. The
/// latest instance is the current one until it is destroyed, so each test can create its own.
template <class T>
class Current {
public:
    static T& current()
    {
        assert(_current && "made before it is asked for");
        return static_cast<T&>(*_current);
    }
    static bool exists() { return _current != nullptr; }

    Current(const Current&) = delete;
    Current& operator=(const Current&) = delete;

protected:
    Current() : _previous(std::exchange(_current, this)) {}
    ~Current()
    {
        Current** link = &_current;
        while (*link != this)
            link = &(*link)->_previous;
        *link = _previous;
    }

private:
    Current* _previous;
    /// Not a `T*`, because it is also set during the constructor and destructor of `T`.
    inline static Current* _current = nullptr;
};
