// Commands for what a program does itself: it calls functions by name, answers events, and reads and writes files.
#include "host/text.h"
#include "orvex/calls.h"
#include "orvex/events.h"
#include "orvex/functions.h"
#include "tests/runner/call_values.h"
#include "tests/runner/session.h"

#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <deque>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>
#include <utility>

namespace {

std::string show(const VX_DATETIME& value) {
    char text[40];
    std::string shown;
    if (value.year != ORVEX_NO_DATE) {
        std::snprintf(text, sizeof text, "%04d-%02d-%02d", value.year + 1900, value.month + 1, value.day);
        shown = text;
    }
    if (value.hour != ORVEX_NO_TIME) {
        std::snprintf(text, sizeof text, "%02d:%02d:%02d", value.hour, value.minute, value.second);
        shown += (shown.empty() ? "" : "T") + std::string(text);
    }
    return shown.empty() ? "null" : shown;
}

std::string show(double number) {
    char text[40];
    return {text, std::to_chars(text, text + sizeof text, number).ptr};
}

struct CallAnswer {
    std::string text;
    VX_HANDLE report = 0;
    bool isFirst = true;

    void add(const VX_CALL_VALUE& value) {
        std::string shown = "null";
        if (value.kind == VX_CALL_NUMBER) shown = show(value.number);
        if (value.kind == VX_CALL_TEXT) shown = '"' + utf8Of(value.text) + '"';
        if (value.kind == VX_CALL_DATETIME) shown = show(value.datetime);
        if (value.kind == VX_CALL_HANDLE) shown = value.handle ? "ok" : "null";
        if (value.kind == VX_CALL_ADDRESS) shown = "ok";
        if (value.kind == VX_CALL_HANDLE && isFirst) report = value.handle;
        text += (isFirst ? "" : " ") + shown;
        isFirst = false;
    }
};

Answer call(Session& session, const Command& command) {
    if (command.words.empty()) throw CaseFailure("name the function to call");
    CallValues values;
    for (std::size_t i = 1; i < command.words.size(); ++i) values.add(session, command.words[i]);
    if (command.hasText) values.addText(session.textOf(command));

    // Some functions, such as those that make charts, need no report.
    const VX_HANDLE first = session.reports.contains(session.currentName) ? session.current() : 0;
    CallAnswer answer;
    const int called = vxCallByName(
        command.words[0].c_str(), first, values.values.data(), static_cast<int>(values.values.size()),
        [](void* to, const VX_CALL_VALUE* value) { static_cast<CallAnswer*>(to)->add(*value); }, &answer);
    if (called == 0) throw CaseFailure("there is no function '" + command.words[0] + "' yet");
    if (called < 0) throw CaseFailure("the arguments do not fit " + command.words[0]);
    if (answer.report) session.open(session.currentName, answer.report);
    return textAnswer(answer.text);
}

Answer listEvents(Session& session, const Command&) { return std::exchange(session.events, {}); }

constexpr struct {
    std::string_view name;
    int code;
    std::string_view arguments;  // one character for the type of each argument
} events[] = {
#define EVENT_ROW(name, code, mask, bit, arguments) {#name, code, arguments},
    VX_EVENT_LIST(EVENT_ROW)
#undef EVENT_ROW
};

Answer prepareAnswer(Session& session, const Command& command) {
    if (command.words.size() < 2)
        throw CaseFailure("answer EVENT CODE, answer EVENT destroy, answer EVENT run COMMAND");
    const auto* const event = std::ranges::find(events, command.words[0], [](const auto& each) { return each.name; });
    if (event == std::end(events)) throw CaseFailure("there is no event '" + command.words[0] + "'");
    Session::Prepared prepared;
    if (command.words[1] == "destroy") {
        prepared.command = "close";
    } else if (command.words[1] == "run") {
        prepared.command = command.rest.substr(command.rest.find("run ") + 4);
    } else {
        prepared.code = static_cast<int>(std::strtol(command.words[1].c_str(), nullptr, 0));
    }
    session.answers[event->code].push_back(prepared);
    return noAnswer();
}

Answer file(Session& session, const Command& command) {
    const std::string path = session.path(session.plain(command.words.at(0)));
    if (command.hasText) {
        std::ofstream stream(path, std::ios::binary);
        stream << session.textOf(command);
        if (!stream.flush()) throw CaseFailure(path + " cannot be written");
        return noAnswer();
    }
    std::ifstream stream(path, std::ios::binary);
    if (!stream) return {"no file"};
    std::stringstream text;
    text << stream.rdbuf();
    const auto wide = utf16In(text.str());
    return textAnswer(wide ? utf8Of(*wide) : text.str());
}

// The function asked(number), with which expressions call the program. It returns its argument. Before that, the
// command `sweep` can make the program do something unexpected, such as closing the report.
void expressionAsks(void* session, VX_HANDLE, const VX_CALL_VALUE* arguments, int, VX_CALL_VALUE* result) {
    const VX_CALL_VALUE answer = *arguments;
    static_cast<Session*>(session)->hostRuns();
    *result = answer;
}

// The command `sweep` runs the same commands many times (see sweep() below). This is one of these runs. Each has its
// own process and its own folder, so several runs can take place at once.
class SweepRun {
public:
    SweepRun(const Session& session, const std::vector<Command>& commands, const std::string& action, int inCall) {
        int ends[2];
        if (pipe(ends) != 0) throw CaseFailure("no pipe");
        child_ = fork();
        if (child_ == 0) {
            const std::string out = session.out + "/sweep" + std::to_string(inCall);
            std::filesystem::create_directories(out);
            play(Session(out, session.schema), commands, action, inCall, ends[1]);
        }
        close(ends[1]);
        answers_ = ends[0];
    }

