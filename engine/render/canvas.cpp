/*
 * Records 2D drawing as vertices, indices and draw calls, and paints them only when the frame is
 * shown, read or saved. Between begin() and end(), shapes, pictures and text are transformed to
 * pixels and appended to the last draw call while clip, blend mode and mask level stay the same;
 * otherwise a new call starts. beginTexture() sets the whole drawing state aside until
 * endTexture() restores it. show() compares the recorded frame with the one in the window, and may
 * skip or delay painting. The last part follows the graphics context and releases what depends on
 * it.
 */
#include "engine/render/canvas.h"

#include <GLES3/gl3.h>
#include <SDL_image.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/render/glyphs.h"
#include "engine/render/gpu.h"
#include "engine/render/outline.h"
#include "engine/render/painter.h"
#include "engine/render/render_texture.h"
#include "engine/render/text.h"
#include "engine/render/texture_loader.h"

namespace engine {

namespace {

// The second byte is the brightness, where setMaterial() maps 0 to 128.
constexpr uint32_t plainEffect = 128 << 8;  // a packed material without grey, brightness and dissolve

uint32_t packBytes(float a, float b, float c, float d) {
    const auto byte = [](float value) { return static_cast<uint32_t>(std::clamp(value, 0.f, 1.f) * 255 + 0.5f); };
    return byte(a) | byte(b) << 8 | byte(c) << 16 | byte(d) << 24;
}

uint32_t packBytes(Color color) {
    return packBytes(color.r, color.g, color.b, color.a);
}

Color withTextureOpacity(Color color, const Picture& picture) {
    color.a *= picture.texture->opacity();
    return color;
}

struct Bounds {
    float left, top, right, bottom;
};

// All four corners count, because a rotation or mirroring can make any of them the leftmost or
// topmost one.
Bounds boundsOf(const Affine& m, const Rect& area) {
    const float right = area.x + area.width, bottom = area.y + area.height;
    const Vec2 a = m * Vec2{area.x, area.y}, b = m * Vec2{right, area.y}, c = m * Vec2{right, bottom},
               d = m * Vec2{area.x, bottom};
    return {std::min({a.x, b.x, c.x, d.x}), std::min({a.y, b.y, c.y, d.y}), std::max({a.x, b.x, c.x, d.x}),
            std::max({a.y, b.y, c.y, d.y})};
}

// The root of the change in area, so scaling by 2 across and 8 down gives 4. Mirroring makes the
// determinant negative, hence fabs().
float scaleFactor(const Affine& m) {
    return std::sqrt(std::fabs(m.a * m.d - m.b * m.c));
}

// A frame that is being drawn, and the current state of the canvas.
struct DrawingState : Frame {
    // The drawing methods do nothing while this is false.
    bool open = false;
    std::shared_ptr<RenderTexture> texture;  // the target; null for the screen

    Affine transform;
    Material material;
    uint32_t flash = 0, effect = 0;  // of the material, as the shader reads them
    bool hasEffects = false;
    std::vector<PixelRect> clips;
    PixelRect clip;
    // How many masks apply to what is drawn now.
    uint8_t maskLevel = 0;
    std::vector<bool> masks;  // for each pushMask(): whether it had an effect
    // Only set inside Canvas::outline(), to keep its quad in a draw call of its own.
    bool outlining = false;
    bool coversTarget = false;  // the whole target was covered, so all earlier drawing was discarded
};

}  // namespace

// What belongs to one target is in the base, which beginTexture() swaps as a whole. The members
// here outlive such a swap.
struct Canvas::State : DrawingState {
    std::vector<DrawingState> interrupted;  // frames that beginTexture() has interrupted

    Frame shownFrame;                // has no size before the first call of show()
    bool shownFrameCovered = false;  // `coversTarget` of the frame that the window shows
    bool isIncomplete = false;       // the window shows its frame without some textures or glyphs
    Surface surface;                 // for frames that are saved or read
    // begin() counts up before drawing, so the first frame is number 2 and doesn't directly follow
    // `lastShownFrame`, which is 0. Its text therefore can't wait for glyphs.
    uint32_t frame = 1;              // number of the current frame
    uint32_t lastShownFrame = 0;     // number of the last frame that was shown
    bool lacksGlyphs = false;        // some text of the current frame still lacks glyphs
    // 0 means that nothing is held.
    double holdUntil = 0;            // until this time, the window keeps its frame while the next one is incomplete

    // The blend mode Add needs no draw call of its own, see glow().
    Blend blendOfCall() const { return material.blend == Blend::Add ? Blend::Normal : material.blend; }

    // Returns the call that the next vertices belong to. Calls for mask steps are not shared,
    // because each must run in its place between the others.
    DrawCall& currentCall(MaskStep step = MaskStep::None) {
        if (!calls.empty()) {
            DrawCall& last = calls.back();
            if (last.clip == clip && last.blend == blendOfCall() && last.step == step && step == MaskStep::None &&
                last.maskLevel == maskLevel && last.outline == outlining) {
                // One part with effects is enough for the whole call. The other parts carry
                // neutral values in their vertices and look the same.
                last.hasEffects = !outlining && (last.hasEffects || hasEffects);
                return last;
            }
        }
        return addCall(step);
    }

