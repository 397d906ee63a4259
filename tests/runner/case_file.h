// Reads files of cases. A file of cases consists of records: commands, and the answers that they must give.
//
// An empty line ends a record. A record is one or more commands, then "----", then the answers of all its commands, one
// below the other. Without "----", the commands only have to run without a failure. A "#" at the start of a line
// outside the answers begins a comment. Lines indented by four spaces are the text of the command above them.
//
// In commands and answers, \t \r \\ and \xHHHH (one UTF-16 unit) stand for special characters, \s for a space at the
// end of a line, and \e for an empty line in an answer. In a command, \n stands for a line feed. In an answer, "..."
// stands for any characters within a line, and if it is alone on a line, for any number of lines.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct Command {
    int line = 0;
    std::string name;
    std::vector<std::string> words;  // the arguments, still escaped; texts keep their quotes
    std::string rest;                // everything after the name, as written
    std::string text;                // the indented lines below the command
    bool hasText = false;
};

struct Record {
    int line = 0;
    std::string about;   // the comment above the record
    std::string source;  // the commands as written
    std::vector<Command> commands;
    std::vector<std::string> answers;
    bool hasAnswers = false;
    bool isWanted = true;  // if false, the record is only run because later ones may need its reports
};

std::vector<Record> readCases(std::string_view file);
Command readCommand(std::string_view line);

std::string unescape(std::string_view text);

// Converts a line that a command has returned to the form that it has in a file of cases.
std::string escapeLine(std::string_view line);

bool answersMatch(const std::vector<std::string>& expected, const std::vector<std::string>& given);

// For the expected and the given answers, the index of the first line that differs.
struct Difference {
    std::size_t expected = 0, given = 0;
};
Difference firstDifference(const std::vector<std::string>& expected, const std::vector<std::string>& given);
