#include "engine/graph/view.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double radiansPerDegree = 0.01745328888888889, usualScale = 0.8;

// Returns 1 if a box fits into `size` after it was rotated. Otherwise returns a scale for the box: 1.3 times the one at
// which it would just fit. So the box can become up to 30% too large.
double fit(double size, double depth, double angle) {
    constexpr double spare = 1.3;
    const double extent = std::abs(std::cos(angle)) * size + std::abs(std::sin(angle)) * depth;
    return extent <= size ? 1 : size / extent * spare;
}

}  // namespace

CgrViewTransform::Matrix CgrViewTransform::product(const Matrix& a, const Matrix& b) {
    Matrix result{};
    for (std::size_t row = 0; row < 4; ++row)
        for (std::size_t column = 0; column < 4; ++column)
            for (std::size_t i = 0; i < 4; ++i) result[row][column] += a[row][i] * b[i][column];
    return result;
}

// Moves the centre of the plot to the origin, and lets y grow upwards. Then scales and rotates the plot.
CgrViewTransform::CgrViewTransform(const CgrGraph& graph, const Place& place)
    : center_(place.center), depth_(std::max(1, place.depth)) {
    const double elevation = -graph.elevation * radiansPerDegree, rotation = graph.rotation * radiansPerDegree;
    if (graph.base != GraphBase::pie)
        scale_ = std::min({usualScale, fit(place.region.height, 2 * depth_, elevation),
                           fit(place.region.width, 2 * depth_, rotation)});
    perspective_ = graph.perspective ? graph.perspective * 0.04 : 1;

    const double up = std::cos(elevation), back = std::sin(elevation);
    const double across = std::cos(rotation), aside = std::sin(rotation);
    const double x = center_.x, y = center_.y, z = std::floor(depth_ / 2), s = scale_;
    const Matrix toCenter = {{{1, 0, 0, 0}, {0, -1, 0, 0}, {0, 0, 1, 0}, {-x, y, -z, 1}}};
    const Matrix scaled = {{{s, 0, 0, 0}, {0, s, 0, 0}, {0, 0, s, 0}, {0, 0, 0, 1}}};
    const Matrix tilted = {{{1, 0, 0, 0}, {0, up, back, 0}, {0, -back, up, 0}, {0, 0, 0, 1}}};
    const Matrix turned = {{{across, 0, aside, 0}, {0, 1, 0, 0}, {-aside, 0, across, 0}, {0, 0, 0, 1}}};
    model_ = product(product(product(toCenter, scaled), tilted), turned);
}

Point3 CgrViewTransform::project(const Point3& point) const {
    const double from[] = {double(point.x), double(point.y), double(point.z), 1};
    double to[3] = {};
    for (std::size_t i = 0; i < 4; ++i)
        for (std::size_t axis = 0; axis < 3; ++axis) to[axis] += from[i] * model_[i][axis];
    const double near = 1 / std::max(1.0, 1 + perspective_ * (to[2] + depth_ / 2) / depth_);
    const auto pixel = [](double place) { return static_cast<int>(std::floor(place + 0.5)); };
    return {pixel(center_.x + to[0] * near), pixel(center_.y - to[1] * near), pixel(to[2])};
}