    DrawCall& addCall(MaskStep step = MaskStep::None) {
        DrawCall& next = calls.emplace_back();
        // A call is a range of the shared index list, so indices have to be added before the next
        // call starts.
        next.firstIndex = indices.size();
        next.clip = clip;
        next.blend = blendOfCall();
        next.step = step;
        next.maskLevel = maskLevel;
        next.hasEffects = hasEffects && !outlining;
        next.outline = outlining;
        return next;
    }

    // Returns the place of the texture in the current call, counted from 1, as 0 stands for no
    // texture. The result goes into the low byte of a vertex's `texture`. The quad must follow at
    // once, while this call is still the last one.
    uint32_t textureIndex(Texture* texture, MaskStep step = MaskStep::None) {
        // A render texture can't be drawn into itself, so draw a transparent one instead.
        if (this->texture && this->texture->isShownBy(texture)) texture = Texture::transparent().get();
        DrawCall* one = &currentCall(step);
        for (int i = 0; i < one->textureCount; ++i)
            if (one->textures[static_cast<size_t>(i)].get() == texture) return static_cast<uint32_t>(i + 1);
        // The call has no place left, so continue in a new one, where the texture becomes number
        // 1.
        if (one->textureCount == Painter::inst().texturesPerCall) one = &addCall(step);
        // The call shares ownership, so the texture lives at least as long as the recorded frame.
        one->textures[static_cast<size_t>(one->textureCount)] = texture->shared_from_this();
        return static_cast<uint32_t>(++one->textureCount);
    }

    // The glow is the second byte of a vertex's `texture`, beside the number of the texture. Since
    // each vertex has its own, additive and normal drawing can share a call.
    uint32_t glow() const { return material.blend == Blend::Add ? 255u << 8 : 0; }

    ShaderVertex makeShaderVertex(Vec2 pixel, Color color) const {
        // An edge scale of 0 and an offset of 1 mean full opacity everywhere. The texture
        // coordinates are only placeholders, which addQuad() replaces.
        return {pixel.x, pixel.y, pixel.x, pixel.y, packBytes(color), flash, effect, 0, 1, glow()};
    }
    void addIndices(std::initializer_list<uint32_t> some) {
        indices.insert(indices.end(), some);
        // The indices are credited to the last call, so currentCall(), addCall() or textureIndex()
        // must have run before.
        calls.back().indexCount += some.size();
    }
    // Adds the rectangle `area`, transformed by `m`, filled with the rectangle `source` of a texture.
    void addQuad(const Affine& m, const Rect& area, const Rect& source, ShaderVertex prototype) {
        const float right = area.x + area.width, bottom = area.y + area.height;
        const Vec2 points[4] = {m * Vec2{area.x, area.y}, m * Vec2{right, area.y}, m * Vec2{right, bottom},
                                m * Vec2{area.x, bottom}};
        const auto first = static_cast<uint32_t>(vertices.size());
        for (int i = 0; i < 4; ++i) {
            prototype.x = points[i].x;
            prototype.y = points[i].y;
            // The corners run from the top left clockwise: 1 and 2 are on the right, 2 and 3 at
            // the bottom.
            prototype.u = i == 1 || i == 2 ? source.x + source.width : source.x;
            prototype.v = i > 1 ? source.y + source.height : source.y;
            vertices.push_back(prototype);
        }
        addIndices({first, first + 1, first + 2, first, first + 2, first + 3});
    }
    bool isOutside(const Rect& area) const {
        // Tests the bounding box, so a rotated area may count as inside although none of it shows.
        // The reverse can't happen.
        const Bounds bounds = boundsOf(transform, area);
        return bounds.right < static_cast<float>(clip.left) || bounds.left > static_cast<float>(clip.right) ||
               bounds.bottom < static_cast<float>(clip.top) || bounds.top > static_cast<float>(clip.bottom);
    }

    // Returns whether this rectangle hides everything that was drawn before.
    bool coversAll(const Rect& area, Color color) const {
        // In pixels. Rounding in the transform may leave an edge slightly inside the target.
        constexpr float tolerance = 0.01f;
        const Vec2 from = transform * Vec2{area.x, area.y};
        const Vec2 to = transform * Vec2{area.x + area.width, area.y + area.height};
        // Anything that lets earlier drawing shine through rules this out: transparency,
        // dissolving, another blend mode, rotation, a smaller clip or a mask. A mirrored rectangle
        // fails as well, since its first corner isn't at the top left.
        return (color * material.tint).a >= 1 && material.blend == Blend::Normal && material.dissolve <= 0 &&
               transform.b == 0 && transform.c == 0 && std::max(from.x, from.y) < tolerance &&
               to.x > static_cast<float>(width) - tolerance && to.y > static_cast<float>(height) - tolerance &&
               clip == PixelRect{0, 0, width, height} && maskLevel == 0;
    }

