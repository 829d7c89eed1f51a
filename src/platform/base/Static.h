#pragma once

#include "base/Current.h"

#include <utility>
#include <vector>

/// A run of the program. Its end resets all `Static` values, so that the next run in the same process, such as the
/// next test, starts with the original ones.
class ProgramRun : public Current<ProgramRun> {
public:
    ProgramRun() = default;
    ~ProgramRun();

    struct Change {
        virtual void undo() = 0;

    protected:
        ~Change() = default;
    };
    void recordChange(Change& edit) { _undo.push_back(&edit); }

private:
    std::vector<Change*> _undo;
};

/// A global value of a class. Everybody may read and set it. It is reset when the `ProgramRun` ends:
///
///     struct AlignUtil {
///         inline static Static<double> STAGE_WIDTH{760};
///     };
///     AlignUtil::STAGE_WIDTH = 768;
template <class T>
class Static final : ProgramRun::Change {
public:
    Static() = default;
    explicit Static(T first) : _initialValue(first), _value(std::move(first)) {}
    Static(const Static&) = delete;

    operator const T&() const { return _value; }
    const T& operator*() const { return _value; }
    const T* operator->() const { return &_value; }

    Static& operator=(T value)
    {
        change() = std::move(value);
        return *this;
    }
    /// Returns a reference, through which a part of the value can be changed: `NAMES.change().insert(name)`.
    T& change()
    {
        if (!std::exchange(_isChanged, true))
            ProgramRun::current().recordChange(*this);
        return _value;
    }

private:
    const T _initialValue{};
    T _value{};
    bool _isChanged = false;

    void undo() override
    {
        _value = _initialValue;
        _isChanged = false;
    }
};
