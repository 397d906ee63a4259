// A file of cases: records of commands and the answers they must give.
//
// Records have an empty line between them. A record is one or more commands, then "----", then the answers of all its
// commands, one below the other; without "----" it only has to run without a failure. A "#" at the start of a line
// outside the answers begins a comment. Lines indented by four blanks are the text of the command above them.
//
// In commands and answers \t \r \\ and \xHHHH (one UTF-16 unit) stand for characters that cannot be seen, \s for a
// trailing blank, \e for an empty line in an answer; in a command \n stands for a line feed. In an answer "..." stands
// for any characters within a line, and alone on a line for any number of lines.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct Command {
    int line = 0;
    std::string name;
    std::vector<std::string> words;  // the arguments, still escaped; texts keep their quotes
    std::string rest;                // everything behind the name, as written
    std::string text;                // the indented lines below it
    bool hasText = false;
};

struct Record {
    int line = 0;
    std::string about;   // the comment above it
    std::string source;  // the commands as written
    std::vector<Command> commands;
    std::vector<std::string> answers;
    bool hasAnswers = false;
    bool isWanted = true;  // else it is only played for those behind it
};

std::vector<Record> readCases(std::string_view file);
Command readCommand(std::string_view line);

// Puts the characters in that the escapes stand for.
std::string unescape(std::string_view text);

// Shows an answer as it would be written in a file.
std::string escapeLine(std::string_view line);

// Whether the answers are what the record expects.
bool answersMatch(const std::vector<std::string>& expected, const std::vector<std::string>& given);

// Up to where they are: the first line of each that has no counterpart.
struct Difference {
    std::size_t expected = 0, given = 0;
};
Difference firstDifference(const std::vector<std::string>& expected, const std::vector<std::string>& given);
