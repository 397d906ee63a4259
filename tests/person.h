// A person at a window: the same steps by script and without a display, or by real keys and clicks on a real one.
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

// A display of its own, so that no other program takes the keys. Servers that look for a free number at the same moment
// may find the same one, and write theirs again when their only program ends, so this one gets a number and stays.
class RealDisplay {
public:
    explicit RealDisplay(const std::string& size) {
        int ends[2];
        if (pipe(ends) != 0) return;
        const std::string display = ":" + std::to_string(100 + getpid() % 50000);
        // without repeating keys, which a busy machine would hold down too long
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
        keys,   // by their names
        click,  // at a place in the window
        twice,  // quickly
        drag,   // from one place to another
        wheel,  // at a place, by so many steps; up is positive
        box,    // the message box that the next step opens gets this answer: OK, Yes, No
    } kind;
    std::string what;
};

// How many messages were shown since the last call
inline int countBoxes() {
    int count = 0;
    orvexShownBoxes([](void* to, const char16_t*, const char16_t*) { ++*static_cast<int*>(to); }, &count);
    return count;
}

inline void playByScript(VX_HANDLE window, const std::vector<Step>& steps) {
    for (const auto& [kind, what] : steps) {
        orvexWait(0);  // a person sees the window before typing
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

// In the words of the tool that presses keys; a window lies at the upper left corner of its display.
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

// F12 shall end the program.
inline void playByHand(const std::string& title, const std::string& commands) {
    std::atomic<bool> isOver = false;
    std::thread person([&] {
        const std::string found = "xdotool search --sync --onlyvisible --name '" + title + "' >/dev/null;";
        // A window that never comes must not keep anybody waiting.
        std::system(("timeout 20 sh -c \"" + found.substr(0, found.size() - 1) + "\"").c_str());
        // Nobody clicks in the moment in which a window appears, when the display still drops the click.
        std::system(("sleep 0.3;" + commands).c_str());
        for (int second = 0; second < 15 && !isOver; ++second) std::system("sleep 1; xdotool key F12 2>/dev/null");
        if (!isOver) std::_Exit(1);  // a box is in the way: better no answer than none for ever
    });
    vxRunMessages();
    isOver = true;
    person.join();
}

inline void playByHand(const std::string& title, const std::vector<Step>& steps) {
    playByHand(title, asCommands(steps));
}

// Whether there is a display is settled once in a process, so a script has one of its own.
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

// Without a window manager a key is lost when it comes just while a list opens or closes. A busy machine makes that
// likely, so a person who fails tries again, more slowly. What is broken fails at every pace.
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
