/*
 * Checks the set operations on regions made of rectangles, first with results worked out by hand
 * and then against a simple model. The random test applies each operation to a region and to a
 * bitset side by side and compares them after every step, so an error shows up at the step that
 * makes it. Rectangles leave out their right and bottom edges throughout.
 */
#include "platform/draw/region.h"

#include <gtest/gtest.h>

#include <bitset>
#include <random>

TEST(Region, unitesIntersectsAndSubtracts) {
    const Rect a = {0, 0, 10, 10}, b = {5, 5, 15, 15};
    Region both = Region(a) | b;
    EXPECT_EQ(both.bounds(), (Rect{0, 0, 15, 15}));
    // These are 0 to 10 across for y from 0 to 5, 0 to 15 for y from 5 to 10, and 5 to 15 below
    // that.
    EXPECT_EQ(both.rects().size(), 3u);
    EXPECT_TRUE(both.contains(Point{12, 12}));
    EXPECT_FALSE(both.contains(Point{12, 2}));
    EXPECT_FALSE(both.meets({11, 0, 15, 5}));
    EXPECT_TRUE(both.meets({9, 0, 15, 5}));
    EXPECT_TRUE(both.contains(Rect{4, 4, 10, 10}));
    EXPECT_FALSE(both.contains(Rect{4, 4, 11, 10}));

    EXPECT_EQ(Region(a) & b, Region({5, 5, 10, 10}));
    EXPECT_EQ((both - b) | b, both);
    EXPECT_EQ(both - a - b, Region());
    EXPECT_EQ(both.movedBy({3, 4}).movedBy({-3, -4}), both);
    EXPECT_EQ(Region() | both, both);
    EXPECT_EQ(both & Region(), Region());
    EXPECT_TRUE(Region({5, 5, 5, 9}).empty());
}

// Random rectangles are added to a region and removed from it. The same is done in a grid that has one bit for each
// square.
TEST(Region, coversTheSameSquaresAsAGrid) {
    constexpr int side = 12;
    using Board = std::bitset<side * side>;
    std::mt19937 random(1);
    // Edges lie between 0 and 12 in any order, so empty and reversed rectangles occur too.
    const auto place = [&] { return static_cast<int>(random() % (side + 1)); };
    Region region;
    Board board;
    for (int step = 0; step < 2000; ++step) {
        const Rect area = {place(), place(), place(), place()};
        Board covered;
        for (int i = 0; i < side * side; ++i) covered[i] = area.contains(Point{i % side, i / side});
        switch (random() % 4) {
            case 0:
                region -= area, board &= ~covered;
                break;
            case 1:
                // The top three rows are added to the area, so they survive this intersection. In
                // the grid, 144 set bits shifted right by 12 * 9 = 108 leave the lowest 36, which
                // are rows 0 to 2.
                region = region & (Region(area) | Rect{0, 0, side, 3}),
                board &= covered | Board().set() >> side * (side - 3);
                break;
            default:
                region |= area, board |= covered;
        }
        Board found;
        for (const Rect& part : region.rects())
            for (int y = part.top; y < part.bottom; ++y)
                // A square that is covered twice would be switched off again.
                for (int x = part.left; x < part.right; ++x) found.flip(y * side + x);
        ASSERT_EQ(found, board) << "step " << step;
        ASSERT_EQ(region.meets(area), (board & covered).any());
        // An empty area counts as not contained, so at least one square must be covered.
        ASSERT_EQ(region.contains(area), covered.any() && (covered & ~board).none());
    }
}
