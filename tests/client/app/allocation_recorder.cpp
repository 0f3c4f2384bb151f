/*
 * Replaces the program's global allocation functions, so that a test can note the blocks that
 * plain new hands out while recording is on.
 */
#include "tests/client/app/allocation_recorder.h"

#include <cstdlib>
#include <new>

void* operator new(size_t size) {
    // calloc clears the block, so padding and spare capacity read as zeros and not as remains of
    // freed data.
    void* begin = std::calloc(1, size ? size : 1);
    if (!begin) throw std::bad_alloc();
    if (AllocationRecorder::isRecording && AllocationRecorder::count < AllocationRecorder::maxCount)
        AllocationRecorder::blocks[AllocationRecorder::count++] = {begin, size};
    return begin;
}
void* operator new(size_t size, const std::nothrow_t&) noexcept {
    return std::calloc(1, size ? size : 1);
}
void operator delete(void* begin) noexcept {
    std::free(begin);
}
void operator delete(void* begin, size_t) noexcept {
    std::free(begin);
}

// Without a sound card, the system's sound library leaks some bytes at its start.
extern "C" const char* __lsan_default_suppressions();
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libasound";
}