    void addShape(const std::vector<Vec2>& outline, Color color);
    void addRing(const std::vector<Vec2>& outer, const std::vector<Vec2>& inner, Color color);

    void begin(int width, int height, Color background);
};

// ---- Shapes

// Fills an outline as a fan of triangles around its first point, and smooths its edge.
void Canvas::State::addShape(const std::vector<Vec2>& outline, Color color) {
    // Fewer than three points enclose nothing.
    if (outline.size() < 3) return;
    color = color * material.tint;
    if (color.a <= 0) return;
    currentCall();
    // The opacity falls from 1 to 0 between these two outlines, so the smooth edge is one pixel
    // wide and centred on the true edge. Both need as many points as `outline`, because the
    // indices below pair them by number.
    const std::vector<Vec2> inner = offsetOutline(outline, -0.5f), outer = offsetOutline(outline, 0.5f);
    const auto first = static_cast<uint32_t>(vertices.size()), count = static_cast<uint32_t>(outline.size());
    for (const Vec2 point : inner) vertices.push_back(makeShaderVertex(point, color));
    for (const Vec2 point : outer) {
        vertices.push_back(makeShaderVertex(point, color));
        vertices.back().edgeOffset = 0;
    }
    // This fan only fills outlines correctly whose first point sees all others, as in the convex
    // shapes that are drawn here.
    for (uint32_t i = 1; i + 1 < count; ++i) addIndices({first, first + i, first + i + 1});
    for (uint32_t i = 0; i < count; ++i) {
        // The last point connects to the first one again, which closes the edge.
        const uint32_t next = (i + 1) % count;
        addIndices({first + i, first + count + i, first + count + next, first + i, first + count + next, first + next});
    }
}

// Draws a border line between two outlines. They must have equally many points, because point i of
// one is joined to point i of the other.
void Canvas::State::addRing(const std::vector<Vec2>& outer, const std::vector<Vec2>& inner, Color color) {
    color = color * material.tint;
    if (color.a <= 0) return;
    currentCall();
    // From the outside inwards, these are transparent, opaque, opaque and transparent. The three
    // strips between them are the outer smooth edge, the solid line and the inner smooth edge.
    const std::vector<Vec2> loops[4] = {offsetOutline(outer, 0.5f), offsetOutline(outer, -0.5f),
                                        offsetOutline(inner, 0.5f), offsetOutline(inner, -0.5f)};
    const auto first = static_cast<uint32_t>(vertices.size()), count = static_cast<uint32_t>(outer.size());
    for (int loop = 0; loop < 4; ++loop) {
        for (const Vec2 point : loops[loop]) {
            vertices.push_back(makeShaderVertex(point, color));
            vertices.back().edgeOffset = loop == 1 || loop == 2 ? 1.f : 0.f;
        }
    }
    for (uint32_t loop = 0; loop < 3; ++loop) {
        for (uint32_t i = 0; i < count; ++i) {
            const uint32_t next = (i + 1) % count, here = first + loop * count, there = here + count;
            addIndices({here + i, there + i, there + next, here + i, there + next, here + next});
        }
    }
}

void Canvas::rectangle(const Rect& area, Color color, float radius, float line, Color lineColor) {
    State& my = *m_state;
    if (!my.open || area.width <= 0 || area.height <= 0 || my.isOutside(area)) return;
    // A larger radius would make opposite corners overlap. A rectangle of 100 by 20 allows at most
    // 10.
    radius = std::clamp(radius, 0.f, std::min(area.width, area.height) / 2);
    line = std::clamp(line, 0.f, std::min(area.width, area.height) / 2);
    // Discard the earlier drawing, because this rectangle hides it. Its textures then needn't be loaded.
    if (radius <= 0 && line <= 0 && my.coversAll(area, color)) {
        my.clear();
        my.coversTarget = true;
    }
    // The number depends on the radius in pixels, so corners stay round when the canvas is
    // enlarged.
    const int steps = radius > 0 ? segmentsPerQuarterCircle(radius * scaleFactor(my.transform)) : 0;
    const std::vector<Vec2> outer = roundedRectangle(my.transform, area, radius, steps);
    if (line <= 0 || lineColor.a <= 0) return my.addShape(outer, color);
    // End the fill under the middle of the border line. A larger fill would show at the line's outer edge.
    const auto inset = [&](float by) {
        const Rect smaller{area.x + by, area.y + by, area.width - 2 * by, area.height - 2 * by};
        // The radius shrinks with the inset, so the line is equally wide around the corners: a
        // radius of 10 and a line of 4 leave 6 inside. `steps` stays the same, as addRing() needs
        // equal numbers of points.
        return roundedRectangle(my.transform, smaller, std::max(radius - by, 0.f), steps);
    };
    // With a line of 4, the fill starts 2 units inside the area, while the line covers units 0 to
    // 4.
    my.addShape(inset(line / 2), color);
    my.addRing(outer, inset(line), lineColor);
}

void Canvas::ellipse(const Rect& area, Color color, float line, Color lineColor) {
    State& my = *m_state;
    if (!my.open || area.width <= 0 || area.height <= 0 || my.isOutside(area)) return;
    const Vec2 middle{area.x + area.width / 2, area.y + area.height / 2};
    // One number for all outlines of this ellipse, so that the ring can pair their points.
    const int steps = 4 * segmentsPerQuarterCircle(std::max(area.width, area.height) / 2 * scaleFactor(my.transform));
    const auto outline = [&](float inset) {
        std::vector<Vec2> points;
        // A line wider than the radius shrinks the inner outline to a point instead of turning it
        // inside out.
        const Vec2 radius{std::max(area.width / 2 - inset, 0.f), std::max(area.height / 2 - inset, 0.f)};
        // Stops one step before the full turn, because the last point would repeat the first. With
        // 40 steps, the arc ends at 351 degrees after 39 parts.
        appendArc(points, my.transform, middle, radius, 0,
                  2 * pi * static_cast<float>(steps - 1) / static_cast<float>(steps), steps - 1);
        return points;
    };
    if (line <= 0 || lineColor.a <= 0) return my.addShape(outline(0), color);
    my.addShape(outline(line / 2), color);
    my.addRing(outline(0), outline(line), lineColor);
}

// ---- Pictures

void Canvas::picture(const Picture& picture, const Rect& area, bool tiled) {
    State& my = *m_state;
    if (!my.open || !picture.texture || area.width <= 0 || area.height <= 0 || my.material.tint.a <= 0) return;
    // Comes before textureIndex(), so a picture outside the clip takes no place in a draw call and
    // its texture isn't part of the frame.
    if (my.isOutside(area)) return;
    ShaderVertex prototype = my.makeShaderVertex({}, withTextureOpacity(my.material.tint, picture));
    prototype.texture |= my.textureIndex(picture.texture.get());
    // Without borders and tiles, one quad is enough. Everything else is cut into three by three
    // cells below.
    if (!tiled && !picture.hasBorders()) return my.addQuad(my.transform, area, picture.pixels, prototype);

    // kx and ky are texture pixels per design unit. fitX and fitY shrink borders that don't fit into the area.
    const float kx = picture.width > 0 ? picture.pixels.width / picture.width : 1;
    const float ky = picture.height > 0 ? picture.pixels.height / picture.height : 1;
    // Borders of 30 and 30 in an area 40 wide give 2/3, so each becomes 20 wide and the middle
    // vanishes. The lower limit avoids a division by zero without borders.
    const float fitX = std::min(1.f, area.width / std::max(picture.left + picture.right, 0.001f));
    const float fitY = std::min(1.f, area.height / std::max(picture.top + picture.bottom, 0.001f));
    const float xs[4] = {0, picture.left * fitX, area.width - picture.right * fitX, area.width};
    const float ys[4] = {0, picture.top * fitY, area.height - picture.bottom * fitY, area.height};
    // The borders in the texture keep their full size, so a shrunken border shows its whole
    // picture, only smaller.
    const float us[4] = {0, picture.left * kx, picture.pixels.width - picture.right * kx, picture.pixels.width};
    const float vs[4] = {0, picture.top * ky, picture.pixels.height - picture.bottom * ky, picture.pixels.height};
    // Squeezing the middle into a few pixels would select a smaller mipmap and blur its edges. Take a part of the
    // middle that has the right size instead.
    const auto takeMiddle = [](float& from, float& length, float wanted) {
        constexpr float minPixels = 16;
        // A middle of 100 texture pixels that is drawn 4 wide starts 48 further on and becomes 4
        // long. From 16 pixels on, the whole middle is used.
        if (wanted >= minPixels || wanted <= 0 || length <= wanted) return;
        from += (length - wanted) / 2;
        length = wanted;
    };
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) {
            const Rect at{area.x + xs[column], area.y + ys[row], xs[column + 1] - xs[column], ys[row + 1] - ys[row]};
            Rect source{picture.pixels.x + us[column], picture.pixels.y + vs[row], us[column + 1] - us[column],
                        vs[row + 1] - vs[row]};
            // Only the middle column is stretched across, and only the middle row down. Tiles keep
            // the whole middle, because they repeat it at its own size.
            if (column == 1 && !tiled) takeMiddle(source.x, source.width, at.width * kx);
            if (row == 1 && !tiled) takeMiddle(source.y, source.height, at.height * ky);
            // A picture without a border on some side has empty cells there.
            if (at.width <= 0.001f || at.height <= 0.001f || source.width <= 0 || source.height <= 0) continue;
            // The size of a tile in design units. Corners aren't repeated, and border cells are
            // repeated only along their edge.
            const float tileWidth = tiled && column == 1 ? source.width / kx : at.width;
            const float tileHeight = tiled && row == 1 ? source.height / ky : at.height;
            if (at.width / tileWidth * (at.height / tileHeight) > 10000) {  // too many tiles, so stretch it instead
                my.addQuad(my.transform, at, source, prototype);
                continue;
            }
            // The small tolerance prevents a last tile of nearly no width, which rounding could
            // leave over.
            for (float y = 0; y < at.height - 0.01f; y += tileHeight) {
                for (float x = 0; x < at.width - 0.01f; x += tileWidth) {
                    // The last tile is cut and its source shortened alike. An area 100 wide with
                    // tiles of 40 gets 40, 40 and 20, the last showing the left half of the
                    // source.
                    const float w = std::min(tileWidth, at.width - x), h = std::min(tileHeight, at.height - y);
                    my.addQuad(my.transform, {at.x + x, at.y + y, w, h},
                               {source.x, source.y, source.width * w / tileWidth, source.height * h / tileHeight},
                               prototype);
                }
            }
        }
    }
}

