#pragma once

#include <cassert>
#include <utility>

/// A service that everyone reaches by its class's name, `Clock::current()`, and that one object owns.
/// The one that was made last is the current one until it ends; a test that makes its own never meets another's.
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
    inline static Current* _current = nullptr; // not yet, or no longer, a T while that is made or ends
};
