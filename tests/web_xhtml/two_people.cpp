// Two users work on pages of the same rows. The test does the same steps with two programs, each with a database of its
// own. One program keeps the reports of the users between their requests. The other makes a new report for each
// request, as most programs do, or is even started again. In the end, both databases must be equal, and the users must
// have seen the same pages.
#include "tests/given_number.h"
#include "tests/web_xhtml/people.h"

#include <array>
#include <random>
#include <thread>

namespace {

// Plays the same random steps of two users with two programs, and compares the pages and the databases. The program
// `kept_` keeps its reports from one request to the next. The program `made_` makes a new report for each request.
class Steps {
public:
    explicit Steps(const char16_t* kindOfPage, unsigned seed, Keeps other = Keeps::itself)
        : kept_(Keeps::reports, kindOfPage, seed), made_(other, kindOfPage, seed), random_(seed) {}

    void next() {
        const int who = below(2);
        const std::string typed = below(3) ? type(who) : "";
        // The other user has saved changes. The program that keeps its reports has not retrieved these changes for this
        // user yet, but the other program has. So this user saves now: both programs then retrieve the rows again, and
        // their pages can be compared.
        if (std::exchange(isOld_[who], false)) return save(who, typed);
        switch (below(8)) {
            case 0:
                return same(who, u"PageNext", typed);
            case 1:
                return same(who, u"PagePrior", typed);
            case 2:
                return same(who, u"Sort", typed + (below(2) ? "(SortString 'id D')" : "(SortString 'name A, id A')"));
            case 3: {
                same(who, u"AppendRow", typed);
                const std::string id = "0 '" + std::to_string(++lastId_) + "'";
                return same(who, u"PagePrior", change(who, "1 ", "(1 " + id + ")(3 1 )"));
            }
            case 4:
                return removeRow(who, typed);
            case 5:
                return same(who, u"DeleteRow", typed);  // the request does not say which row to delete
            case 6:
                return same(who, u"PageNext", typed + change(who, anyRow(who), "(3 0 'much')"));
            default:
                return save(who, typed);
        }
    }
    const std::string& done() const { return done_; }

private:
    int below(int end) { return static_cast<int>(random_() % static_cast<unsigned>(end)); }

    std::string type(int who);
    std::string anyRow(int who);
    std::string change(int who, const std::string& id, const std::string& values);
    void removeRow(int who, const std::string& typed);
    std::string asMade(int who, std::string entries) const;
    void same(int who, const char16_t* action, const std::string& entries);
    void save(int who, const std::string& typed);

