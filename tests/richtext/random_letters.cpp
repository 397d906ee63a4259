// Uses a rich text report at random: with keys, clicks, statements and calls. After each step, the window must show
// what would be printed, line for line at the same positions. A text that was being typed must be stored or still be
// there.
//
// For a long run: ORVEX_STEPS=100000 ORVEX_SEED=7 test_richtext
#include "engine/edit/state.h"
#include "engine/layout/paper.h"
#include "engine/model/life.h"
#include "engine/paint/paint.h"
#include "engine/richtext/report.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/items.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "platform/draw/surface.h"
#include "platform/text/unicode.h"
#include "tests/given_number.h"
#include "tests/person.h"

#include <algorithm>
#include <array>
#include <deque>
#include <random>

namespace {

constexpr int width = 800, height = 1200;  // a whole page

constexpr std::u16string_view definition =
    uR"~(release 10; orvex(units=1 processing=7 print.paper.size=9 print.margin.left=50 print.margin.right=50)
header(text="{\rtf1\fs20 The shop\tab {\field{\*\fldinst MERGEFIELD id}{\fldrslt}}\par}")
footer(text="{\rtf1\fs20 {\field{\*\fldinst MERGEFIELD sheet}{\fldrslt}}\par}")
detail(text="{\rtf1\fs20 Dear {\b {\field{\*\fldinst MERGEFIELD name}{\fldrslt}}},\par
\qj you ask about {\field{\*\fldinst MERGEFIELD subject}{\fldrslt}}, and we are glad to tell you that you have been with us for a long time. Of the {\field{\*\fldinst MERGEFIELD total}{\fldrslt}} that all of our customers owe us you owe {\field{\*\fldinst MERGEFIELD amount}{\fldrslt}}.\par
\pard {\field{\*\fldinst MERGEFIELD note}{\fldrslt}}\par
\tqr\tx6000 Together\tab {\field{\*\fldinst MERGEFIELD amount}{\fldrslt}}\par
\trowd\cellx3000\cellx6000\pard\intbl {\field{\*\fldinst MERGEFIELD subject}{\fldrslt}}\par of\cell\pard\intbl\qr {\field{\*\fldinst MERGEFIELD amount}{\fldrslt}}\cell\row
\pard Yours, {\field{\*\fldinst MERGEFIELD name}{\fldrslt}}}")
table(column=(type=long name=id dbname="id") column=(type=char(4000) name=name dbname="name")
 column=(type=char(4000) name=subject dbname="subject") column=(type=decimal(2) name=amount dbname="amount")
 column=(type=char(4000) name=note dbname="note"))
data(1, "Ann", "apples", 3, "", 2, "Bob", "pears and other fruit that is sold by weight", 14.5, "late", 3, "Cem", "", 5, "", 4, "Dora", "plums", 6, "two")
column(id=1) column(id=2 tabsequence=10 width.autosize=yes) column(id=3 tabsequence=20 width.autosize=yes)
column(id=4 tabsequence=30 width="80" alignment="1")
column(id=5 tabsequence=40 width="300" multiline=yes lineremove=yes)
compute(name=total expression="sum(amount for all)" format="0.00" width.autosize=yes)
compute(name=sheet expression="page() + ' of ' + pagecount()" width.autosize=yes))~";

struct Shown {
    int left, top;
    std::u16string text;
    bool isAt(const Shown& other) const {  // at the same position, except for rounding
        return std::abs(left - other.left) <= 2 && std::abs(top - other.top) <= 2 && text == other.text;
    }
};

class Letters {
public:
    explicit Letters(unsigned seed) : random_(seed) {
        report_ = vxCompile(std::u16string(definition).c_str(), nullptr, nullptr, nullptr);
        frame_ = vxMakeWindow(u"", width, height, vxDefaultProcedure);
        window_ = vxCreateWindow(nullptr, nullptr, 0x50300000, 0, 0, width, height, frame_, 1, nullptr, report_);
        vxShowWindow(frame_, 1);
        vxSetFocus(window_);
        orvexWait(0);
    }
    ~Letters() { vxDestroyWindow(frame_); }
    Letters(const Letters&) = delete;
    Letters& operator=(const Letters&) = delete;

