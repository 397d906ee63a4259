// Scrolls through random reports from one end to the other: by lines, by pages, with the wheel, and with the page keys.
// No part of a report may be skipped.
#include "engine/edit/edit.h"
#include "engine/layout/viewport.h"
#include "engine/model/life.h"
#include "engine/window/state.h"
#include "engine/window/window.h"
#include "orvex/control.h"
#include "orvex/report.h"
#include "orvex/testing.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <random>
#include <sstream>

namespace {

// The same seed gives the same report again, because every choice comes from random_ in a fixed
// order. An extra call of any() therefore changes all the choices after it.
class AnyReport {
public:
    explicit AnyReport(unsigned seed) : random_(seed) {}

    // The list must not be empty, since its size is the divisor. Repeating a number makes it
    // likelier: {1, 1, 20, 150} gives 1 about half of the time.
    int any(std::initializer_list<int> numbers) { return numbers.begin()[random_() % numbers.size()]; }

    // Returns the definition of a report with rows of different heights, sometimes with groups and a summary.
    std::string high() {
        // Chosen once, so that the detail band and the column t below either both have the setting
        // or both lack it.
        const char* const height = any({0, 1}) ? " height.autosize=yes" : "";
        std::ostringstream text;
        text << "release 10; orvex(units=1) header(height=" << any({0, 20, 40}) << ") footer(height=" << any({0, 20})
             << ") summary(height=" << any({0, 60, 200}) << ") detail(height=" << any({16, 33, 100}) << height
             << R"() table(column=(type=number name=a dbname="a") column=(type=char(999) name=t dbname="t")) )";
        if (any({0, 1}))
            text << "group(level=1 header.height=" << any({0, 35}) << " trailer.height=" << any({0, 20})
                 << R"( by=("a")) )";
        text << "data(0, \"\"";
        // The first row, 0 and an empty text, is there even if this adds none. Dividing by 4 puts
        // equal values next to each other for the group by a: five more rows get 1, 1, 0, 0, 0.
        for (int row = any({0, 1, 5, 30}); row > 0; --row)
            text << ", " << row / 4 << ", \"" << words(any({1, 1, 20, 150})) << '"';
        text << R"() column(band=detail id=2 x="0" y="0" width="150" height="16" tabsequence=)" << any({0, 10})
             << height << R"() text(band=summary text="All" x="0" y="0" width="50" height="16"))";
        return text.str();
    }

