/*
 * Turns ink strokes into bytes and back, checks that damaged bytes are refused, and erases, finds
 * and moves strokes. All the strokes are lines of two points from one helper, so the expected
 * coordinates follow directly from its arguments.
 */
#include "platform/ink/ink.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

InkStroke line(float fromX, float fromY, float toX, float toY) {
    return {{.color = 0x0000FF, .width = 50, .height = 50}, {{fromX, fromY, 0.5f}, {toX, toY, 1}}};
}

TEST(Ink, staysTheSameWhenWrittenAndRead) {
    Ink ink = {line(0, 0, 1000, 10), line(5, 5, 5, 5)};
    ink[1].pen = {
        .color = 1, .width = 10, .height = 30, .isRectangular = true, .ignoresPressure = true, .transparency = 9};
    const std::vector<std::byte> bytes = inkBytes(ink);
    const std::optional<Ink> read = readInk(bytes);
    ASSERT_TRUE(read);
    // Comparing a second writing with the first covers every value that is stored. The single
    // values below would also show a loss that happens in both writings.
    EXPECT_EQ(inkBytes(*read), bytes);
    EXPECT_EQ(read->at(1).pen.height, 30);
    EXPECT_EQ(read->at(0).points[1].x, 1000);
    EXPECT_TRUE(readInk(inkBytes({}))->empty());
}

TEST(Ink, damagedBytesAreRefused) {
    const std::vector<std::byte> bytes = inkBytes({line(0, 0, 1000, 10)});
    for (std::size_t size = 0; size < bytes.size(); ++size) EXPECT_FALSE(readInk(std::span(bytes).first(size))) << size;
    for (const std::size_t count : {10u, 28u}) {  // the position of the number of strokes, and of the number of points
        std::vector<std::byte> absurd = bytes;
        // Four bytes of 0xFF are the largest count in either byte order, far more than the
        // remaining bytes can hold.
        std::fill_n(absurd.begin() + static_cast<std::ptrdiff_t>(count), 4, std::byte{0xFF});
        EXPECT_FALSE(readInk(absurd)) << count;
    }
    Ink endless = {line(0, 0, std::numeric_limits<float>::infinity(), 0)};
    EXPECT_FALSE(readInk(inkBytes(endless)));
}

TEST(Ink, eraserRemovesStrokesOrPartsOfThem) {
    const Ink drawn = {line(0, 0, 1000, 0), line(0, 500, 1000, 500)};
    Ink ink = drawn;
    EXPECT_FALSE(eraseStrokes(ink, {500, 250}, 200));
    EXPECT_TRUE(eraseStrokes(ink, {500, 100}, 200));
    EXPECT_EQ(ink.size(), 1u);
    ink = drawn;
    EXPECT_TRUE(eraseParts(ink, {500, 0}, 200));
    ASSERT_EQ(ink.size(), 3u);
    // An eraser of 200 reaches 100 to each side of x 500, so the gap spans at least 401 to 599.
    EXPECT_LT(ink[0].points.back().x, 401);
    EXPECT_GT(ink[1].points.front().x, 599);
}

TEST(Ink, strokesCanBeFoundAndMoved) {
    Ink ink = {line(0, 0, 1000, 0), line(100, 500, 200, 500)};
    EXPECT_EQ(strokeAt(ink, {150, 500}, 10), std::vector<std::size_t>{1});
    EXPECT_TRUE(strokeAt(ink, {150, 250}, 10).empty());
    EXPECT_EQ(strokesWithin(ink, {0, 400, 500, 600}), std::vector<std::size_t>{1});
    moveStrokes(ink, {1}, 10, -20);
    EXPECT_EQ(ink[1].points[0].x, 110);
    EXPECT_EQ(ink[1].points[0].y, 480);
}

}  // namespace
