#pragma once

#include <cstddef>

// Records the memory blocks that are allocated while `isRecording` is set. A test copies an object meanwhile, and then
// searches the blocks for all that the object holds.
struct AllocationRecorder {
    struct Block {
        void* begin;
        size_t size;
    };
    static constexpr size_t maxCount = 100'000;
    static inline Block blocks[maxCount];
    static inline size_t count = 0;
    static inline bool isRecording = false;
};