    // Does one random step. Returns false if something is wrong afterwards, and reports the last steps.
    bool step() {
        const Typed typed = beingTyped();
        keeps_ = true;
        done_.push_back(act());
        orvexWait(0);
        if (done_.size() > 12) done_.pop_front();
        std::string mistake = keeps_ ? mistakeWith(typed) : "";
        if (mistake.empty()) mistake = mistakeInWindow();
        if (mistake.empty()) return true;
        for (const std::string& done : done_) mistake += "\n    " + done;
        ADD_FAILURE() << mistake;
        return false;
    }

private:
    struct Typed {
        RowId row = 0;
        int column = 0;
        std::optional<Text> text;
    };
    VX_INSTANCE& instance() const { return *findInstance(report_); }
    ReportDocument& document() const { return static_cast<ReportDocument&>(*instance().richTextView); }
    int below(int count) { return static_cast<int>(random_() % static_cast<unsigned>(count)); }
    template <class Texts>
    std::string oneOf(const Texts& texts) {
        return texts[static_cast<std::size_t>(below(int(texts.size())))];
    }

    Typed beingTyped() const {
        const int row = currentRow(instance());
        const VX_GOB_COLUMN* column = currentColumn(instance());
        if (row < 0 || !column) return {};
        const bool isModified = editState(instance()).isModified;
        return {instance().rows.set->rows()[std::size_t(row)], column->column,
                isModified ? std::optional(vxGetEditText(instance())) : std::nullopt};
    }
    std::string mistakeWith(const Typed& typed) const {
        const RowSet& rows = *instance().rows.set;
        if (!typed.text || rows.positionOf(typed.row, RowBuffer::primary) < 0) return "";
        const Typed now = beingTyped();
        const bool isThere = now.row == typed.row && now.column == typed.column && now.text == typed.text;
        if (isThere || rows.type(typed.column) != ColumnType::text) return "";
        const Text stored = rows.text(typed.row, typed.column);
        return stored == *typed.text ? "" : toUtf8(*typed.text) + " was typed, and " + toUtf8(stored) + " is stored";
    }

    std::vector<Shown> drawn(const std::function<void(DeviceContext&)>& draw) const {
        Recording recording(DeviceTraits{.size = {width, height}});
        DeviceContext device(recording);
        draw(device);
        std::vector<Shown> texts;
        for (const Recording::DrawnText& text : recording.texts()) {
            const Shown shown = {text.box.left, text.box.top, std::u16string(text.text.view())};
            // Selected text is drawn twice. Leave out the second drawing.
            const bool isSelected = std::ranges::any_of(texts, [&](const Shown& other) {
                return shown.text == other.text && shown.top == other.top && shown.left >= other.left - 1;
            });
            if (!isSelected && shown.text != u"\t") texts.push_back(shown);
        }
        return texts;
    }
    std::string mistakeInWindow() const {
        VX_INSTANCE& instance = this->instance();
        const Text field = document().editor()->currentField();
        const VX_GOB_COLUMN* column = currentColumn(instance);
        if (column && !instance.print.preview && !sameName(column->name, field))
            return "another field is current than the one that is seen";
        // The number of the column `note`. While the user is in this field, the window shows its line even if the field
        // is empty.
        constexpr int note = 5;
        // Paper does not show what the user is typing, and does not show the empty line of the field `note`. So there
        // is nothing to compare.
        if (document().typedText() || (column && column->column == note)) return "";
        const DocumentTexts& texts = document().editor()->texts();
        // An empty header or footer takes space only in the window.
        if (texts.header.empty() || texts.footer.empty()) return "";
        const auto printer = vxCreatePrinterDC(instance);
        const auto pages = instance.richTextView->print(printer->device().traits());
        std::vector<Shown> window = drawn([&](DeviceContext& device) { vxPaint(instance, device); });
        const std::vector<Shown> paper = drawn([&](DeviceContext& device) { pages->draw(pages->inView(), device); });
        if (window.empty() || paper.empty()) return "nothing is shown";
        const int across = paper[0].left - window[0].left, down = paper[0].top - window[0].top;
        for (Shown& text : window) text.left += across, text.top += down;
        const auto missing = [](const std::vector<Shown>& all, const std::vector<Shown>& from) {
            const auto found = std::ranges::find_if(all, [&](const Shown& text) {
                return std::ranges::none_of(from, [&](const Shown& other) { return text.isAt(other); });
            });
            return found == all.end()
                       ? std::string()
                       : toUtf8(found->text) + " at " + std::to_string(found->left) + " " + std::to_string(found->top);
        };
        const auto listed = [](const std::vector<Shown>& texts) {
            std::string list;
            for (const Shown& text : texts)
                list +=
                    "\n        " + std::to_string(text.left) + " " + std::to_string(text.top) + " " + toUtf8(text.text);
            return list;
        };
        const std::string lists = "\n    in the window" + listed(window) + "\n    on paper" + listed(paper);
        if (const std::string text = missing(paper, window); !text.empty()) return "not in the window: " + text + lists;
        if (const std::string text = missing(window, paper); !text.empty()) return "not on paper: " + text + lists;
        return "";
    }

