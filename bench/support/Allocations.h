#pragma once

#include <cstdlib>
#include <new>

/// Number of heap allocations of the current thread. Include this file in only one source file of a program, because it
/// replaces `operator new`.
inline thread_local size_t allocationCount = 0;

void* operator new(size_t size)
{
    ++allocationCount;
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
