/*
 * Draws glyphs as distance fields into one large atlas. A lookup measures an unknown glyph,
 * reserves its rectangle in a row of glyphs and queues it. update() hands the queue to the worker
 * thread, collects what that thread has finished and copies it into `pixels`; texture() then
 * uploads the rows changed since its last call. All of this works on the single Atlas object,
 * which the worker touches only to add to `finished`, under the mutex. A slot can move or vanish
 * while its glyph is being drawn, so results are matched to `slots` by atlas entry.
 */
#include "engine/render/glyphs.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include <hb.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <mutex>
#include <unordered_map>
#include <utility>

#include "engine/base/worker.h"
#include "engine/render/picture.h"

namespace engine {

namespace {

// A glyph that the atlas's thread must draw. The thread stores the distances to the glyph's edge in `rows`.
struct GlyphToDraw {
    uint32_t atlasEntry = 0;
    FT_Face face = nullptr;
    GlyphAtlas::Slot slot;
    std::vector<uint8_t> rows = {};
};

struct AtlasGlyph : GlyphAtlas::Slot {
    uint32_t lastUsed = 0;  // the last frame that needed it
    bool isDrawn = false;
};

struct Atlas {
    static constexpr int width = 2048, height = 4096;
    std::unordered_map<uint32_t, AtlasGlyph> slots;
    // A copy of the texture, used to upload whole rows. calloc() uses physical memory only for the parts with glyphs.
    uint8_t* pixels = static_cast<uint8_t*>(std::calloc(width, height));
    std::shared_ptr<Texture> texture;
    int x = 0, y = 0, rowHeight = 0;  // position of the next glyph, and height of its row
    // Rows from dirtyFrom up to, but not including, dirtyTo wait for the next upload. Equal values
    // mean that there are none.
    int dirtyFrom = 0, dirtyTo = 0;
    uint32_t frame = 0;
    int revision = 0;

    std::vector<GlyphToDraw> queued;  // not passed to the thread yet
    size_t drawingCount = 0;
    std::mutex mutex;
    std::vector<GlyphToDraw> finished;
    Worker thread;