    std::string act() {
        static constexpr std::array texts = {"x", "7", "Red wine", "and a longer text that needs room", " "};
        static constexpr std::array keys = {
            "Tab",    "Tab",    "Shift+Tab",  "Enter",     "Up",        "Down",     "PageUp", "PageDown",  "Home",
            "End",    "Left",   "Right",      "Esc",       "Ctrl+Home", "Ctrl+End", "Delete", "Backspace", "Ctrl+Z",
            "Ctrl+Y", "Ctrl+B", "Shift+Left", "Shift+End", "Ctrl+C",    "Ctrl+V",   "Ctrl+X"};
        static constexpr std::array statements = {"orvex.richtext.readonly=yes",
                                                  "orvex.richtext.readonly=no",
                                                  "orvex.print.margin.left=90",
                                                  "orvex.print.margin.left=50",
                                                  "orvex.header.text=\"Other\"",
                                                  "orvex.print.preview=yes",
                                                  "orvex.print.preview=no",
                                                  "orvex.print.preview=no",
                                                  "name.visible=\"0\"",
                                                  "name.visible=\"1\"",
                                                  "subject.width.autosize=0 subject.width=\"90\"",
                                                  "subject.alignment=\"2\"",
                                                  "subject.tabsequence=0",
                                                  "subject.tabsequence=5",
                                                  "total.format=\"0.0\"",
                                                  "total.expression=\"amount * 2\""};
        switch (below(10)) {
            case 0:
            case 1:
            case 2: {
                keeps_ = false;
                const std::string text = oneOf(texts);
                orvexType(fromUtf8(text).c_str());
                return "type " + text;
            }
            case 3:
            case 4:
            case 5: {
                const std::string key = oneOf(keys);
                static constexpr std::array changing = {"Esc",    "Delete", "Backspace", "Ctrl+Z",
                                                        "Ctrl+Y", "Ctrl+V", "Ctrl+X",    "Enter"};
                keeps_ = std::ranges::find(changing, key) == changing.end();
                orvexPressKey(key.c_str());
                return "key " + key;
            }
            case 6: {
                const int x = below(width), y = below(500);
                orvexMouse(window_, x, y, below(4) == 0 ? "double" : "click", 0);
                return "click " + std::to_string(x) + " " + std::to_string(y);
            }
            case 7: {
                const std::string statement = oneOf(statements);
                vxStgFree(window_, vxModify(window_, fromUtf8(statement).c_str()));
                return "modify " + statement;
            }
            default:
                return call();
        }
    }
    std::string call() {
        const int count = vxOpRowCount(window_), row = count > 0 ? 1 + below(count) : 0, column = 2 + below(4);
        switch (below(7)) {
            case 0:
                vxOpSetSort(window_, below(2) ? u"name D" : u"amount A");
                vxOpSort(window_);
                return "sort";
            case 1:
                vxOpSetFilter(window_, below(2) ? u"" : u"amount > 4");
                vxOpFilter(window_);
                return "filter";
            case 2:
                vxOpInsertRow(window_, row, 0);
                return "insert before " + std::to_string(row);
            case 3:
                if (count < 3) return "delete nothing";
                vxOpDeleteRow(window_, row);
                return "delete " + std::to_string(row);
            case 4:
                keeps_ = false;
                if (row > 0 && column != 4) vxSetItemString(window_, row, column, u"Yes");
                return "set " + std::to_string(row) + " " + std::to_string(column);
            case 5:
                vxSetCurrentRowCol(window_, row, column);
                return "go to " + std::to_string(row) + " " + std::to_string(column);
            default:
                vxOpScrollToRow(window_, row);
                return "scroll to " + std::to_string(row);
        }
    }

    std::minstd_rand random_;
    VX_HANDLE report_ = 0, frame_ = 0, window_ = 0;
    std::deque<std::string> done_;
    bool keeps_ = true;  // the step must not change the text that is being typed
};

// The letters are rich text reports. After each random step, the window must show what would be printed.
TEST(RandomLetters, lookTheSameInTheWindowAndOnPaper) {
    withoutDisplay([] {
        const int steps = int(givenNumber("ORVEX_STEPS", 400));
        unsigned seed = givenNumber("ORVEX_SEED", 1);
        for (int done = 0; done < steps; ++seed) {
            SCOPED_TRACE("seed " + std::to_string(seed));
            Letters letters(seed);
            for (int i = 0; i < 100; ++i, ++done)
                if (!letters.step()) break;
        }
    });
}

}  // namespace
