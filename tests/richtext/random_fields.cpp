// Types the same random texts into a rich text report and into a form with the same rows. Whatever happens to the rich
// text report meanwhile, both must hold the same values, and the text around the fields must stay as the program has
// set it.
//
// For a long run: ORVEX_STEPS=100000 ORVEX_SEED=7 test_richtext --gtest_filter='*Form*'
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/items.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "platform/windows/queue.h"
#include "tests/given_number.h"
#include "tests/person.h"

#include <array>
#include <random>

namespace {

const std::string table = R"~(table(column=(type=char(40) name=name dbname="name")
 column=(type=char(1) name=color dbname="color" values="Red~tR/Green~tG/Blue~tB")
 column=(type=long name=count dbname="count" validation="count < 1000 or isnull(count)") column=(type=char(200) name=note dbname="note"))
data("Ann", "R", 1, "Quay 4, Gothen~tburg", "Bob", "G", 20, "", "Cem", "B", 300, "one", "Dora", "R", 4, "a b")
)~";
const std::string styles[] = {"column(id=1 tabsequence=10 edit.limit=8 edit.case=upper edit.autoselect=yes",
                              "column(id=2 tabsequence=20", "column(id=3 tabsequence=30 edit.autoselect=yes",
                              "column(id=4 tabsequence=40 edit.autoselect=yes"};

std::string field(const std::string& name) { return R"({\field{\*\fldinst MERGEFIELD )" + name + R"(}{\fldrslt}})"; }
std::string bodyWith(const std::string& words) {
    return R"({\rtf1\fs20 )" + words + " " + field("note") + " and " + field("name") + ", " + field("count") + " in " +
           field("color") + "}";
}

std::string asLetter() {
    std::string text = "release 10; orvex(units=1 processing=7) detail(text=\"" + bodyWith("Dear") + "\")" + table;
    for (const std::string& style : styles) text += style + " width.autosize=yes)";
    return text;
}
std::string asForm() {
    std::string text = "release 10; orvex(units=1) detail(height=20)" + table;
    for (std::size_t i = 0; i < std::size(styles); ++i)
        text += styles[i] + " band=detail y=\"0\" height=\"18\" width=\"900\" x=\"" + std::to_string(i * 900) + "\")";
    return text;
}

struct Step {
    enum Kind { type, key, go, set, accept, modify, nextRow, paste } kind;
    std::string what;
    int row = 0, column = 0;
};

std::vector<Step> anySteps(unsigned seed, int count) {
    std::minstd_rand random(seed);
    const auto below = [&](std::size_t end) { return static_cast<int>(random() % end); };
    static const std::array texts = {"x", "7", "Red", "Green", "new", "12", "q q"};
    static const std::array copied = {"Ann\r\nBob", "\n12\n", "q"};
    static const std::array keys = {"Tab",       "Tab",    "Tab",        "Shift+Tab", "Home", "End",
                                    "Backspace", "Delete", "Shift+Home", "Ctrl+A",    "Esc"};
    static const std::array statements = {"orvex.zoom=120",
                                          "orvex.zoom=100",
                                          "orvex.print.margin.left=90",
                                          "orvex.richtext.readonly=yes",
                                          "orvex.richtext.readonly=no",
                                          "orvex.header.text=\"Head\"",
                                          "orvex.footer.text=\"\"",
                                          "detail Hello",
                                          "detail Dear"};
    std::vector<Step> steps;
    for (int i = 0; i < count; ++i) {
        const int row = 1 + below(4), column = 1 + below(4);
        switch (below(13)) {
            case 12:
                steps.push_back({Step::paste, copied[below(copied.size())]});
                break;
            case 0:
            case 1:
            case 2:
            case 3:
                steps.push_back({Step::type, texts[below(texts.size())]});
                break;
            case 4:
            case 5:
            case 6:
                steps.push_back({Step::key, keys[below(keys.size())]});
                break;
            case 7:
                steps.push_back({Step::go, "", row, column});
                break;
            case 8:
                steps.push_back({Step::set, "Set", row, 4});
                break;
            case 9:
                steps.push_back({below(2) ? Step::accept : Step::nextRow, ""});
                break;
            default:
                steps.push_back({Step::modify, statements[below(statements.size())]});
        }
    }
    return steps;
}

