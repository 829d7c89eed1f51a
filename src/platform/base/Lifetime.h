/*
 * Shares one flag, counted by its holders, between an owner and those who ask after it: `end` sets
 * it through one handle, and the others see it.
 */
#pragma once

#include <utility>

/// Tells whether an owner still exists. Copies are cheap and stay valid after the owner is destroyed.
class Lifetime {
public:
    Lifetime() = default;
    Lifetime(const Lifetime& other) : _state(other._state)
    {
        if (_state)
            ++_state->refCount;
    }
    Lifetime(Lifetime&& other) noexcept : _state(std::exchange(other._state, nullptr)) {}
    ~Lifetime()
    {
        if (_state && --_state->refCount == 0)
            delete _state;
    }
    // The parameter is already a copy, so its destructor releases the old state after the swap,
    // also on self-assignment.
    Lifetime& operator=(Lifetime other) noexcept
    {
        std::swap(_state, other._state);
        return *this;
    }

    static Lifetime begin()
    {
        Lifetime lifetime;
        lifetime._state = new State;
        return lifetime;
    }
    void end()
    {
        if (_state)
            _state->hasEnded = true;
    }

    bool isAssigned() const { return _state != nullptr; }
    // A handle without a state counts as ended.
    bool hasEnded() const { return !_state || _state->hasEnded; }

    friend bool operator==(const Lifetime& a, const Lifetime& b) { return a._state == b._state; }

private:
    struct State {
        int refCount = 1;
        bool hasEnded = false;
    };
    State* _state = nullptr;
};
