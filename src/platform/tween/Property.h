#pragma once

#include <cstddef>

/// Functions that read and write a number of an object.
struct Property {
    double (*read)(const void* object, size_t index);
    void (*write)(void* object, size_t index, double value);
};

/// Makes a `Property` from a getter and a setter.
template <auto READ, auto WRITE>
struct PropertyOf;
template <class C, class R, class D, class V, class W, R (C::*READ)() const, W (D::*WRITE)(V)>
struct PropertyOf<READ, WRITE> {
    static constexpr Property VALUE{
        [](const void* object, size_t) { return static_cast<double>((static_cast<const C*>(object)->*READ)()); },
        [](void* object, size_t, double value) { (static_cast<C*>(object)->*WRITE)(static_cast<V>(value)); }};
    using Object = C;
};
