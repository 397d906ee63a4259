// How long the user waits in a rich text report whose documents have three pages: for a typed key, and for the next
// row. Each step includes painting the window, which is also measured alone. The number of rows must make no
// difference.
#include "engine/data/data.h"
#include "engine/model/life.h"
#include "engine/window/window.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/report.h"
#include "orvex/testing.h"
#include "orvex/windows.h"

#include <benchmark/benchmark.h>

#include <string>

namespace {

std::u16string definition() {
    std::u16string text =
        uR"(release 10; orvex(processing=7) table(column=(type=char(40) name=name dbname="name"))"
        uR"( column=(type=long name=amount dbname="amount")) column(id=1 width.autosize=yes tabsequence=10))"
        uR"( column(id=2 width.autosize=yes) compute(name=tax expression="amount * 0.25" width.autosize=yes))"
        u" detail(text=\"{\\rtf1\\fs20 Dear {\\field{\\*\\fldinst MERGEFIELD name}{\\fldrslt}},\\par ";
    // Each of the 30 paragraphs repeats the fields for the amount and the tax, so another row
    // changes the text on all pages. Words 0, 9, 18, 27 and 36 of a paragraph are bold, which
    // splits it into many runs.
    for (int i = 0; i < 30; ++i) {
        text +=
            u"\\qj\\sa120 Of your {\\field{\\*\\fldinst MERGEFIELD amount}{\\fldrslt}} we keep"
            u" {\\field{\\*\\fldinst MERGEFIELD tax}{\\fldrslt}} ";
        for (int word = 0; word < 38; ++word) text += word % 9 ? u"and are glad " : u"{\\b to confirm} ";
        text += u"\\par ";
    }
    return text + u"}\")";
}

// Owns a frame with the report in a child window. The rows are stored before the child is created,
// and the constructor paints once, so the first measured step does not include the first layout.
class Letters {
public:
    explicit Letters(int rowCount) {
        orvexStandAlone();
        report_ = vxCompile(definition().c_str(), nullptr, nullptr, nullptr);
        VX_INSTANCE& instance = *findInstance(report_);
        RowSet& rows = *instance.rows.set;
        for (int i = 0; i < rowCount; ++i) {
            const RowId row = rows.append();
            rows.store(row, 1, Text(u"Northwind"));
            rows.store(row, 2, double(i));
        }
        frame_ = vxMakeWindow(u"", 1000, 700, vxDefaultProcedure);
        constexpr uint32_t childWithBars = 0x50300000;
        vxCreateWindow(nullptr, nullptr, childWithBars, 0, 0, 1000, 700, frame_, 1, nullptr, report_);
        window_ = windowOf(instance);
        vxShowWindow(frame_, 1);
        // typeKey() names no window for its keys, so the report must have the focus before the
        // first step.
        vxSetFocus(window_);
        paint();
    }
    ~Letters() { vxDestroyWindow(frame_); }
    Letters(const Letters&) = delete;
    Letters& operator=(const Letters&) = delete;

    VX_HANDLE report() const { return report_; }
    void paint() const {
        // Without this, updateWindow() would have nothing to paint after a step that changes
        // nothing, such as the one of paintWindow().
        invalidate(window_);
        updateWindow(window_);
    }

private:
    VX_HANDLE report_ = 0, frame_ = 0;
    WindowHandle window_ = 0;
};

template <class Step>
void measure(benchmark::State& state, Step step) {
    // One window serves all rounds, so a step finds the state that the step before has left.
    const Letters letters(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        step(letters);
        letters.paint();
    }
}

void paintWindow(benchmark::State& state) {
    measure(state, [](const Letters&) {});
}
BENCHMARK(paintWindow)->Arg(10)->Arg(1000)->Unit(benchmark::kMicrosecond);

// Every second key deletes the character again, so the text keeps its length.
void typeKey(benchmark::State& state) {
    bool deletes = false;
    // The flag is flipped before it is read, so the first key is "x" and the second is Backspace.
    measure(state, [&](const Letters&) { orvexPressKey((deletes = !deletes) ? "x" : "Backspace"); });
}
BENCHMARK(typeKey)->Arg(10)->Arg(1000)->Unit(benchmark::kMicrosecond);

void goToNextRow(benchmark::State& state) {
    measure(state, [](const Letters& letters) {
        const int before = vxOpGetRow(letters.report());
        vxOpScrollNextRow(letters.report());
        // On the last row, scrolling on leaves the row number as it was, and the step goes back to
        // the first row. With 10 rows, starting at the first, this happens in every tenth step.
        if (vxOpGetRow(letters.report()) == before) vxOpScrollFirstRow(letters.report());
    });
}
BENCHMARK(goToNextRow)->Arg(10)->Arg(1000)->Unit(benchmark::kMicrosecond);

}  // namespace
