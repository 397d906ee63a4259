// Plays the steps of a user at a window: without a display by function calls, or with real keys and clicks on a real
// display.
#pragma once

#include "orvex/testing.h"
#include "orvex/windows.h"
#include "platform/text/unicode.h"
#include "tests/started_program.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <cstdlib>
#include <optional>
#include <sstream>
#include <string>
#include <thread>
#include <utility>
#include <vector>

// An X server for one test, so that no other program gets the keys. We choose its number, because servers that search
// for a free number at the same time may find the same one. With -noreset the server keeps running when its last client
// disconnects; otherwise it would start again and write its number once more.
class RealDisplay {
public:
    explicit RealDisplay(const std::string& size) {
        int ends[2];
        if (pipe(ends) != 0) return;
        const std::string display = ":" + std::to_string(100 + getpid() % 50000);
        // -r switches off key repeat: a busy machine would hold keys down long enough to repeat them.
        server_.emplace(std::vector<std::string>{"Xvfb", display, "-r", "-noreset", "-displayfd",
                                                 std::to_string(ends[1]), "-screen", "0", size + "x24"});
        ::close(ends[1]);
        std::array<char, 16> answer = {};
        if (read(ends[0], answer.data(), answer.size()) > 0) setenv("DISPLAY", display.c_str(), 1);
        ::close(ends[0]);
    }
    void close() { server_.reset(); }

private:
    std::optional<StartedProgram> server_;
};

struct Step {
    enum Kind {
        text,
        keys,   // names of keys, such as Tab
        click,  // at a position in the window
        twice,  // a double click
        drag,
        wheel,  // at a position, by this number of steps; up is positive
        box,    // answers the message box that the next step opens: OK, Yes or No
    } kind;
    std::string what;
};

// Returns how many messages were shown since the last call.
inline int countBoxes() {
    int count = 0;
    orvexShownBoxes([](void* to, const char16_t*, const char16_t*) { ++*static_cast<int*>(to); }, &count);
    return count;
}

inline void playByScript(VX_HANDLE window, const std::vector<Step>& steps) {
    for (const auto& [kind, what] : steps) {
        orvexWait(0);  // Let the window paint first: a user sees it before typing.
        std::istringstream words(what);
        int x = 0, y = 0;
        if (kind == Step::text) orvexType(fromUtf8(what).c_str());
        if (kind == Step::keys) {
            for (std::string key; words >> key; orvexWait(0)) ASSERT_EQ(orvexPressKey(key.c_str()), 1) << key;
        }
        if (kind == Step::click && words >> x >> y) orvexMouse(window, x, y, "click", 0);
        if (kind == Step::twice && words >> x >> y) orvexMouse(window, x, y, "double", 0);
        if (kind == Step::drag && words >> x >> y) {
            orvexMouse(window, x, y, "down", 0);
            words >> x >> y;
            orvexMouse(window, x, y, "up", 0);
        }
        if (int turns = 0; kind == Step::wheel && words >> x >> y >> turns) orvexMouse(window, x, y, "wheel", turns);
        if (kind == Step::box) orvexAnswerBox(what == "OK" ? 1 : what == "Yes" ? 6 : 7);
    }
}

// Milliseconds between two keys
inline int pace = 12;

// Returns the steps as commands of xdotool. The window has to be in the upper left corner of its display.
inline std::string asCommands(const std::vector<Step>& steps) {
    std::string commands, answer;
    for (const auto& [kind, what] : steps) {
        std::string words = what;
        static const std::pair<std::string, std::string> names[] = {{"Enter", "Return"},        {"Esc", "Escape"},
                                                                    {"Backspace", "BackSpace"}, {"Alt+", "alt+"},
                                                                    {"Shift+", "shift+"},       {"Ctrl+", "ctrl+"}};
        for (const auto& [name, by] : names)
            for (std::size_t at = 0; kind == Step::keys && (at = words.find(name, at)) != words.npos; at += by.size())
                words.replace(at, name.size(), by);
        if (kind == Step::box) {
            answer = what == "OK" ? "Return" : what == "Yes" ? "alt+y" : "alt+n";
            continue;
        }
        if (kind == Step::text) commands += "xdotool type --delay " + std::to_string(pace) + " '" + words + "';";
        if (kind == Step::keys) commands += "xdotool key --delay " + std::to_string(pace) + " " + words + ";";
        if (kind == Step::click) commands += "xdotool mousemove " + words + " click 1;";
        if (kind == Step::twice) commands += "xdotool mousemove " + words + " click --delay 40 --repeat 2 1;";
        if (kind == Step::drag) {
            const std::size_t second = words.find(' ', words.find(' ') + 1);
            commands += "xdotool mousemove " + words.substr(0, second) + " mousedown 1 mousemove" +
                        words.substr(second) + " mouseup 1;";
        }
        if (kind == Step::wheel) {
            const std::size_t last = words.rfind(' ');
            const int turns = std::stoi(words.substr(last));
            commands += "xdotool mousemove " + words.substr(0, last) + " click --delay 20 --repeat " +
                        std::to_string(std::abs(turns)) + (turns > 0 ? " 4;" : " 5;");
        }
        if (!answer.empty()) commands += "xdotool sleep 0.3 key " + std::exchange(answer, {}) + " sleep 0.3;";
    }
    return commands;
}

// Runs the program of the test, while xdotool plays the commands in the window with this title. F12 has to end the
// program.
inline void playByHand(const std::string& title, const std::string& commands) {
    std::atomic<bool> isOver = false;
    std::thread person([&] {
        const std::string found = "xdotool search --sync --onlyvisible --name '" + title + "' >/dev/null;";
        // Don't wait forever for a window that never appears.
        std::system(("timeout 20 sh -c \"" + found.substr(0, found.size() - 1) + "\"").c_str());
        // The display drops clicks in the first moment of a new window.
        std::system(("sleep 0.3;" + commands).c_str());
        for (int second = 0; second < 15 && !isOver; ++second) std::system("sleep 1; xdotool key F12 2>/dev/null");
        // Most likely, a message box is still open. Fail instead of waiting forever.
        if (!isOver) std::_Exit(1);
    });
    vxRunMessages();
    isOver = true;
    person.join();
}

inline void playByHand(const std::string& title, const std::vector<Step>& steps) {
    playByHand(title, asCommands(steps));
}

// Runs the test in a process of its own and without a display. The engine looks for a display only once in each
// process.
template <class Test>
void withoutDisplay(Test test) {
    const pid_t child = fork();
    if (child == 0) {
        orvexStandAlone();
        test();
        std::_Exit(testing::Test::HasFailure() ? 1 : 0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
}

// Runs the test on a real display. Without a window manager a key is lost if it arrives just while a list opens or
// closes. This is likely on a busy machine, so a test that fails is repeated with slower keys. A real fault fails at
// every speed.
template <class Test>
void onDisplay(const std::string& size, Test test) {
    int status = -1;
    for (const int slower : {12, 80, 300}) {
        const pid_t child = fork();
        if (child == 0) {
            pace = slower;
            {
                RealDisplay display(size);
                if (vxHasDisplay() != 1) std::_Exit(1);
                test(display);
            }
            std::_Exit(testing::Test::HasFailure() ? 1 : 0);
        }
        waitpid(child, &status, 0);
        if (status == 0) return;
    }
    EXPECT_EQ(status, 0);
}
