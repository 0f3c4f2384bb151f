#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/math.h"
#include "engine/render/pixels.h"

namespace engine {

class PictureFile;

// Pixels for the graphics card, kept alive by whoever holds it; atlases hold theirs until their package is unloaded.
// One that lies in an asset is read when it is first seen, by another thread, and forgotten when nobody sees it any
// more.
class Texture : public std::enable_shared_from_this<Texture> {
  public:
    static std::shared_ptr<Texture> fromPixels(int width, int height, const uint8_t* rgba, bool smooth = true);
    // One byte a pixel, for distances and masks: an empty one, to be filled by update().
    static std::shared_ptr<Texture> ofBytes(int width, int height);
    // Null, with a line in the log, when the file is missing or broken.
    static std::shared_ptr<Texture> fromFile(const std::string& path);
    // Null when the bytes of a picture file aren't a whole picture.
    static std::shared_ptr<Texture> decode(const std::string& file);
    // A broken file shows nothing, with a line in the log.
    static std::shared_ptr<Texture> fromAssetLater(const std::string& path);
    // What shows nothing.
    static const std::shared_ptr<Texture>& nothing();
    virtual ~Texture();

    // For what shows soon: it comes to the graphics card within the next frames.
    void prepare();
    // Whether it can be drawn without waiting. If not, it is on its way now.
    virtual bool arrived();
    // The name in the present drawing context, 0 when there is nothing to draw. This and the size wait for the file.
    virtual unsigned id();
    // The same without waiting: 0 until it has arrived.
    virtual unsigned idIfArrived();
    // How much of it shows, 0 to 1: what was drawn without it fades in.
    float cover();
    int width();
    int height();
    // Grows with each other picture of a texture that is drawn into.
    virtual uint64_t timesDrawn() const { return 0; }
    // Replaces rows of one that has a byte a pixel.
    void update(int firstRow, int rows, const uint8_t* pixels);

  protected:
    Texture(int width = 0, int height = 0) : m_width(width), m_height(height) {}
    int m_width, m_height;

  private:
    friend class Arrivals;
    using Time = std::chrono::steady_clock::time_point;
    enum class Asked { No, Prepared, Missed };
    explicit Texture(Pixels pixels);
    bool isThere() const;
    void ask(Asked how);
    void load();
    void makeRoom();
    bool send(Time until);
    void release();

    std::string m_path;
    std::function<std::optional<std::string>()> m_source;  // of one that can be read again
    std::shared_ptr<PictureFile> m_file;                   // while it is read
    Pixels m_pixels;                                       // until they are on the graphics card
    struct {
        int copy = 0, row = 0;
        size_t bytes = 0;
    } m_sent;
    Asked m_asked = Asked::No;
    double m_seenAt = 0;
    bool m_isLate = false;
    double m_fadesSince = 0;
    bool m_smooth = true, m_isBroken = false;
    unsigned m_id = 0;
    int m_context = 0;
    bool m_isWhole = false;
    size_t m_bytes = 0;  // that it takes on the graphics card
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
    // Its textures.
    static std::vector<std::shared_ptr<Texture>> pages(std::string_view package);
    // Has its pictures brought along in the background, for what shows soon; or those whose names begin so.
    static void prepare(std::string_view package, std::string_view beginning = {});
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
