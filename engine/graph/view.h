// The view of a 3D chart: scaled, rotated and in perspective.
#pragma once

#include "engine/graph/graph.h"

#include <array>

class CgrViewTransform {
public:
    struct Place {
        Size region;  // what the title and the legend leave free
        Point center;
        int depth = 1;
    };
    CgrViewTransform() = default;
    CgrViewTransform(const CgrGraph& graph, const Place& place);

    Point3 project(const Point3& point) const;  // onto the flat picture; z grows with the distance from the viewer
    double scale() const { return scale_; }

private:
    using Matrix = std::array<std::array<double, 4>, 4>;
    static Matrix product(const Matrix& a, const Matrix& b);

    Matrix model_{};
    Point center_;
    double depth_ = 1, perspective_ = 1, scale_ = 0.8;
};