void Canvas::outline(const Picture& picture, const Rect& area, float width) {
    State& my = *m_state;
    if (!my.open || !picture.texture || area.width <= 0 || area.height <= 0 || my.material.tint.a <= 0) return;
    // Set before addCall(), which copies it into the call. Once it is reset, currentCall() sees a
    // difference and starts a new call for later drawing.
    my.outlining = true;
    my.addCall();  // the outline shader reads only one texture
    ShaderVertex prototype = my.makeShaderVertex({}, my.material.tint);
    prototype.texture |= my.textureIndex(picture.texture.get());
    // For outlines, this field carries the width instead of the steepness of an edge.
    prototype.edgeScale = width;
    my.addQuad(my.transform, area, picture.pixels, prototype);
    my.outlining = false;
}

void Canvas::sprite(const Picture& picture, const Affine& toUnits, Color color, float glow) {
    State& my = *m_state;
    color = color * my.material.tint;
    if (!my.open || !picture.texture || color.a <= 0) return;
    ShaderVertex prototype = my.makeShaderVertex({}, withTextureOpacity(color, picture));
    // An explicit glow replaces the full one of the blend mode Add: 0.5 stores 128 in the second
    // byte. It has to come before the texture number, which is added to the low byte.
    if (glow > 0) prototype.texture = packBytes(0, glow, 0, 0);
    prototype.texture |= my.textureIndex(picture.texture.get());
    // A sprite is a unit square around the origin. `toUnits` gives it size, angle and place, and
    // then the canvas transform applies.
    my.addQuad(my.transform * toUnits, {-0.5f, -0.5f, 1, 1}, picture.pixels, prototype);
}

