// orvex-cases FILE… [--only TEXT]: plays a host by files of cases.
//
// Each file runs in a process of its own. A crash fails the record that it happens in, and the next record starts
// afresh in a new process.
#include "tests/runner/session.h"

#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <sstream>

namespace {

struct Options {
    std::vector<std::string> files;
    std::string only;
};

struct Totals {
    int passed = 0, failed = 0;
};

void report(const std::string& file, const Record& record, const std::string& expected, const std::string& came) {
    std::cout << file << ':' << record.line << ": failed\n" << record.source;
    if (!expected.empty()) std::cout << "---- expected\n" << expected;
    std::cout << "---- came\n" << came << "\n" << std::flush;
}

std::string joined(const std::vector<std::string>& lines, bool escape) {
    std::string text;
    for (const std::string& line : lines) text += (escape ? escapeLine(line) : line) + "\n";
    return text;
}

bool runRecord(Session& session, const std::string& file, const Record& record) {
    // A new report begins a new story. The other reports stay: many stories go on over several records.
    if (record.commands.front().name == "compile") {
        session.events.clear();
        session.answers.clear();
    }
    Answer given;
    try {
        for (const Command& command : record.commands) {
            const Answer answer = session.run(command);
            given.insert(given.end(), answer.begin(), answer.end());
        }
    } catch (const std::exception& failure) {
        report(file, record, joined(record.answers, false), joined(given, true) + "(" + failure.what() + ")\n");
        return false;
    }
    if (!record.hasAnswers || answersMatch(record.answers, given)) return true;
    report(file, record, joined(record.answers, false), joined(given, true));
    return false;
}

// Runs records from `first` on in a child process, which writes one byte for each; gives the number that ended.
std::size_t runUntilCrash(const std::string& file, const std::vector<Record>& records, std::size_t first,
                          const std::string& out, Totals& totals) {
    int ends[2];
    if (pipe(ends) != 0) throw std::runtime_error("no pipe");
    std::cout.flush();
    const pid_t child = fork();
    if (child == 0) {
        close(ends[0]);
        Session session(out);
        for (std::size_t i = first; i < records.size(); ++i) {
            const char result = runRecord(session, file, records[i]) ? 'p' : 'f';
            if (write(ends[1], &result, 1) != 1) _exit(1);
        }
        std::cout.flush();
        std::exit(0);
    }
    close(ends[1]);
    std::size_t ended = 0;
    for (char result; read(ends[0], &result, 1) == 1; ++ended) ++(result == 'p' ? totals.passed : totals.failed);
    close(ends[0]);
    int status = 0;
    waitpid(child, &status, 0);
    if (status != 0 && first + ended == records.size()) {  // it survived its records and failed while it ended
        std::cout << file << ": the program failed at its end\n";
        ++totals.failed;
    }
    return ended;
}

void runFile(const std::string& file, const Options& options, Totals& totals) {
    std::ifstream stream(file, std::ios::binary);
    if (!stream) {
        std::cout << file << ": cannot be read\n";
        ++totals.failed;
        return;
    }
    std::stringstream text;
    text << stream.rdbuf();
    std::vector<Record> records = readCases(text.str());
    if (!options.only.empty())
        std::erase_if(records,
                      [&](const Record& record) { return record.source.find(options.only) == std::string::npos; });

    std::string out = (std::filesystem::temp_directory_path() / "orvex-cases-XXXXXX").string();
    if (!mkdtemp(out.data())) throw std::runtime_error("no folder for the files of " + file);
    for (std::size_t next = 0; next < records.size();) {
        next += runUntilCrash(file, records, next, out, totals);
        if (next == records.size()) break;
        report(file, records[next], joined(records[next].answers, false), "(the program crashed)\n");
        ++totals.failed;
        ++next;
    }
    std::filesystem::remove_all(out);
}

}  // namespace

int main(int count, char** words) {
    Options options;
    for (int i = 1; i < count; ++i) {
        if (std::strcmp(words[i], "--only") == 0 && i + 1 < count)
            options.only = words[++i];
        else
            options.files.emplace_back(words[i]);
    }
    if (options.files.empty()) {
        std::cerr << "Name the files of cases to run: orvex-cases FILE… [--only TEXT]\n";
        return 2;
    }
    Totals totals;
    for (const std::string& file : options.files) runFile(file, options, totals);
    std::cout << totals.passed << " passed, " << totals.failed << " failed\n";
    return totals.failed == 0 && totals.passed > 0 ? 0 : 1;
}
