// Exchanging text with other programs through the clipboard.
#include "platform/windows/queue.h"
#include "tests/person.h"

#include <gtest/gtest.h>
#include <xcb/xcb.h>

#include <cstdio>
#include <cstdlib>

namespace {

std::string saidBy(const std::string& command) {
    std::string said;
    FILE* const program = popen(command.c_str(), "r");
    for (int character = 0; (character = std::fgetc(program)) != EOF;) said += static_cast<char>(character);
    pclose(program);
    return said;
}

TEST(Clipboard, exchangesFormattedText) {
    onDisplay("400x300", [](RealDisplay&) {
        const std::string take = "timeout 5 xclip -selection clipboard -o -t ";
        setClipboardText(u"bold €", u"{\\rtf1\\b bold}");
        EXPECT_EQ(saidBy(take + "text/rtf"), "{\\rtf1\\b bold}");
        EXPECT_EQ(saidBy(take + "UTF8_STRING"), "bold €");
        EXPECT_EQ(clipboardText(), u"bold €");
        setClipboardText(u"plain");
        EXPECT_EQ(saidBy(take + "UTF8_STRING"), "plain");
        EXPECT_EQ(saidBy(take + "text/rtf 2>/dev/null"), "");

        // The other program owns the clipboard only after a moment, so wait for the text.
        const auto give = [](const std::string& text, std::size_t size) {
            EXPECT_EQ(std::system((text + " | xclip -selection clipboard").c_str()), 0);
            for (int i = 0; i < 500 && clipboardText().size() != size; ++i) usleep(10'000);
        };
        give("printf '{\\\\rtf1 other}'", 13);
        EXPECT_EQ(clipboardRichText(), u"{\\rtf1 other}");
        // This text is too long for a single message between two programs.
        give("(printf '{\\\\rtf1 '; head -c 9000000 /dev/zero | tr '\\0' a)", 9'000'007);
        EXPECT_EQ(clipboardRichText().size(), 9'000'007u);
        give("printf x", 1);
        EXPECT_EQ(clipboardText(), u"x");
        EXPECT_FALSE(clipboardRichText().given());
    });
}

// If another program does not answer, wait for it only once, and not again for each format of the text.
TEST(Clipboard, waitsOnceForAProgramThatHangs) {
    onDisplay("400x300", [](RealDisplay&) {
        xcb_connection_t* const hanging = xcb_connect(nullptr, nullptr);
        const xcb_window_t window = xcb_generate_id(hanging);
        const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(hanging)).data->root;
        xcb_create_window(hanging, 0, window, root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, 0, 0, nullptr);
        constexpr std::string_view name = "CLIPBOARD";
        xcb_intern_atom_reply_t* const clipboard =
            xcb_intern_atom_reply(hanging, xcb_intern_atom(hanging, 0, name.size(), name.data()), nullptr);
        xcb_set_selection_owner(hanging, window, clipboard->atom, XCB_CURRENT_TIME);
        // Waits until the hanging program owns the clipboard.
        std::free(xcb_get_input_focus_reply(hanging, xcb_get_input_focus(hanging), nullptr));
        std::free(clipboard);

        EXPECT_TRUE(clipboardText().empty());
        int requests = 0;
        while (xcb_generic_event_t* const event = xcb_poll_for_event(hanging)) {
            requests += (event->response_type & 0x7F) == XCB_SELECTION_REQUEST;
            std::free(event);
        }
        EXPECT_EQ(requests, 1);
        xcb_disconnect(hanging);
    });
}

}  // namespace
