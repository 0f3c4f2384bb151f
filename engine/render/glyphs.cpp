#include "engine/render/glyphs.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include <hb-ot.h>
#include <hb.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <string>
#include <unordered_map>

#include "engine/base/log.h"
#include "engine/files/files.h"
#include "engine/render/picture.h"
#include "engine/render/text.h"

namespace engine {

namespace {

struct Face : FontFace {
    FT_Face drawer = nullptr;
};

struct FontShelf {
    FT_Library library = nullptr;
    std::string defaultName = "_sans";
    bool traditional = false;
    std::map<std::string, std::vector<std::string>, std::less<>> defined;
    std::map<std::string, std::vector<FontFace*>, std::less<>> chains;  // as found on this machine
    std::map<std::string, Face*> byFile;
    std::vector<Face*> faces;
};

FontShelf& shelf() {
    static FontShelf* one = [] {
        auto* made = new FontShelf;
        FT_Init_FreeType(&made->library);
        return made;
    }();
    return *one;
}

// "name.ttc#2" is the third face of a collection.
Face* openFace(const std::string& file) {
    FontShelf& my = shelf();
    const auto known = my.byFile.find(file);
    if (known != my.byFile.end()) return known->second;
    Face*& entry = my.byFile[file];

    const size_t mark = file.rfind('#');
    const std::string name = file.substr(0, mark);
    const int index = mark == std::string::npos ? 0 : std::atoi(file.c_str() + mark + 1);
    static const char* folders[] = {"/usr/share/fonts/truetype/quicksand/", "/usr/share/fonts/opentype/noto/",
                                    "/usr/share/fonts/truetype/noto/",      "/usr/share/fonts/truetype/",
                                    "/usr/share/fonts/opentype/",           "/system/fonts/"};
    std::string path = name[0] == '/' ? name : Files::contentFolder() + "/fonts/" + name;
    for (const char* folder : folders)
        if (!Files::exists(path) && name[0] != '/') path = folder + name;

    FT_Face drawer = nullptr;
    if (!Files::exists(path) || FT_New_Face(my.library, path.c_str(), index, &drawer) != 0) {
        Log::warningOnce("Font file missing or broken: " + name);
        return nullptr;
    }
    if (FT_Set_Pixel_Sizes(drawer, 0, static_cast<FT_UInt>(GlyphAtlas::emPixels)) != 0) {
        Log::warningOnce("Font without outlines: " + name);
        FT_Done_Face(drawer);
        return nullptr;
    }
    hb_blob_t* blob = hb_blob_create_from_file(path.c_str());
    hb_face_t* face = hb_face_create(blob, static_cast<unsigned>(index));
    entry = new Face;
    entry->drawer = drawer;
    entry->shaper = hb_font_create(face);
    entry->unitsPerEm = static_cast<float>(std::max(hb_face_get_upem(face), 1u));
    hb_face_destroy(face);
    hb_blob_destroy(blob);
    my.faces.push_back(entry);
    entry->number = static_cast<uint32_t>(my.faces.size());
    return entry;
}

}  // namespace

bool FontFace::has(char32_t character) const {
    hb_codepoint_t glyph = 0;
    return hb_font_get_nominal_glyph(shaper, character, &glyph) != 0;
}

const std::vector<FontFace*>& fontChain(std::string_view name) {
    FontShelf& my = shelf();
    if (name.empty()) name = my.defaultName;
    const auto known = my.chains.find(name);
    if (known != my.chains.end()) return known->second;

    std::vector<std::string> files;
    const auto defined = my.defined.find(name);
    if (defined != my.defined.end())
        files = defined->second;
    else if (name != "_sans")
        Log::warningOnce("No font is called " + std::string(name) + "; the default takes its place");
    // Whatever was asked for, the rest of the world's characters come from these.
    files.push_back("Quicksand-Bold.ttf");
    files.push_back(my.traditional ? "NotoSansCJK-Bold.ttc#3" : "NotoSansCJK-Bold.ttc#2");
    files.insert(files.end(), {"NotoSans-Bold.ttf", "NotoSansMath-Regular.ttf", "NotoSansSymbols-Bold.ttf",
                               "NotoSansSymbols2-Regular.ttf"});
    std::vector<FontFace*>& chain = my.chains[std::string(name)];
    for (const std::string& file : files)
        if (Face* face = openFace(file)) chain.push_back(face);
    return chain;
}

void Fonts::setDefault(std::string name) {
    shelf().defaultName = std::move(name);
}
const std::string& Fonts::defaultFont() {
    return shelf().defaultName;
}

void Fonts::define(std::string name, std::vector<std::string> files) {
    shelf().chains.erase(name);
    shelf().defined[std::move(name)] = std::move(files);
}

void Fonts::setLanguage(std::string_view bcp47) {
    const bool traditional = bcp47.find("Hant") != std::string_view::npos ||
                             bcp47.find("TW") != std::string_view::npos || bcp47.find("HK") != std::string_view::npos ||
                             bcp47.find("MO") != std::string_view::npos;
    if (traditional == shelf().traditional) return;
    shelf().traditional = traditional;
    shelf().chains.clear();
}

// ---- The atlas

namespace {

struct Atlas {
    static constexpr int width = 2048, firstHeight = 512, lastHeight = 4096;
    std::unordered_map<uint32_t, GlyphAtlas::Slot> slots;
    std::vector<uint8_t> pixels;  // all of them, so that growing needs no copy on the graphics card
    std::shared_ptr<Texture> texture;
    int height = 0;
    int x = 0, y = 0, row = 0;  // where the next glyph goes, and the height of its row
    int dirtyFrom = 0, dirtyTo = 0;
};

Atlas& atlas() {
    static Atlas* one = new Atlas;
    return *one;
}

constexpr float far = 1e10f;

// Squared distances along one line, to the nearest of the given ones: the lower hull of parabolas, in linear time.
void distanceLine(float* values, int count, int step, float* copy, int* hull, float* border) {
    for (int i = 0; i < count; ++i) copy[i] = values[i * step];
    int last = 0;
    hull[0] = 0;
    border[0] = -far;
    border[1] = far;
    for (int i = 1; i < count; ++i) {
        float meet;
        for (;;) {
            const int h = hull[last];
            meet = (copy[i] - copy[h] + static_cast<float>(i * i - h * h)) / static_cast<float>(2 * (i - h));
            if (meet > border[last] || last == 0) break;
            --last;
        }
        if (meet <= border[last]) {
            hull[last] = i;
        } else {
            hull[++last] = i;
            border[last] = meet;
        }
        border[last + 1] = far;
    }
    for (int i = 0, k = 0; i < count; ++i) {
        while (border[k + 1] < static_cast<float>(i)) ++k;
        const float away = static_cast<float>(i - hull[k]);
        values[i * step] = away * away + copy[hull[k]];
    }
}

void distances(std::vector<float>& grid, int width, int height) {
    static std::vector<float> copy, border;
    static std::vector<int> hull;
    const size_t longest = static_cast<size_t>(std::max(width, height)) + 1;
    copy.resize(longest);
    border.resize(longest + 1);
    hull.resize(longest);
    for (int x = 0; x < width; ++x)
        distanceLine(grid.data() + x, height, width, copy.data(), hull.data(), border.data());
    for (int y = 0; y < height; ++y)
        distanceLine(grid.data() + y * width, width, 1, copy.data(), hull.data(), border.data());
}

// Whether there was room.
bool place(int width, int height, GlyphAtlas::Slot& slot) {
    Atlas& my = atlas();
    if (my.x + width > Atlas::width) {
        my.x = 0;
        my.y += my.row;
        my.row = 0;
    }
    if (my.y + height > Atlas::lastHeight) return false;
    while (my.y + height > my.height) {
        my.height = std::max(Atlas::firstHeight, my.height * 2);
        my.pixels.resize(static_cast<size_t>(Atlas::width) * static_cast<size_t>(my.height));
        my.texture = nullptr;
    }
    slot.x = static_cast<uint16_t>(my.x);
    slot.y = static_cast<uint16_t>(my.y);
    my.x += width;
    my.row = std::max(my.row, height);
    return true;
}

}  // namespace

const GlyphAtlas::Slot* GlyphAtlas::find(uint32_t atlasEntry) {
    Atlas& my = atlas();
    const auto known = my.slots.find(atlasEntry);
    if (known != my.slots.end()) return &known->second;

    static const Slot nothing;
    const uint32_t face = atlasEntry >> 16;
    if (face == 0 || face > shelf().faces.size()) return &nothing;
    const FT_Face drawer = shelf().faces[face - 1]->drawer;
    Slot slot;
    if (FT_Load_Glyph(drawer, atlasEntry & 0xffff, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) != 0 ||
        FT_Render_Glyph(drawer->glyph, FT_RENDER_MODE_NORMAL) != 0 || drawer->glyph->bitmap.width == 0)
        return &(my.slots[atlasEntry] = slot);

    const FT_Bitmap& bitmap = drawer->glyph->bitmap;
    const int border = static_cast<int>(outside) + 1;
    const int width = static_cast<int>(bitmap.width) + 2 * border, height = static_cast<int>(bitmap.rows) + 2 * border;
    if (!place(width, height, slot)) return nullptr;
    slot.width = static_cast<uint16_t>(width);
    slot.height = static_cast<uint16_t>(height);
    slot.left = static_cast<int16_t>(drawer->glyph->bitmap_left - border);
    slot.top = static_cast<int16_t>(drawer->glyph->bitmap_top + border);

    // Half covered pixels lie on the edge; their cover says how far from it their middle is.
    static std::vector<float> outer, inner;
    outer.assign(static_cast<size_t>(width) * static_cast<size_t>(height), far);
    inner.assign(outer.size(), 0);
    for (int y = 0; y < static_cast<int>(bitmap.rows); ++y) {
        for (int x = 0; x < static_cast<int>(bitmap.width); ++x) {
            const uint8_t cover = bitmap.buffer[y * bitmap.pitch + x];
            if (cover == 0) continue;
            const size_t at = static_cast<size_t>((y + border) * width + x + border);
            const float away = 0.5f - static_cast<float>(cover) / 255;
            outer[at] = cover == 255 ? 0 : away > 0 ? away * away : 0;
            inner[at] = cover == 255 ? far : away < 0 ? away * away : 0;
        }
    }
    distances(outer, width, height);
    distances(inner, width, height);
    for (int y = 0; y < height; ++y) {
        uint8_t* row = my.pixels.data() + static_cast<size_t>(slot.y + y) * Atlas::width + slot.x;
        for (int x = 0; x < width; ++x) {
            const size_t at = static_cast<size_t>(y * width + x);
            const float away = std::sqrt(outer[at]) - std::sqrt(inner[at]);
            row[x] = static_cast<uint8_t>(std::clamp((outside - away) / range * 255 + 0.5f, 0.f, 255.f));
        }
    }
    if (my.dirtyTo == my.dirtyFrom) my.dirtyFrom = slot.y;
    my.dirtyFrom = std::min(my.dirtyFrom, static_cast<int>(slot.y));
    my.dirtyTo = std::max(my.dirtyTo, slot.y + height);
    return &(my.slots[atlasEntry] = slot);
}

void GlyphAtlas::clear() {
    Atlas& my = atlas();
    my.slots.clear();
    std::fill(my.pixels.begin(), my.pixels.end(), uint8_t{0});
    my.x = my.y = my.row = 0;
    my.dirtyFrom = 0;
    my.dirtyTo = my.height;
}

Texture* GlyphAtlas::texture() {
    Atlas& my = atlas();
    if (my.height == 0) return nullptr;
    if (!my.texture)
        my.texture = Texture::fromBytes(Atlas::width, my.height, my.pixels.data());
    else if (my.dirtyTo > my.dirtyFrom)
        my.texture->update(0, my.dirtyFrom, Atlas::width, my.dirtyTo - my.dirtyFrom,
                           my.pixels.data() + static_cast<size_t>(my.dirtyFrom) * Atlas::width);
    my.dirtyFrom = my.dirtyTo = 0;
    return my.texture.get();
}

void GlyphAtlas::contextClosing() {
    atlas().texture = nullptr;
}

}  // namespace engine