    // Waits for the end of the run. Returns how often the program was called, or -1 if the process crashed.
    int calls() {
        int calls = -1, status = 0;
        if (read(answers_, &calls, sizeof calls) != sizeof calls) calls = -1;
        close(answers_);
        waitpid(child_, &status, 0);
        return status == 0 ? calls : -1;
    }

private:
    [[noreturn]] static void play(Session fresh, const std::vector<Command>& commands, const std::string& action,
                                  int inCall, int answers) {
        alarm(60);
        fresh.sweepCommand = action;
        fresh.actInCall = inCall;
        vxRegisterFunction(u"asked", "nn", expressionAsks, &fresh);
        for (const Command& command : commands) {
            try {
                fresh.run(command);
            } catch (const CaseFailure&) {
                // The program may have closed the report that this command needs.
            }
        }
        if (write(answers, &fresh.calls, sizeof fresh.calls) != sizeof fresh.calls) _exit(1);
        std::exit(0);
    }

    pid_t child_ = 0;
    int answers_ = -1;
};

std::string sweepOnce(const Session& session, const std::vector<Command>& commands, const std::string& action) {
    const int atOnce = static_cast<int>(std::max(1U, std::thread::hardware_concurrency()));
    for (int first = 1;; first += atOnce) {
        std::vector<SweepRun> runs;
        for (int run = first; run < first + atOnce; ++run) runs.emplace_back(session, commands, action, run);
        std::vector<int> calls;
        for (SweepRun& run : runs) calls.push_back(run.calls());
        for (int i = 0; i < atOnce; ++i) {
            const int run = first + i, heard = calls[static_cast<std::size_t>(i)];
            if (heard < 0) return "run " + std::to_string(run) + " did not survive";
            if (run == 1 && heard == 0) return "the host was never called";
            if (heard < run) return "ok";
        }
    }
}

// sweep ACTION ; ACTION | ACTION …: tests that nothing crashes if the program does something unexpected while the
// library calls it. Runs the commands below it many times. In the first run, the program carries out the actions when
// it is called for the first time. In the second run, it does so when it is called for the second time, and so on until
// there are no more calls. Then all this is repeated with the actions after the next "|".
//
// The library calls the program for each event, for example. Expressions can call it with asked().
Answer sweep(Session& session, const Command& command) {
    std::vector<Command> commands;
    std::istringstream lines(command.text);
    for (std::string line; std::getline(lines, line);) {
        if (line.starts_with("    ") && !commands.empty()) {
            Command& above = commands.back();
            above.text += (above.hasText ? "\n" : "") + line.substr(4);
            above.hasText = true;
        } else {
            commands.push_back(readCommand(line));
        }
    }
    for (const std::string& action : partsOf(command.rest, " | "))
        if (const std::string result = sweepOnce(session, commands, action); result != "ok")
            return {action + ": " + result};
    return {"ok"};
}

const CommandRow rows[] = {
    {"call", call}, {"events", listEvents}, {"answer", prepareAnswer}, {"file", file}, {"sweep", sweep}};

std::string describeEvent(int event, const intptr_t* arguments) {
    const auto* const row = std::ranges::find(events, event, [](const auto& each) { return each.code; });
    std::string line(row->name);
    for (const char kind : row->arguments) {
        const intptr_t argument = *arguments++;
        if (kind == 't')
            line += " \"" + utf8Of(reinterpret_cast<const char16_t*>(argument)) + '"';
        else
            line += ' ' + (kind == 'o' ? "0" : std::to_string(argument));
    }
    return line;
}

}  // namespace

void Session::heard(VX_HANDLE report, int event) {
    events.push_back(describeEvent(event, vxGetNotifyArgs(report)));

    hostRuns();
    auto& prepared = answers[event];
    if (prepared.empty()) return;
    const Prepared next = prepared.front();
    prepared.pop_front();
    if (next.command.empty()) {
        vxSetRC(report, next.code);
        return;
    }
    const Answer answer = run(readCommand(next.command));
    fromEvents.insert(fromEvents.end(), answer.begin(), answer.end());
}
