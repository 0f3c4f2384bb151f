#include "engine/render/canvas.h"

#include <GLES3/gl3.h>
#include <SDL_image.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/render/arrivals.h"
#include "engine/render/glyphs.h"
#include "engine/render/gpu.h"
#include "engine/render/outline.h"
#include "engine/render/painter.h"
#include "engine/render/render_texture.h"
#include "engine/render/text.h"

namespace engine {

namespace {

constexpr uint32_t plainEffect = 128 << 8;  // no grey, no brightness, whole

uint32_t bytes(float a, float b, float c, float d) {
    const auto byte = [](float value) { return static_cast<uint32_t>(std::clamp(value, 0.f, 1.f) * 255 + 0.5f); };
    return byte(a) | byte(b) << 8 | byte(c) << 16 | byte(d) << 24;
}

uint32_t bytes(Color color) {
    return bytes(color.r, color.g, color.b, color.a);
}

Color faded(Color color, const Picture& picture) {
    color.a *= picture.texture->cover();
    return color;
}

float scaleOf(const Affine& m) {
    return std::sqrt(std::fabs(m.a * m.d - m.b * m.c));
}

// A frame that is being drawn, with what its callers have set.
struct Drawing : Sheet {
    bool open = false;
    std::shared_ptr<RenderTexture> texture;  // that it is for, or none

    Affine transform;
    Material material;
    uint32_t flash = 0, effect = 0;  // of the material, packed
    bool effects = false;
    std::vector<Box> clips;
    Box clip;
    uint8_t maskLevel = 0;
    std::vector<bool> masks;  // whether pushed at all
    bool outlining = false;
    bool hidesBelow = false;  // a rectangle covers all that was drawn before it
};

int glyphFillings = 0;  // how often the glyph atlas was filled anew

}  // namespace

struct Canvas::State : Drawing {
    std::vector<Drawing> below;  // those that wait for the end of a texture's

    Frame inWindow;               // what the window shows
    bool windowHolds = false;     // and whether that is still so
    bool straight = false;        // the present frame was drawn into the window, without a copy
    bool windowHasMasks = false;  // the window has a stencil buffer
    Surface surface;              // for frames that aren't drawn into the window
    bool isWatched = false;       // frames are shown one after the other, not only now and then
    bool hidBelow = false;        // what the window shows did
    bool lacks = false;           // something that was on its way when the present frame was drawn
    uint32_t frame = 1;           // counts those that were begun
    uint32_t shown = 0;           // the last one that went to the window
    bool textWaits = false;       // some text of the present frame, for its letters
    double heldUntil = 0;         // the window keeps its picture so long while the next one lacks something

    DrawCall& call(MaskStep step = MaskStep::None) {
        const Blend blend = material.blend == Blend::Add ? Blend::Normal : material.blend;
        if (calls.size() > done) {
            DrawCall& last = calls.back();
            if (last.clip == clip && last.blend == blend && last.step == step && step == MaskStep::None &&
                last.maskLevel == maskLevel && last.outline == outlining) {
                last.effects = !outlining && (last.effects || effects);
                return last;
            }
        }
        return newCall(clip, blend, step);
    }

    DrawCall& newCall(const Box& clip, Blend blend, MaskStep step) {
        DrawCall& next = calls.emplace_back();
        next.firstIndex = indices.size();
        next.clip = clip;
        next.blend = blend;
        next.step = step;
        next.maskLevel = maskLevel;
        next.effects = effects && !outlining;
        next.outline = outlining;
        return next;
    }

    uint32_t textureNumber(Texture* texture, MaskStep step = MaskStep::None) {
        // A texture would show nothing of itself.
        if (this->texture && this->texture->isIn(texture)) texture = Texture::nothing().get();
        DrawCall* one = &call(step);
        for (int i = 0; i < one->textureCount; ++i)
            if (one->textures[static_cast<size_t>(i)].get() == texture) return static_cast<uint32_t>(i + 1);
        if (one->textureCount == Painter::inst().textureRoom) {
            const DrawCall full = *one;
            one = &newCall(full.clip, full.blend, full.step);
        }
        one->textures[static_cast<size_t>(one->textureCount)] = texture->shared_from_this();
        return static_cast<uint32_t>(++one->textureCount);
    }

    uint32_t glow() const { return material.blend == Blend::Add ? 255u << 8 : 0; }

