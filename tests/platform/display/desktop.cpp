// Keyboard input on a desktop with two windows, other programs, message boxes and input methods. No character may get
// into a field for which it was not typed.
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/events.h"
#include "orvex/items.h"
#include "orvex/print.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "platform/windows/queue.h"
#include "tests/person.h"

#include <xcb/xcb.h>

#include <memory>

namespace {

template <class Reply>
using Answer = std::unique_ptr<Reply, decltype(&std::free)>;

constexpr const char16_t* definition =
    uR"(release 10;
    orvex(units=1)
    header(height=30) detail(height=26) summary(height=0) footer(height=0)
    table(column=(type=char(20) name=word dbname="word"))
    data("", "", "")
    button(band=header name=ask text="&Ask" x="10" y="5" width="80" height="20" action="0" enabled=yes)
    column(band=detail id=1 x="10" y="3" width="180" height="20" border="2" tabsequence=10))";

// Alt+A shows a question, and F12 ends the program.
intptr_t procedure(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    constexpr int f12 = keyF1 + 11;
    if (message != VX_COMMAND) return vxDefaultProcedure(window, message, word, value);
    const int event = static_cast<int>(word >> 16 & 0xFFFF);
    if (event == VX_EVENT_BUTTON_CLICKED) vxAskPerson(window, u"Question", u"Shall it go on?", VX_BOX_YES_NO);
    if (event == VX_EVENT_KEY_DOWN && vxGetNotifyArgs(static_cast<VX_HANDLE>(value))[0] == f12) vxQuit(0);
    return 0;
}

struct Window {
    static constexpr int width = 200, height = 120;

    Window(const char16_t* title, int left, VX_WINDOW_PROCEDURE hears = procedure)
        : frame(vxMakeWindow(title, width, height, hears)) {
        const VX_HANDLE compiled = vxCompile(definition, nullptr, nullptr, nullptr);
        report =
            vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, width, height, frame, 1, nullptr, compiled);
        vxMoveWindow(frame, left, 0, width, height);
        vxShowWindow(frame, 1);
        vxSetFocus(report);
    }
    ~Window() { vxDestroyWindow(frame); }
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    std::string words() const {
        vxOpAcceptText(report);
        std::string all;
        for (int row = 1; row <= vxOpRowCount(report); ++row) {
            char16_t word[21] = u"";
            vxGetItemString(report, row, 1, word, 21, 0, 0);
            all += toUtf8(word) + "|";
        }
        return all;
    }

    const VX_HANDLE frame;
    VX_HANDLE report = 0;
};

TEST(Desktop, textGoesIntoTheWindowThatTheUserHasClicked) {
    onDisplay("400x200", [](RealDisplay&) {
        const Window one(u"One", 0), two(u"Two", 100);
        const std::string type = "xdotool type --delay " + std::to_string(pace) + " ";
        playByHand("Two",
                   "one=$(xdotool search --name '^One$');"
                   // This brings the older window to the front.
                   "xdotool windowraise $one windowfocus $one sleep 0.4 mousemove 150 43 click 1;" +
                       type +
                       "first; xdotool key Tab;"
                       // The user switches to another program for a moment.
                       "eval $(xdotool mousemove 390 190 getmouselocation --shell);"
                       "xdotool windowfocus $WINDOW sleep 0.6 windowfocus $one sleep 0.4;" +
                       type + "second; xdotool key Tab key alt+a sleep 0.4 key Return sleep 0.4;" + type + "third;");
        EXPECT_EQ(one.words(), "first|second|third|");
        EXPECT_EQ(two.words(), "|||");
    });
}

