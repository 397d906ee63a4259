// A field of a rich text report calls a function of the program while the text is being laid out. The report must still
// work afterwards, even if this function prints, sorts the rows, or destroys the field.
#include "orvex/functions.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/items.h"
#include "orvex/print.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "tests/person.h"

#include <functional>
#include <map>

namespace {

// The field asked is in the header and in the detail, so laying out the text calls the function
// repeatedly. The names are not in alphabetical order, so sorting really moves rows. The column
// name has a tabsequence, and the test types into it.
constexpr std::u16string_view definition =
    uR"~(release 10; orvex(units=1 processing=7 print.filename="/dev/null")
header(text="{\rtf1 {\field{\*\fldinst MERGEFIELD asked}{\fldrslt}} page\par}")
detail(text="{\rtf1 Dear {\field{\*\fldinst MERGEFIELD name}{\fldrslt}}, {\field{\*\fldinst MERGEFIELD asked}{\fldrslt}}\par}")
table(column=(type=char(40) name=name dbname="name")) data("Cid", "Ann", "Bob")
column(id=1 tabsequence=10 width.autosize=yes) compute(name=asked expression="asked()" width.autosize=yes))~";

using Act = std::function<void(VX_HANDLE report)>;

// The message is freed without being looked at. What counts is the state of the report afterwards,
// not whether the change was accepted.
void change(VX_HANDLE report, const char16_t* statement) { vxStgFree(report, vxModify(report, statement)); }
std::string describe(VX_HANDLE report, const char16_t* attribute) {
    const char16_t* const answer = vxDescribe(report, attribute);
    // The answer is copied before it is freed, and a null pointer becomes an empty text.
    const std::string text = answer ? toUtf8(answer) : "";
    vxStgFree(report, answer);
    return text;
}

TEST(FieldsThatCallTheProgram, doNotBreakTheReportWhateverTheProgramDoes) {
    const std::map<std::string, Act> acts = {
        {"describe", [](VX_HANDLE report) { describe(report, u"orvex.detail.text\torvex.syntax"); }},
        {"change the text", [](VX_HANDLE report) { change(report, u"orvex.header.text=\"Other\""); }},
        {"print", [](VX_HANDLE report) { vxPrintObject(report, 0, 0); }},
        {"sort",
         [](VX_HANDLE report) {
             vxOpSetSort(report, u"name A");
             vxOpSort(report);
         }},
        {"go to a row", [](VX_HANDLE report) { vxOpScrollToRow(report, 3); }},
        {"type", [](VX_HANDLE report) { vxSetCurrentText(report, u"Eve"); }},
        {"accept", [](VX_HANDLE report) { vxOpAcceptText(report); }},
        {"delete", [](VX_HANDLE report) { vxOpDeleteRow(report, 1); }},
        {"paint", [](VX_HANDLE report) { orvexPixel(report, 1, 1); }},
        {"press keys", [](VX_HANDLE) { orvexType(u"xyz"); }},
        {"press the mouse", [](VX_HANDLE report) { orvexMouse(report, 60, 30, "click", 0); }},
        {"destroy the field", [](VX_HANDLE report) { change(report, u"destroy asked"); }},
        {"close", [](VX_HANDLE report) { vxDestroyWindow(report); }},
    };
    for (const auto& [name, act] : acts) {
        SCOPED_TRACE(name);
        withoutDisplay([&act = act] {
            // These are static because `asked` is passed as a plain function and therefore can't
            // capture anything.
            static int calls = 0;
            static Act wanted;
            const auto asked = [](void*, VX_HANDLE report, const VX_CALL_VALUE*, int, VX_CALL_VALUE* result) {
                if (++calls > 2) wanted(report);  // the window exists by now
                result->kind = VX_CALL_TEXT;
                result->text = u"thanks";
            };
            // The act must be set before the function can be called, since calling an empty
            // std::function throws an exception. The function is registered before the definition
            // that mentions it is compiled.
            wanted = act;
            ASSERT_EQ(vxRegisterFunction(u"asked", "t", asked, nullptr), 0);
            const VX_HANDLE report = vxCompile(std::u16string(definition).c_str(), nullptr, nullptr, nullptr);
            const VX_HANDLE frame = vxMakeWindow(u"", 600, 300, vxDefaultProcedure);
            const VX_HANDLE window =
                vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, 600, 300, frame, 1, nullptr, report);
            vxShowWindow(frame, 1);
            vxSetFocus(window);
            orvexWait(0);
            // Typing, leaving the field with Tab and changing the footer give the report several
            // reasons to lay out its text again while the act interferes.
            orvexType(u"Ma");
            orvexPressKey("Tab");
            change(window, u"orvex.footer.text=\"Bye\"");
            orvexWait(0);
            // The act runs from the third call on. With fewer calls it would not have run, and the
            // test would prove nothing.
            EXPECT_GT(calls, 2);
            // The function is still called from here on, so it gets an act that does nothing
            // instead of an empty one.
            wanted = [](VX_HANDLE) {};
            // Afterwards the report must still work.
            if (vxOpRowCount(window) > 0) {
                vxSetCurrentRowCol(window, 1, 1);
                orvexType(u"Zoe");
                EXPECT_EQ(vxOpAcceptText(window), 1);
                // There is room for 8 characters and the final zero, and this size is passed
                // along.
                char16_t stored[9];
                EXPECT_EQ(vxGetItemString(window, 1, 1, stored, 9, 0, 0), 0);
                EXPECT_EQ(toUtf8(stored), "Zoe");
            }
            vxDestroyWindow(frame);
        });
    }
}

}  // namespace
