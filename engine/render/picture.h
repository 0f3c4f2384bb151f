#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "engine/scene/math.h"

namespace engine {

// Pixels on the graphics card. Kept alive by whoever holds it; atlases hold theirs until their package is unloaded.
class Texture {
  public:
    static std::shared_ptr<Texture> fromPixels(int width, int height, const uint8_t* rgba, bool smooth = true);
    // Null, with a line in the log, when the file is missing or broken.
    static std::shared_ptr<Texture> fromFile(const std::string& path);
    ~Texture();

    int width() const { return m_width; }
    int height() const { return m_height; }
    unsigned id() const { return m_id; }
    // Replaces a part of the pixels (the glyph atlas grows this way).
    void update(int x, int y, int width, int height, const uint8_t* rgba);

  private:
    Texture() = default;
    int m_width = 0, m_height = 0;
    unsigned m_id = 0;
};

// A part of a texture with its size in design units, and borders that keep their size when the picture is stretched.
struct Picture {
    std::shared_ptr<Texture> texture;
    Rect pixels;  // in the texture
    float width = 0, height = 0;
    float left = 0, top = 0, right = 0, bottom = 0;
    bool sliced() const { return left > 0 || top > 0 || right > 0 || bottom > 0; }
};

// All pictures that packages brought along, by "package/name".
class Pictures {
  public:
    // Reads `<content>/atlas/<package>.atlas`; pages load when a picture of theirs is first drawn. Loading a package
    // twice does nothing.
    static bool loadPackage(std::string_view package);
    static void unloadPackage(std::string_view package);
    // Null when there is none, logged once with its name. Loads the package when it isn't there yet.
    static std::shared_ptr<const Picture> find(std::string_view package, std::string_view name);
    static bool has(std::string_view package, std::string_view name);
    // A picture file of its own, outside the atlases: `path` as for assets, without extension.
    static std::shared_ptr<const Picture> fromFile(const std::string& path);
};

}  // namespace engine
