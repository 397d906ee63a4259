// Commands for reports in windows: keys, the mouse, what is drawn and what is printed.
#include "host/text.h"
#include "orvex/control.h"
#include "orvex/events.h"
#include "orvex/print.h"
#include "orvex/properties.h"
#include "orvex/testing.h"
#include "orvex/windows.h"
#include "tests/command.h"
#include "tests/runner/session.h"

#include <algorithm>
#include <array>
#include <cstdio>

namespace {

// The session that receives the events of a report in a window. They are sent to the frame, the window around the
// report.
Session* listening = nullptr;

// Handles VX_COMMAND itself and leaves all other messages to the default procedure. The upper 16
// bits of the word hold the event code and the value holds the report. While no session listens,
// events are dropped. From here they take the same way through Session::heard() as those of
// notify() in commands_report.cpp.
intptr_t frameProcedure(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    if (message != VX_COMMAND) return vxDefaultProcedure(window, message, word, value);
    if (listening) listening->heard(static_cast<VX_HANDLE>(value), static_cast<int>(word >> 16 & 0xFFFF));
    return 0;
}

// Base 0 accepts decimal and hexadecimal numbers: "16" and "0x10" both give 16, but "010" is octal
// and gives 8. A word that is no number gives 0.
int numberIn(const std::string& word) { return static_cast<int>(std::strtol(word.c_str(), nullptr, 0)); }
int numberAt(const Command& command, std::size_t index) {
    if (index >= command.words.size()) throw CaseFailure(command.name + " needs more numbers");
    return numberIn(command.words[index]);
}

Answer window(Session& session, const Command& command) {
    constexpr uint32_t childWithBars = 0x50300000;
    const int width = numberAt(command, 0), height = numberAt(command, 1);
    // Optional style bits are added to the fixed ones, so a test can switch bits on but not off.
    const uint32_t style =
        command.words.size() > 2 ? static_cast<uint32_t>(std::strtoul(command.words[2].c_str(), nullptr, 0)) : 0;
    orvexStandAlone();
    // Set before the windows exist, so that events raised while they are created already find
    // their session. There is one listener for the whole process: the latest `window` command
    // decides which session hears the events.
    listening = &session;
    const VX_HANDLE frame = vxMakeWindow(u"", width, height, frameProcedure);
    // The frame is the parent, which is why the events of the report arrive in frameProcedure().
    const VX_HANDLE shown = vxCreateWindow(nullptr, nullptr, childWithBars | style, 0, 0, width, height, frame, 1,
                                           nullptr, session.current());
    if (!shown) throw CaseFailure("the report cannot be shown");
    vxShowWindow(frame, 1);
    vxSetFocus(shown);
    orvexWait(0);
    // Drops what was recorded while the window was created, shown and focused. The command
    // `events` then lists only what later commands cause. The wait has to come first, or events
    // that it delivers would stay in the list.
    session.events.clear();
    return noAnswer();
}

Answer message(Session& session, const Command& command) {
    const intptr_t answer = vxSendMessage(session.window(), static_cast<unsigned>(numberAt(command, 0)),
                                          static_cast<uintptr_t>(numberAt(command, 1)), numberAt(command, 2));
    return {std::to_string(answer)};
}

// Presses the keys in the order given. An unknown name ends the command, but the keys before it
// have already been pressed.
Answer key(Session& session, const Command& command) {
    for (const std::string& name : command.words)
        if (!orvexPressKey(name.c_str())) throw CaseFailure("there is no key '" + name + "'");
    (void)session;
    orvexWait(0);
    return noAnswer();
}

// Holds keys down. If a key is already down, this is a repeated press, as when a user holds the key.
Answer hold(Session&, const Command& command) {
    // The 1 means down. Nothing here lets the keys go again, so they stay down after the command,
    // unlike those of HeldKeys.
    for (const std::string& name : command.words)
        if (!orvexHoldKey(name.c_str(), 1)) throw CaseFailure("there is no key '" + name + "'");
    return noAnswer();
}

Answer type(Session& session, const Command& command) {
    orvexType(utf16Of(session.plain(session.textOf(command))).c_str());
    orvexWait(0);
    return noAnswer();
}

Answer box(Session&, const Command& command) {
    static const std::array<std::pair<const char*, int>, 4> answers = {
        {{"ok", 1}, {"cancel", 2}, {"yes", 6}, {"no", 7}}};
    // Without a word, the answer is "ok". A word that is not in the table is read as a number, so
    // `box 4` passes 4 on.
    const std::string wanted = command.words.empty() ? "ok" : command.words[0];
    const auto found = std::ranges::find_if(answers, [&](const auto& answer) { return wanted == answer.first; });
    orvexAnswerBox(found == answers.end() ? numberIn(wanted) : found->second);
    return noAnswer();
}

Answer boxes(Session&, const Command&) {
    Answer answer;
    orvexShownBoxes(
        [](void* to, const char16_t* caption, const char16_t* text) {
            // Each box becomes one line, with a tab between caption and text.
            static_cast<Answer*>(to)->push_back(utf8Of(caption) + "\t" + utf8Of(text));
        },
        &answer);
    return answer;
}

Answer wait(Session&, const Command& command) {
    orvexWait(numberAt(command, 0));
    return noAnswer();
}

void mouse(const Session& session, int x, int y, const char* what, int steps = 0) {
    orvexMouse(session.window(), x, y, what, steps);
}

// Holds Shift and Ctrl down until the end of the scope, if the command names them.
class HeldKeys {
public:
    explicit HeldKeys(const Command& command) {
        // Looks through all words, so the names of the keys can stand anywhere among the
        // coordinates.
        for (const auto& [word, key] : {std::pair{"shift", "Shift"}, {"ctrl", "Ctrl"}})
            if (std::ranges::find(command.words, word) != command.words.end()) held_.push_back(key);
        for (const char* key : held_) orvexHoldKey(key, 1);
    }
    // Also runs when an exception leaves the scope. In wheel(), a missing number throws while the
    // keys are down, and they are still released.
    ~HeldKeys() {
        for (const char* key : held_) orvexHoldKey(key, 0);
    }
    // A copy would release the same keys a second time.
    HeldKeys(const HeldKeys&) = delete;
    HeldKeys& operator=(const HeldKeys&) = delete;

private:
    std::vector<const char*> held_;
};

Answer click(Session& session, const Command& command) {
    const int x = numberAt(command, 0), y = numberAt(command, 1);
    const char* what = "click";
    // If both words occur, the last one counts. Coordinates and key names are passed over.
    for (const std::string& word : command.words)
        if (word == "right" || word == "double") what = word == "right" ? "right" : "double";
    {
        // The inner block ends before orvexWait(), so the keys are down for the click itself and
        // up again by then.
        const HeldKeys held(command);
        mouse(session, x, y, what);
    }
    orvexWait(0);
    return noAnswer();
}

// Takes the start and the end point. The button goes up at the point to which the mouse has moved,
// and the wait follows only after all three steps.
Answer drag(Session& session, const Command& command) {
    mouse(session, numberAt(command, 0), numberAt(command, 1), "down");
    mouse(session, numberAt(command, 2), numberAt(command, 3), "move");
    mouse(session, numberAt(command, 2), numberAt(command, 3), "up");
    orvexWait(0);
    return noAnswer();
}

Answer pointer(Session& session, const Command& command) {
    return {orvexPointer(session.window(), numberAt(command, 0), numberAt(command, 1))};
}

Answer wheel(Session& session, const Command& command) {
    {
        const HeldKeys held(command);
        // The wheel turns at the fixed point 5, 5 of the window, and the first number gives the
        // steps.
        mouse(session, 5, 5, "wheel", numberAt(command, 0));
    }
    orvexWait(0);
    return noAnswer();
}

Answer drawn(Session& session, const Command& command) {
    constexpr int everywhere = 1 << 20;
    // A part needs all four numbers: left, top, width and height. `drawn 10 20 100 50` covers 10
    // to 110 across and 20 to 70 down. With fewer than four, they are ignored and the area reaches
    // from 0 to 1048576 both ways.
    const bool isPart = command.words.size() >= 4;
    const int left = isPart ? numberAt(command, 0) : 0, top = isPart ? numberAt(command, 1) : 0;
    const int right = isPart ? left + numberAt(command, 2) : everywhere,
              bottom = isPart ? top + numberAt(command, 3) : everywhere;
    Answer answer;
    orvexDrawnTexts(
        session.current(), left, top, right, bottom,
        [](void* to, int x, int y, const char16_t* text) {
            static_cast<Answer*>(to)->push_back(std::to_string(x) + " " + std::to_string(y) + " \"" + utf8Of(text) +
                                                '"');
        },
        &answer);
    return answer;
}

Answer pixel(Session& session, const Command& command) {
    const int color = orvexPixel(session.window(), numberAt(command, 0), numberAt(command, 1));
    if (color < 0) return {"outside"};
    char text[8];
    // The lowest byte is printed first, so the number 0x332211 is shown as #112233. With the null
    // at the end, this fills the 8 characters exactly.
    std::snprintf(text, sizeof text, "#%02x%02x%02x", color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
    return {text};
}

Answer picture(Session& session, const Command& command) {
    if (!orvexSavePicture(session.window(), session.path(session.plain(command.words.at(0))).c_str()))
        throw CaseFailure("the picture cannot be written");
    return noAnswer();
}

// The commands `print` and `page` of the test records print a report, and read the texts of its pages with the program
// pdftotext.

std::string shellWord(const std::string& text) {
    // Within single quotes the shell leaves every character as it is, except the single quote.
    // That one closes the quotes, adds an escaped quote and opens them again: it's becomes
    // 'it'\''s'.
    std::string result = "'";
    for (const char character : text) result += character == '\'' ? std::string("'\\''") : std::string(1, character);
    return result + "'";
}

Answer print(Session& session, const Command& command) {
    const std::string file = session.path(command.words.empty() ? "OUT/printed.pdf" : session.plain(command.words[0]));
    const std::u16string setting = u"orvex.print.filename=\"" + utf16Of(file) + u"\"";
    // The text that vxModify() returns belongs to the caller and is given back at once.
    vxStgFree(session.current(), vxModify(session.current(), setting.c_str()));
    // The command `page` reads this file, so `print` has to run before it.
    session.printed = file;
    if (vxPrintObject(session.current(), 0, 0) != 0) return {"-1"};
    const std::string facts = outputOf("pdfinfo " + shellWord(file) + " 2>/dev/null");
    const std::size_t pages = facts.find("Pages:");
    // Skips the 6 characters of "Pages:". atoi() then passes over the spaces and stops after the
    // digits, so "Pages:   3" gives 3.
    return {pages == facts.npos ? "no pages" : std::to_string(std::atoi(facts.c_str() + pages + 6))};
}

Answer page(Session& session, const Command& command) {
    const std::string number = std::to_string(numberAt(command, 0));
    // The same number as first and last page limits the output to that page, and the dash sends it
    // to standard output.
    std::string text =
        outputOf("pdftotext -layout -f " + number + " -l " + number + " " + shellWord(session.printed) + " -");
    // pdftotext ends a page with a form feed, which would otherwise count as text on a line of its
    // own.
    std::erase(text, '\f');
    Answer lines;
    for (const std::string& line : textAnswer(text)) {
        std::string words;  // the line, in which several spaces have become a single one
        // A space is kept only after another character, so spaces at the start vanish and the line
        // "  a   b " becomes "a b " here. The loop below removes the space at the end.
        for (const char character : line)
            if (character != ' ' || (!words.empty() && words.back() != ' ')) words += character;
        while (!words.empty() && words.back() == ' ') words.pop_back();
        // Empty lines are left out, so the answer does not depend on the vertical gaps that the
        // layout produces.
        if (!words.empty()) lines.push_back(words);
    }
    return lines;
}

const CommandRow rows[] = {{"window", window},   {"message", message}, {"key", key},     {"type", type},
                           {"box", box},         {"boxes", boxes},     {"wait", wait},   {"click", click},
                           {"drag", drag},       {"wheel", wheel},     {"drawn", drawn}, {"pixel", pixel},
                           {"picture", picture}, {"print", print},     {"page", page},   {"pointer", pointer},
                           {"hold", hold}};

}  // namespace
