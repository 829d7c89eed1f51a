#pragma once

#include "base/Method.h"

#include <functional>
#include <type_traits>
#include <utility>

class Owner;

/// Casts the owner to the class whose method will be called. Debug builds stop if the owner is of another class.
template <class C>
C& ownerAs(Owner& owner); // in Owner.h

/// A method of the owner, or any function, with its arguments. It is called later.
struct Call {
    Method method; // identifies the method, so that the call can be cancelled; empty for a function
    std::function<void()> run;

    Call() = default;

    template <class C, class R, class... Parameters, class... Arguments>
    Call(Owner& owner, R (C::*what)(Parameters...), Arguments... arguments)
        : method(what), run([&object = ownerAs<C>(owner), what, ... arguments = std::move(arguments)] {
              (object.*what)(arguments...);
          })
    {
    }
    template <class F, class... Arguments>
    requires(!std::is_member_function_pointer_v<F>) Call(Owner&, F function, Arguments... arguments)
        : run([function = std::move(function), ... arguments = std::move(arguments)]() mutable {
              function(arguments...);
          })
    {
    }
};
