#pragma once

#include <cmath>
#include <cstdint>

namespace engine {

struct Vec2 {
    float x = 0, y = 0;
    friend Vec2 operator+(Vec2 a, Vec2 b) { return {a.x + b.x, a.y + b.y}; }
    friend Vec2 operator-(Vec2 a, Vec2 b) { return {a.x - b.x, a.y - b.y}; }
    friend Vec2 operator*(Vec2 a, float k) { return {a.x * k, a.y * k}; }
    friend bool operator==(Vec2 a, Vec2 b) { return a.x == b.x && a.y == b.y; }
    float length() const { return std::hypot(x, y); }
};

struct Vec3 {
    float x = 0, y = 0, z = 0;
    friend Vec3 operator+(Vec3 a, Vec3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend Vec3 operator-(Vec3 a, Vec3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend Vec3 operator*(Vec3 a, float k) { return {a.x * k, a.y * k, a.z * k}; }
    friend bool operator==(Vec3 a, Vec3 b) { return a.x == b.x && a.y == b.y && a.z == b.z; }
    float length() const { return std::sqrt(x * x + y * y + z * z); }
};

struct Rect {
    float x = 0, y = 0, width = 0, height = 0;
    bool contains(Vec2 p) const { return p.x >= x && p.y >= y && p.x < x + width && p.y < y + height; }
    friend bool operator==(const Rect& a, const Rect& b) {
        return a.x == b.x && a.y == b.y && a.width == b.width && a.height == b.height;
    }
};

// Components from 0 to 1. r, g and b aren't multiplied by alpha.
struct Color {
    float r = 1, g = 1, b = 1, a = 1;
    static Color rgb(uint32_t hex, float alpha = 1) {
        return {((hex >> 16) & 255) / 255.f, ((hex >> 8) & 255) / 255.f, (hex & 255) / 255.f, alpha};
    }
    friend Color operator*(Color c, Color d) { return {c.r * d.r, c.g * d.g, c.b * d.b, c.a * d.a}; }
    friend bool operator==(Color c, Color d) { return c.r == d.r && c.g == d.g && c.b == d.b && c.a == d.a; }
};

// A 2D transform: x' = a x + c y + tx, y' = b x + d y + ty
struct Affine {
    float a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;

    static Affine translation(float x, float y) { return {1, 0, 0, 1, x, y}; }
    static Affine scaling(float x, float y) { return {x, 0, 0, y, 0, 0}; }
    static Affine rotation(float degrees) {
        float angle = degrees * 0.017453292f, s = std::sin(angle), k = std::cos(angle);
        return {k, s, -s, k, 0, 0};
    }
    Vec2 operator*(Vec2 p) const { return {a * p.x + c * p.y + tx, b * p.x + d * p.y + ty}; }
    // Applies the right operand first.
    friend Affine operator*(const Affine& m, const Affine& n) {
        return {m.a * n.a + m.c * n.b, m.b * n.a + m.d * n.b,          m.a * n.c + m.c * n.d,
                m.b * n.c + m.d * n.d, m.a * n.tx + m.c * n.ty + m.tx, m.b * n.tx + m.d * n.ty + m.ty};
    }
    // Returns the zero transform if there is no inverse.
    Affine inverse() const {
        float det = a * d - b * c;
        if (det == 0) return {0, 0, 0, 0, 0, 0};
        float k = 1 / det;
        return {d * k, -b * k, -c * k, a * k, (c * ty - d * tx) * k, (b * tx - a * ty) * k};
    }
};

// Column-major 4 x 4 matrix of an affine transform. A product applies its right operand first.
struct Matrix {
    float m[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

    // The transform of a node: scales, then rotates about z, x and y (in degrees), then translates.
    static Matrix composeTransform(Vec3 position, Vec3 euler, Vec3 scale);
    Vec3 operator*(Vec3 p) const {
        return {m[0] * p.x + m[4] * p.y + m[8] * p.z + m[12], m[1] * p.x + m[5] * p.y + m[9] * p.z + m[13],
                m[2] * p.x + m[6] * p.y + m[10] * p.z + m[14]};
    }
    Vec3 transformDirection(Vec3 direction) const {
        return {m[0] * direction.x + m[4] * direction.y + m[8] * direction.z,
                m[1] * direction.x + m[5] * direction.y + m[9] * direction.z,
                m[2] * direction.x + m[6] * direction.y + m[10] * direction.z};
    }
    friend Matrix operator*(const Matrix& a, const Matrix& b);
    Matrix inverse() const;
};

}  // namespace engine
