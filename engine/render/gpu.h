#pragma once

namespace engine {

// The drawing context, opened and closed by the device. Textures and the canvas use it only while it is there.
class Gpu {
  public:
    static void contextOpened();
    // Frees what the canvas and the fonts keep on the graphics card.
    static void contextClosing();
    // The number of the present context, 0 without one. Names of textures hold only in the context that made them.
    static int context();
};

}  // namespace engine
