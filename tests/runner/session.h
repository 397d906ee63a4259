// The runner plays the part of a program that uses the library. This is the state of the program: the reports that it
// has opened, the events that it has received, and what it will do in the next ones.
//
// Each command is a row in a file commands_*.cpp: its name and its function. The function returns the result of the
// command, line by line. It throws a CaseFailure if the command could not be carried out.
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
    std::string definition;
};

std::vector<std::string> partsOf(const std::string& text, std::string_view between);

struct Session {
    Session(std::string outFolder, std::string ownSchema) : out(std::move(outFolder)), schema(std::move(ownSchema)) {}

    Answer run(const Command& command);

    // Returns an argument without its quotes. `$` is replaced by the last answer, and escapes by their characters.
    std::string plain(const std::string& word) const;
    std::string textOf(const Command& command) const;  // the indented lines, or the rest of the line if there are none
    std::string withPaths(std::string text) const;     // replaces OUT/ by the folder `out` everywhere
    std::string path(const std::string& name) const;

    VX_HANDLE current() const;                      // throws when no report is open
    VX_HANDLE window() const { return current(); }  // functions for windows accept the report, too
    void open(const std::string& name, VX_HANDLE handle);

    void heard(VX_HANDLE report, int event);  // called for each event of a report
    // Called whenever the library calls the program: in an event, from an expression, or with news for screen readers.
    // In one of these calls, the program carries out the actions of the command `sweep`, if there are any.
    void hostRuns();

    std::string out;
    // The schema for tables on the PostgreSQL server. Each file of cases has its own, because several files use the
    // server at the same time.
    std::string schema;
    std::string currentName = "it";
    std::map<std::string, VX_HANDLE> reports;
    std::string lastAnswer;
    std::string printed;  // the file of the last `print`

    struct Connection {
        VX_HANDLE transaction = 0;
        std::string source;  // the file, or the ODBC connection text
    };
    std::map<std::string, Connection> connections;  // by the name of the report

    std::vector<std::string> events;
    struct Prepared {
        int code = 0;
        std::string command;  // if there is one, it is run in the event, and `code` is not used
    };
    std::map<int, std::deque<Prepared>> answers;

    // How often the program was called, and in which of these calls it carries out sweepCommand.
    int calls = 0, actInCall = 0;
    std::string sweepCommand;
    Answer fromEvents;  // the answers of commands that ran in events
};

using CommandFunction = Answer (*)(Session&, const Command&);

struct CommandRow {
    CommandRow(const char* name, CommandFunction run);
    static CommandFunction find(const std::string& name);

    const char* name;
    CommandFunction run;
    const CommandRow* next;
};
