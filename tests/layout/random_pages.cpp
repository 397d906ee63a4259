// Random reports with groups on three levels, and with rows of many heights around the end of the page. Their pages
// must equal those of a simple layout, which puts one row after another.
#include "engine/layout/autosize.h"
#include "engine/layout/paper.h"
#include "engine/model/units.h"
#include "report.h"
#include "tests/given_number.h"

#include <gtest/gtest.h>

#include <array>
#include <random>

namespace {

struct Group {
    int header, trailer;
    bool beginsPage, restartsPages;
};
struct Row {
    int begins, ends;  // the outermost group that begins or ends with this row; 3 if none does
    int textLines;
};
constexpr int levels = 3;

// The position of a row on paper.
struct Placed {
    int page, top, bottom;  // `bottom` is on the last page of the row
    int lastPage;
    int trailersPage = 0, trailersTop = 0;
};

class Reference {
public:
    std::array<Group, levels> groups;
    int page, lineHeight, spaceBelow, designed;
    std::vector<int> numbers = {1};  // the page numbers of all pages
    std::vector<Placed> rows;

    void add(const Row& row) {
        const auto any = [&](bool Group::*wish) {
            return std::any_of(groups.begin() + row.begins, groups.end(), [&](const Group& g) { return g.*wish; });
        };
        const int text = row.textLines * lineHeight, trailers = heightFrom(row.ends, &Group::trailer);
        const int height = std::max(designed, text + spaceBelow);
        const int needed = heightFrom(row.begins, &Group::header) + height + trailers;
        if (filled_ > 0 && (any(&Group::beginsPage) || filled_ + needed > page)) {
            turnPage();
            if (any(&Group::restartsPages)) numbers.back() = 1;
        }
        filled_ += heightFrom(filled_ == 0 ? 0 : row.begins, &Group::header);
        Placed placed = {current(), filled_, 0, 0};
        const int whole = filled_ + height;
        for (int line = 0; line < row.textLines; ++line) {
            if (filled_ + lineHeight > page) turnPage();
            filled_ += lineHeight;
        }
        // The space below a text never continues on the next page.
        filled_ = std::min(page, whole <= page ? whole : filled_ + spaceBelow);
        placed.lastPage = current();
        placed.bottom = filled_;
        if (trailers > 0) {
            if (filled_ + trailers > page) turnPage();
            placed.trailersPage = current();
            placed.trailersTop = filled_;
            filled_ += trailers;
        }
        rows.push_back(placed);
    }

    // Returns the page count that is shown on a page. If the page numbers begin at 1 again after this page, the page
    // count is the last number before that.
    int pagesWith(int number) const {
        std::size_t last = number;
        while (last + 1 < numbers.size() && numbers[last + 1] != 1) ++last;
        return numbers[last];
    }

private:
    int heightFrom(int level, int Group::*band) const {
        int height = 0;
        for (; level < levels; ++level) height += groups[level].*band;
        return height;
    }
    int current() const { return static_cast<int>(numbers.size()) - 1; }
    void turnPage() {
        numbers.push_back(numbers.back() + 1);
        filled_ = 0;
    }
    int filled_ = 0;
};

class RandomPages {
public:
    explicit RandomPages(unsigned seed) : random_(seed) {
        VX_INSTANCE& instance = report_.instance();
        instance.detail.height = 30;
        instance.detail.heightAutosize = true;
        VX_GOB_COLUMN& text = report_.addColumnObject({0, 0, 100, 20});
        text.font.height = LaidOutReport::number(20);
        text.heightAutosize = true;
        const bool haveBands = upTo(4) > 0;
        for (int level = 0; level < levels; ++level) {
            Group& group = reference_.groups[level];
            group = {haveBands ? upTo(3) * 15 : 0, haveBands ? upTo(3) * 25 : 0, upTo(4) == 0, false};
            group.restartsPages = group.beginsPage && upTo(2) > 0;
            const char* const keys[] = {"int(x / 100)", "int(x / 10)", "x"};
            VX_GROUP& made = report_.addGroup(keys[level], group.header, group.trailer);
            made.newPage = group.beginsPage;
            made.resetPageCount = group.restartsPages;
        }
    }