// ---- Text

void Canvas::text(const TextBlock& block, Vec2 topLeft) {
    State& my = *m_state;
    if (!my.open || block.glyphs().empty() || my.material.tint.a <= 0) return;
    const float pixelsPerUnit = scaleFactor(my.transform);
    // The thickness of underlines is divided by this later.
    if (pixelsPerUnit <= 0) return;

    // Request all glyphs, even if the text isn't drawn until they are ready.
    for (const TextBlock::Glyph& glyph : block.glyphs()) GlyphAtlas::find(glyph.atlasEntry);
    // Text may appear later only if frames are shown continuously. Textures and saved pictures need all glyphs at once.
    const bool mayWait = my.lastShownFrame + 1 == my.frame && !my.texture;
    // blockToDraw() may give another block or none in place of this one. Both cases mean that the
    // text isn't final, which show() takes into account.
    const TextBlock* shown = mayWait ? block.blockToDraw(my.frame, my.transform, topLeft) : &block;
    my.lacksGlyphs = my.lacksGlyphs || shown != &block;
    if (!shown) return;
    const TextBlock& text = *shown;

    // Draw all outlines, then all letters, so that outlines don't cover their neighbours' letters.
    for (const bool isOutline : {true, false}) {
        for (const TextBlock::Line& line : text.lines()) {
            // One line height more on all sides, since slanted letters and outlines reach beyond
            // the line's own box.
            const Rect area{topLeft.x + line.x - line.height, topLeft.y + line.y - line.height,
                            line.width + 2 * line.height, 3 * line.height};
            if (my.isOutside(area)) continue;
            for (int i = line.firstGlyph; i < line.firstGlyph + line.glyphCount; ++i) {
                const TextBlock::Glyph& glyph = text.glyphs()[static_cast<size_t>(i)];
                const TextRun& run = text.runs()[static_cast<size_t>(glyph.run)];
                const TextStyle& style = run.style;
                if (run.pictureWidth > 0) {
                    // Pictures inside a text have no outline, so they are drawn once, together
                    // with the letters.
                    if (isOutline) continue;
                    if (const Picture* found = text.pictureOf(glyph.run))
                        picture(*found, {topLeft.x + glyph.x, topLeft.y + glyph.y - run.pictureHeight, run.pictureWidth,
                                         run.pictureHeight});
                    continue;
                }
                const Color color = isOutline ? style.outlineColor : style.color;
                if (color.a <= 0 || style.size <= 0 || (isOutline && style.outline <= 0)) continue;

                const float unitsPerAtlas = style.size / GlyphAtlas::emPixels;
                ShaderVertex prototype = my.makeShaderVertex({}, color * my.material.tint);
                // Letters use no texture number, so nothing else would make sure that a fitting
                // call exists for addQuad().
                my.currentCall();
                // Spaces, or glyphs that aren't in the atlas, draw no letter but still get their
                // underline.
                if (const GlyphAtlas::Slot* slot = GlyphAtlas::find(glyph.atlasEntry); slot && slot->width > 0) {
                    // The opacity rises from 0 to 1 over one screen pixel, at the edge of the letter or of its outline.
                    const float wider =
                        isOutline ? std::min(style.outline / unitsPerAtlas, GlyphAtlas::outsideRange - 0.75f) : 0;
                    // The number of screen pixels over which the stored distance runs from 0 to 1.
                    // If it is 8 and the edge lies at 0.5, the offset is -3.5: the opacity is 0 at
                    // 0.4375, 0.5 at the edge and 1 at 0.5625.
                    prototype.edgeScale = GlyphAtlas::range * unitsPerAtlas * pixelsPerUnit;
                    prototype.edgeOffset =
                        0.5f - (GlyphAtlas::outsideRange - wider) / GlyphAtlas::range * prototype.edgeScale;
                    // `top` counts upwards from the baseline, but y grows downwards, hence the
                    // minus sign.
                    const Rect slotArea{static_cast<float>(slot->left) * unitsPerAtlas,
                                        -static_cast<float>(slot->top) * unitsPerAtlas,
                                        static_cast<float>(slot->width) * unitsPerAtlas,
                                        static_cast<float>(slot->height) * unitsPerAtlas};
                    Affine pen = Affine::translation(topLeft.x + glyph.x, topLeft.y + glyph.y);
                    // Slants the letter around its baseline: a point 10 units above it moves 2
                    // units to the right.
                    if (style.italic) pen.c = -0.2f;
                    my.addQuad(my.transform * pen, slotArea,
                               {static_cast<float>(slot->x), static_cast<float>(slot->y),
                                static_cast<float>(slot->width), static_cast<float>(slot->height)},
                               prototype);
                }
                if (style.underline && !isOutline && glyph.advance > 0) {
                    // Makes the quad solid, because the values above belong to the edge of a
                    // letter.
                    prototype.edgeScale = 0;
                    prototype.edgeOffset = 1;
                    // At least one screen pixel thick, so the line doesn't vanish in small text. A
                    // size of 10 at one pixel per unit gives 0.6, which becomes 1.
                    my.addQuad(my.transform,
                               {topLeft.x + glyph.x, topLeft.y + line.baseline + 0.1f * style.size, glyph.advance,
                                std::max(0.06f * style.size, 1 / pixelsPerUnit)},
                               {}, prototype);
                }
            }
        }
    }
}

