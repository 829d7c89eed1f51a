#pragma once

#include <cstddef>
#include <type_traits>
#include <utility>

/// Base of reference-counted objects. The count is not thread-safe: only the main thread uses these objects.
class RefCounted {
public:
    RefCounted() = default;
    RefCounted(const RefCounted&) {}
    RefCounted& operator=(const RefCounted&) { return *this; }
    virtual ~RefCounted() = default;
    /// Objects are created with `make`, because `Ref<X> x = new X` would leak.
    static void* operator new(std::size_t) = delete;

private:
    template <class T>
    friend class Ref;
    mutable int _refCount = 1; // starts with 1, so that a constructor may create a `Ref` to `this`
};

/// Points to a reference-counted object and keeps it alive, or points to nothing. Use it for members that point to a
/// child, and `Weak` for those that point to any other view.
template <class T>
class Ref {
public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    Ref(T* object) : _object(object) { retain(); }
    /// Takes over a new object without increasing its count. Only needed if `make` can't call the constructor: then
    /// the object is made with `::new`.
    static Ref adopt(T* made)
    {
        Ref ref;
        ref._object = made;
        return ref;
    }
    Ref(const Ref& other) : _object(other._object) { retain(); }
    Ref(Ref&& other) noexcept : _object(std::exchange(other._object, nullptr)) {}
    template <class U>
    requires std::is_convertible_v<U*, T*> Ref(const Ref<U>& other) : _object(other.get()) { retain(); }
    ~Ref() { release(); }

    Ref& operator=(Ref other) noexcept
    {
        std::swap(_object, other._object);
        return *this;
    }

    T* get() const { return _object; }
    T* operator->() const { return _object; }
    T& operator*() const { return *_object; }
    explicit operator bool() const { return _object != nullptr; }

    friend bool operator==(const Ref& a, const Ref& b) { return a._object == b._object; }
    friend bool operator==(const Ref& a, const T* b) { return a._object == b; }

private:
    T* _object = nullptr;

    void retain()
    {
        if (_object)
            ++static_cast<const RefCounted*>(_object)->_refCount;
    }
    void release()
    {
        if (!_object || --static_cast<const RefCounted*>(_object)->_refCount > 0)
            return;
        ++static_cast<const RefCounted*>(_object)->_refCount; // the destructor, too, may create a `Ref` to `this`
        delete _object;
    }
};

/// Creates a reference-counted object: `auto picture = make<Image>(texture);`
template <class T, class... Arguments>
Ref<T> make(Arguments&&... arguments)
{
    return Ref<T>::adopt(::new T(std::forward<Arguments>(arguments)...));
}