// The program is slow, asks a question, and prints. What the user types meanwhile must neither answer the question nor
// cancel printing.
int answer = 0, printed = 0;
intptr_t slowProcedure(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    const int event = static_cast<int>(word >> 16 & 0xFFFF);
    const auto report = static_cast<VX_HANDLE>(value);
    if (message == VX_COMMAND && event == VX_EVENT_ITEM_CHANGED && answer == 0) {
        usleep(400'000);
        answer = vxAskPerson(window, u"Question", u"Shall it go on?", VX_BOX_YES_NO);
    }
    if (message == VX_COMMAND && event == VX_EVENT_PRINT_PAGE) usleep(50'000);
    if (message == VX_COMMAND && event == VX_EVENT_BUTTON_CLICKED) printed = vxPrintObject(report, 1, 0) == 0 ? 1 : -1;
    return message == VX_COMMAND && event == VX_EVENT_BUTTON_CLICKED ? 0 : procedure(window, message, word, value);
}

TEST(Desktop, typingAheadLosesNothing) {
    onDisplay("400x200", [](RealDisplay&) {
        answer = printed = 0;
        const Window window(u"One", 0, slowProcedure);
        vxModify(window.report, u"orvex.print.filename='/dev/null' orvex.print.copies=30");
        const std::string type = "xdotool type --delay 60 ";
        playByHand("One", "xdotool mousemove 50 43 click 1;" + type + "one; xdotool key Tab;" + type +
                              "two; xdotool key Return; sleep 0.6; xdotool key alt+n sleep 0.3;" + type +
                              "three; xdotool key alt+a;" + type + "' and four';" +
                              "sleep 2; xdotool key Up key Up key ctrl+a; xdotool type --delay 400 'Ελένη';");
        EXPECT_EQ(answer, VX_ANSWER_NO);
        EXPECT_EQ(printed, 1);
        EXPECT_EQ(window.words(), "Ελένη|two|three and four|");
    });
}

// While the program is busy, the user clicks twice: on a performance, and then on a seat. For each click, the program
// posts itself a message to show the seats.
std::string order;
intptr_t postingProcedure(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    constexpr unsigned showSeats = 1500;
    constexpr int f11 = keyF1 + 10;
    const int event = message == VX_COMMAND ? static_cast<int>(word >> 16 & 0xFFFF) : 0;
    if (event == VX_EVENT_KEY_DOWN && vxGetNotifyArgs(static_cast<VX_HANDLE>(value))[0] == f11) usleep(700'000);
    if (event == VX_EVENT_CLICKED) order += "click ", vxPost(window, showSeats, 0, 0);
    if (message == showSeats) order += "seats ";
    return procedure(window, message, word, value);
}

TEST(Desktop, messagesPostedByAClickComeBeforeTheNextClick) {
    onDisplay("400x200", [](RealDisplay&) {
        const Window window(u"One", 0, postingProcedure);
        playByHand("One", "xdotool key F11 mousemove 50 43 click 1 mousemove 50 69 click 1 sleep 1;");
        EXPECT_EQ(order, "click seats click seats ");
    });
}

// Returns the titles of all windows, as desktops read them.
std::string shownTitles() {
    xcb_connection_t* const server = xcb_connect(nullptr, nullptr);
    const auto atom = [&](std::string_view name) {
        const auto length = static_cast<std::uint16_t>(name.size());
        const auto asked = xcb_intern_atom(server, 0, length, name.data());
        const Answer<xcb_intern_atom_reply_t> answer(xcb_intern_atom_reply(server, asked, nullptr), std::free);
        return answer->atom;
    };
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server)).data->root;
    const Answer<xcb_query_tree_reply_t> tree(xcb_query_tree_reply(server, xcb_query_tree(server, root), nullptr),
                                              std::free);
    std::string titles;
    for (int i = 0; i < xcb_query_tree_children_length(tree.get()); ++i) {
        const auto asked = xcb_get_property(server, 0, xcb_query_tree_children(tree.get())[i], atom("_NET_WM_NAME"),
                                            atom("UTF8_STRING"), 0, 100);
        const Answer<xcb_get_property_reply_t> title(xcb_get_property_reply(server, asked, nullptr), std::free);
        titles.append(static_cast<const char*>(xcb_get_property_value(title.get())),
                      static_cast<std::size_t>(xcb_get_property_value_length(title.get())));
    }
    xcb_disconnect(server);
    return titles;
}

TEST(Desktop, titlesCanContainGreekLetters) {
    onDisplay("400x200", [](RealDisplay&) {
        const Window window(u"Orders – Ελένη", 0);
        EXPECT_EQ(shownTitles(), "Orders – Ελένη");
        vxSetTitle(window.frame, u"");
        EXPECT_EQ(shownTitles(), "");
    });
}

// A click on the button keeps the program busy for a moment, and then it asks a question. After Alt+A it asks at once.
// If the user types a text that ends with "?", the program posts itself a message, and asks when the message arrives.
constexpr unsigned asks = 1500;
std::string answers;
intptr_t askingProcedure(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    const int event = message == VX_COMMAND ? static_cast<int>(word >> 16 & 0xFFFF) : 0;
    const bool isPressed = event == VX_EVENT_BUTTON_CLICKED;
    if (isPressed && !isKeyDown(keyAlt)) usleep(500'000);
    if (isPressed || message == asks)
        answers +=
            vxAskPerson(window, u"Question", u"Shall it go on?", VX_BOX_YES_NO) == VX_ANSWER_YES ? "Yes " : "No ";
    if (event == VX_EVENT_EDIT_CHANGED) {
        const intptr_t typed = vxGetNotifyArgs(static_cast<VX_HANDLE>(value))[2];
        if (std::u16string_view(reinterpret_cast<const char16_t*>(typed)).ends_with(u'?')) vxPost(window, asks, 0, 0);
    }
    return isPressed || message == asks ? 0 : procedure(window, message, word, value);
}

// A question has just appeared. If the user has typed anything since then, the next Enter, space or Escape belongs to
// this text and does not answer the question. Each case ends with Alt+N, which answers a question that is still open.
TEST(Desktop, keyThatEndsATypedTextAnswersNoQuestion) {
    onDisplay("400x200", [](RealDisplay&) {
        const struct {
            const char *keys, *answer;
        } cases[] = {
            {"Return", "Yes "},
            {"space", "Yes "},
            {"Tab Return", "No "},
            {"n Return", "No "},
            {"n Tab Return", "No "},
            // Users who type numbers into a report press Enter to go to the next row, and once more to skip this row.
            // They may do so before they notice a question. So only a third Enter answers it.
            {"2 7 0 Return Return", "No "},
            {"2 7 0 Return Return Return", "Yes "},
            {"n space t", "No "},
            {"n Escape Return", "Yes "},
        };
        std::string commands = "xdotool mousemove 50 43 click 1;", expected;
        for (const auto& [keys, answer] : cases) {
            commands += "xdotool key alt+a sleep 0.3 key --delay 30 " + std::string(keys) +
                        " sleep 0.1 key alt+n key alt+n sleep 0.2;";
            expected += answer;
        }
        answers.clear();
        const Window window(u"One", 0, askingProcedure);
        playByHand("One",
                   commands +
                       "xdotool type 'why?'; xdotool sleep 0.3 type ' so'; xdotool key alt+n key alt+n sleep 0.2;"
                       // Here the user stops typing, and reads the question.
                       "xdotool type 'how?'; xdotool sleep 0.3 key Return key Return sleep 0.2 key alt+n sleep 0.2;");
        EXPECT_EQ(answers, expected + "No Yes ");
        EXPECT_EQ(window.words(), "why?how?|||");
    });
}

// While the program is busy, the user clicks another field and types. If a question appears before the click is
// handled, both the click and the text are dropped. If only the click were dropped, the text would get into the old
// field.
TEST(Desktop, textForAnotherFieldIsDroppedWithItsClick) {
    onDisplay("400x200", [](RealDisplay&) {
        const Window window(u"One", 0, askingProcedure);
        const std::string press = "xdotool mousemove 50 15 click 1 sleep 0.1 ", type = "; xdotool type --delay 30 ",
                          answer = "; xdotool sleep 0.6 key alt+n key alt+n sleep 0.2 type ";
        playByHand("One", "xdotool mousemove 50 43 click 1 type a;" + press + "mousemove 50 95 click 1" + type + "55" +
                              answer + "b;" + press + "click 1" + type + "c" + answer + "d;" + press +
                              "mousemove 90 43 click 1" + type + "e" + answer + "f;");
        EXPECT_EQ(window.words(), "abcdef|||");
    });
}

// If the user clicks another field before a syllable is finished, the syllable stays in the field where it was shown.
TEST(Desktop, composedTextStaysInItsField) {
    withoutDisplay([] {
        const Window window(u"One", 0);
        orvexWait(0);
        composeInput(u"ㄱ");
        composeInput(u"그");
        keyInput(0, true, u"글");
        composeInput(u"나");
        orvexMouse(window.report, 50, 69, "click", 0);
        composeInput(u"다");
        EXPECT_EQ(window.words(), "글나|다||");
        composeInput(u"라");
        composeInput(u"");
        orvexPressKey("Tab");
        EXPECT_EQ(window.words(), "글나|다||");
    });
}

}  // namespace