// ---- Clips and masks

void Canvas::pushClip(const Rect& area) {
    State& my = *m_state;
    // Saved even when nothing is open, so each popClip() finds its partner.
    my.clips.push_back(my.clip);
    // Clips are upright pixel rectangles, so a rotated area clips to its bounding box.
    const Bounds bounds = boundsOf(my.transform, area);
    // The limit keeps huge coordinates within the range of int.
    const auto pixel = [](float value) { return static_cast<int>(std::lround(std::clamp(value, -1e6f, 1e6f))); };
    my.clip.left = std::max(my.clip.left, pixel(bounds.left));
    my.clip.top = std::max(my.clip.top, pixel(bounds.top));
    // Clips that don't overlap give an empty rectangle instead of a negative one. With 0 to 100
    // before and an area from 150 to 200, left and right both become 150.
    my.clip.right = std::max(my.clip.left, std::min(my.clip.right, pixel(bounds.right)));
    my.clip.bottom = std::max(my.clip.top, std::min(my.clip.bottom, pixel(bounds.bottom)));
}

void Canvas::popClip() {
    State& my = *m_state;
    if (my.clips.empty()) return;
    my.clip = my.clips.back();
    my.clips.pop_back();
}

void Canvas::pushMask(const Picture* picture, const Rect& area) {
    State& my = *m_state;
    const bool usable = my.open && my.maskLevel < 250 && (!picture || picture->texture);
    // Unusable masks are noted as well, so that popMask() stays paired and doesn't lower the level
    // for them. The limit keeps the level well within its byte.
    my.masks.push_back(usable);
    if (!usable) return;
    // Opaque white without effects, because the current material must not influence the shape of
    // the mask.
    ShaderVertex prototype{0, 0, 0, 0, ~0u, 0, plainEffect, 0, 1, 0};
    if (picture)
        prototype.texture = my.textureIndex(picture->texture.get(), MaskStep::Raise);
    else
        my.currentCall(MaskStep::Raise);
    my.addQuad(my.transform, area, picture ? picture->pixels : Rect{}, prototype);
    // Raised only after the quad, whose call still carries the old level. A nested mask therefore
    // applies within the outer ones, and what follows is drawn within all of them.
    ++my.maskLevel;
}