    Corner corner(Vec2 pixel, Color color) const {
        return {pixel.x, pixel.y, pixel.x, pixel.y, bytes(color), flash, effect, 0, 1, glow()};
    }
    void addIndices(std::initializer_list<uint32_t> some) {
        indices.insert(indices.end(), some);
        calls.back().indexCount += some.size();
    }
    // A rectangle of the current transform with a rectangle of a texture.
    void quad(const Affine& m, const Rect& place, const Rect& source, Corner like) {
        const float right = place.x + place.width, bottom = place.y + place.height;
        const Vec2 points[4] = {m * Vec2{place.x, place.y}, m * Vec2{right, place.y}, m * Vec2{right, bottom},
                                m * Vec2{place.x, bottom}};
        const auto first = static_cast<uint32_t>(corners.size());
        for (int i = 0; i < 4; ++i) {
            like.x = points[i].x;
            like.y = points[i].y;
            like.u = i == 1 || i == 2 ? source.x + source.width : source.x;
            like.v = i > 1 ? source.y + source.height : source.y;
            corners.push_back(like);
        }
        addIndices({first, first + 1, first + 2, first, first + 2, first + 3});
    }
    bool outside(const Rect& place) const {
        const float right = place.x + place.width, bottom = place.y + place.height;
        const Vec2 a = transform * Vec2{place.x, place.y}, b = transform * Vec2{right, place.y},
                   c = transform * Vec2{right, bottom}, d = transform * Vec2{place.x, bottom};
        return std::max({a.x, b.x, c.x, d.x}) < static_cast<float>(clip.left) ||
               std::min({a.x, b.x, c.x, d.x}) > static_cast<float>(clip.right) ||
               std::max({a.y, b.y, c.y, d.y}) < static_cast<float>(clip.top) ||
               std::min({a.y, b.y, c.y, d.y}) > static_cast<float>(clip.bottom);
    }

    // Whether nothing that was drawn before can be seen beside such a rectangle, nor through it.
    bool hidesAll(const Rect& place, Color color) const {
        constexpr float hair = 0.01f;
        const Vec2 from = transform * Vec2{place.x, place.y};
        const Vec2 to = transform * Vec2{place.x + place.width, place.y + place.height};
        return (color * material.tint).a >= 1 && material.blend == Blend::Normal && material.dissolve <= 0 &&
               transform.b == 0 && transform.c == 0 && std::max(from.x, from.y) < hair &&
               to.x > static_cast<float>(width) - hair && to.y > static_cast<float>(height) - hair &&
               clip == Box{0, 0, width, height} && maskLevel == 0;
    }

    void fill(const std::vector<Vec2>& outline, Color color, const std::vector<uint32_t>* triangles = nullptr);
    void ring(const std::vector<Vec2>& outer, const std::vector<Vec2>& inner, Color color);

