/*
 * Builds, multiplies and inverts affine matrices that are stored column by column. Elements 0 to
 * 2, 4 to 6 and 8 to 10 hold the images of the x, y and z axes, and 12 to 14 hold the translation.
 * The last row is filled in as constants instead of being computed, so a matrix with a perspective
 * part doesn't fit here.
 */
#include "engine/base/math.h"

namespace engine {

Matrix Matrix::composeTransform(Vec3 position, Vec3 euler, Vec3 scale) {
    const float k = 0.017453292f;
    const float sx = std::sin(euler.x * k), cx = std::cos(euler.x * k);
    const float sy = std::sin(euler.y * k), cy = std::cos(euler.y * k);
    const float sz = std::sin(euler.z * k), cz = std::cos(euler.z * k);
    // Each axis is rotated, then multiplied by its own scale. With euler.y = 90 and a scale of 1,
    // the x axis becomes (0, 0, -1).
    return {{(cy * cz + sy * sx * sz) * scale.x, cx * sz * scale.x, (-sy * cz + cy * sx * sz) * scale.x, 0,
             (-cy * sz + sy * sx * cz) * scale.y, cx * cz * scale.y, (sy * sz + cy * sx * cz) * scale.y, 0,
             sy * cx * scale.z, -sx * scale.z, cy * cx * scale.z, 0, position.x, position.y, position.z, 1}};
}

// Both matrices are affine, so the last row of the result is always 0 0 0 1.
Matrix operator*(const Matrix& a, const Matrix& b) {
    const float* l = a.m;
    const float* r = b.m;
    const auto linear = [l](const float* c, int row) { return l[row] * c[0] + l[4 + row] * c[1] + l[8 + row] * c[2]; };
    return {{linear(r, 0), linear(r, 1), linear(r, 2), 0,              //
             linear(r + 4, 0), linear(r + 4, 1), linear(r + 4, 2), 0,  //
             linear(r + 8, 0), linear(r + 8, 1), linear(r + 8, 2), 0,  //
             linear(r + 12, 0) + l[12], linear(r + 12, 1) + l[13], linear(r + 12, 2) + l[14], 1}};
}

// If there is no inverse, for example after a scale of 0, returns a matrix that maps every point to the origin.
Matrix Matrix::inverse() const {
    const float a = m[0], b = m[4], c = m[8], d = m[1], e = m[5], f = m[9], g = m[2], h = m[6], i = m[10];
    const float det = a * (e * i - f * h) - b * (d * i - f * g) + c * (d * h - e * g);
    if (det == 0) return {{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1}};
    const float k = 1 / det;
    Matrix r{{(e * i - f * h) * k, (f * g - d * i) * k, (d * h - e * g) * k, 0, (c * h - b * i) * k,
              (a * i - c * g) * k, (b * g - a * h) * k, 0, (b * f - c * e) * k, (c * d - a * f) * k,
              (a * e - b * d) * k, 0, 0, 0, 0, 1}};
    // Undoing p' = L p + t needs the inverse of L applied to -t. A scale of 2 with a translation
    // of 10 becomes 0.5 and -5.
    const Vec3 t = r.transformDirection({m[12], m[13], m[14]});
    r.m[12] = -t.x;
    r.m[13] = -t.y;
    r.m[14] = -t.z;
    return r;
}

}  // namespace engine