class Window {
public:
    explicit Window(const std::string& definition, bool isLetter) : isLetter_(isLetter) {
        const VX_HANDLE report = vxCompile(fromUtf8(definition).c_str(), nullptr, nullptr, nullptr);
        frame_ = vxMakeWindow(u"", 3700, 600, vxDefaultProcedure);
        window_ = vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, 3700, 600, frame_, 1, nullptr, report);
        vxShowWindow(frame_, 1);
        vxSetFocus(window_);
        orvexWait(0);
    }
    ~Window() { vxDestroyWindow(frame_); }
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    void act(const Step& step) {
        if (step.kind == Step::type) orvexType(fromUtf8(step.what).c_str());
        if (step.kind == Step::key) orvexPressKey(step.what.c_str());
        if (step.kind == Step::paste) {
            setClipboardText(fromUtf8(step.what));
            orvexPressKey("Ctrl+V");
        }
        int row = 0, column = 0;
        vxGetCurrentRowCol(window_, &row, &column);
        const bool isThere = row == step.row && column == step.column;
        if (step.kind == Step::go && !isThere) vxSetCurrentRowCol(window_, step.row, step.column);
        if (step.kind == Step::set) vxSetItemString(window_, step.row, step.column, u"Set");
        if (step.kind == Step::accept) vxOpAcceptText(window_);
        if (step.kind == Step::nextRow) vxOpScrollNextRow(window_);
        if (step.kind == Step::modify && isLetter_) modify(step.what);
        if (step.kind == Step::accept || step.kind == Step::set) orvexPressKey("Ctrl+A");
        orvexWait(0);
    }
    std::string state() const {
        int row = 0, column = 0;
        vxGetCurrentRowCol(window_, &row, &column);
        char16_t text[300] = {};
        vxGetCurrentText(window_, text, 300);
        return std::to_string(row) + " " + std::to_string(column) + " " + toUtf8(text) + "\n" + describe(u"orvex.data");
    }
    std::string text(const char16_t* attribute) const { return describe(attribute); }
    std::string body = "Dear";  // the first word of the text; modify() can change it

private:
    std::string describe(const char16_t* attribute) const {
        const char16_t* const answer = vxDescribe(window_, attribute);
        const std::string text = answer ? toUtf8(answer) : "";
        vxStgFree(window_, answer);
        return text;
    }
    void modify(std::string statement) {
        if (statement.starts_with("detail ")) {
            body = statement.substr(7);
            statement = "orvex.detail.text=\"" + bodyWith(body) + "\"";
        }
        vxStgFree(window_, vxModify(window_, fromUtf8(statement).c_str()));
    }

    const bool isLetter_;
    VX_HANDLE frame_ = 0, window_ = 0;
};

TEST(RandomFields, holdTheSameValuesInARichTextReportAndInAForm) {
    withoutDisplay([] {
        const int most = int(givenNumber("ORVEX_STEPS", 400));
        unsigned seed = givenNumber("ORVEX_SEED", 1);
        constexpr int inOneStory = 40;
        for (int done = 0; done < most; done += inOneStory, ++seed) {
            const std::vector<Step> steps = anySteps(seed, inOneStory);
            std::vector<std::string> inForm;
            {
                Window form(asForm(), false);
                for (const Step& step : steps) {
                    form.act(step);
                    inForm.push_back(form.state());
                }
            }
            Window letter(asLetter(), true);
            std::string last;
            for (std::size_t i = 0; i < steps.size(); ++i) {
                const auto& [kind, what, row, column] = steps[i];
                last +=
                    std::to_string(kind) + " " + what + " " + std::to_string(row) + " " + std::to_string(column) + "; ";
                letter.act(steps[i]);
                ASSERT_EQ(letter.state(), inForm[i]) << "seed " << seed << ": " << last;
            }
            std::string written = letter.text(u"orvex.detail.text");
            std::erase(written, '~');
            EXPECT_EQ(written, bodyWith(letter.body)) << "seed " << seed;
        }
    });
}

}  // namespace
