// orvex-cases FILE… [--only TEXT] [--whole]: plays files of cases, in the role of a program that uses the library.
//
// With --only, failures are only reported for records that contain the text, or have it in the comment above them. The
// records before them are played, too, because their reports stay open. With --whole, all answers of a failed record
// are printed, as they would be written in the file.
//
// Each file runs in a process of its own. A crash fails the record in which it happens, and the next record begins in a
// new process.
#include "tests/runner/session.h"

#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <sstream>

namespace {

struct Options {
    std::vector<std::string> files;
    std::string only;
    bool showsWhole = false;
};

struct Totals {
    int passed = 0, failed = 0, skipped = 0;
};

// If the PostgreSQL server is not running, removes the records that connect to it, and the later records that use their
// reports and tables. Only the script ./test starts this server.
void skipWithoutServer(const std::string& file, std::vector<Record>& records, Totals& totals) {
    if (std::getenv("ORVEX_TEST_POSTGRES")) return;
    const auto connects = [](const Command& command) {
        return command.name == "connect" && command.rest.starts_with("DSN=orvex_test");
    };
    bool isSkipped = false;
    std::erase_if(records, [&](const Record& record) {
        const bool isNewStory = record.commands.front().name == "compile";
        isSkipped = (isSkipped && !isNewStory) || std::ranges::any_of(record.commands, connects);
        if (!isSkipped || !record.isWanted) return isSkipped;
        std::cout << "[  SKIPPED ] " << file << ':' << record.line << ": only ./test starts PostgreSQL\n";
        ++totals.skipped;
        return true;
    });
}

std::string joined(const std::vector<std::string>& lines, bool escape) {
    std::string text;
    for (const std::string& line : lines) text += (escape ? escapeLine(line) : line) + "\n";
    return text;
}

class RecordRun {
public:
    RecordRun(const std::string& file, const Record& record, bool showsWhole)
        : file_(file), record_(record), showsWhole_(showsWhole) {}

    bool run(Session& session) {
        // If a record begins with the command `compile`, the events and prepared answers of earlier records are
        // forgotten. The reports of earlier records stay open, because several records can use them.
        if (record_.commands.front().name == "compile") {
            session.events.clear();
            session.answers.clear();
        }
        for (const Command& command : record_.commands) {
            try {
                const Answer answer = session.run(command);
                given_.insert(given_.end(), answer.begin(), answer.end());
                ends_.push_back(given_.size());
            } catch (const std::exception& failure) {
                tell(command, failure.what());
                return false;
            }
        }
        if (!record_.hasAnswers || answersMatch(record_.answers, given_)) return true;
        tellDifference();
        return false;
    }

private:
    void tellDifference() const {
        const auto [expected, came] = firstDifference(record_.answers, given_);
        std::size_t number = 0;
        while (number + 1 < ends_.size() && ends_[number] <= came) ++number;
        const Command& command = record_.commands[number];
        const auto linesFrom = [&](const std::vector<std::string>& lines, std::size_t from, std::size_t end,
                                   bool escape) {
            constexpr std::size_t most = 5;
            std::string text;
            for (std::size_t i = from; i < std::min({lines.size(), std::max(end, from + 1), from + most}); ++i) {
                const std::string line = escape ? escapeLine(lines[i]) : lines[i];
                text += (text.empty() ? "" : "\n              ") + line;
            }
            return text.empty() ? "nothing more" : text;
        };
        const std::size_t count = ends_[number] - std::min(came, ends_[number]);
        tell(command, "expected  " + linesFrom(record_.answers, expected, expected + count, false) +
                          "\n    came      " + linesFrom(given_, came, ends_[number], true));
    }

    void tell(const Command& command, const std::string& what) const {
        if (!record_.isWanted) return;
        std::cout << file_ << ':' << command.line << ": " << command.name << ' ' << command.rest << "\n    " << what
                  << "\n";
        if (showsWhole_) std::cout << record_.source << "---- came\n" << joined(given_, true);
        std::cout << std::flush;
    }

    const std::string& file_;
    const Record& record_;
    const bool showsWhole_;
    Answer given_;
    std::vector<std::size_t> ends_;  // the size of given_ at the end of each command
};

std::string schemaOf(std::string file) {
    std::ranges::replace_if(
        file, [](unsigned char c) { return !std::isalnum(c); }, '_');
    constexpr std::size_t longest = 60;
    return "_" + file.substr(file.size() - std::min(file.size(), longest));
}

// Runs the records from `first` on in a child process, which writes one byte after each of them. Returns how many
// records have ended. If the process crashes, some records remain.
std::size_t runUntilCrash(const std::string& file, const std::vector<Record>& records, std::size_t first,
                          const std::string& out, bool showsWhole, Totals& totals) {
    int ends[2];
    if (pipe(ends) != 0) throw std::runtime_error("no pipe");
    std::cout.flush();
    const pid_t child = fork();
    if (child == 0) {
        close(ends[0]);
        Session session(out, schemaOf(file));
        for (std::size_t i = first; i < records.size(); ++i) {
            const bool hasPassed = RecordRun(file, records[i], showsWhole).run(session);
            const char result = !records[i].isWanted ? '-' : hasPassed ? 'p' : 'f';
            if (write(ends[1], &result, 1) != 1) _exit(1);
        }
        std::cout.flush();
        std::exit(0);
    }
    close(ends[1]);
    std::size_t ended = 0;
    for (char result; read(ends[0], &result, 1) == 1; ++ended) {
        totals.passed += result == 'p';
        totals.failed += result == 'f';
    }
    close(ends[0]);
    int status = 0;
    waitpid(child, &status, 0);
    if (status != 0 && first + ended == records.size()) {  // the process crashed after its last record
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
    for (Record& record : records)
        record.isWanted = (record.about + record.source).find(options.only) != std::string::npos;
    skipWithoutServer(file, records, totals);
    while (!records.empty() && !records.back().isWanted) records.pop_back();

    std::string out = (std::filesystem::temp_directory_path() / "orvex-cases-XXXXXX").string();
    if (!mkdtemp(out.data())) throw std::runtime_error("no folder for the files of " + file);
    for (std::size_t next = 0; next < records.size();) {
        next += runUntilCrash(file, records, next, out, options.showsWhole, totals);
        if (next == records.size()) break;
        std::cout << file << ':' << records[next].line << ": the program crashed in this record\n"
                  << records[next].source;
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
        else if (std::strcmp(words[i], "--whole") == 0)
            options.showsWhole = true;
        else
            options.files.emplace_back(words[i]);
    }
    if (options.files.empty()) {
        std::cerr << "Name the files of cases to run: orvex-cases FILE… [--only TEXT] [--whole]\n";
        return 2;
    }
    Totals totals;
    for (const std::string& file : options.files) runFile(file, options, totals);
    std::cout << totals.passed << " passed, " << totals.failed << " failed";
    if (totals.skipped > 0) std::cout << ", " << totals.skipped << " skipped";
    std::cout << "\n";
    return totals.failed == 0 && totals.passed + totals.skipped > 0 ? 0 : 1;
}
