// Commands that open and close reports, and read and change their attributes.
#include "host/text.h"
#include "orvex/calls.h"
#include "orvex/events.h"
#include "orvex/library.h"
#include "orvex/report.h"
#include "orvex/testing.h"
#include "tests/runner/session.h"

#include <iterator>
#include <optional>

namespace {

// The context must be the Session that compile() hands to vxCompile(), because it is cast back
// without a check. The event code sits above the lower 16 bits of the event word, so 0x00050000
// gives code 5. Session::heard() then records the event and gives the prepared answer, if there is
// one.
void notify(VX_HANDLE report, unsigned, uintptr_t event, VX_HANDLE, void* context) {
    static_cast<Session*>(context)->heard(report, static_cast<int>(event >> 16));
}

// Without lines of text below it, the command compiles the last answer of the session, so a
// definition that an earlier command returned can be compiled again. A definition that does not
// compile is no CaseFailure: the message becomes the answer, and a test can expect it.
Answer compile(Session& session, const Command& command) {
    char16_t error[256];
    const std::u16string text = utf16Of(command.hasText ? session.withPaths(command.text) : session.lastAnswer);
    const VX_HANDLE report = vxCompile(text.c_str(), error, &session, nullptr);
    if (!report) return textAnswer(utf8Of(error));
    DS_SetNotifyFunc(report, notify);
    // Nested reports are defined in files. They are found in the folder of files that commands have written, and among
    // the examples.
    const std::u16string out = utf16Of(session.out);
    // The array only points to the characters of `out`, which therefore has to live until
    // vxSetLibrary() returns.
    const char16_t* const folders[] = {out.c_str(), u"examples"};
    vxSetLibrary(report, folders, 2);
    session.open(command.words.empty() || command.words[0] == "$" ? "it" : command.words[0], report);
    return {"ok"};
}

// The name of a nested report consists of the name of an open report, a slash and the name of the
// child.
Answer use(Session& session, const Command& command) {
    if (command.words.empty()) throw CaseFailure("use NAME");
    const std::string& wanted = command.words[0];
    // Splits at the last slash. For "a/b/c", the report "a/b" must already be in session.reports,
    // so `use a/b` has to come first. Without a slash, substr() gets npos and returns the whole
    // name.
    const std::size_t slash = wanted.rfind('/');
    const auto open = session.reports.find(wanted.substr(0, slash));
    if (open == session.reports.end()) throw CaseFailure("no report '" + wanted + "' is open");
    if (slash != std::string::npos) {
        const VX_HANDLE child = vxOpGetChildWindow(open->second, utf16Of(wanted.substr(slash + 1)).c_str());
        if (!child) throw CaseFailure("there is no report behind '" + wanted + "'");
        // Stored under the full name, so that this report can be the parent in a later `use`. An
        // earlier handle of that name is replaced.
        session.reports[wanted] = child;
    }
    session.currentName = wanted;
    return noAnswer();
}

Answer start(Session& session, const Command&) {
    if (vxInstanceInit(session.current()) != 1) throw CaseFailure("the report does not start");
    return noAnswer();
}

// A prepared `answer EVENT destroy` also ends up here, by way of Session::heard(), so the report
// can be freed while one of its events is still being handled.
Answer close(Session& session, const Command&) {
    vxFree(session.current());
    return noAnswer();
}

// Calls a function of the library that takes and returns a text. Returns std::nullopt if the function returns null.
std::optional<std::string> askText(const Session& session, const char* function, const std::string& request) {
    // The call value only points to these characters, so the string must outlive the call.
    const std::u16string text = utf16Of(request);
    const VX_CALL_VALUE value{.kind = VX_CALL_TEXT, .text = text.c_str()};
    std::optional<std::string> answer;
    const int called = vxCallByName(
        function, session.current(), &value, 1,
        [](void* to, const VX_CALL_VALUE* given) {
            // Other kinds of value leave the answer empty, which is how the caller tells null from
            // an empty text.
            if (given->kind == VX_CALL_TEXT) *static_cast<std::optional<std::string>*>(to) = utf8Of(given->text);
        },
        &answer);
    if (called != 1) throw CaseFailure(std::string("there is no function '") + function + "' yet");
    return answer;
}

Answer describe(Session& session, const Command& command) {
    const auto answer = askText(session, "vxDescribe", session.textOf(command));
    return answer ? textAnswer(*answer) : noAnswer();
}

// A text that vxModify returns becomes the answer, and null gives no answer lines at all.
Answer modify(Session& session, const Command& command) {
    const auto error = askText(session, "vxModify", session.textOf(command));
    return error ? textAnswer(*error) : noAnswer();
}

Answer syntax(Session& session, const Command&) {
    return textAnswer(askText(session, "vxDescribe", "orvex.syntax").value_or(""));
}

// The expression becomes a quoted argument of a request to vxDescribe. For row 2, the expression a
// + "x" is sent as evaluate("a + ~"x~"", 2). Quotes, tildes and backslashes each need a tilde
// before them, or the quoted argument would end early or change.
Answer evaluate(Session& session, const Command& command) {
    if (command.words.size() < 2) throw CaseFailure("evaluate ROW EXPRESSION");
    std::string quoted;
    // The expression starts one character after the row number. It is unescaped first, so that
    // characters which come from escapes also get their tilde.
    for (const char character : unescape(command.rest.substr(command.words[0].size() + 1))) {
        if (character == '"' || character == '~' || character == '\\') quoted += '~';
        quoted += character;
    }
    return textAnswer(
        askText(session, "vxDescribe", "evaluate(\"" + quoted + "\", " + command.words[0] + ")").value_or(""));
}

// The answer depends on the message buffer alone: an empty message becomes "ok".
Answer check(Session& session, const Command& command) {
    char16_t error[256];
    orvexCheckExpression(session.current(), utf16Of(session.textOf(command)).c_str(), error, std::size(error));
    return textAnswer(*error ? utf8Of(error) : "ok");
}

const CommandRow rows[] = {{"compile", compile},   {"use", use},           {"start", start},   {"store", start},
                           {"close", close},       {"describe", describe}, {"modify", modify}, {"syntax", syntax},
                           {"evaluate", evaluate}, {"check", check}};

}  // namespace