    void compare() {
        VX_INSTANCE& instance = report_.instance();
        const PrintLayout job(instance, {.size = {500, 601}, .printer = true, .sheet = {500, 601}});
        const VX_GOB& text = *instance.detail.objects.front();
        reference_.page = report_.geometry().pageHeight();
        reference_.lineHeight = heightOfText(instance, text, u"a\na") - heightOfText(instance, text, u"a");
        reference_.designed = vxUnitsToPixelsY(instance, 30);
        reference_.spaceBelow = reference_.designed - vxUnitsToPixelsY(instance, 20);
        addRows();
        RowGeometry& rows = report_.geometry();
        ASSERT_EQ(rows.pageCount(), std::ssize(reference_.numbers));
        for (int row = 0; row < rows.rowCount(); ++row) {
            const Placed& wanted = reference_.rows[row];
            const RowLine line = rows.lineOf(row);
            const int page = reference_.page;
            ASSERT_EQ(line.page, wanted.page) << row;
            ASSERT_EQ(line.top, wanted.page * page + wanted.top) << row;
            ASSERT_EQ(line.bottom(), wanted.lastPage * page + wanted.bottom) << row;
            if (line.below == 0) continue;
            ASSERT_EQ(rows.groupTrailer(row, levels - 1).top, wanted.trailersPage * page + wanted.trailersTop) << row;
        }
        for (int page = 0; page < rows.pageCount(); ++page) comparePage(page);
    }

private:
    int upTo(int end) { return static_cast<int>(random_() % static_cast<unsigned>(end)); }

    void addRows() {
        const int count = 1 + upTo(30), most = reference_.page / reference_.lineHeight;
        std::vector<int> keys = {100};
        while (std::ssize(keys) < count) {
            constexpr int steps[] = {0, 0, 0, 1, 1, 10, 100};
            const int step = steps[upTo(7)];
            keys.push_back(step < 10 ? keys.back() + step : keys.back() / step * step + step);
        }
        // Returns the outermost group that changes between this row and the one before.
        const auto changes = [&](int row) {
            if (row == 0 || row == count) return 0;
            const int before = keys[row - 1], now = keys[row];
            return before / 100 != now / 100 ? 0 : before / 10 != now / 10 ? 1 : before != now ? 2 : levels;
        };
        for (int row = 0; row < count; ++row) {
            const int lines = upTo(3) == 0 ? std::max(1, most - 3 + upTo(7)) : 1 + upTo(4);
            std::u16string text = u"a";
            for (int line = 1; line < lines; ++line) text += u"\na";
            const RowId added = report_.rows().append();
            report_.rows().store(added, 1, Text(text));
            report_.rows().store(added, 2, double(keys[row]));
            reference_.add({changes(row), changes(row + 1), lines});
        }
    }

    void comparePage(int page) {
        VX_INSTANCE& instance = report_.instance();
        std::vector<int> there;
        for (int row = 0; row < std::ssize(reference_.rows); ++row)
            if (reference_.rows[row].page <= page && reference_.rows[row].lastPage >= page) there.push_back(row);
        if (there.empty()) return;  // the page has only group trailers
        targetOf(instance).scroll.page = page;
        const auto expectAll = [&](int row) {
            const std::string wanted = std::to_string(reference_.numbers[page]) + "/" +
                                       std::to_string(reference_.pagesWith(page)) + " " + std::to_string(page + 1);
            EXPECT_EQ(report_.evaluate("string(page()) + '/' + string(pagecount()) + ' ' + string(pageabs())", row),
                      wanted)
                << "page " << page;
        };
        expectAll(there.front());  // headers evaluate their expressions for the first row of the page
        expectAll(there.back());   // footers evaluate their expressions for the last row of the page
        const RowGeometry::Page shown = report_.geometry().page(page);
        EXPECT_EQ(shown.firstRow, there.front());
        EXPECT_EQ(shown.lastRow, there.back());
    }

    std::mt19937 random_;
    LaidOutReport report_;
    Reference reference_;
};

}  // namespace

// The simple layout is `Reference`, which puts one row after another.
TEST(RandomPages, equalThoseOfASimpleLayout) {
    const unsigned first = givenNumber("ORVEX_SEED", 1), count = givenNumber("ORVEX_STEPS", 300);
    for (unsigned seed = first; seed < first + count && !testing::Test::HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        RandomPages(seed).compare();
    }
}
