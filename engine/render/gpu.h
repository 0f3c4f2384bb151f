#pragma once

#include <cstddef>

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

namespace engine {

// The OpenGL context. engine::Device opens and closes it.
class Gpu {
  public:
    static void onContextOpened();
    // Releases what the canvas and the glyph atlas store on the graphics card. Other textures are loaded again later.
    static void onContextClosing();
    // The number of the current context, or 0. Texture ids are valid only in the context that created them.
    static int contextNumber();
    // Memory that textures and surfaces use on the graphics card, in bytes.
    static size_t& usedBytes();
};

// Disables the leak check while an object of this type exists, because drivers keep some memory until the program ends.
struct IgnoreDriverLeaks {
#ifdef __SANITIZE_ADDRESS__
    IgnoreDriverLeaks() {
        __lsan_disable();
    }
    ~IgnoreDriverLeaks() {
        __lsan_enable();
    }
#else
    ~IgnoreDriverLeaks() {}
#endif
};

}  // namespace engine
