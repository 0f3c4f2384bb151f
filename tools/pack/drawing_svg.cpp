// Converts drawings to SVG: curves, shades and outlines.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "tools/pack/drawing.h"

namespace drawing {

namespace {

const char* const ink = "#3b2b52";
// Bend of an edge between thorns, as a share of its length. It places a control point, and the
// curve reaches half as far: an edge of 100 units bows by 9.5.
constexpr float thornBend = 0.19F;

struct Vector {
    float x = 0, y = 0;
    Vector operator+(Vector o) const { return {x + o.x, y + o.y}; }
    Vector operator-(Vector o) const { return {x - o.x, y - o.y}; }
    Vector operator*(float k) const { return {x * k, y * k}; }
    float length() const { return std::hypot(x, y); }
};

// A cubic Bezier curve between two points of an outline.
struct Curve {
    // In a list of curves, each one starts where the previous one ended. pathData relies on that.
    Vector from, first, second, to;
};

// Maps four quarter arcs of a unit circle to the oval; 0.5523 is the usual handle length for a
// quarter circle. The radii apply before the rotation: with radii 20 and 10 and 90 degrees, at(1,
// 0) lies 20 units below the centre.
std::vector<Curve> ovalCurves(const float (&o)[5]) {
    const float angle = o[4] * std::numbers::pi_v<float> / 180, k = 0.5523F;
    const auto at = [&](float x, float y) {
        x *= o[2], y *= o[3];
        return Vector{o[0] + x * std::cos(angle) - y * std::sin(angle),
                      o[1] + x * std::sin(angle) + y * std::cos(angle)};
    };
    return {{at(1, 0), at(1, k), at(k, 1), at(0, 1)},
            {at(0, 1), at(-k, 1), at(-1, k), at(-1, 0)},
            {at(-1, 0), at(-1, -k), at(-k, -1), at(0, -1)},
            {at(0, -1), at(k, -1), at(1, -k), at(1, 0)}};
}

// Connects the points by smooth curves, with kinks at corners. An edge between two thorns is curved, so that the tips
// look bent.
std::vector<Curve> pointCurves(const Outline& outline) {
    const std::vector<Point>& p = outline.points;
    // An open outline has no piece from the last point back to the first. It needs at least two
    // points, and a closed one at least one, because pathData reads the first curve.
    const size_t count = p.size(), pieces = outline.closed ? count : count - 1;
    const auto place = [&](size_t i) { return Vector{p[i % count].x, p[i % count].y}; };
    const auto smooth = [&](size_t i) {
        return p[i % count].kind == Point::Smooth && (outline.closed || (i > 0 && i < count - 1));
    };
    // Direction from the previous to the next point. Adding count keeps the unsigned index from
    // wrapping at i = 0, and the minimum avoids a division by zero if both neighbours coincide.
    const auto tangent = [&](size_t i) {
        const Vector way = place(i + 1) - place(i + count - 1);
        return way * (1 / std::max(0.001F, way.length()));
    };
    std::vector<Curve> curves;
    // Edges bend to alternate sides along a run of thorns; any other point starts the pattern
    // anew.
    bool toTip = true;
    for (size_t i = 0; i < pieces; ++i) {
        const Vector a = place(i), b = place(i + 1), way = b - a;
        if (p[i].kind != Point::Thorn) toTip = true;
        // The closing edge is left out here, so between two thorns it becomes a straight line
        // below.
        if (p[i].kind == Point::Thorn && p[(i + 1) % count].kind == Point::Thorn && i + 1 < count) {
            const Vector middle = (a + b) * 0.5F + Vector{way.y, -way.x} * (toTip ? thornBend : -thornBend);
            toTip = !toTip;
            curves.push_back({a, a + (middle - a) * (2 / 3.F), b + (middle - b) * (2 / 3.F), b});
            continue;
        }
        const float reach = way.length() * 0.36F;
        Curve one{a, a, b, b};
        if (smooth(i)) one.first = a + tangent(i) * reach;
        if (smooth(i + 1)) one.second = b - tangent(i + 1) * reach;
        // A corner's handle points towards the handle at the other end, so the smooth ends must be
        // set first. Between two corners, both handles fall on the straight line.
        if (!smooth(i)) one.first = a + (one.second - a) * 0.4F;
        if (!smooth(i + 1)) one.second = b + (one.first - b) * 0.4F;
        curves.push_back(one);
    }
    return curves;
}

// The back view mirrors the handles too, around x = 150: x = 100 becomes 200.
std::vector<Curve> curves(const Outline& outline, Side side) {
    std::vector<Curve> all = outline.isOval ? ovalCurves(outline.oval) : pointCurves(outline);
    if (side == Side::Back)
        for (Curve& one : all)
            for (Vector* end : {&one.from, &one.first, &one.second, &one.to}) end->x = width - end->x;
    return all;
}

// Samples 13 points on each curve, because the handles may lie outside the curve and would make
// the box too large.
Box boundsOf(const std::vector<Curve>& all) {
    Box box;
    for (const Curve& one : all)
        for (int i = 0; i <= 12; ++i) {
            const float t = static_cast<float>(i) / 12, u = 1 - t;
            const Vector at = one.from * (u * u * u) + one.first * (3 * u * u * t) + one.second * (3 * u * t * t) +
                              one.to * (t * t * t);
            box.add(at.x, at.y);
        }
    return box;
}

// Rounds to tenths. Four significant digits hold a tenth up to 999.9, and %g drops a trailing
// zero: 123.44 gives 123.4, and 12.04 gives 12.
std::string formatNumber(float value) {
    char buffer[24];
    std::snprintf(buffer, sizeof buffer, "%.4g", static_cast<double>(std::round(value * 10) / 10));
    return buffer;
}

std::string pathData(const std::vector<Curve>& all, bool closed) {
    std::string d = "M" + formatNumber(all[0].from.x) + " " + formatNumber(all[0].from.y);
    for (const Curve& one : all) {
        d += "C";
        for (const Vector at : {one.first, one.second, one.to})
            d += formatNumber(at.x) + " " + formatNumber(at.y) + " ";
    }
    return closed ? d + "Z" : d;
}

std::string stroke(const std::string& d, const std::string& colour, float line) {
    return "<path d=\"" + d + "\" fill=\"none\" stroke=\"" + colour + "\" stroke-width=\"" + formatNumber(line) +
           "\" stroke-linecap=\"round\" stroke-linejoin=\"round\"/>";
}

// Shades and outlines depend on the smaller side of the shape.
float smallerSide(const Box& box) {
    return std::min(box.right - box.left, box.bottom - box.top);
}
// A smaller side of 100 gives 10.5; from 160 on, the offset stays at 15.
float shadeOffset(const Box& box) {
    return std::clamp(3 + 0.075F * smallerSide(box), 3.F, 15.F);
}
// A given width wins, even 0, for which drawFill draws no outline. Otherwise, smaller sides of 20,
// 30 and 40 give 6, 7 and 8.
float outlineWidth(const Shape& shape, const Box& box) {
    if (shape.line >= 0) return shape.line;
    return smallerSide(box) < 24 ? 6 : smallerSide(box) < 40 ? 7 : 8;
}

// drawFill calls this twice, for the dark colours beneath and for the face colours in the lit
// area, so that the shade runs on across stripes and patches. The caller does the clipping.
std::string drawInnerShapes(const Shape& shape, Side side, bool inShade) {
    std::string all;
    for (const Shape& one : shape.inside) {
        if (!(side == Side::Front ? one.front : one.back)) continue;
        const std::string d = pathData(curves(one.outline, side), one.outline.closed);
        const std::string& colour = inShade ? one.tone.dark : one.tone.face;
        all +=
            one.kind == Shape::Line ? stroke(d, colour, one.line) : "<path d=\"" + d + "\" fill=\"" + colour + "\"/>";
    }
    return all;
}

// Paints the whole shape dark, then the lit colours clipped to a copy moved to the upper left,
// which leaves a shade at the lower right. The edge is mirrored before this, so the light comes
// from the same side in both views.
std::string drawFill(const Shape& shape, Side side, const std::string& id) {
    const std::vector<Curve> edge = curves(shape.outline, side);
    const Box box = boundsOf(edge);
    const std::string d = pathData(edge, true), element = "<path d=\"" + d + "\" ";
    const float shade = shadeOffset(box), line = outlineWidth(shape, box);
    const auto movedClip = [&](const char* name, float x, float y) {
        return "<clipPath id=\"" + id + name + "\">" + element + "transform=\"translate(" + formatNumber(x) + " " +
               formatNumber(y) + ")\"/></clipPath>";
    };
    std::string lit = element + "fill=\"" + shape.tone.face + "\"/>";
    std::string clips =
        "<clipPath id=\"" + id + "\">" + element + "/></clipPath>" + movedClip("l", -shade, -shade * 0.85F);
    // For the highlight the whole shape is light, and the face colour covers it except for a rim
    // at the upper left.
    if (!shape.tone.light.empty() && smallerSide(box) > 50) {
        clips += movedClip("r", 5, 6);
        lit = element + "fill=\"" + shape.tone.light + "\"/><g clip-path=\"url(#" + id + "r)\">" + lit + "</g>";
    }
    std::string all = clips + "<g clip-path=\"url(#" + id + ")\">" + element + "fill=\"" + shape.tone.dark + "\"/>" +
                      drawInnerShapes(shape, side, true) + "<g clip-path=\"url(#" + id + "l)\">" + lit +
                      drawInnerShapes(shape, side, false) + "</g></g>";
    // Drawn outside the clipped group, so that the outer half of the outline shows too.
    if (line > 0) all += stroke(d, ink, line);
    return all;
}

}  // namespace

void Box::add(float x, float y) {
    left = std::min(left, x);
    right = std::max(right, x);
    top = std::min(top, y);
    bottom = std::max(bottom, y);
}

// Half of each stroke lies outside the curve. A rod's ink is 10 units wider than the rod, 5 on
// each side. Inner shapes are clipped and don't count. If no shape is visible, the box stays
// empty.
Box bounds(const Part& part, Side side) {
    Box all;
    for (const Shape& shape : part.shapes) {
        if (!(side == Side::Front ? shape.front : shape.back)) continue;
        const Box one = boundsOf(curves(shape.outline, side));
        const float line = shape.kind == Shape::Spot  ? 0
                           : shape.kind == Shape::Rod ? shape.line + 10
                                                      : outlineWidth(shape, one);
        all.add(one.left - line / 2, one.top - line / 2);
        all.add(one.right + line / 2, one.bottom + line / 2);
    }
    return all;
}

std::string svg(const Part& part, Side side, const std::string& id) {
    std::string all;
    int count = 0;
    for (const Shape& shape : part.shapes) {
        if (!(side == Side::Front ? shape.front : shape.back)) continue;
        if (shape.kind == Shape::Fill) {
            // The number keeps the clip ids of a part's fills apart: prefix a gives a1, a1l and
            // a1r, then a2.
            all += drawFill(shape, side, id + std::to_string(++count));
            continue;
        }
        const std::string d = pathData(curves(shape.outline, side), shape.outline.closed || shape.outline.isOval);
        if (shape.kind == Shape::Spot)
            all += "<path d=\"" + d + "\" fill=\"" + shape.tone.face + "\"/>";
        else if (shape.kind == Shape::Line)
            all += stroke(d, shape.tone.face, shape.line);
        else
            all += stroke(d, ink, shape.line + 10) + stroke(d, shape.tone.face, shape.line);
    }
    return all;
}

std::string svg(const Figure& figure, Side side, const std::string& id) {
    std::string all;
    for (const Part* one : figure.visibleParts(side)) all += svg(*one, side, id + one->name);
    return all;
}

}  // namespace drawing
