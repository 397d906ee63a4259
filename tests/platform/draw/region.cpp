#include "platform/draw/region.h"

#include <gtest/gtest.h>

TEST(Region, joinsMeetsAndSubtracts) {
    const Rect a = {0, 0, 10, 10}, b = {5, 5, 15, 15};
    Region both = Region(a) | b;
    EXPECT_EQ(both.bounds(), (Rect{0, 0, 15, 15}));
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