    void begin(int width, int height, Color background);
    void run(Drawing& drawing, bool waits, bool intoWindow = false);
    void renewGlyphs();
};

// ---- Shapes

// Without triangles the outline is a fan around its first point.
void Canvas::State::fill(const std::vector<Vec2>& outline, Color color, const std::vector<uint32_t>* triangles) {
    if (outline.size() < 3) return;
    color = color * material.tint;
    if (color.a <= 0) return;
    call();
    const std::vector<Vec2> inner = moved(outline, -0.5f), outer = moved(outline, 0.5f);
    const auto first = static_cast<uint32_t>(corners.size()), count = static_cast<uint32_t>(outline.size());
    for (const Vec2 point : inner) corners.push_back(corner(point, color));
    for (const Vec2 point : outer) {
        corners.push_back(corner(point, color));
        corners.back().edgeFrom = 0;
    }
    if (triangles)
        for (size_t i = 0; i < triangles->size(); i += 3)
            addIndices({first + (*triangles)[i], first + (*triangles)[i + 1], first + (*triangles)[i + 2]});
    else
        for (uint32_t i = 1; i + 1 < count; ++i) addIndices({first, first + i, first + i + 1});
    for (uint32_t i = 0; i < count; ++i) {
        const uint32_t next = (i + 1) % count;
        addIndices({first + i, first + count + i, first + count + next, first + i, first + count + next, first + next});
    }
}

void Canvas::State::ring(const std::vector<Vec2>& outer, const std::vector<Vec2>& inner, Color color) {
    color = color * material.tint;
    if (color.a <= 0) return;
    call();
    const std::vector<Vec2> loops[4] = {moved(outer, 0.5f), moved(outer, -0.5f), moved(inner, 0.5f),
                                        moved(inner, -0.5f)};
    const auto first = static_cast<uint32_t>(corners.size()), count = static_cast<uint32_t>(outer.size());
    for (int loop = 0; loop < 4; ++loop) {
        for (const Vec2 point : loops[loop]) {
            corners.push_back(corner(point, color));
            corners.back().edgeFrom = loop == 1 || loop == 2 ? 1.f : 0.f;
        }
    }
    for (uint32_t loop = 0; loop < 3; ++loop) {
        for (uint32_t i = 0; i < count; ++i) {
            const uint32_t next = (i + 1) % count, here = first + loop * count, there = here + count;
            addIndices({here + i, there + i, there + next, here + i, there + next, here + next});
        }
    }
}

void Canvas::rectangle(const Rect& place, Color color, float radius, float line, Color lineColor) {
    State& my = *m_state;
    if (!my.open || place.width <= 0 || place.height <= 0 || my.outside(place)) return;
    radius = std::clamp(radius, 0.f, std::min(place.width, place.height) / 2);
    line = std::clamp(line, 0.f, std::min(place.width, place.height) / 2);
    // What nobody sees takes no time, and its pictures needn't stay.
    if (!my.cleared && radius <= 0 && line <= 0 && my.hidesAll(place, color)) {
        my.clear();
        my.hidesBelow = true;
    }
    const int steps = radius > 0 ? arcSteps(radius * scaleOf(my.transform)) : 0;
    const std::vector<Vec2> outer = roundedOutline(my.transform, place, radius, steps);
    if (line <= 0 || lineColor.a <= 0) return my.fill(outer, color);
    // The fill ends below the middle of the line, so that it doesn't shine through at the edge.
    const auto inset = [&](float by) {
        const Rect smaller{place.x + by, place.y + by, place.width - 2 * by, place.height - 2 * by};
        return roundedOutline(my.transform, smaller, std::max(radius - by, 0.f), steps);
    };
    my.fill(inset(line / 2), color);
    my.ring(outer, inset(line), lineColor);
}

void Canvas::ellipse(const Rect& place, Color color, float line, Color lineColor) {
    State& my = *m_state;
    if (!my.open || place.width <= 0 || place.height <= 0 || my.outside(place)) return;
    const Vec2 middle{place.x + place.width / 2, place.y + place.height / 2};
    const int steps = 4 * arcSteps(std::max(place.width, place.height) / 2 * scaleOf(my.transform));
    const auto outline = [&](float inset) {
        std::vector<Vec2> points;
        const Vec2 radius{std::max(place.width / 2 - inset, 0.f), std::max(place.height / 2 - inset, 0.f)};
        addArc(points, my.transform, middle, radius, 0,
               2 * pi * static_cast<float>(steps - 1) / static_cast<float>(steps), steps - 1);
        return points;
    };
    if (line <= 0 || lineColor.a <= 0) return my.fill(outline(0), color);
    my.fill(outline(line / 2), color);
    my.ring(outline(0), outline(line), lineColor);
}

void Canvas::polygon(std::span<const Vec2> points, Color color) {
    State& my = *m_state;
    if (!my.open || points.size() < 3) return;
    std::vector<Vec2> outline;
    for (const Vec2 point : points) outline.push_back(my.transform * point);
    const std::vector<uint32_t> triangles = cutIntoTriangles(outline);
    my.fill(outline, color, &triangles);
}

void Canvas::pie(const Rect& place, float part, Color color, const Picture* picture) {
    State& my = *m_state;
    if (!my.open || part <= 0 || place.width <= 0 || place.height <= 0) return;
    if (part >= 1) {
        if (!picture) return ellipse(place, color);
        const Material before = my.material;
        Material tinted = before;
        tinted.tint = tinted.tint * color;
        setMaterial(tinted);
        this->picture(*picture, place);
        return setMaterial(before);
    }
    const Vec2 middle{place.x + place.width / 2, place.y + place.height / 2};
    const float from = -0.5f * pi, to = from + 2 * pi * part;
    if (!picture) {
        std::vector<Vec2> outline{my.transform * middle};
        const int steps = 4 * arcSteps(std::max(place.width, place.height) / 2 * scaleOf(my.transform));
        addArc(outline, my.transform, middle, {place.width / 2, place.height / 2}, from, to,
               std::max(1, static_cast<int>(static_cast<float>(steps) * part)));
        return my.fill(outline, color);
    }
    if (!picture->texture) return;
    // From the middle to the edge of the picture: its corners, and where the cut meets the edge.
    const uint32_t number = my.textureNumber(picture->texture.get());
    Corner like = my.corner({}, faded(color * my.material.tint, *picture));
    like.texture |= number;
    const auto first = static_cast<uint32_t>(my.corners.size());
    const auto add = [&](Vec2 along) {  // -0.5 to 0.5 each way
        const Vec2 pixel = my.transform * Vec2{middle.x + along.x * place.width, middle.y + along.y * place.height};
        like.x = pixel.x;
        like.y = pixel.y;
        like.u = picture->pixels.x + (along.x + 0.5f) * picture->pixels.width;
        like.v = picture->pixels.y + (along.y + 0.5f) * picture->pixels.height;
        my.corners.push_back(like);
    };
    add({0, 0});
    add({0, -0.5f});
    static const Vec2 turns[] = {{0.5f, -0.5f}, {0.5f, 0.5f}, {-0.5f, 0.5f}, {-0.5f, -0.5f}};
    for (int i = 0; i < 4; ++i)
        if (part > 0.125f + 0.25f * static_cast<float>(i)) add(turns[i]);
    const float x = std::cos(to), y = std::sin(to), reach = 0.5f / std::max(std::fabs(x), std::fabs(y));
    add({x * reach, y * reach});
    for (uint32_t i = first + 1; i + 1 < my.corners.size(); ++i) my.addIndices({first, i, i + 1});
}

// ---- Pictures

void Canvas::picture(const Picture& picture, const Rect& place, bool tiled, const Rect& part) {
    State& my = *m_state;
    if (!my.open || !picture.texture || place.width <= 0 || place.height <= 0 || my.material.tint.a <= 0) return;
    if (my.outside(place)) return;
    const Rect cut{place.x + part.x * place.width, place.y + part.y * place.height, part.width * place.width,
                   part.height * place.height};
    if (cut.width <= 0 || cut.height <= 0) return;
    Corner like = my.corner({}, faded(my.material.tint, picture));
    like.texture |= my.textureNumber(picture.texture.get());
    const bool whole = part == Rect{0, 0, 1, 1};
    if (whole && !tiled && !picture.sliced()) return my.quad(my.transform, place, picture.pixels, like);

    const auto piece = [&](Rect at, Rect source) {
        if (!whole) {
            const float left = std::max(at.x, cut.x), top = std::max(at.y, cut.y);
            const float right = std::min(at.x + at.width, cut.x + cut.width);
            const float bottom = std::min(at.y + at.height, cut.y + cut.height);
            if (right <= left || bottom <= top) return;
            const float kx = source.width / at.width, ky = source.height / at.height;
            source = {source.x + (left - at.x) * kx, source.y + (top - at.y) * ky, (right - left) * kx,
                      (bottom - top) * ky};
            at = {left, top, right - left, bottom - top};
        }
        my.quad(my.transform, at, source, like);
    };

    // Pixels for each design unit, and borders that shrink together where the place is too small for them.
    const float kx = picture.width > 0 ? picture.pixels.width / picture.width : 1;
    const float ky = picture.height > 0 ? picture.pixels.height / picture.height : 1;
    const float fitX = std::min(1.f, place.width / std::max(picture.left + picture.right, 0.001f));
    const float fitY = std::min(1.f, place.height / std::max(picture.top + picture.bottom, 0.001f));
    const float xs[4] = {0, picture.left * fitX, place.width - picture.right * fitX, place.width};
    const float ys[4] = {0, picture.top * fitY, place.height - picture.bottom * fitY, place.height};
    const float us[4] = {0, picture.left * kx, picture.pixels.width - picture.right * kx, picture.pixels.width};
    const float vs[4] = {0, picture.top * ky, picture.pixels.height - picture.bottom * ky, picture.pixels.height};
    // Squeezed into a few pixels the middle would be read from a smaller copy, and its edges would blur.
    const auto takeMiddle = [](float& from, float& length, float wanted) {
        constexpr float few = 16;
        if (wanted >= few || wanted <= 0 || length <= wanted) return;
        from += (length - wanted) / 2;
        length = wanted;
    };
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) {
            const Rect at{place.x + xs[column], place.y + ys[row], xs[column + 1] - xs[column], ys[row + 1] - ys[row]};
            Rect source{picture.pixels.x + us[column], picture.pixels.y + vs[row], us[column + 1] - us[column],
                        vs[row + 1] - vs[row]};
            if (column == 1 && !tiled) takeMiddle(source.x, source.width, at.width * kx);
            if (row == 1 && !tiled) takeMiddle(source.y, source.height, at.height * ky);
            if (at.width <= 0.001f || at.height <= 0.001f || source.width <= 0 || source.height <= 0) continue;
            const float tileWidth = tiled && column == 1 ? source.width / kx : at.width;
            const float tileHeight = tiled && row == 1 ? source.height / ky : at.height;
            if (at.width / tileWidth * (at.height / tileHeight) > 10000) {  // a speck over a whole screen
                piece(at, source);
                continue;
            }
            for (float y = 0; y < at.height - 0.01f; y += tileHeight) {
                for (float x = 0; x < at.width - 0.01f; x += tileWidth) {
                    const float w = std::min(tileWidth, at.width - x), h = std::min(tileHeight, at.height - y);
                    piece({at.x + x, at.y + y, w, h},
                          {source.x, source.y, source.width * w / tileWidth, source.height * h / tileHeight});
                }
            }
        }
    }
}

