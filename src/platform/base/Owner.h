#pragma once

#include "base/Lifetime.h"
#include "event/EventSender.h"

/// Everything that is registered for later (a listener, the end of a tween, a delayed call, a timer, an answer from
/// the network) names an owner and ends with it: no callback ever reaches an object that is gone.
class Owner {
public:
    Owner() = default;
    Owner(const Owner&) {} // a copy lives its own life
    Owner& operator=(const Owner&) { return *this; }
    virtual ~Owner() { _life.end(); }

    const Lifetime& lifetime() const
    {
        if (!_life.hasBegun())
            _life = Lifetime::begin();
        return _life;
    }

protected:
    /// Ends all that is registered with this owner, now and in the future.
    void endOwnership()
    {
        lifetime();
        _life.end();
    }

    /// Calls the method for every such event, until it is removed or this owner ends.
    template <class E, class C, class... Event>
    void listen(EventSender& sender, EventType<E> type, void (C::*method)(Event...))
    {
        sender.addListener(type, static_cast<C&>(*this), method);
    }
    template <class E, class C, class... Event>
    void unlisten(EventSender& sender, EventType<E> type, void (C::*method)(Event...))
    {
        sender.removeListener(type, *this, method);
    }

private:
    mutable Lifetime _life;
};

/// Points at an object that somebody else holds; empty once that object is gone or disposed.
template <class T>
class Weak {
public:
    Weak() = default;
    Weak(T* object) : _object(object)
    {
        if (object)
            _life = object->lifetime();
    }
    T* get() const { return _life.isOver() ? nullptr : _object; }
    T* operator->() const { return get(); }
    explicit operator bool() const { return get() != nullptr; }

private:
    T* _object = nullptr;
    Lifetime _life;
};
