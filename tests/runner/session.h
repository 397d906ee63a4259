// A host program, played by a file of cases: the reports it opened, the events it heard and the answers it will give.
//
// Each command is a row in a file commands_*.cpp: its name and what it does. A command answers lines; a failure that no
// answer describes is thrown as CaseFailure.
#pragma once

#include "orvex/types.h"
#include "tests/runner/case_file.h"

#include <deque>
#include <map>
#include <stdexcept>
#include <string>
#include <vector>

struct CaseFailure : std::runtime_error {
    using std::runtime_error::runtime_error;
};

using Answer = std::vector<std::string>;

Answer noAnswer();
Answer textAnswer(std::string_view text);  // a line for each line of the text; one empty line for an empty text

struct Report {
    VX_HANDLE handle = 0;
    std::string definition;  // "connect" and others need what the host knows of its report
};

std::vector<std::string> partsOf(const std::string& text, std::string_view between);

struct Session {
    Session(std::string outFolder, std::string ownSchema) : out(std::move(outFolder)), schema(std::move(ownSchema)) {}

    Answer run(const Command& command);

    // The argument with its escapes, `$` and a leading OUT/ put in, and without its quotes.
    std::string plain(const std::string& word) const;
    std::string textOf(const Command& command) const;  // the indented lines, or the rest of the line
    std::string withPaths(std::string text) const;     // OUT/ within it
    std::string path(const std::string& name) const;

    VX_HANDLE current() const;                      // throws when no report is open
    VX_HANDLE window() const { return current(); }  // every function takes the report in its place
    void open(const std::string& name, VX_HANDLE handle);

    void heard(VX_HANDLE report, int event);  // by the function that every report of this host notifies
    // Something of the host runs: an event, a message box, a callback. A sweep acts in the Nth of these.
    void hostRuns();

    std::string out;
    std::string schema;  // on the server of ./test, where files are played at the same time
    std::string currentName = "it";
    std::map<std::string, VX_HANDLE> reports;
    std::string lastAnswer;
    std::string printed;  // the file of the last `print`

    struct Connection {
        VX_HANDLE transaction = 0;
        std::string source;  // as `connect` was given it
    };
    std::map<std::string, Connection> connections;  // by the name of the report

    std::vector<std::string> events;
    struct Prepared {
        int code = 0;
        std::string command;  // run in the event instead of answering at once
    };
    std::map<int, std::deque<Prepared>> answers;

    int calls = 0, actInCall = 0;  // for sweeps
    std::string sweepCommand;
    Answer fromEvents;  // what commands run in events answered
};

using CommandFunction = Answer (*)(Session&, const Command&);

struct CommandRow {
    CommandRow(const char* name, CommandFunction run);
    static CommandFunction find(const std::string& name);

    const char* name;
    CommandFunction run;
    const CommandRow* next;
};
