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

// A texture on the graphics card. Textures of atlases exist until their package is unloaded. A texture that comes from
// an asset is loaded by another thread when it is first drawn. It is released when it wasn't drawn for some time.
class Texture : public std::enable_shared_from_this<Texture> {
  public:
    static std::shared_ptr<Texture> fromPixels(int width, int height, const uint8_t* rgba, bool smooth = true);
    // Creates an empty texture with one byte for each pixel. update() fills it.
    static std::shared_ptr<Texture> singleChannel(int width, int height);
    // Returns null and logs a warning if the file is missing or broken.
    static std::shared_ptr<Texture> fromFile(const std::string& path);
    // Returns null if these bytes of a picture file are broken or incomplete.
    static std::shared_ptr<Texture> decode(const std::string& file);
    // Reads the file when the texture is first needed. If the file is missing or broken, the texture stays transparent.
    static std::shared_ptr<Texture> fromAssetLazily(const std::string& path);
    // Returns a texture of one transparent pixel.
    static const std::shared_ptr<Texture>& transparent();
    virtual ~Texture();

    // Starts loading a texture that will be drawn soon.
    void preload();
    // Returns whether the texture can be drawn without waiting. Requests it if it isn't loaded.
    virtual bool isReady();
    // Returns the texture's OpenGL name in the current drawing context, or 0 if there is nothing to draw. Waits until
    // the file is read, and so do width() and height().
    virtual unsigned id();
    // Like id(), but returns 0 instead of waiting.
    virtual unsigned idIfReady();
    // Returns the opacity for drawing, from 0 to 1. A texture that was missing on the screen fades in.
    float opacity();
    int width();
    int height();
    // Increases whenever the contents of a render texture change.
    virtual uint64_t revision() const { return 0; }
    // Replaces some rows of a texture that singleChannel() has created.
    void update(int firstRow, int rows, const uint8_t* pixels);

  protected:
    Texture(int width = 0, int height = 0) : m_width(width), m_height(height) {}
    int m_width, m_height;

  private:
    friend class TextureLoader;
    using Time = std::chrono::steady_clock::time_point;
    enum class Request { None, Preload, Urgent };
    explicit Texture(Pixels pixels);
    bool isUploaded() const;
    void request(Request urgency);
    void load();
    void allocate();
    bool upload(Time until);
    void release();

    std::string m_path;
    std::function<std::optional<std::string>()> m_source;  // only if the texture can be loaded again
    std::shared_ptr<PictureFile> m_file;                   // only while the file is read
    Pixels m_pixels;                                       // only until they are uploaded
    struct {
        int level = 0, row = 0;
        size_t bytes = 0;
    } m_uploadProgress;
    Request m_request = Request::None;
    double m_lastNeeded = 0;
    bool m_fadesIn = false;
    double m_fadeStart = 0;
    bool m_smooth = true, m_isBroken = false;
    unsigned m_id = 0;
    int m_context = 0;
    bool m_isUploaded = false;
    size_t m_bytes = 0;  // its size on the graphics card
};

// A rectangle of a texture, with its size in design units. The borders (left, top, right, bottom) keep their size when
// the picture is stretched.
struct Picture {
    std::shared_ptr<Texture> texture;
    Rect pixels;  // position in the texture
    float width = 0, height = 0;
    float left = 0, top = 0, right = 0, bottom = 0;
    bool hasBorders() const { return left > 0 || top > 0 || right > 0 || bottom > 0; }
};

// All pictures. The atlas of a package, `<content>/atlas/<package>.atlas`, is read when the first of its pictures is
// needed. The textures are loaded when they are first drawn.
class Pictures {
  public:
    static void unloadPackage(std::string_view package);
    static void unloadAll();
    // Starts loading the textures of a package, or only of pictures whose names begin with `beginning`.
    static void preload(std::string_view package, std::string_view beginning = {});
    // Returns null and logs a warning if there is no such picture.
    static std::shared_ptr<const Picture> find(std::string_view package, std::string_view name);
    static bool has(std::string_view package, std::string_view name);
    // Registers the address "ui://" + `id` for a picture. `id` is the package's id followed by the picture's.
    static void registerId(std::string_view package, std::string_view id, std::string_view name);
    // Converts an address that registerId() has registered to "ui://package/name". Returns other addresses unchanged.
    static std::string_view resolveAddress(std::string_view address);
    // Returns the picture `<content>/pictures/<path>.png`, which isn't in an atlas, or null if it is missing.
    static std::shared_ptr<const Picture> fromFile(const std::string& path);
};

}  // namespace engine