void Canvas::outline(const Picture& picture, const Rect& place, float width) {
    State& my = *m_state;
    if (!my.open || !picture.texture || place.width <= 0 || place.height <= 0 || my.material.tint.a <= 0) return;
    my.outlining = true;
    my.newCall(my.clip, Blend::Normal, MaskStep::None);  // its shader reads one texture
    Corner like = my.corner({}, my.material.tint);
    like.texture |= my.textureNumber(picture.texture.get());
    like.edge = width;
    my.quad(my.transform, place, picture.pixels, like);
    my.outlining = false;
}

void Canvas::sprite(const Picture& picture, const Affine& place, Color color, float glow) {
    State& my = *m_state;
    color = color * my.material.tint;
    if (!my.open || !picture.texture || color.a <= 0) return;
    Corner like{0,        0,         0, 0, bytes(faded(color, picture)),
                my.flash, my.effect, 0, 1, glow > 0 ? bytes(0, glow, 0, 0) : my.glow()};
    like.texture |= my.textureNumber(picture.texture.get());
    my.quad(my.transform * place, {-0.5f, -0.5f, 1, 1}, picture.pixels, like);
}

void Canvas::triangles(Texture* texture, std::span<const Vertex> vertices, std::span<const uint16_t> indices) {
    State& my = *m_state;
    if (!my.open || vertices.empty() || indices.size() < 3) return;
    for (const uint16_t index : indices)
        if (index >= vertices.size()) return Log::warningOnce("Triangles without all their corners");
    uint32_t number = 0;
    float width = 0, height = 0;
    if (texture) {
        number = my.textureNumber(texture);
        width = static_cast<float>(texture->width());
        height = static_cast<float>(texture->height());
    } else {
        my.call();
    }
    const auto first = static_cast<uint32_t>(my.corners.size());
    for (const Vertex& vertex : vertices) {
        Corner corner = my.corner(my.transform * Vec2{vertex.x, vertex.y}, vertex.color * my.material.tint);
        corner.texture |= number;
        if (texture) {
            corner.u = vertex.u * width;
            corner.v = vertex.v * height;
        }
        my.corners.push_back(corner);
    }
    for (const uint16_t index : indices) my.indices.push_back(first + index);
    my.calls.back().indexCount += indices.size();
}

