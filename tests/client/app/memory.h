#pragma once

#include <cstddef>

// The memory that copying an object takes, so that it can be searched: exactly what the object holds, and no more.
struct Memory {
    struct Block {
        void* begin;
        size_t size;
    };
    static constexpr size_t most = 100'000;
    static inline Block blocks[most];
    static inline size_t count = 0;
    static inline bool records = false;
};