    // Returns the definition of a grid or a list. Its columns may be wider than the window.
    std::string wide() {
        std::ostringstream table, columns;
        // Columns stand side by side with a gap of 5. Widths 10 and 60 put the first three at x =
        // 2, 17 and 82.
        for (int id = 1, x = 2, last = any({1, 4, 12}); id <= last; ++id) {
            const int width = any({10, 60, 150, 900});
            table << "column=(type=number name=c" << id << R"( dbname="c") )";
            columns << "column(band=detail id=" << id << " x=\"" << x << "\" y=\"0\" width=\"" << width
                    << "\" height=\"16\") ";
            x += width + 5;
        }
        return "release 10; orvex(units=1 processing=" + std::to_string(any({0, 1})) + ") detail(height=20) table(" +
               table.str() + ") " + columns.str();
    }

private:
    static std::string words(int count) {
        std::string text;
        while (count-- > 0) text += "word ";
        return text;
    }
    std::mt19937 random_;
};

constexpr ScrollTo ways[] = {ScrollTo::lineForth, ScrollTo::lineBack, ScrollTo::pageForth, ScrollTo::pageBack};
bool isForth(ScrollTo way) { return way == ScrollTo::lineForth || way == ScrollTo::pageForth; }

// Scrolls from one end to the other with the function `step`. Returns -1 if every position was visible. Otherwise,
// returns the first one that was skipped, or -2 if the end was never reached.
int firstMissed(const std::function<int()>& position, const std::function<void()>& step, int shown, int end) {
    // Stops a step that keeps moving without ever settling, such as one that swings between two
    // positions.
    constexpr int most = 10'000;
    int before = position();
    for (int steps = 0; steps < most; ++steps) {
        step();
        const int now = position();
        // A step that changes nothing marks the end of the way. If that is not the expected end,
        // the position where it got stuck is returned: stopping at 300 instead of 340 gives 300.
        if (now == before) return now == end ? -1 : now;
        // A move by exactly `shown` is allowed, as the two views then touch. With 100 shown, going
        // from 50 to 170 leaves 150 to 169 unseen and returns 150, and so does going from 170 to
        // 50.
        if (std::abs(now - before) > shown) return std::min(before, now) + shown;
        before = now;
    }
    return -2;
}

constexpr unsigned stories = 120;

// Each seed opens its own report with show() and frees it with close(), so one test goes through
// many reports. References taken from instance() belong to the current report and must not be used
// after close().
class Reports : public testing::Test {
protected:
    void show(const std::string& definition, Size size) {
        orvexStandAlone();
        char16_t error[256] = {};
        report_ = vxCompile(fromUtf8(definition).c_str(), error, nullptr, nullptr);
        ASSERT_NE(report_, 0u) << toUtf8(error) << definition;
        constexpr unsigned popupWithBars = 0x90300000;
        vxCreateWindow(nullptr, nullptr, popupWithBars | styleSplits, 0, 0, size.width, size.height, 0, 1, nullptr,
                       report_);
        orvexWait(0);
        // The tests read scroll limits and row geometry right after show(), so the view has to be
        // current by then.
        bringViewUpToDate(instance());
    }
    VX_INSTANCE& instance() const { return *findInstance(report_); }
    void close() { vxFree(report_); }

private:
    VX_HANDLE report_ = 0;
};

TEST_F(Reports, skipNoPartWhenTheyScrollUpOrDown) {
    for (unsigned seed = 1; seed <= stories; ++seed) {
        AnyReport any(seed);
        const std::string definition = any.high();
        show(definition, {420, any.any({90, 150, 300})});
        RowGeometry& rows = geometryOf(instance());
        // Reads through the reference on each call, so firstMissed() sees the position after every
        // step.
        const auto position = [&] { return rows.target.scroll.y; };
        const int most = windowState(instance()).limits.down;
        if (!rows.showsPartOfRow()) {
            for (const ScrollTo way : ways) {
                // Starts at the opposite end, so that the steps have to cover the whole range:
                // forth up to `most`, back down to 0.
                scrollDown(instance(), isForth(way) ? ScrollTo::first : ScrollTo::last);
                EXPECT_EQ(
                    firstMissed(
                        position, [&] { scrollDown(instance(), way); }, rows.seenHeight(), isForth(way) ? most : 0),
                    -1)
                    << static_cast<int>(way) << ' ' << definition;
            }
            scrollDown(instance(), ScrollTo::position, most);
            EXPECT_EQ(position(), most) << definition;
            // With groups, the rest of a page may be empty, and the wheel and the page keys skip it.
            const int shown = instance().groups.empty() ? rows.seenHeight() : 2 * rows.seenHeight();
            for (const int turned : {-120, 120}) {  // down and up
                scrollDown(instance(), turned < 0 ? ScrollTo::first : ScrollTo::last);
                EXPECT_EQ(
                    firstMissed(
                        position, [&] { vxOnMouseWheel(instance(), turned, false); }, shown, turned < 0 ? most : 0),
                    -1)
                    << turned << ' ' << definition;
            }
            vxNavigate(instance(), Navigation::firstItem);
            for (const Navigation page : {Navigation::nextPage, Navigation::previousPage}) {
                // The scroll position at which the bottom of the last row meets the lower edge: a
                // bottom at 1000 with 300 visible gives 700. It is negative if the rows need less
                // than the visible height.
                const int last = rows.lineOf(rows.rowCount() - 1).bottom() - rows.seenHeight();
                // The end is given as 0 for both keys. Paging forth normally stops elsewhere, so
                // firstMissed() returns the stopping position, which is accepted from `last` on. A
                // real gap cannot pass for it, because the skipped position lies before the
                // current one. Paging back begins where paging forth stopped and must arrive at 0.
                const int missed = firstMissed(
                    position, [&] { vxNavigate(instance(), page); }, shown, 0);
                EXPECT_TRUE(missed == -1 || (page == Navigation::nextPage && missed == position() && missed >= last))
                    << missed << " of " << last << ' ' << definition;
            }
        }
        close();
    }
}

TEST_F(Reports, skipNoPartWhenTheyScrollSideways) {
    for (unsigned seed = 1; seed <= stories; ++seed) {
        AnyReport any(seed);
        const std::string definition = any.wide();
        show(definition, {any.any({100, 300, 500}), 150});
        vxSetHSplitPosition(instance(), any.any({0, 25, 60}));
        bringViewUpToDate(instance());
        const LayoutTarget& target = targetOf(instance());
        // With a split, scroll.left moves only a part as wide as the split, so a step may not
        // exceed that width. At a split of 60 in a window of 300, the limit is 60. Without one it
        // is the whole client width.
        const int shown = target.scroll.split > 0 ? target.scroll.split : target.client.width;
        for (const ScrollTo way : ways) {
            scrollAcross(instance(), isForth(way) ? ScrollTo::first : ScrollTo::last);
            EXPECT_EQ(firstMissed([&] { return target.scroll.left; }, [&] { scrollAcross(instance(), way); }, shown,
                                  isForth(way) ? windowState(instance()).limits.left : 0),
                      -1)
                << static_cast<int>(way) << ' ' << definition;
        }
        close();
    }
}

}  // namespace