// ---- Text

void Canvas::text(const TextBlock& wanted, Vec2 topLeft) {
    State& my = *m_state;
    if (!my.open || wanted.glyphs().empty() || my.material.tint.a <= 0) return;
    const float pixelsPerUnit = scaleOf(my.transform);
    if (pixelsPerUnit <= 0) return;

    // All glyphs must stand in the atlas before the first is drawn: making room throws the others out.
    for (int tries = 0; tries < 2; ++tries) {
        bool full = false;
        for (const TextBlock::Glyph& glyph : wanted.glyphs()) full = full || !GlyphAtlas::find(glyph.atlasEntry);
        if (!full) break;
        my.renewGlyphs();
    }
    // Only where the next frame follows at once: what is drawn into a texture or a file has all letters in the end.
    const bool mayWait = my.shown + 1 == my.frame && !my.texture;
    const TextBlock* shown = mayWait ? wanted.shownIn(my.frame, my.transform, topLeft) : &wanted;
    my.textWaits = my.textWaits || shown != &wanted;
    if (!shown) return;
    const TextBlock& text = *shown;

    // Shadows below all outlines, outlines below all letters, so that neighbours don't cover each other.
    enum Layer { Shadow, Outline, Letters };
    for (const Layer layer : {Shadow, Outline, Letters}) {
        for (const TextBlock::Line& line : text.lines()) {
            const Rect area{topLeft.x + line.x - line.height, topLeft.y + line.y - line.height,
                            line.width + 2 * line.height, 3 * line.height};
            if (my.outside(area)) continue;
            for (int i = line.firstGlyph; i < line.firstGlyph + line.glyphCount; ++i) {
                const TextBlock::Glyph& glyph = text.glyphs()[static_cast<size_t>(i)];
                const TextRun& run = text.runs()[static_cast<size_t>(glyph.run)];
                const TextStyle& style = run.style;
                if (run.pictureWidth > 0) {
                    if (layer != Letters) continue;
                    if (const Picture* found = text.pictureOf(glyph.run))
                        picture(*found, {topLeft.x + glyph.x, topLeft.y + glyph.y - run.pictureHeight, run.pictureWidth,
                                         run.pictureHeight});
                    continue;
                }
                const Color color = layer == Shadow    ? style.shadowColor
                                    : layer == Outline ? style.outlineColor
                                                       : style.color;
                if (color.a <= 0 || style.size <= 0 || (layer == Outline && style.outline <= 0)) continue;

                const float unitsPerAtlas = style.size / GlyphAtlas::emPixels;
                Corner like = my.corner({}, color * my.material.tint);
                my.call();
                if (const GlyphAtlas::Slot* slot = GlyphAtlas::find(glyph.atlasEntry); slot && slot->width > 0) {
                    // The cover goes from none to whole over one pixel of the screen, around the edge or the outline's.
                    const float wider =
                        layer == Letters ? 0 : std::min(style.outline / unitsPerAtlas, GlyphAtlas::outside - 0.75f);
                    like.edge = GlyphAtlas::range * unitsPerAtlas * pixelsPerUnit;
                    like.edgeFrom = 0.5f - (GlyphAtlas::outside - wider) / GlyphAtlas::range * like.edge;
                    const Vec2 shift = layer == Shadow ? style.shadowOffset : Vec2{};
                    const Rect place{static_cast<float>(slot->left) * unitsPerAtlas,
                                     -static_cast<float>(slot->top) * unitsPerAtlas,
                                     static_cast<float>(slot->width) * unitsPerAtlas,
                                     static_cast<float>(slot->height) * unitsPerAtlas};
                    Affine pen = Affine::translation(topLeft.x + glyph.x + shift.x, topLeft.y + glyph.y + shift.y);
                    if (style.italic) pen.c = -0.2f;
                    my.quad(my.transform * pen, place,
                            {static_cast<float>(slot->x), static_cast<float>(slot->y), static_cast<float>(slot->width),
                             static_cast<float>(slot->height)},
                            like);
                }
                if (style.underline && layer == Letters && glyph.advance > 0) {
                    like.edge = 0;
                    like.edgeFrom = 1;
                    my.quad(my.transform,
                            {topLeft.x + glyph.x, topLeft.y + line.baseline + 0.1f * style.size, glyph.advance,
                             std::max(0.06f * style.size, 1 / pixelsPerUnit)},
                            {}, like);
                }
            }
        }
    }
}

