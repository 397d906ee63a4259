// Finds parts of a crowded picture that can neither be seen nor clicked, because other parts cover them.
#pragma once

#include "engine/graph/picture.h"

#include <map>

// A set of pixels of a picture, column by column.
class PixelColumns {
public:
    explicit PixelColumns(Size size);
    // Whether all these pixels are in the set; pixels outside the picture never are.
    bool holds(int x, int top, int bottom) const;
    void add(int x, int top, int bottom);

private:
    template <class Use>
    static bool forEachWord(int top, int bottom, Use use);

    Size size_;
    std::size_t wordsOfColumn_;
    std::vector<std::uint64_t> words_;
};

class CgrCoveredPixels {
public:
    explicit CgrCoveredPixels(Size size)
        : seen_(size), clicked_(size), size_(size), soft_(static_cast<std::size_t>(size.width) * size.height) {}

    // Returns whether parts that were passed earlier are known to cover this part completely. If not, this part can
    // cover those that are passed later. So begin with the parts in front.
    bool hides(const CgrPrimitive& part);

private:
    struct Column {
        int x, top, bottom;
    };
    struct Shape {  // a symbol; positions count from the corner of its box
        std::vector<Column> touched, filled;
    };
    struct Extent {
        std::vector<Column> touched, filled;  // pixels that the part can change, and pixels that it covers completely
        std::vector<Point> soft;              // partly covered pixels at the ends of a line
        std::vector<Column> clicked;          // where a click finds the part
        bool isKnown = false;
    };
    void measure(const CgrPrimitive& part);
    void measureArea(const CgrPrimitive& part);
    void measureSymbol(const CgrPrimitive& part);
    const Shape& shapeOf(GraphSymbol symbol, Size size);

    void addSoft(Point pixel);

    PixelColumns seen_, clicked_;
    const Size size_;
    std::vector<std::uint8_t> soft_;  // how often each pixel was in Extent::soft, up to 8
    Extent extent_;                   // measured for the part of the picture that was passed to hides()
    std::map<std::pair<GraphSymbol, std::pair<int, int>>, Shape> shapes_;
};