    uint8_t* at(int x, int y) const { return pixels + static_cast<size_t>(y) * width + x; }
};

Atlas& atlas() {
    static Atlas* one = new Atlas;
    return *one;
}

// ---- Distances

constexpr float far = 1e10f;

// Transforms a row or column for computeDistances(): replaces each value by the minimum of `values[k] + (i - k)²` over
// all k. Uses the lower envelope of these parabolas, in linear time.
void computeLineDistances(float* values, int count, int step, float* copy, int* hull, float* border) {
    // The results overwrite `values`, but later ones still need the original numbers.
    for (int i = 0; i < count; ++i) copy[i] = values[i * step];
    // hull[k] is the index of the parabola that is lowest between border[k] and border[k + 1].
    int last = 0;
    hull[0] = 0;
    border[0] = -far;
    border[1] = far;
    for (int i = 1; i < count; ++i) {
        float crossing;
        for (;;) {
            const int h = hull[last];
            // Where the two parabolas meet. With 0 at h = 0 and 4 at i = 2, this is (4 - 0 + 4) /
            // 4 = 2: from there on, parabola i is lower. `far` is finite, so the difference of two
            // such values is 0 rather than NaN.
            crossing = (copy[i] - copy[h] + static_cast<float>(i * i - h * h)) / static_cast<float>(2 * (i - h));
            // A crossing at or left of border[last] means that parabola i is lower wherever the
            // last one counted, so the last one is dropped. The first one stays in the loop, so
            // the hull is never empty.
            if (crossing > border[last] || last == 0) break;
            --last;
        }
        if (crossing <= border[last]) {
            hull[last] = i;
        } else {
            hull[++last] = i;
            border[last] = crossing;
        }
        border[last + 1] = far;
    }
    for (int i = 0, k = 0; i < count; ++i) {
        while (border[k + 1] < static_cast<float>(i)) ++k;
        const float distance = static_cast<float>(i - hull[k]);
        values[i * step] = distance * distance + copy[hull[k]];
    }
}

// Two passes suffice because squared distances add up. For a pixel 4 rows and 3 columns from the
// nearest zero, the column pass leaves 16 in the zero's column, and the row pass makes it 16 + 9 =
// 25. `border` has one more element than `hull` for the right end of the last parabola.
void computeDistances(std::vector<float>& grid, int width, int height) {
    const size_t longest = static_cast<size_t>(std::max(width, height)) + 1;
    std::vector<float> copy(longest), border(longest + 1);
    std::vector<int> hull(longest);
    for (int x = 0; x < width; ++x)
        computeLineDistances(grid.data() + x, height, width, copy.data(), hull.data(), border.data());
    for (int y = 0; y < height; ++y)
        computeLineDistances(grid.data() + y * width, width, 1, copy.data(), hull.data(), border.data());
}

// 9.75 gives 10 pixels on each side of the ink, so the stored distance falls to 0 before the slot
// ends.
constexpr int glyphBorder = static_cast<int>(GlyphAtlas::outsideRange) + 1;

// Runs on the atlas's thread. Only this thread uses the rasterizer of a font face.
void renderGlyphDistances(GlyphToDraw& glyph) {
    const int width = glyph.slot.width, height = glyph.slot.height;
    // Partly covered pixels lie on the edge. Their coverage tells how far their centre is from the edge.
    std::vector<float> outer(static_cast<size_t>(width) * static_cast<size_t>(height), far), inner(outer.size(), 0);
    const FT_Face face = glyph.face;
    // If the font can't supply the glyph, `outer` stays far everywhere and `inner` stays 0, so the
    // slot is filled with 0.
    if (FT_Load_Glyph(face, glyph.atlasEntry & 0xffff, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) == 0 &&
        FT_Render_Glyph(face->glyph, FT_RENDER_MODE_NORMAL) == 0) {
        const FT_Bitmap& bitmap = face->glyph->bitmap;
        const int left = face->glyph->bitmap_left - glyph.slot.left, top = glyph.slot.top - face->glyph->bitmap_top;
        for (int y = std::max(-top, 0); y < std::min(static_cast<int>(bitmap.rows), height - top); ++y) {
            for (int x = std::max(-left, 0); x < std::min(static_cast<int>(bitmap.width), width - left); ++x) {
                const uint8_t cover = bitmap.buffer[y * bitmap.pitch + x];
                if (cover == 0) continue;
                const size_t at = static_cast<size_t>((y + top) * width + x + left);
                // A cover of 51 is 0.2, so the centre lies 0.3 outside the edge: `outer` gets 0.09
                // and `inner` 0. With 204 it lies 0.3 inside, and the two are swapped.
                const float distance = 0.5f - static_cast<float>(cover) / 255;
                outer[at] = cover == 255 ? 0 : distance > 0 ? distance * distance : 0;
                inner[at] = cover == 255 ? far : distance < 0 ? distance * distance : 0;
            }
        }
    }
    computeDistances(outer, width, height);
    computeDistances(inner, width, height);
    glyph.rows.resize(outer.size());
    for (size_t i = 0; i < outer.size(); ++i) {
        // Positive outside the glyph and negative inside. The edge itself is stored as 9.75 / 13 *
        // 255, about 191; 9.75 pixels outside gives 0, and 3.25 inside gives 255.
        const float distance = std::sqrt(outer[i]) - std::sqrt(inner[i]);
        glyph.rows[i] = static_cast<uint8_t>(
            std::clamp((GlyphAtlas::outsideRange - distance) / GlyphAtlas::range * 255 + 0.5f, 0.f, 255.f));
    }
}

// ---- Positions in the atlas

// Returns false if the atlas is full.
bool reserveSlot(GlyphAtlas::Slot& slot) {
    Atlas& my = atlas();
    if (my.x + slot.width > Atlas::width) {
        my.x = 0;
        my.y += my.rowHeight;
        my.rowHeight = 0;
    }
    if (my.y + slot.height > Atlas::height) return false;
    slot.x = static_cast<uint16_t>(my.x);
    slot.y = static_cast<uint16_t>(my.y);
    my.x += slot.width;
    // Clear the row, and one line of pixels below it. Old glyphs there would show at the edges of the new ones.
    const int end = std::min(my.y + slot.height + 1, Atlas::height);
    if (slot.height > my.rowHeight) {
        const int from = my.y + my.rowHeight;
        std::fill(my.at(0, from), my.at(0, end), uint8_t{0});
        my.dirtyFrom = my.dirtyTo == my.dirtyFrom ? from : std::min<int>(my.dirtyFrom, from);
        my.dirtyTo = std::max<int>(my.dirtyTo, end);
    }
    my.rowHeight = std::max<int>(my.rowHeight, slot.height);
    return true;
}

void copyToAtlas(const GlyphAtlas::Slot& slot, const std::vector<uint8_t>& rows) {
    Atlas& my = atlas();
    for (int y = 0; y < slot.height; ++y)
        std::copy_n(rows.data() + y * slot.width, slot.width, my.at(slot.x, slot.y + y));
    if (my.dirtyTo == my.dirtyFrom) my.dirtyFrom = slot.y;
    my.dirtyFrom = std::min<int>(my.dirtyFrom, slot.y);
    my.dirtyTo = std::max<int>(my.dirtyTo, slot.y + slot.height);
}

// The width is 0 if the glyph has no ink.
GlyphAtlas::Slot measureGlyph(uint32_t atlasEntry) {
    const FontFace* face = fontFace(atlasEntry >> 16);
    hb_glyph_extents_t ink;
    if (!face || !hb_font_get_glyph_extents(face->shaper, atlasEntry & 0xffff, &ink) || !ink.width || !ink.height)
        return {};
    const float scale = GlyphAtlas::emPixels / face->unitsPerEm;
    const auto below = [&](int units) { return static_cast<int>(std::floor(static_cast<float>(units) * scale)); };
    const auto above = [&](int units) { return static_cast<int>(std::ceil(static_cast<float>(units) * scale)); };
    // With 1000 units per em, the scale is 0.056. Ink from 50 to 550 then gives left = 2 - 10 = -8
    // and right = 31 + 10 = 41, a width of 49.
    const int left = below(ink.x_bearing) - glyphBorder, right = above(ink.x_bearing + ink.width) + glyphBorder;
    const int top = above(ink.y_bearing) + glyphBorder, bottom = below(ink.y_bearing + ink.height) - glyphBorder;
    GlyphAtlas::Slot slot;
    slot.width = static_cast<uint16_t>(right - left);
    slot.height = static_cast<uint16_t>(top - bottom);
    slot.left = static_cast<int16_t>(left);
    slot.top = static_cast<int16_t>(top);
    return slot;
}

}  // namespace

const GlyphAtlas::Slot* GlyphAtlas::find(uint32_t atlasEntry) {
    Atlas& my = atlas();
    const auto known = my.slots.find(atlasEntry);
    if (known != my.slots.end()) {
        known->second.lastUsed = my.frame;
        return &known->second;
    }
    Slot slot = measureGlyph(atlasEntry);
    if (slot.width > 0) {
        // Nothing is stored, so the next call tries again.
        if (!reserveSlot(slot)) return nullptr;
        my.queued.push_back({atlasEntry, fontFace(atlasEntry >> 16)->rasterizer, slot});
    }
    // Glyphs without ink are stored too, so that they aren't measured at each call. The pointer
    // survives later insertions, since an unordered_map doesn't move its elements, but not a
    // makeRoom() that clears the map.
    return &(my.slots[atlasEntry] = {slot, my.frame, false});
}

bool GlyphAtlas::isDrawn(uint32_t atlasEntry) {
    const auto known = atlas().slots.find(atlasEntry);
    return known != atlas().slots.end() && (known->second.isDrawn || known->second.width == 0);
}

bool GlyphAtlas::isNearlyFull() {
    return atlas().y > Atlas::height * 3 / 4;
}

int GlyphAtlas::revision() {
    return atlas().revision;
}

void GlyphAtlas::makeRoom() {
    Atlas& my = atlas();
    // In frame 10, glyphs last used in frame 9 or 10 stay, and those from frame 8 go.
    const auto isUnused = [&](const AtlasGlyph& slot) { return slot.lastUsed + 1 < my.frame; };
    // Don't move the glyphs if all of them are needed: each frame would have to be drawn again.
    if (std::ranges::none_of(my.slots, isUnused, [](const auto& one) { return one.second; })) return;
    struct Kept {
        uint32_t atlasEntry;
        AtlasGlyph slot;
        std::vector<uint8_t> rows;
    };
    std::vector<Kept> kept;
    // Take the pixels out first, because reserveSlot() clears rows that may still hold glyphs to
    // be kept.
    for (const auto& [entry, slot] : my.slots) {
        if (slot.width == 0 || isUnused(slot)) continue;
        Kept& one = kept.emplace_back(Kept{entry, slot, {}});
        for (int y = 0; y < slot.height; ++y)
            one.rows.insert(one.rows.end(), my.at(slot.x, slot.y + y), my.at(slot.x + slot.width, slot.y + y));
    }
    std::ranges::sort(kept, std::greater{}, [](const Kept& one) { return one.slot.height; });
    ++my.revision;
    my.slots.clear();
    my.x = my.y = my.rowHeight = 0;
    for (Kept& one : kept) {
        if (!reserveSlot(one.slot)) break;  // the others are drawn again
        copyToAtlas(one.slot, one.rows);
        my.slots[one.atlasEntry] = one.slot;
    }
    // Glyphs already with the thread can't be withdrawn; update() drops their results if they have
    // no slot.
    std::erase_if(my.queued, [&](const GlyphToDraw& one) { return !my.slots.contains(one.atlasEntry); });
}

void GlyphAtlas::beginFrame() {
    ++atlas().frame;
}

void GlyphAtlas::update() {
    Atlas& my = atlas();
    if (!my.queued.empty()) {
        my.drawingCount += my.queued.size();
        my.thread.add([&my, all = std::exchange(my.queued, {})]() mutable {
            for (GlyphToDraw& one : all) {
                renderGlyphDistances(one);
                // The lock covers only the handover, not the slow drawing, so update() hardly
                // waits.
                const std::lock_guard<std::mutex> lock(my.mutex);
                my.finished.push_back(std::move(one));
            }
        });
    }
    std::vector<GlyphToDraw> finished;
    {
        const std::lock_guard<std::mutex> lock(my.mutex);
        finished.swap(my.finished);
    }
    my.drawingCount -= finished.size();
    for (const GlyphToDraw& one : finished) {
        const auto known = my.slots.find(one.atlasEntry);
        if (known == my.slots.end()) continue;
        // Use the position from `slots`: makeRoom() may have moved the glyph since it was queued.
        copyToAtlas(known->second, one.rows);
        known->second.isDrawn = true;
    }
}

bool GlyphAtlas::isDrawing() {
    return atlas().drawingCount > 0 || !atlas().queued.empty();
}

void GlyphAtlas::finish() {
    if (!isDrawing()) return;
    update();
    atlas().thread.finish();
    update();
}

Texture* GlyphAtlas::texture() {
    Atlas& my = atlas();
    if (!my.texture) {
        if (my.slots.empty()) return nullptr;
        my.texture = Texture::singleChannel(Atlas::width, Atlas::height);
        // A new texture is empty, for instance after the context was closed, so upload all rows in
        // use from `pixels`.
        my.dirtyFrom = 0;
        my.dirtyTo = std::min(my.y + my.rowHeight, Atlas::height);
    }
    // Upload one more row, because filtering mixes the row below a glyph into its edge.
    const int end = std::min(my.dirtyTo + 1, Atlas::height);
    if (my.dirtyTo > my.dirtyFrom) my.texture->update(my.dirtyFrom, end - my.dirtyFrom, my.at(0, my.dirtyFrom));
    my.dirtyFrom = my.dirtyTo = 0;
    return my.texture.get();
}

void GlyphAtlas::onContextClosing() {
    // `pixels` and `slots` stay, so that the next texture can be filled without drawing the glyphs
    // again.
    atlas().texture = nullptr;
    atlas().thread.finish();
    atlas().thread.stop();
}

}  // namespace engine
