#include "engine/layout/dependencies.h"

#include "report.h"

#include <gtest/gtest.h>

namespace {

std::string shown(const Repaint& repaint) {
    if (repaint.everything) return "everything";
    std::string text;
    for (const Rect& part : repaint.area.rects()) text += shown(part) + "; ";
    return text;
}

// Characters can extend a little beyond the sides of their rectangle, so one more pixel is painted on each side.
TEST(Dependencies, onlyObjectsThatShowTheChangeArePaintedAgain) {
    LaidOutReport report;
    report.add({"Ann 1", "Bob 2", "Cid 3", "Dan 4"});
    VX_INSTANCE& instance = report.instance();
    instance.header.height = 9;
    report.addColumnObject({10, 0, 30, 20}, 1).border = LaidOutReport::number(2);
    report.addColumnObject({50, 0, 80, 20}, 2);
    VX_GOB_TEXT& marked = report.addText(instance.detail, {100, 0, 120, 20});
    marked.color = report.whole("0\tif(x > 2, 255, 0)");
    VX_GOB_TEXT& title = report.addText(instance.header, {0, 0, 50, 9});
    title.text = report.compile("name");
    report.show(200, 70);  // two and a half rows are visible

    EXPECT_EQ(shown(vxRepaintDependents(instance, 1, 1)), "-1 0 51 9; 8 29 32 51; ");
    EXPECT_EQ(shown(vxRepaintDependents(instance, 2, 0)), "49 10 81 30; 99 10 121 30; ");
    EXPECT_EQ(shown(vxRepaintDependents(instance, 2, 3)), "49 70 81 90; 99 70 121 90; ");
    EXPECT_EQ(shown(vxRepaintDependents(instance, 3, 0)), "");
    EXPECT_EQ(shown(vxRepaintDependents(instance, Change::rowsShown)), "-1 0 51 9; ");
    EXPECT_EQ(shown(vxRepaintDependents(instance, Change::time)), "");

    marked.color = report.whole("0\tif(x[1] > 2, 255, 0)");
    vxRegisterObjectDeps(instance, marked);
    EXPECT_EQ(shown(vxRepaintDependents(instance, 2, 0)), "everything");
    marked.color = report.whole("0\tif(currentrow() = getrow(), 255, 0)");
    vxRegisterObjectDeps(instance, marked);
    EXPECT_EQ(shown(vxRepaintDependents(instance, 2, 0)), "49 10 81 30; ");
    EXPECT_EQ(shown(vxRepaintDependents(instance, Change::currentRow)), "99 10 121 90; ");
    vxUnregisterObjectDeps(instance, marked);
    EXPECT_EQ(shown(vxRepaintDependents(instance, Change::currentRow)), "");
    instance.redrawOff = true;
    EXPECT_EQ(shown(vxRepaintDependents(instance, 2, 0)), "");
}

// If a row gets another value in the column that determines its group, rows can move, so everything is painted again.
// After other changes, no row moves, and only the objects that show the changed value are painted.
TEST(Dependencies, everythingIsPaintedIfAGroupValueChanges) {
    LaidOutReport report;
    report.add({"Ann 1", "Ann 1", "Bob 3"});
    VX_INSTANCE& instance = report.instance();
    report.addColumnObject({0, 0, 60, 20});
    report.addGroup("x + 1", 10, 0);
    report.show(200, 200);
    report.geometry().painted();
    const std::string thirdRow = "-1 61 61 81; ";
    EXPECT_EQ(shown(vxRepaintDependents(instance, 1, 2)), thirdRow);
    report.rows().edit(2, 2, 7.0);
    EXPECT_EQ(shown(vxRepaintDependents(instance, 2, 1)), "everything");
    EXPECT_EQ(shown(vxRepaintDependents(instance, 1, 2)), thirdRow);
    EXPECT_TRUE(report.geometry().haveMoved());
    report.geometry().painted();
    EXPECT_EQ(shown(vxRepaintDependents(instance, 1, 2)), "-1 71 61 91; ");
    EXPECT_FALSE(report.geometry().haveMoved());
}

TEST(Dependencies, fieldsThatUseEachOtherCauseNoEndlessLoop) {
    LaidOutReport report;
    report.add({"Ann 1"});
    VX_INSTANCE& instance = report.instance();
    VX_GOB_COMPUTE& first = report.addField(u"first", "x");
    VX_GOB_COMPUTE& second = report.addField(u"second", "first + 1");
    first.expression = report.compile("second + x");
    for (VX_GOB* field : {&first, &second}) field->band = &instance.detail;
    report.show(100, 100);
    EXPECT_NE(shown(vxRepaintDependents(instance, 2, 0)), "everything");
}

}  // namespace