void Canvas::popMask() {
    State& my = *m_state;
    if (my.masks.empty()) return;
    const bool used = my.masks.back();
    my.masks.pop_back();
    if (!used || !my.open) return;
    // Lowered first, so the reset call already carries the level that remains.
    --my.maskLevel;
    const PixelRect before = my.clip;
    // The reset covers the whole target, because the present clip may be smaller than the one the
    // mask was drawn with.
    my.clip = {0, 0, my.width, my.height};
    my.currentCall(MaskStep::Reset);
    // This matrix stretches the unit square over the whole target and replaces the canvas
    // transform, which may have changed since pushMask().
    my.addQuad({static_cast<float>(my.width), 0, 0, static_cast<float>(my.height), 0, 0}, {0, 0, 1, 1}, {},
               {0, 0, 0, 0, ~0u, 0, plainEffect, 0, 1, 0});
    my.clip = before;
}

// ---- The frame

Canvas::Canvas() : m_state(new State) {}

Canvas& Canvas::inst() {
    static Canvas* one = new Canvas;
    return *one;
}

void Canvas::State::begin(int width, int height, Color background) {
    Frame::clear();
    clips.clear();
    masks.clear();
    maskLevel = 0;
    coversTarget = false;
    this->width = width;
    this->height = height;
    this->background = background;
    glyphRevision = GlyphAtlas::revision();
    clip = {0, 0, width, height};
    // Without a context or with an empty size, the frame stays closed and drawing is ignored.
    open = Gpu::contextNumber() != 0 && width > 0 && height > 0;
    transform = {};
    // Goes through setMaterial(), so that the packed values for the shader are reset together with
    // the material.
    Canvas::inst().setMaterial({});
}

void Canvas::begin(int width, int height, Color background) {
    State& my = *m_state;
    if (GlyphAtlas::isNearlyFull()) {
        // Glyphs are about to move, so paint the textures that show some.
        for (RenderTexture* one : RenderTexture::all()) one->id();
        GlyphAtlas::makeRoom();
    }
    GlyphAtlas::beginFrame();
    // Drops textures that were begun but not ended in the frame before.
    my.interrupted.clear();
    my.texture = nullptr;
    my.lacksGlyphs = false;
    ++my.frame;
    my.begin(width, height, background);
}

void Canvas::end() {
    // The recorded calls remain for show(), pixels() and save().
    m_state->open = false;
}

void Canvas::beginTexture(const std::shared_ptr<RenderTexture>& texture, Color background) {
    State& my = *m_state;
    // Moves the interrupted drawing aside with its clips, masks, transform and material, and
    // leaves a fresh state. As this is a stack, textures can be begun inside textures.
    my.interrupted.push_back(std::exchange(static_cast<DrawingState&>(my), {}));
    my.texture = texture;
    my.begin(texture->width(), texture->height(), background);
}

void Canvas::endTexture() {
    State& my = *m_state;
    if (my.interrupted.empty()) return;
    // Holds the texture in its own right, because the state with the other pointer is overwritten
    // below.
    const std::shared_ptr<RenderTexture> texture = my.texture;
    texture->setContent(std::move(my));
    static_cast<DrawingState&>(my) = std::move(my.interrupted.back());
    my.interrupted.pop_back();
}

int Canvas::height() const {
    return m_state->height;
}
void Canvas::setTransform(const Affine& toPixels) {
    // Replaces the transform instead of combining it with the former one.
    m_state->transform = toPixels;
}
const Material& Canvas::material() const {
    return m_state->material;
}

void Canvas::setMaterial(const Material& material) {
    State& my = *m_state;
    my.material = material;
    my.hasEffects = material.grey > 0 || material.brightness != 0 || material.dissolve > 0 || material.flash.a > 0;
    my.flash = packBytes(material.flash);
    // Brightness runs from -1 to 1 and becomes a byte: -1 gives 1, 0 gives 128 and 1 gives 255.
    my.effect =
        packBytes(material.grey, (std::clamp(material.brightness, -1.f, 1.f) * 127 + 128) / 255, material.dissolve, 0);
}

int Canvas::drawCalls() const {
    return static_cast<int>(m_state->calls.size());
}

void Canvas::holdFrame() {
    constexpr double atMost = 0.2;
    // A hold that is already running isn't extended, so repeated calls can't freeze the window.
    if (m_state->holdUntil == 0) m_state->holdUntil = Clock::sinceStart() + atMost;
}

bool Canvas::isLoading() const {
    return TextureLoader::inst().isBusy() || GlyphAtlas::isDrawing() || m_state->lacksGlyphs;
}

