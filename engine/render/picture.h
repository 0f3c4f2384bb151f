#pragma once

#include <cstdint>
#include <functional>
#include <future>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/math.h"

namespace engine {

// Pixels for the graphics card, where they arrive when they are first drawn. Kept alive by whoever holds it; atlases
// hold theirs until their package is unloaded.
class Texture : public std::enable_shared_from_this<Texture> {
  public:
    static std::shared_ptr<Texture> fromPixels(int width, int height, const uint8_t* rgba, bool smooth = true);
    // One byte a pixel, for distances and masks.
    static std::shared_ptr<Texture> fromBytes(int width, int height, const uint8_t* bytes);
    // Null, with a line in the log, when the file is missing or broken.
    static std::shared_ptr<Texture> fromFile(const std::string& path);
    // Null when the bytes of a picture file aren't a whole picture.
    static std::shared_ptr<Texture> decode(const std::string& file);
    // Read when it is first drawn or measured; a broken file shows nothing, with a line in the log.
    static std::shared_ptr<Texture> fromAssetLater(const std::string& path);
    virtual ~Texture();
    // Reads the file on another thread meanwhile, for a window that opens soon.
    void prepare();

    int width();
    int height();
    // The name in the present drawing context, 0 when there is nothing to draw.
    virtual unsigned id();
    // Grows with each other picture of a texture that is drawn into.
    virtual uint64_t timesDrawn() const { return 0; }
    // Replaces a part of the pixels.
    void update(int x, int y, int width, int height, const uint8_t* pixels);

  protected:
    Texture(int width = 0, int height = 0) : m_width(width), m_height(height) {}
    int m_width, m_height;

  private:
    void load();
    using Bytes = std::function<std::optional<std::string>()>;
    static std::shared_ptr<Texture> from(const std::string& path, Bytes bytes);
    std::string m_path;
    Bytes m_bytes;  // until they are read
    struct Read;    // what a file holds
    std::shared_ptr<std::future<Read>> m_reading;
    std::vector<uint8_t> m_pixels;  // until they are on the graphics card
    int m_channels = 4;
    int m_copies = 1;  // sizes that stand in m_pixels, each half of the one before
    bool m_smooth = true;
    unsigned m_id = 0;
    int m_context = 0;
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
    // twice does nothing. False when the package has no pictures.
    static bool loadPackage(std::string_view package);
    static void unloadPackage(std::string_view package);
    static void unloadAll();
    // Its textures, so that they can be read before somebody waits for them.
    static std::vector<std::shared_ptr<Texture>> pages(std::string_view package);
    // Has the package's pages read in the background.
    static void prepare(std::string_view package);
    // Null when there is none, logged once with its name. Loads the package when it isn't there yet.
    static std::shared_ptr<const Picture> find(std::string_view package, std::string_view name);
    static bool has(std::string_view package, std::string_view name);
    // A second address for a picture, "ui://" + package id + picture id, as tables and texts write it.
    static void setId(std::string_view package, std::string_view id, std::string_view name);
    // What stands behind such an address, as "package/name"; any other address as it is.
    static std::string_view named(std::string_view address);
    // A picture file of its own, outside the atlases: `path` as for assets, without extension.
    static std::shared_ptr<const Picture> fromFile(const std::string& path);
};

}  // namespace engine
