/*
 * Checks in which order the driver for text output calls a renderer. `Log` implements the
 * callbacks and turns each into a few characters, so that a whole run becomes one string that a
 * test can compare. The driver passes the instance to `Begin` first, and the other callbacks rely
 * on it. Bands arrive either through `RenderBand` or through a region, and both write the same
 * name to the same log.
 */
#include "engine/layout/text_renderer.h"

#include "report.h"

#include <gtest/gtest.h>

namespace {

class Log : public CvxTextRenderer {
public:
    explicit Log(int rowsPerStep = 1) : step_(rowsPerStep) {}
    std::string log;

    void Begin(VX_INSTANCE& instance) override { instance_ = &instance; }
    // The driver visits the rows from 0 up to the count in steps. With three rows and a step of 2,
    // it visits rows 0 and 2.
    RowRange GetRowRange() override { return {0, instance_->rows.set->count(), step_}; }
    void BeginDocument() override { log += "<"; }
    void BeginRow(int row, bool outer) override { log += (outer ? "[" : "(") + std::to_string(row); }
    void EndRow(int, bool outer) override { log += outer ? "]" : ")"; }
    void RenderBand(VX_BAND& band, int, bool) override { log += nameOf(band); }
    void breakPage() override { log += " newpage"; }
    std::unique_ptr<CvxTextRegion> CreateRegion(VX_BAND& band) override {
        return std::make_unique<Region>(log, nameOf(band));
    }
    void EndDocument(std::u16string&) override { log += ">"; }

private:
    struct Region : CvxTextRegion {
        Region(std::string& toLog, std::string ofName) : log(toLog), name(std::move(ofName)) {}
        void RenderRow(int, bool, int) override { log += name; }
        // This refers to the string of the `Log` that made the region, so a region must not
        // outlive its `Log`.
        std::string& log;
        const std::string name;
    };
    std::string nameOf(const VX_BAND& band) const {
        // The kind of a band is the index into this array, so the names must stay in the order of
        // the kinds. "+" is a group header and "-" a group trailer.
        static constexpr const char* names[] = {"background", "header", "+", "row", "-", "sum", "footer", "foreground"};
        return std::string(" ") + names[int(kindOf(*instance_, band))];
    }
    const int step_;
    VX_INSTANCE* instance_ = nullptr;
};

TEST(TextRenderer, bandsAreRenderedFromTheHeaderToTheFooter) {
    LaidOutReport report;
    VX_INSTANCE& instance = report.instance();
    const int before = instance.evaluationRow();
    report.addText(instance.footer, {});
    report.addText(instance.summary, {});
    std::u16string output;
    Log empty;
    vxTextRenderDriverRun(empty, instance, output);
    // Without rows, the footer belongs to row -1, which is the count minus one, and the summary is
    // left out.
    EXPECT_EQ(empty.log, "<[0 header][-1 footer]>");

    report.add({"Ann", "Ann", "Bob"});
    instance.rowsPerDetail = 2;
    Log pairs(2);
    vxTextRenderDriverRun(pairs, instance, output);
    EXPECT_EQ(pairs.log, "<[0 header](0 row)(2 row)[2 sum footer]>");
    instance.rowsPerDetail = 1;

    VX_GROUP& group = report.addGroup("name", 10, 10);
    group.newPage = true;
    report.addText(group.header, {});
    report.addText(group.trailer, {});
    Log grouped;
    vxTextRenderDriverRun(grouped, instance, output);
    // The page break follows the trailer of Ann's group. None follows the last group.
    EXPECT_EQ(grouped.log, "<[0 header](0 + row)(1 row - newpage)(2 + row -)[2 sum footer]>");
    EXPECT_EQ(instance.evaluationRow(), before);

    report.add({"Bob", "Bob"});
    instance.rowsPerDetail = 2;
    Log groupedPairs(2);
    vxTextRenderDriverRun(groupedPairs, instance, output);
    // Each step covers two rows. Ann's group ends with row 1, the second row of the first step, so
    // its trailer already follows "0 row".
    EXPECT_EQ(groupedPairs.log, "<[0 header](0 + row - newpage)(2 + row)(4 row -)[4 sum footer]>");
}

}  // namespace

TEST(TextRenderer, innerGroupsCanBeginPages) {
    LaidOutReport report;
    report.add({"Ann 1", "Ann 2", "Bob 3"});
    report.addGroup("name", 0, 0);
    report.addGroup("x", 0, 0).newPage = true;
    Log log;
    std::u16string output;
    vxTextRenderDriverRun(log, report.instance(), output);
    // Each row begins a new group on both levels, and the wish of the inner group alone is enough
    // for a page break.
    EXPECT_EQ(log.log, "<[0 header](0 row newpage)(1 row newpage)(2 row)[2]>");
}
