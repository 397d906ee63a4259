/*
 * Splits a text into records of commands and answers, and compares given answers with expected
 * ones. readCases() goes through the lines once, and the state it keeps between them decides
 * whether a line is a comment, a command, text or an answer. Answers are stored still escaped,
 * since lineMatches() has to find the "..." in them before it calls unescape(). escapeLine() goes
 * the other way, from a returned line to its written form.
 */
#include "tests/runner/case_file.h"

#include "host/text.h"

#include <charconv>
#include <utility>

namespace {

std::vector<std::string_view> linesOf(std::string_view text) {
    std::vector<std::string_view> lines;
    while (!text.empty()) {
        const std::size_t end = text.find('\n');
        lines.push_back(text.substr(0, end));
        text = end == text.npos ? std::string_view() : text.substr(end + 1);
    }
    return lines;
}

// Removes the first argument from `rest` and returns it: a single word, or a text in double quotes, in which a quote is
// written as \".
std::string_view takeWord(std::string_view& rest) {
    rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
    std::size_t end = rest.find(' ');
    if (!rest.empty() && rest[0] == '"') {
        // A backslash skips the next character too, so \" does not end the text. If the closing
        // quote is missing, `end` passes the end of `rest`, and substr() then takes what there is.
        end = 1;
        while (end < rest.size() && rest[end] != '"') end += rest[end] == '\\' ? 2 : 1;
        ++end;
    }
    const std::string_view word = rest.substr(0, end);
    rest.remove_prefix(std::min(word.size(), rest.size()));
    return word;
}

// Returns whether a line that a command has returned is as expected. In the expected line, "..." stands for any
// characters.
bool lineMatches(std::string_view expected, const std::string& given) {
    std::size_t at = 0;
    bool first = true;
    for (;;) {
        const std::size_t dots = expected.find("...");
        const std::string part = unescape(expected.substr(0, dots));
        if (dots == expected.npos) {
            if (first) return given == part;
            // The size keeps the last part from overlapping what has already matched: "ab...bc"
            // does not match "abc", as 2 + 2 is more than 3.
            return given.size() >= at + part.size() && given.ends_with(part);
        }
        // The first part must be at the start. Later ones are taken at their earliest place, which
        // leaves the most room for the rest.
        const std::size_t found = first ? (given.starts_with(part) ? 0 : given.npos) : given.find(part, at);
        if (found == given.npos) return false;
        at = found + part.size();
        expected.remove_prefix(dots + 3);
        first = false;
    }
}

bool matchFrom(const std::vector<std::string>& expected, std::size_t e, const std::vector<std::string>& given,
               std::size_t g) {
    for (; e < expected.size(); ++e, ++g) {
        if (expected[e] == "...") {
            // Tries every number of skipped lines, from none up to all that are left.
            for (std::size_t next = g; next <= given.size(); ++next)
                if (matchFrom(expected, e + 1, given, next)) return true;
            return false;
        }
        if (g >= given.size() || !lineMatches(expected[e], given[g])) return false;
    }
    return g == given.size();
}

}  // namespace

Command readCommand(std::string_view line) {
    Command command;
    std::string_view rest = line;
    command.name = takeWord(rest);
    command.rest = rest.empty() ? rest : rest.substr(1);
    // An empty word means the end. An empty text does not, as it still has its two quotes.
    for (std::string_view word = takeWord(rest); !word.empty(); word = takeWord(rest)) command.words.emplace_back(word);
    return command;
}

std::vector<Record> readCases(std::string_view file) {
    std::vector<Record> records;
    bool inRecord = false, inAnswers = false;
    std::string comment;
    int number = 0;
    for (std::string_view line : linesOf(file)) {
        ++number;
        if (line.empty()) {
            inRecord = inAnswers = false;
            // A comment only counts if the record follows it without an empty line.
            comment.clear();
        } else if (inAnswers) {
            // Tested before "#", so an answer can begin with that character.
            records.back().answers.emplace_back(line);
        } else if (line[0] == '#') {
            comment.append(line).append("\n");
        } else if (inRecord && line == "----") {
            inAnswers = records.back().hasAnswers = true;
        } else {
            if (!inRecord) records.push_back({.line = number, .about = std::exchange(comment, {})});
            inRecord = true;
            Record& record = records.back();
            record.source.append(line).append("\n");
            if (line.starts_with("    ") && !record.commands.empty()) {
                Command& command = record.commands.back();
                // `hasText` rather than `text` is tested, so that an empty first line keeps its
                // line feed.
                if (command.hasText) command.text += '\n';
                command.text += unescape(line.substr(4));
                command.hasText = true;
            } else {
                record.commands.push_back(readCommand(line));
                record.commands.back().line = number;
            }
        }
    }
    return records;
}

std::string unescape(std::string_view text) {
    std::string plain;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '\\' || i + 1 == text.size()) {
            plain += text[i];
            continue;
        }
        const char escaped = text[++i];
        // Four characters must follow the x, which is at `i`: \x0041 gives "A".
        if (escaped == 'x' && i + 4 < text.size() + 0) {
            unsigned unit = 0;
            std::from_chars(text.data() + i + 1, text.data() + i + 5, unit, 16);
            plain += utf8Of(std::u16string(1, static_cast<char16_t>(unit)));
            i += 4;
        } else if (escaped != 'e') {
            // \e adds nothing. A character without a meaning of its own stands for itself, as in
            // \" and \\.
            plain += escaped == 't'   ? '\t'
                     : escaped == 'r' ? '\r'
                     : escaped == 'n' ? '\n'
                     : escaped == 's' ? ' '
                                      : escaped;
        }
    }
    return plain;
}

std::string escapeLine(std::string_view line) {
    if (line.empty()) return "\\e";
    std::string shown;
    for (std::size_t i = 0; i < line.size(); ++i) {
        const char character = line[i];
        if (character == '\\')
            shown += "\\\\";
        else if (character == '\t')
            shown += "\\t";
        else if (character == '\r')
            shown += "\\r";
        else if (character == ' ' && i + 1 == line.size())
            shown += "\\s";
        else if (static_cast<unsigned char>(character) < 32) {
            // A control character such as 27 becomes \x001b: 27 / 16 is 1, and the remainder 11 is
            // b.
            constexpr char digits[] = "0123456789abcdef";
            shown += "\\x00";
            shown += digits[character / 16];
            shown += digits[character % 16];
        } else
            shown += character;
    }
    return shown;
}

bool answersMatch(const std::vector<std::string>& expected, const std::vector<std::string>& given) {
    return matchFrom(expected, 0, given, 0);
}

Difference firstDifference(const std::vector<std::string>& expected, const std::vector<std::string>& given) {
    const auto beginning = [](const std::vector<std::string>& lines, std::size_t count) {
        return std::vector<std::string>(lines.begin(), lines.begin() + static_cast<std::ptrdiff_t>(count));
    };
    Difference known;
    // For each beginning of `expected`, looks for the longest beginning of `given` that matches
    // it, which after the first round must be at least one line longer than the last one found.
    // With a, b, c expected and a, x, c given, only the first lines match, so the result is 1 and
    // 1.
    for (std::size_t e = 0; e <= expected.size(); ++e)
        for (std::size_t g = given.size() + 1; g-- > known.given + (e > 0);)
            if (answersMatch(beginning(expected, e), beginning(given, g))) {
                known = {e, g};
                break;
            }
    return known;
}
