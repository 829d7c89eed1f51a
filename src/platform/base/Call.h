#pragma once

#include "base/Method.h"

#include <functional>
#include <type_traits>
#include <utility>

class Owner;

/// The owner as the class whose method is to be called. A method of some other class stops the program at once.
template <class C>
C& ownerAs(Owner& owner); // in Owner.h

/// What is to be called later, with its arguments: a method of the owner, or any function.
struct Call {
    Method method; // none for a function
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
