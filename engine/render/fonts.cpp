/*
 * Turns a font name into an ordered list of opened font faces, in which later faces supply
 * characters that earlier ones lack. A name is looked up among the defined file lists, the
 * fallback files are added, and each file is opened once for both FreeType and HarfBuzz. Lists and
 * faces are cached in one shared registry. Changing a definition or the script drops cached lists,
 * but opened faces stay.
 */
#include "engine/render/glyphs.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include <hb-ot.h>
#include <hb.h>

#include <algorithm>
#include <map>
#include <string>

#include "engine/base/log.h"
#include "engine/files/files.h"
#include "engine/render/text.h"

namespace engine {

namespace {

struct FontRegistry {
    FT_Library library = nullptr;
    std::string defaultName = "_sans";
    bool traditional = false;
    std::map<std::string, std::vector<std::string>, std::less<>> filesByName;
    std::map<std::string, std::vector<FontFace*>, std::less<>> chains;  // the installed faces for each font name
    // Holds null for a file that couldn't be opened.
    std::map<std::string, FontFace*> byFile;
    // The order gives the faces their numbers, so entries must not be removed or moved.
    std::vector<FontFace*> faces;
};

// The registry is created on first use and isn't deleted, so pointers to faces stay valid until
// the program ends.
FontRegistry& fontRegistry() {
    static FontRegistry* one = [] {
        auto* made = new FontRegistry;
        FT_Init_FreeType(&made->library);
        return made;
    }();
    return *one;
}

// Opens a font file, or returns null if it is missing. "name.ttc#2" is the third face in a collection.
FontFace* openFace(const std::string& file) {
    FontRegistry& my = fontRegistry();
    const auto known = my.byFile.find(file);
    if (known != my.byFile.end()) return known->second;
    // This stores null at once, so that after a failure below, later calls return null without
    // trying the file again.
    FontFace*& entry = my.byFile[file];

    // "name.ttc#2" gives the name "name.ttc" and index 2, counted from 0. Without a mark, the
    // whole string is the name and the index is 0.
    const size_t mark = file.rfind('#');
    const std::string name = file.substr(0, mark);
    const int index = mark == std::string::npos ? 0 : std::atoi(file.c_str() + mark + 1);
    static const char* folders[] = {"/usr/share/fonts/truetype/quicksand/", "/usr/share/fonts/opentype/noto/",
                                    "/usr/share/fonts/truetype/noto/",      "/usr/share/fonts/truetype/",
                                    "/usr/share/fonts/opentype/",           "/system/fonts/"};
    // A name that starts with a slash is used as it is. Others are looked up in the content folder
    // first, then in the system folders in order, and the first existing file wins.
    std::string path = name[0] == '/' ? name : Files::contentFolder() + "/fonts/" + name;
    for (const char* folder : folders)
        if (!Files::exists(path) && name[0] != '/') path = folder + name;

    FT_Face rasterizer = nullptr;
    if (!Files::exists(path) || FT_New_Face(my.library, path.c_str(), index, &rasterizer) != 0) {
        Log::warningOnce("A font file is missing or damaged: " + name);
        return nullptr;
    }
    if (FT_Set_Pixel_Sizes(rasterizer, 0, static_cast<FT_UInt>(GlyphAtlas::emPixels)) != 0) {
        Log::warningOnce("A font has no outlines, so it can't be used: " + name);
        FT_Done_Face(rasterizer);
        return nullptr;
    }
    // HarfBuzz counts references: the font keeps the face and the face keeps the blob, so both can
    // be released here once the font exists.
    hb_blob_t* blob = hb_blob_create_from_file(path.c_str());
    hb_face_t* face = hb_face_create(blob, static_cast<unsigned>(index));
    entry = new FontFace;
    entry->rasterizer = rasterizer;
    entry->shaper = hb_font_create(face);
    entry->unitsPerEm = static_cast<float>(std::max(hb_face_get_upem(face), 1u));
    hb_face_destroy(face);
    hb_blob_destroy(blob);
    my.faces.push_back(entry);
    // Set after the face is added, so numbers start at 1 and 0 means no face.
    entry->number = static_cast<uint32_t>(my.faces.size());
    return entry;
}

}  // namespace

bool FontFace::has(char32_t character) const {
    hb_codepoint_t glyph = 0;
    return hb_font_get_nominal_glyph(shaper, character, &glyph) != 0;
}

const FontFace* fontFace(uint32_t number) {
    const std::vector<FontFace*>& all = fontRegistry().faces;
    return number > 0 && number <= all.size() ? all[number - 1] : nullptr;
}

// The returned reference becomes invalid when define() replaces this name or setLanguage()
// switches the script, so don't keep it across those calls.
const std::vector<FontFace*>& facesWithFallbacks(std::string_view name) {
    FontRegistry& my = fontRegistry();
    // Resolved before the lookup, so lists are cached under real names and setDefault() needn't
    // drop any.
    if (name.empty()) name = my.defaultName;
    const auto known = my.chains.find(name);
    if (known != my.chains.end()) return known->second;

    std::vector<std::string> files;
    const auto definition = my.filesByName.find(name);
    if (definition != my.filesByName.end())
        files = definition->second;
    else if (name != "_sans")
        Log::warningOnce("There is no font " + std::string(name) + "; the default font is used instead");
    // Every font ends with these files, which have the characters that the others lack.
    files.push_back("Quicksand-Bold.ttf");
    // This choice is baked into each cached list, which is why setLanguage() clears them.
    files.push_back(my.traditional ? "NotoSansCJK-Bold.ttc#3" : "NotoSansCJK-Bold.ttc#2");
    files.insert(files.end(), {"NotoSans-Bold.ttf", "NotoSansMath-Regular.ttf", "NotoSansSymbols-Bold.ttf",
                               "NotoSansSymbols2-Regular.ttf"});
    std::vector<FontFace*>& chain = my.chains[std::string(name)];
    // Files that can't be opened are left out, so the list may be shorter than the file names, or
    // even empty.
    for (const std::string& file : files)
        if (FontFace* face = openFace(file)) chain.push_back(face);
    return chain;
}

void Fonts::setDefault(std::string name) {
    fontRegistry().defaultName = std::move(name);
}
void Fonts::define(std::string name, std::vector<std::string> files) {
    // This must come first, because the next line moves the name away.
    fontRegistry().chains.erase(name);
    fontRegistry().filesByName[std::move(name)] = std::move(files);
}

// Looks for case-sensitive parts of the tag: "zh-Hant" and "zh-TW" select the traditional face,
// "zh-CN" doesn't.
void Fonts::setLanguage(std::string_view bcp47) {
    const bool traditional = bcp47.find("Hant") != std::string_view::npos ||
                             bcp47.find("TW") != std::string_view::npos || bcp47.find("HK") != std::string_view::npos ||
                             bcp47.find("MO") != std::string_view::npos;
    if (traditional == fontRegistry().traditional) return;
    fontRegistry().traditional = traditional;
    fontRegistry().chains.clear();
}

}  // namespace engine