// ---- Clips and masks

void Canvas::pushClip(const Rect& area) {
    State& my = *m_state;
    my.clips.push_back(my.clip);
    const float right = area.x + area.width, bottom = area.y + area.height;
    const Vec2 a = my.transform * Vec2{area.x, area.y}, b = my.transform * Vec2{right, area.y},
               c = my.transform * Vec2{right, bottom}, d = my.transform * Vec2{area.x, bottom};
    const auto pixel = [](float value) { return static_cast<int>(std::lround(std::clamp(value, -1e6f, 1e6f))); };
    my.clip.left = std::max(my.clip.left, pixel(std::min({a.x, b.x, c.x, d.x})));
    my.clip.top = std::max(my.clip.top, pixel(std::min({a.y, b.y, c.y, d.y})));
    my.clip.right = std::max(my.clip.left, std::min(my.clip.right, pixel(std::max({a.x, b.x, c.x, d.x}))));
    my.clip.bottom = std::max(my.clip.top, std::min(my.clip.bottom, pixel(std::max({a.y, b.y, c.y, d.y}))));
}

void Canvas::popClip() {
    State& my = *m_state;
    if (my.clips.empty()) return;
    my.clip = my.clips.back();
    my.clips.pop_back();
}

void Canvas::pushMask(const Picture* picture, const Rect& place, bool inverted) {
    State& my = *m_state;
    const bool usable = my.open && my.maskLevel < 250 && (!picture || picture->texture);
    my.masks.push_back(usable);
    if (!usable) return;
    const Affine whole{static_cast<float>(my.width), 0, 0, static_cast<float>(my.height), 0, 0};
    const Corner opaque{0, 0, 0, 0, ~0u, 0, plainEffect, 0, 1, 0};
    // Inverted: first everything is inside, then the shape falls out again.
    if (inverted) {
        my.call(MaskStep::Raise);
        my.quad(whole, {0, 0, 1, 1}, {}, opaque);
        ++my.maskLevel;
    }
    const MaskStep step = inverted ? MaskStep::Lower : MaskStep::Raise;
    Corner like = opaque;
    if (picture)
        like.texture = my.textureNumber(picture->texture.get(), step);
    else
        my.call(step);
    my.quad(my.transform, place, picture ? picture->pixels : Rect{}, like);
    if (!inverted) ++my.maskLevel;
}