bool Canvas::show(bool force) {
    State& my = *m_state;
    if (my.width <= 0 || my.height <= 0) return false;
    const bool isFirst = my.shownFrame.width == 0;
    // Counts even if the frame is held or unchanged below, because text() only needs to know that
    // frames follow each other without a gap.
    my.lastShownFrame = my.frame;
    // Textures and glyphs advance first, so that what became ready just now no longer counts as
    // missing.
    const bool isBusy = TextureLoader::inst().update();
    GlyphAtlas::update();
    const bool isIncomplete = !my.hasAllTextures() || GlyphAtlas::isDrawing() || my.lacksGlyphs;
    // Hold the last frame when a full-screen cover disappears, as textures behind it may have to be loaded again.
    if (std::exchange(my.shownFrameCovered, my.coversTarget) && !my.coversTarget) holdFrame();
    if (!isBusy && !isIncomplete) Painter::inst().buildNextShader();
    // A complete frame ends the hold at once, also one that began in the line above. An incomplete
    // frame ends it only when the time is over.
    if (!isIncomplete || Clock::sinceStart() >= my.holdUntil) my.holdUntil = 0;
    // The first frame is shown in any case, as there is no earlier one to keep.
    if (!isFirst && !force && my.holdUntil > 0) return false;
    my.sumTextureRevisions();
    // An equal frame needs no painting, unless the window still lacks textures or glyphs that may
    // have arrived since.
    if (!force && !my.isIncomplete && my.shownFrame == my) return false;
    my.isIncomplete = isIncomplete;
    Painter::inst().waitsForLoading = false;
    Painter::inst().paint(my, 0, false);
    Painter::inst().waitsForLoading = true;
    my.shownFrame = my;
    return true;
}

std::vector<uint8_t> Canvas::pixels() {
    State& my = *m_state;
    // Gives an empty result if the surface can't be opened, which save() reports.
    if (!my.surface.open(my.width, my.height, my.usesMasks())) return {};
    Painter::inst().paint(my, my.surface.framebuffer(), false);
    const size_t row = static_cast<size_t>(my.width) * 4, rows = static_cast<size_t>(my.height);
    std::vector<uint8_t> upsideDown(row * rows), result(row * rows);
    glBindFramebuffer(GL_FRAMEBUFFER, my.surface.framebuffer());
    // Rows must follow each other without gaps. With an alignment of 8, a row of 3 pixels would
    // take 16 bytes instead of 12.
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glReadPixels(0, 0, my.width, my.height, GL_RGBA, GL_UNSIGNED_BYTE, upsideDown.data());
    // OpenGL delivers the bottom row first, so the first row of the result is the last one that
    // was read.
    for (size_t y = 0; y < rows; ++y)
        std::copy_n(upsideDown.data() + (rows - 1 - y) * row, row, result.data() + y * row);
    // Convert to colours that aren't multiplied by alpha, as picture files hold them.
    for (size_t i = 0; i < result.size(); i += 4) {
        const unsigned a = result[i + 3];
        // Opaque pixels stay the same in the conversion, and an alpha of 0 would divide by zero.
        if (a == 0 || a == 255) continue;
        // Half of alpha is added to round: 64 at an alpha of 128 becomes 16384 / 128 = 128. The
        // limit is for colours brighter than their alpha, which glowing parts can leave.
        for (size_t k = i; k < i + 3; ++k)
            result[k] = static_cast<uint8_t>(std::min(255u, (result[k] * 255u + a / 2) / a));
    }
    return result;
}

bool Canvas::save(const std::string& path) {
    std::vector<uint8_t> all = pixels();
    if (all.empty()) {
        Log::warning("There is no picture to save, because nothing was drawn: " + path);
        return false;
    }
    const int w = m_state->width, h = m_state->height;
    // The surface uses the memory of `all` without a copy, so the vector has to outlive it.
    SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(all.data(), w, h, 32, w * 4, SDL_PIXELFORMAT_RGBA32);
    const bool saved = surface && IMG_SavePNG(surface, path.c_str()) == 0;
    if (!saved) Log::warning("The picture can't be saved as " + path + ": " + SDL_GetError());
    SDL_FreeSurface(surface);
    return saved;
}

// ---- The drawing context

static int presentContext = 0, lastContext = 0;

int Gpu::contextNumber() {
    return presentContext;
}
void Gpu::onContextOpened() {
    // Each context gets a new number, and 0 means none. Numbers aren't reused, so a later context
    // can be told from an earlier one.
    presentContext = ++lastContext;
    // Software renderers read all textures of a draw call for each pixel. Several calls with fewer textures are faster.
    const auto* name = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    // glGetString() may return null, from which a string_view can't be made.
    const std::string_view renderer = name ? name : "";
    const bool software = renderer.find("llvmpipe") != std::string_view::npos ||
                          renderer.find("softpipe") != std::string_view::npos ||
                          renderer.find("SwiftShader") != std::string_view::npos;
    // textureIndex() starts a new draw call when this number is reached. A frame with 7 different
    // textures in otherwise equal calls takes 3 calls at a limit of 3.
    Painter::inst().texturesPerCall = software ? 3 : maxTextures;
}

size_t& Gpu::usedBytes() {
    static size_t all = 0;
    return all;
}

void Gpu::onContextClosing() {
    // Loading stops first, and the releases follow while the context still exists.
    TextureLoader::inst().stop();
    Canvas::State& canvas = *Canvas::inst().m_state;
    canvas.surface.release();
    for (RenderTexture* one : RenderTexture::all()) one->m_surface.release();
    // Replacing the state drops the recorded and interrupted frames, and with them their shares in
    // textures. Its surface was released just before.
    canvas = {};
    Painter::inst().release();
    GlyphAtlas::onContextClosing();
    // From now on, begin() leaves frames closed until a new context is opened.
    presentContext = 0;
    usedBytes() = 0;
}

}  // namespace engine
