// Random clicks on what is seen, while texts that are taken over change the heights of rows, and the program deletes,
// inserts and sorts rows in its events. What was clicked is what changes, and nothing else.
//
// For a long run: ORVEX_STEPS=100000 ORVEX_SEED=7 test_edit --gtest_filter=RandomClicks*
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/events.h"
#include "orvex/items.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "platform/text/unicode.h"
#include "tests/given_steps.h"
#include "tests/person.h"

#include <gtest/gtest.h>

#include <array>
#include <map>
#include <random>
#include <string>

namespace {

constexpr const char16_t* definition =
    uR"(release 10; orvex(units=1) header(height=20) detail(height=46 height.autosize=yes)
    table(column=(type=long name=n dbname="n") column=(type=char(100) name=note dbname="note") column=(type=char(1) name=done dbname="done")
     column=(type=char(1) name=size dbname="size" values="Small~tS/Medium~tM/Large~tL/"))
    column(band=detail id=1 name=n x="0" y="0" width="30" height="18")
    column(band=detail id=2 name=note x="40" y="0" width="80" height="18" height.autosize=yes tabsequence=10)
    column(band=detail id=3 name=done x="130" y="0" width="40" height="18" tabsequence=20 checkbox.text="" checkbox.on="Y" checkbox.off="N")
    column(band=detail id=4 name=size x="180" y="0" width="80" height="45" tabsequence=30 radiobuttons.columns=1)
    button(band=detail name=drop text="Drop" action="10" enabled=yes x="270" y="0" width="60" height="20"))";
enum { note = 2, done, size };

std::mt19937 chance;
int below(int count) { return static_cast<int>(chance() % static_cast<unsigned>(count)); }

VX_HANDLE report = 0;
bool isDisturbed = false;  // the program does something in the next event
int lastId = 0;

std::string item(int row, int column) {
    char16_t text[101] = u"";
    vxGetItemString(report, row, column, text, 101, 0, 0);
    return toUtf8(text);
}
int idOf(int row) {
    double id = 0;
    vxGetItemDouble(report, row, 1, &id, 0, 0);
    return static_cast<int>(id);
}
using Rows = std::map<int, std::array<std::string, 3>>;
Rows rows() {
    Rows all;
    for (int row = 1; row <= vxOpRowCount(report); ++row)
        all[idOf(row)] = {item(row, note), item(row, done), item(row, size)};
    return all;
}

void addRow(int before) {
    const int row = vxOpInsertRow(report, before, 0);
    const double id = ++lastId;
    vxSetItemDouble(report, row, 1, &id);
    vxSetItemString(report, row, note, u"new");
    vxSetItemString(report, row, done, u"N");
    vxSetItemString(report, row, size, u"S");
}

intptr_t hear(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    const int event = static_cast<int>(word >> 16 & 0xFFFF);
    const bool isAsked = event == VX_EVENT_ITEM_CHANGED || event == VX_EVENT_ROW_FOCUS_CHANGING;
    if (message != VX_COMMAND || !isAsked || !std::exchange(isDisturbed, false))
        return message == VX_COMMAND ? 0 : vxDefaultProcedure(window, message, word, value);
    switch (below(3)) {
        case 0:
            vxOpDeleteRow(report, 1 + below(vxOpRowCount(report)));
            break;
        case 1:
            addRow(1 + below(vxOpRowCount(report)));
            break;
        default:
            vxOpSetSort(report, below(2) ? u"n D" : u"n A");
            vxOpSort(report);
    }
    return 0;
}

struct Seen {
    int id, top;
};
std::vector<Seen> seenRows(int height) {
    std::vector<Seen> seen;
    orvexDrawnTexts(
        report, 0, 20, 30, height,
        [](void* to, int x, int y, const char16_t* text) {
            const std::string id = toUtf8(text);
            if (x < 30 && !id.empty() && id.find_first_not_of("0123456789") == id.npos)
                static_cast<std::vector<Seen>*>(to)->push_back({std::stoi(id), y});
        },
        &seen);
    return seen;
}

// Clicks one part of a row and tells what that must do to the rows. Answers which row it was.
int clickPart(int part, int height, Rows& expected) {
    const std::vector<Seen> seen = seenRows(height);
    if (seen.empty()) return 0;
    const Seen row = seen[static_cast<std::size_t>(below(static_cast<int>(seen.size())))];
    static constexpr struct { int x, y; } places[] = {{60, 4}, {140, 4}, {190, 4}, {190, 20}, {190, 35}, {300, 6}};
    const int y = row.top + places[part].y;
    if (y >= height) return 0;
    orvexMouse(report, places[part].x, y, "click", 0);
    auto& item = expected[row.id];
    if (part == 0) {
        orvexPressKey("Ctrl+A");
        const std::u16string text(static_cast<std::size_t>(1 + below(40)), u'a' + char16_t(below(26)));
        orvexType(text.c_str());
        item[0] = toUtf8(text);
    }
    if (part == 1) item[1] = item[1] == "Y" ? "N" : "Y";
    if (part >= 2 && part <= 4) item[2] = std::string(1, "SML"[part - 2]);
    if (part == 5) expected.erase(row.id);
    return part == 5 ? 0 : row.id;
}

TEST(RandomClicks, changeWhatWasClicked) {
    const unsigned steps = givenSteps(1000), seed = givenNumber("ORVEX_SEED", 1);
    withoutDisplay([&] {
        constexpr int height = 190;
        chance.seed(seed);
        const VX_HANDLE frame = vxMakeWindow(u"", 400, height, hear);
        report = vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, 400, height, frame, 1, nullptr,
                                vxCompile(definition, nullptr, nullptr, nullptr));
        vxShowWindow(frame, 1);
        vxSetFocus(report);
        for (unsigned step = 1; step <= steps && !testing::Test::HasFailure(); ++step) {
            while (vxOpRowCount(report) < 8) addRow(0);
            orvexWait(20);
            Rows expected = rows();
            clickPart(0, height, expected);  // what is typed waits for the next click
            orvexWait(20);
            const bool disturbs = isDisturbed = below(3) == 0;
            const int clicked = clickPart(below(6), height, expected);
            const bool isAsked = disturbs && !isDisturbed;
            isDisturbed = false;
            vxOpAcceptText(report);
            const Rows now = rows();
            if (clicked && !now.contains(clicked)) continue;  // the program deleted it: the next one is meant
            // Rows that the program deleted or added are no matter of the person.
            if (isAsked)
                for (const auto& [id, items] : Rows(expected))
                    if (!now.contains(id)) expected.erase(id);
            for (const auto& [id, items] : now) {
                const auto was = expected.find(id);
                const std::array added = {std::string("new"), std::string("N"), std::string("S")};
                EXPECT_EQ(items, was == expected.end() ? added : was->second) << "row " << id << ", step " << step;
            }
            EXPECT_GE(now.size(), expected.size()) << "step " << step;
            if (below(10) == 0) orvexMouse(report, 50, 100, "wheel", below(2) ? 1 : -1);
        }
        vxDestroyWindow(frame);
    });
}

}  // namespace
