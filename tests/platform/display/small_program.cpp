// A small program with a few controls and a message box. It is used by a script without a display, and with real keys
// and clicks on a display. Both runs must end in the same state.
#include "platform/windows/dialogs.h"
#include "tests/person.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// The labels have the id -1, so item() cannot mistake one for a control with a number from this
// list.
enum Id { name = 10, count, note, list, urgent, save };

// `frame` must be set before make() is called, because add() uses it as the parent and item()
// searches its children.
struct Program {
    WindowHandle frame = 0;
    std::string answers;

    WindowHandle add(std::u16string_view className, std::u16string_view text, const Rect& area, int id,
                     std::uint32_t style) const {
        const WindowHandle control = createWindow({.className = className,
                                                   .text = text,
                                                   .style = style | styleChild | styleVisible,
                                                   .area = area,
                                                   .parent = frame,
                                                   .id = id});
        // 9 points at 96 dots per inch are 12 pixels. The resolution is fixed here and not taken
        // from the display.
        setEditFont(control, prepareFont({.face = u"Tahoma", .height = heightOfPoints(9, 96)}));
        return control;
    }
    WindowHandle item(int id) const {
        for (const WindowHandle control : childrenOf(frame))
            if (idOf(control) == id) return control;
        return 0;
    }
    void make() {
        const auto label = [&](std::u16string_view text, int top) {
            add(u"static", text, {16, top, 90, top + 20}, -1, 0);
        };
        label(u"Name", 20);
        add(u"edit", u"", {96, 16, 296, 40}, name, styleBorder);
        label(u"Count", 52);
        const WindowHandle mask =
            add(u"kredit100", u"", {96, 48, 176, 72}, count, std::uint32_t{styleBorder} | editSpin | editRight);
        maskOf(mask)->setMask(u"##0", FormatKind::number);
        // The mask has room for three digits, but the range ends at 20. The steps rely on this:
        // from 18, Up and one click on the arrow lead to 20, and the next click changes nothing.
        maskOf(mask)->setOptions({.spinRange = u"0~20"});
        label(u"Note", 84);
        add(u"edit", u"", {96, 80, 296, 150}, note, std::uint32_t{styleBorder} | editMultiline | styleVerticalScroll);
        add(u"scrollbar", u"", {310, 16, 326, 190}, list, 1);
        setScrollBar(item(list), ScrollDirection::vertical, {.most = 99, .page = 20});
        add(u"button", u"Urgent", {96, 160, 176, 180}, urgent, buttonCheckBox);
        add(u"button", u"Save", {216, 160, 296, 188}, save, buttonDefault);
    }
    void command(int id, int notice) {
        if (id != save || notice != noticeClicked) return;
        const int answer = showMessageBox({.caption = u"Small program",
                                           .text = u"The name is already in use. Shall the new one take its place?",
                                           .buttons = BoxButtons::yesNo,
                                           .owner = frame});
        answers += answer == answerYes ? "yes " : "no ";
    }
    void scroll(int code, int position) {
        // `bar` is a copy, so a new position takes effect only through setScrollBar. Codes that
        // are not handled put the old position back.
        ScrollBar bar = scrollBar(item(list), ScrollDirection::vertical);
        if (code == scrollLineDown) ++bar.position;
        if (code == scrollPageDown) bar.position += bar.page;
        if (code == scrollThumb) bar.position = position;
        setScrollBar(item(list), ScrollDirection::vertical, bar);
    }
    // Puts what the steps change into one text: the answers, the three fields, each followed by
    // "|", the check box and the scroll position.
    std::string state() const {
        std::string state = answers;
        for (const int id : {name, count, note}) state += toUtf8(windowText(item(id))) + "|";
        return state + (isChecked(item(urgent)) ? "urgent " : "") +
               std::to_string(scrollBar(item(list), ScrollDirection::vertical).position);
    }
};
// procedure() is a plain function and gets no Program, so it reaches the current one through this
// pointer. useProgram() sets it before it makes the window, so that it is valid for the first
// message.
Program* program = nullptr;

std::intptr_t procedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (message == messageCommand) program->command(lowWord(word), highWord(word));
    if (message == messageVerticalScroll) program->scroll(lowWord(word), highWord(word));
    return defaultProcedure(window, message, word, value);
}

// Handles F11, which saves a picture, and F12, which ends the program. They work in all text fields.
std::intptr_t editKeys(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    enum { f11 = keyF1 + 10, f12 };
    if (message == messageKeyDown && word == f11)
        orvexSavePicture(window, (testing::TempDir() + "orvex_small_program.png").c_str());
    if (message == messageKeyDown && word == f12) quitMessages();
    return classProcedureOf(window)(window, message, word, value);
}

// A box step stands before the click that opens the question, because the program then waits in
// showMessageBox until it has an answer. `Lee` is copied from the name and pasted into the note,
// and the second Ctrl+Z takes back the first, so `Dr ` remains. The click on the note before F11
// and F12 is needed because the text fields handle these keys, and F12 ends the program.
const std::vector<Step> steps = {
    {Step::click, "200 28"},
    {Step::text, "Anna Lee"},
    {Step::keys, "Ctrl+Left Shift+End Ctrl+C Home"},
    {Step::text, "Dr "},
    {Step::keys, "Ctrl+Z Ctrl+Z"},
    {Step::click, "120 60"},
    {Step::text, "1x"},
    {Step::keys, "Left Delete"},
    {Step::text, "8"},
    {Step::keys, "Up"},
    {Step::click, "166 54"},
    {Step::click, "166 54"},  // this click has no effect, because the number is already at its maximum
    {Step::click, "150 100"},
    {Step::text, "first"},
    {Step::keys, "Enter Ctrl+V Enter"},
    {Step::text, "one two three four five six seven eight nine ten eleven twelve"},
    {Step::keys, "Enter Enter"},
    {Step::text, "end"},
    {Step::click, "318 182"},
    {Step::drag, "318 50 318 90"},
    {Step::click, "110 170"},
    {Step::box, "No"},
    {Step::click, "250 174"},
    {Step::box, "Yes"},
    {Step::click, "250 174"},
    {Step::click, "150 100"},
    {Step::keys, "F11 F12"},
};

void useProgram() {
    Program used;
    program = &used;
    used.frame = vxMakeWindow(u"Small program", 340, 204, procedure);
    used.make();
    for (const int id : {name, count, note}) replaceProcedure(used.item(id), editKeys);
    // At 0, 0 the points in the steps are the same for the window and for the display, which is
    // 340x204 as well.
    vxMoveWindow(used.frame, 0, 0, 340, 204);
    vxShowWindow(used.frame, 1);
    if (vxHasDisplay())
        playByHand("Small program", steps);
    else
        playByScript(used.frame, steps);
    // The state is read before the window is destroyed, because the texts are kept in its
    // controls.
    EXPECT_EQ(used.state(),
              "no yes Dr Anna Lee|20|first\r\nLee\r\none two three four five six seven eight nine ten eleven twelve"
              "\r\n\r\nend|urgent 28");
    vxDestroyWindow(used.frame);
}

TEST(SmallProgram, endsInTheExpectedStateAfterAScript) { withoutDisplay(useProgram); }

TEST(SmallProgram, endsInTheExpectedStateAfterRealKeysAndClicks) {
    onDisplay("340x204", [](RealDisplay&) { useProgram(); });
}

}  // namespace
