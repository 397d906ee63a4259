// Which parts of a crowded picture nobody can see or click, since others lie in front of them.
#pragma once

#include "engine/graph/picture.h"

#include <map>

// A set of pixels of a picture, column by column.
class PixelColumns {
public:
    explicit PixelColumns(Size size);
    bool holds(int x, int top, int bottom) const;  // all of them; none that lies outside is here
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

    // Whether those that were asked about before lie over all of it. If not, it lies over the next ones.
    bool hides(const CgrPrimitive& part);

private:
    struct Column {
        int x, top, bottom;
    };
    struct Shape {  // counted from its corner
        std::vector<Column> touched, filled;
    };
    struct Extent {
        std::vector<Column> touched, filled;  // pixels that it may change, and that show nothing but it
        std::vector<Point> soft;              // pixels that it covers by half
        std::vector<Column> clicked;          // where a click finds it
        bool isKnown = false;
    };
    void measure(const CgrPrimitive& part);
    void measureArea(const CgrPrimitive& part);
    void measureSymbol(const CgrPrimitive& part);
    const Shape& shapeOf(GraphSymbol symbol, Size size);

    void addSoft(Point pixel);

    PixelColumns seen_, clicked_;
    const Size size_;
    std::vector<std::uint8_t> soft_;  // how often each pixel was covered by half
    Extent extent_;                   // of the part in question
    std::map<std::pair<GraphSymbol, std::pair<int, int>>, Shape> shapes_;
};
