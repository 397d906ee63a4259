// What painting, scrolling and printing ask: which bands a view shows, where, and for which rows.
#include "engine/layout/objects.h"
#include "engine/layout/paper.h"
#include "engine/layout/viewport.h"
#include "report.h"

#include <gtest/gtest.h>

namespace {

// "header 0 at 0 0 within 0 -1 200 20", one line for each band
std::string inView(VX_INSTANCE& instance, Pane pane = Pane::left) {
    static constexpr const char* kinds[] = {"background", "header",  "group header", "row",
                                            "trailer",    "summary", "footer",       "foreground"};
    std::string text;
    for (const BandInView& band : vxBandsInView(instance, pane)) {
        text += std::string(kinds[int(band.kind)]) + " " + std::to_string(band.row) + " at " +
                std::to_string(band.corner.x) + " " + std::to_string(band.corner.y) + " within " + shown(band.clip) +
                (band.beginsPage ? " on a new page\n" : "\n");
    }
    return text;
}

// Two groups of two rows, and one of a single row, with everything around them.
class InView : public testing::Test {
protected:
    InView() {
        report.add({"Ann", "Ann", "Bob", "Bob", "Cid"});
        instance.header.height = 20;
        instance.footer.height = 10;
        instance.summary.height = 15;
        report.addText(instance.summary, {0, 0, 50, 15});
        report.addGroup("name", 10, 5);
    }

    LaidOutReport report{20};
    VX_INSTANCE& instance = report.instance();
};

TEST_F(InView, onTheScreen) {
    report.show(200, 96);  // 65 for rows: a group each page
    EXPECT_EQ(inView(instance),
              "header 0 at 0 0 within 0 -1 200 20\n"
              "group header 0 at 0 21 within 0 20 200 31 on a new page\n"
              "row 0 at 0 31 within 0 30 200 51\n"
              "row 1 at 0 51 within 0 50 200 71\n"
              "trailer 1 at 0 71 within 0 70 200 76\n"
              "footer 1 at 0 86 within 0 85 200 96\n");
    targetOf(instance).scroll.y = geometryOf(instance).greatestScroll();
    EXPECT_EQ(inView(instance),
              "header 4 at 0 0 within 0 -1 200 20\n"
              "group header 4 at 0 21 within 0 20 200 31 on a new page\n"
              "row 4 at 0 31 within 0 30 200 51\n"
              "trailer 4 at 0 51 within 0 50 200 56\n"
              "summary 4 at 0 56 within 0 55 200 71\n"
              "footer 4 at 0 86 within 0 85 200 96\n");
}

TEST_F(InView, inTwoPanes) {
    report.show(200, 61);
    ScrollPosition& scroll = targetOf(instance).scroll;
    scroll.left = 10;
    vxSetHSplitPosition(instance, 100);
    EXPECT_EQ(splitBar(targetOf(instance)), (Rect{99, 0, 104, 61}));
    EXPECT_EQ(inView(instance),
              "header 0 at -10 0 within 0 -1 99 20\n"
              "group header 0 at -10 21 within 0 20 99 31 on a new page\n"
              "row 0 at -10 31 within 0 30 99 51\n"
              "footer 0 at -10 51 within 0 50 99 61\n");
    EXPECT_EQ(inView(instance, Pane::right),  // it goes on where the left one ends
              "header 0 at -10 0 within 103 -1 200 20\n"
              "group header 0 at -10 21 within 103 20 200 31 on a new page\n"
              "row 0 at -10 31 within 103 30 200 51\n"
              "footer 0 at -10 51 within 103 50 200 61\n");
    for (const int removed : {1, 0, -5, 200, 300}) {
        vxSetHSplitPosition(instance, 100);
        vxSetHSplitPosition(instance, removed);
        EXPECT_TRUE(scroll.split == 0 && scroll.right == 0) << removed;
    }
}

TEST_F(InView, onPaper) {
    const PrintLayout job(instance, {.size = {300, 71}, .printer = true, .sheet = {300, 71}});  // 40 for rows
    EXPECT_EQ(sheetsOf(instance).count, 6);
    ASSERT_TRUE(vxGoToSheet(instance, {.sheet = 1}));
    EXPECT_EQ(inView(instance),  // the group begins again on its second page
              "header 1 at 0 0 within 0 -1 300 20\n"
              "group header 1 at 0 21 within 0 20 300 31 on a new page\n"
              "row 1 at 0 31 within 0 30 300 51\n"
              "trailer 1 at 0 51 within 0 50 300 56\n"
              "footer 1 at 0 61 within 0 60 300 71\n");
    ASSERT_TRUE(vxGoToSheet(instance, {.sheet = 5}));
    EXPECT_EQ(inView(instance),  // there was no room for all of it below the last row
              "header 4 at 0 0 within 0 -1 300 20\n"
              "summary 4 at 0 21 within 0 20 300 36\n"
              "footer 4 at 0 61 within 0 60 300 71\n");
    EXPECT_FALSE(vxGoToSheet(instance, {.sheet = 6}));
}

TEST_F(InView, newspaperColumns) {
    instance.print.columns = 4;
    instance.print.columnsWidth = 90;
    const PrintLayout job(instance, {.size = {300, 71}, .printer = true, .sheet = {300, 71}});
    EXPECT_EQ(sheetsOf(instance).count, 2);
    ASSERT_TRUE(vxGoToSheet(instance, {.sheet = 0, .column = 3}));
    EXPECT_EQ(inView(instance),
              "header 3 at 270 0 within 270 -1 300 20\n"
              "group header 3 at 270 21 within 270 20 300 31 on a new page\n"
              "row 3 at 270 31 within 270 30 300 51\n"
              "trailer 3 at 270 51 within 270 50 300 56\n"
              "footer 3 at 270 61 within 270 60 300 71\n");
    EXPECT_TRUE(vxGoToSheet(instance, {.sheet = 1, .column = 1}));
    EXPECT_FALSE(vxGoToSheet(instance, {.sheet = 1, .column = 2}));  // there are six pages
}

TEST(ScrollRange, endsWithAFullWindowThatBeginsWithARow) {
    const struct {
        int rowHeight, clientHeight, greatest;
    } cases[] = {
        {20, 91, 1920},  // four whole rows are seen
        {20, 3000, 0},
        {20, 0, 0},
        {300, 201, 99 * 300},  // from row to row
    };
    for (const auto& [rowHeight, clientHeight, greatest] : cases) {
        LaidOutReport report(rowHeight, 100);
        report.show(200, clientHeight);
        EXPECT_EQ(report.geometry().greatestScroll(), greatest) << rowHeight << " " << clientHeight;
    }
}

TEST(GridColumns, fromLeftToRight) {
    LaidOutReport report;
    report.addColumnObject({100, 0, 150, 20}).name = u"second";
    report.addColumnObject({0, 0, 90, 20}).name = u"first";
    report.addColumnObject({50, 0, 90, 20}).visible = LaidOutReport::number(0);
    report.addText(report.instance().detail, {20, 0, 30, 20});
    std::string text;
    for (const GridColumn& column : gridColumns(report.instance()))
        text +=
            toUtf8(column.object->name) + " " + std::to_string(column.left) + " " + std::to_string(column.right) + "; ";
    EXPECT_EQ(text, "first 0 90; second 100 150; ");
}

}  // namespace