void Canvas::popMask() {
    State& my = *m_state;
    if (my.masks.empty()) return;
    const bool used = my.masks.back();
    my.masks.pop_back();
    if (!used || !my.open) return;
    --my.maskLevel;
    const Box before = my.clip;
    my.clip = {0, 0, my.width, my.height};
    my.call(MaskStep::Level);
    my.quad({static_cast<float>(my.width), 0, 0, static_cast<float>(my.height), 0, 0}, {0, 0, 1, 1}, {},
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
    restart();
    clips.clear();
    masks.clear();
    maskLevel = 0;
    hidesBelow = false;
    this->width = width;
    this->height = height;
    this->background = background;
    glyphs = glyphFillings;
    clip = {0, 0, width, height};
    open = Gpu::context() != 0 && width > 0 && height > 0;
    transform = {};
    Canvas::inst().setMaterial({});
}

void Canvas::begin(int width, int height, Color background) {
    State& my = *m_state;
    my.below.clear();
    my.texture = nullptr;
    my.straight = my.textWaits = false;
    ++my.frame;
    my.begin(width, height, background);
}

void Canvas::end() {
    m_state->open = false;
}

void Canvas::beginTexture(const std::shared_ptr<RenderTexture>& texture, Color background) {
    State& my = *m_state;
    my.below.push_back(std::exchange(static_cast<Drawing&>(my), {}));
    my.texture = texture;
    my.begin(texture->width(), texture->height(), background);
}

void Canvas::endTexture() {
    State& my = *m_state;
    if (my.below.empty()) return;
    const std::shared_ptr<RenderTexture> texture = my.texture;
    texture->take(std::move(my));
    static_cast<Drawing&>(my) = std::move(my.below.back());
    my.below.pop_back();
}

int Canvas::width() const {
    return m_state->width;
}
int Canvas::height() const {
    return m_state->height;
}
void Canvas::setTransform(const Affine& toPixels) {
    m_state->transform = toPixels;
}
const Affine& Canvas::transform() const {
    return m_state->transform;
}
const Material& Canvas::material() const {
    return m_state->material;
}

void Canvas::setMaterial(const Material& material) {
    State& my = *m_state;
    my.material = material;
    my.effects = material.grey > 0 || material.brightness != 0 || material.dissolve > 0 || material.flash.a > 0;
    my.flash = bytes(material.flash);
    my.effect =
        bytes(material.grey, (std::clamp(material.brightness, -1.f, 1.f) * 127 + 128) / 255, material.dissolve, 0);
}

int Canvas::drawCalls() const {
    return static_cast<int>(m_state->calls.size());
}

// Draws what was collected and not drawn yet, with pictures and letters that are on their way or without them.
void Canvas::State::run(Drawing& drawing, bool waits, bool intoWindow) {
    Painter::inst().waits = waits;
    if (drawing.texture)
        drawing.texture->paint(drawing);
    else if (intoWindow)
        Painter::inst().paint(drawing, 0, false);
    else if (surface.open(drawing.width, drawing.height, true))
        Painter::inst().paint(drawing, surface.framebuffer(), false);
    Painter::inst().waits = true;
}

// Glyphs change their places, once everything that shows them is drawn.
void Canvas::State::renewGlyphs() {
    Painter::inst().waits = !isWatched;
    for (RenderTexture* one : RenderTexture::all()) one->id();
    for (Drawing& one : below) run(one, !isWatched);
    run(*this, !isWatched);
    GlyphAtlas::makeRoom();
    ++glyphFillings;
    for (Drawing& one : below) one.glyphs = glyphFillings;
    glyphs = glyphFillings;
}

void Canvas::keepPicture() {
    constexpr double atMost = 0.2;
    if (m_state->heldUntil == 0) m_state->heldUntil = Clock::sinceStart() + atMost;
}

bool Canvas::isWaiting() const {
    return Arrivals::inst().isBusy() || GlyphAtlas::isWaiting() || m_state->textWaits;
}

bool Canvas::show(int windowWidth, int windowHeight, bool anew) {
    State& my = *m_state;
    if (my.width <= 0 || my.height <= 0) return false;
    my.isWatched = true;
    my.shown = my.frame;
    const bool isBusy = Arrivals::inst().step();
    GlyphAtlas::step();
    const bool lacks = !my.arrived() || GlyphAtlas::isWaiting() || my.textWaits;
    // What comes to light again may have to come back first.
    if (std::exchange(my.hidBelow, my.hidesBelow) && !my.hidesBelow) keepPicture();
    if (!isBusy && !lacks) Painter::inst().prepareNext();
    if (!lacks || Clock::sinceStart() >= my.heldUntil) my.heldUntil = 0;
    if (my.windowHolds && !anew && my.heldUntil > 0) return false;
    my.countChanges();
    if (!anew && my.windowHolds && !my.lacks && my.inWindow == my) return false;
    const bool sameSize = my.width == windowWidth && my.height == windowHeight;
    // A copy is made only where it is needed: for another size, for masks, or because a part is drawn already.
    my.straight = !my.cleared && sameSize && (my.windowHasMasks || !my.usesMasks());
    my.lacks = lacks;
    my.run(my, false, my.straight);
    if (!my.straight) {
        if (!my.surface.isOpen()) return false;
        glBindFramebuffer(GL_READ_FRAMEBUFFER, my.surface.framebuffer());
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
        glBlitFramebuffer(0, 0, my.width, my.height, 0, 0, windowWidth, windowHeight, GL_COLOR_BUFFER_BIT,
                          sameSize ? GL_NEAREST : GL_LINEAR);
    }
    my.inWindow = my;
    my.windowHolds = true;
    return true;
}

std::vector<uint8_t> Canvas::pixels() {
    State& my = *m_state;
    if (std::exchange(my.straight, false) || my.lacks) my.restart();
    my.run(my, true);
    if (!my.cleared || !my.surface.isOpen()) return {};
    const size_t row = static_cast<size_t>(my.width) * 4, rows = static_cast<size_t>(my.height);
    std::vector<uint8_t> upsideDown(row * rows), result(row * rows);
    glBindFramebuffer(GL_FRAMEBUFFER, my.surface.framebuffer());
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glReadPixels(0, 0, my.width, my.height, GL_RGBA, GL_UNSIGNED_BYTE, upsideDown.data());
    for (size_t y = 0; y < rows; ++y)
        std::copy_n(upsideDown.data() + (rows - 1 - y) * row, row, result.data() + y * row);
    // Files keep colours that aren't multiplied by alpha.
    for (size_t i = 0; i < result.size(); i += 4) {
        const unsigned a = result[i + 3];
        if (a == 0 || a == 255) continue;
        for (size_t k = i; k < i + 3; ++k)
            result[k] = static_cast<uint8_t>(std::min(255u, (result[k] * 255u + a / 2) / a));
    }
    return result;
}

bool Canvas::save(const std::string& path) {
    std::vector<uint8_t> all = pixels();
    if (all.empty()) {
        Log::warning("Nothing was drawn that could be saved as " + path);
        return false;
    }
    const int w = m_state->width, h = m_state->height;
    SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(all.data(), w, h, 32, w * 4, SDL_PIXELFORMAT_RGBA32);
    const bool saved = surface && IMG_SavePNG(surface, path.c_str()) == 0;
    if (!saved) Log::warning("The picture can't be saved: " + path + ": " + SDL_GetError());
    SDL_FreeSurface(surface);
    return saved;
}

// ---- The drawing context

static int presentContext = 0, lastContext = 0;

int Gpu::context() {
    return presentContext;
}
void Gpu::contextOpened() {
    presentContext = ++lastContext;
    // Software drawing reads all textures of a draw call for each pixel, so more calls with fewer of them are faster.
    const auto* name = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    const std::string_view renderer = name ? name : "";
    const bool software = renderer.find("llvmpipe") != std::string_view::npos ||
                          renderer.find("softpipe") != std::string_view::npos ||
                          renderer.find("SwiftShader") != std::string_view::npos;
    int stencil = 0;
    glGetIntegerv(GL_STENCIL_BITS, &stencil);
    Canvas::inst().m_state->windowHasMasks = stencil >= 8;
    Painter::inst().textureRoom = software ? 3 : maxTextures;
}

size_t& Gpu::bytes() {
    static size_t all = 0;
    return all;
}

void Gpu::contextClosing() {
    Arrivals::inst().stop();
    Canvas::State& canvas = *Canvas::inst().m_state;
    canvas.surface.release();
    for (RenderTexture* one : RenderTexture::all()) one->m_surface.release();
    canvas = {};
    Painter::inst().release();
    GlyphAtlas::contextClosing();
    presentContext = 0;
    bytes() = 0;
}

}  // namespace engine