    Program kept_, made_;
    std::minstd_rand random_;
    std::array<bool, 2> isOld_{};
    int lastId_ = 1000;
    std::string done_;
};

std::string Steps::anyRow(int who) {
    const std::vector<Page::Row>& rows = kept_.pageOf(who).rows;
    return rows.empty() ? "" : rows.at(below(static_cast<int>(rows.size()))).values.at(0);
}

std::string Steps::change(int who, const std::string& id, const std::string& values) {
    const Page::Row* const row = kept_.pageOf(who).find(id);
    if (!row) return {};
    return "(ModifyRow " + std::to_string(row->number) + ' ' + row->key + " (" + values + ')' +
           row->before(kept_.pageOf(who).compared) + ')';
}

// The two users never type equal values, and never delete the same row. If both made the same change, the program that
// keeps its reports would report a conflict, because its report still has the old value. The other program would not,
// because its new report has already retrieved the change of the other user.
std::string Steps::type(int who) {
    const std::string word =
        "'" + std::string(1, static_cast<char>('a' + 2 * below(13) + who)) + std::to_string(below(99)) + "'";
    const std::string values[] = {
        "(2 0 " + word + ")", "(3 0 '" + std::to_string(below(9)) + (who == 0 ? ".5')" : ".25')"),
        who == 0 ? "(2 1 )" : "(3 1 )", "(4 0 " + word + ")", "(2 0 " + word + ")(4 0 " + word + ")"};
    return change(who, anyRow(who), values[below(static_cast<int>(std::size(values)))]);
}

void Steps::removeRow(int who, const std::string& typed) {
    const std::string id = anyRow(who);  // in the form 0 '40'
    const Page::Row* const row = kept_.pageOf(who).find(id);
    const auto isOdd = [](char digit) { return (digit - '0') % 2 != 0; };
    if (!row || std::ranges::count_if(id.substr(3), isOdd) % 2 != who) return;
    same(who, u"DeleteRow",
         typed + "(Row " + std::to_string(row->number) + " (" + row->key + ')' +
             row->before(kept_.pageOf(who).compared) + ')');
}

// Changes a request for `kept_` so that it can be sent to `made_`. Each program encrypts passwords differently, so the
// passwords are taken from the page of `made_`.
std::string Steps::asMade(int who, std::string entries) const {
    const Page &kept = kept_.pageOf(who), &made = made_.pageOf(who);
    for (std::size_t row = 0; row < std::min(kept.rows.size(), made.rows.size()); ++row) {
        const std::string seen = kept.rows[row].before(kept.compared);
        if (const std::size_t at = entries.find(seen); at != entries.npos && !seen.empty())
            entries.replace(at, seen.size(), made.rows[row].before(made.compared));
    }
    return entries;
}

void Steps::same(int who, const char16_t* action, const std::string& entries) {
    done_ += std::to_string(who) + ' ' + toUtf8(action) + ' ' + entries + '\n';
    const std::string entriesAsMade = asMade(who, entries);
    const int result = kept_.request(who, action, entries);
    ASSERT_EQ(made_.request(who, action, entriesAsMade), result) << done_;
    ASSERT_EQ(made_.pageOf(who).shown(), kept_.pageOf(who).shown()) << done_;
}

void Steps::save(int who, const std::string& typed) {
    done_ += std::to_string(who) + " Update " + typed + '\n';
    const std::string typedAsMade = asMade(who, typed);
    const int result = kept_.request(who, u"Update", typed);
    ASSERT_EQ(made_.request(who, u"Update", typedAsMade), result) << done_;
    ASSERT_EQ(made_.stored(), kept_.stored()) << done_;
    if (result == 1) {
        isOld_[1 - who] = true;
        return;
    }
    // Another user has changed a row that was to be saved. In this case, the page may begin at another row than before.
    for (Program* program : {&kept_, &made_}) program->request(who, u"Retrieve", "");
    same(who, u"PageFirst", "");
}

TEST(TwoPeople, getTheSamePagesWhetherReportsAreKeptBetweenRequestsOrNot) {
    const unsigned seed = givenNumber("ORVEX_SEED", 1);
    const std::pair<const char16_t*, unsigned> kinds[] = {
        {u"orvex.data.html", 10}, {u"orvex.data.xhtml", 1}, {u"orvex.data.xmlweb", 1}};
    for (const auto& [kindOfPage, runs] : kinds)
        for (unsigned run = 0; run < runs && !HasFatalFailure(); ++run) {
            Steps steps(kindOfPage, seed + run);
            for (int step = 0; step < 60 && !HasFatalFailure(); ++step) steps.next();
        }
}

TEST(TwoPeople, getTheSamePagesWhetherTheProgramRestartsForEachRequestOrNot) {
    Steps steps(u"orvex.data.html", givenNumber("ORVEX_SEED", 1), Keeps::nothing);
    for (int step = 0; step < 60 && !HasFatalFailure(); ++step) steps.next();
}

// Answers a single request. startAndAnswer() runs this in a process of its own.
TEST(TwoPeople, DISABLED_answersOneRequest) {
    const std::string folder = std::getenv("ORVEX_REQUEST");
    std::ifstream request(folder + "/request");
    std::string action;
    std::getline(request, action);
    const std::string context{std::istreambuf_iterator<char>(request), {}};
    const VX_HANDLE database = connected(folder + "/people.db"), report = started(database);
    const int result =
        action.empty() ? 0 : vxSetHTMLAction(report, fromUtf8(action).c_str(), fromUtf8(context).c_str());
    std::ofstream(folder + "/answer") << result << '\n' << describe(report, u"orvex.data.html");
    vxFree(report);
    vxTransDisconnect(database);
}

// Each thread compares the pages of two programs. One keeps its reports between requests, and the other makes a new
// report for each request.
TEST(TwoPeople, getTheSamePagesFromBothProgramsInEachThread) {
    std::vector<std::jthread> threads;
    for (unsigned seed = 1; seed <= 4; ++seed)
        threads.emplace_back([seed] {
            Steps steps(u"orvex.data.html", seed);
            for (int step = 0; step < 60 && !HasFatalFailure(); ++step) steps.next();
        });
}

}  // namespace
