#pragma once

#include <cstdlib>
#include <new>

/// Counts what the thread takes from the heap. For programs of one source file: it replaces their `operator new`.
inline thread_local size_t allocations = 0;

void* operator new(size_t size)
{
    ++allocations;
    if (void* memory = std::malloc(size))
        return memory;
    throw std::bad_alloc();
}
void operator delete(void* memory) noexcept
{
    std::free(memory);
}
void operator delete(void* memory, size_t) noexcept
{
    std::free(memory);
}
