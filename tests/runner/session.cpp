/*
 * Finds commands by name, runs them, and turns their arguments into text. Rows link themselves
 * into one list when they are constructed, and Session::run searches it. The answer of a command
 * is kept as lastAnswer, which a later command can use as `$`. Calls from the library go through
 * hostRuns, which can enter Session::run again while an outer command is still running.
 */
#include "tests/runner/session.h"

#include <utility>

namespace {

// The head is null before the first row links itself, so rows can be constructed in whatever order
// their source files are initialized.
const CommandRow*& firstRow() {
    static const CommandRow* first = nullptr;
    return first;
}

}  // namespace

// Puts the new row in front: the exchange returns the old head for `next`. A row must stay alive
// at its address, because nothing unlinks it. If two rows share a name, the one constructed last
// is found.
CommandRow::CommandRow(const char* ofName, CommandFunction withRun)
    : name(ofName), run(withRun), next(std::exchange(firstRow(), this)) {}

CommandFunction CommandRow::find(const std::string& name) {
    for (const CommandRow* row = firstRow(); row; row = row->next)
        if (name == row->name) return row->run;
    return nullptr;
}

Answer noAnswer() { return {}; }

Answer textAnswer(std::string_view text) {
    Answer lines;
    for (;;) {
        // A line break at the end gives a last empty line: "a\n" becomes "a" and "".
        const std::size_t end = text.find('\n');
        lines.emplace_back(text.substr(0, end));
        if (end == text.npos) return lines;
        text.remove_prefix(end + 1);
    }
}

Answer Session::run(const Command& command) {
    const CommandFunction function = CommandRow::find(command.name);
    if (!function) throw CaseFailure("there is no command '" + command.name + "' yet");
    Answer answer = function(*this, command);
    // Events happen while the function runs, so their answers come before its own.
    answer.insert(answer.begin(), fromEvents.begin(), fromEvents.end());
    fromEvents.clear();
    // Set after the function has returned, so `$` in this command still meant the previous answer.
    lastAnswer.clear();
    for (const std::string& line : answer) lastAnswer += (&line == &answer.front() ? "" : "\n") + line;
    return answer;
}

std::string Session::plain(const std::string& word) const {
    if (word == "$") return lastAnswer;
    // The quotes protect a dollar sign: `"$"` gives the character, not the last answer. A single
    // quote character is too short to be a pair and stays.
    if (word.size() >= 2 && word.front() == '"' && word.back() == '"') return unescape(word.substr(1, word.size() - 2));
    return unescape(word);
}

std::string Session::textOf(const Command& command) const {
    if (command.hasText) return command.text == "$" ? lastAnswer : withPaths(command.text);
    return command.rest == "$" ? lastAnswer : withPaths(unescape(command.rest));
}

// Replaces OUT/ with the folder for the files of the test. This is done everywhere in the text, because a definition or
// a statement can contain names of files.
std::string Session::withPaths(std::string text) const {
    constexpr std::string_view mark = "OUT/";
    // The slash of the mark stays in place. The search continues behind the inserted folder, so a
    // folder whose own name contains the mark is not replaced again.
    for (std::size_t at = 0; (at = text.find(mark, at)) != std::string::npos; at += out.size())
        text.replace(at, mark.size() - 1, out);
    return text;
}

std::string Session::path(const std::string& name) const {
    return name.starts_with("OUT/") ? out + name.substr(3) : name;
}

VX_HANDLE Session::current() const {
    const auto report = reports.find(currentName);
    if (report == reports.end()) throw CaseFailure("no report '" + currentName + "' is open");
    return report->second;
}

void Session::open(const std::string& name, VX_HANDLE handle) {
    reports[name] = handle;
    currentName = name;
}

// Empty text gives one empty part. `between` must not be empty, because the search would then not
// advance.
std::vector<std::string> partsOf(const std::string& text, std::string_view between) {
    std::vector<std::string> parts;
    std::size_t from = 0;
    for (std::size_t at; (at = text.find(between, from)) != std::string::npos; from = at + between.size())
        parts.push_back(text.substr(from, at - from));
    parts.push_back(text.substr(from));
    return parts;
}

void Session::hostRuns() {
    // The count goes on during the actions, so calls that they cause do not start them again. With
    // actInCall = 3, the third call acts.
    if (++calls != actInCall) return;
    for (const std::string& action : partsOf(sweepCommand, " ; ")) {
        try {
            (void)run(readCommand(action));
        } catch (const CaseFailure&) {
            // The action has failed, perhaps because the report is already closed. This does not matter, because the
            // command `sweep` only tests that nothing crashes.
        }
    }
}
