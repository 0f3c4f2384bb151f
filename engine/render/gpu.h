#pragma once

#include <cstddef>

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

namespace engine {

// The drawing context, opened and closed by the device. Textures and the canvas use it only while it is there.
class Gpu {
  public:
    static void contextOpened();
    // Frees what the canvas and the fonts keep on the graphics card.
    static void contextClosing();
    // The number of the present context, 0 without one. Names of textures hold only in the context that made them.
    static int context();
    // What textures and surfaces take there, in bytes.
    static size_t& bytes();
};

// Drivers keep what they need to the program's end. Around their work, the leak check looks away.
struct DriverWork {
#ifdef __SANITIZE_ADDRESS__
    DriverWork() {
        __lsan_disable();
    }
    ~DriverWork() {
        __lsan_enable();
    }
#else
    ~DriverWork() {}
#endif
};

}  // namespace engine
