// Random stories about a user who goes back in the browser. The user adds rows, saves, gets no answer, presses a button
// twice, and returns to older pages. Such a page shows what it showed at first, or what the user has typed there. After
// each save, every new row must be in the database once, and no other row may have changed.
#include "tests/given_number.h"
#include "tests/web_xhtml/people.h"

#include <map>
#include <random>
#include <set>

namespace {

using Fate = Program::Fate;

class Story {
public:
    Story(Keeps keeps, unsigned seed)
        : keeps_(keeps), program_(keeps, u"orvex.data.html", seed), random_(seed), givesNumbers_(seed % 2 == 0) {
        history_.push_back({program_.pageOf(0), {}, {}});
        stored_ = stored();
    }

    void next() {
        switch (below(7)) {
            case 0:
                return goBack();
            case 1:
                return ask(u"AppendRow");
            case 2:
                return ask(below(2) ? u"PagePrior" : u"PageLast");
            case 3:
            case 4:
                return type();
            default:
                return save();
        }
    }

    void ask(const char16_t* action) {
        const auto fate = static_cast<Fate>(below(3));
        ask(action, fate);
        if (fate != Fate::lost) goOn();
    }

private:
    // The names of the people in the database, by their numbers. Names and numbers are in the form in which requests
    // contain them.
    using Names = std::map<std::string, std::string>;
    struct Visited {
        Page page;
        std::map<int, std::string> typed;  // the names that the user has typed, by row
        std::map<int, std::string> sent;   // the names in new rows, as they were last sent
        std::map<int, int> turns;          // how often the name in a new row was changed after it had been sent
        // Each new row that was saved, with its value in `turns` at that moment.
        std::set<std::pair<int, int>> stored;
        bool wasSaved = false;
    };

    int below(int end) { return static_cast<int>(random_() % static_cast<unsigned>(end)); }
    Visited& here() { return history_.at(here_); }

    void goBack() {
        constexpr int far = 4;  // the user rarely goes back further
        const int pages = static_cast<int>(history_.size());
        goBack(static_cast<std::size_t>(below(3) ? pages - 1 - below(std::min(pages, far)) : below(pages)));
    }
    void goBack(std::size_t page) {
        here_ = page;
        if (below(2)) here().typed.clear();
        program_.show(0, here().page);
        done_ += "back to " + std::to_string(here_) + (here().typed.empty() ? " anew\n" : "\n");
    }
    void type() {
        if (here().page.rows.empty()) return;
        const Page::Row& row =
            below(2) ? here().page.rows.back() : here().page.rows.at(below(static_cast<int>(here().page.rows.size())));
        here().typed[row.number] = below(2) ? "0 'Zoe'" : "0 'Yan'";
    }
    std::string changes() {
        std::string entries;
        for (const Page::Row& row : here().page.rows)
            if (const auto typed = here().typed.find(row.number); typed != here().typed.end())
                entries += "(ModifyRow " + std::to_string(row.number) + ' ' + row.key + " (" +
                           (row.isNew ? numberOf(row.number) : "") + "(2 " + typed->second + "))" +
                           row.before(here().page.compared) + ')';
        return entries;
    }
    // Returns how often the user has changed the name in each new row after the page had already sent this row to the
    // program. The page sends these numbers with its next request.
    std::string turns() {
        std::string turns;
        for (const Page::Row& row : here().page.rows) {
            const auto typed = here().typed.find(row.number);
            if (!row.isNew || typed == here().typed.end()) continue;
            const auto [sent, isFirst] = here().sent.try_emplace(row.number, typed->second);
            if (!isFirst && std::exchange(sent->second, typed->second) != typed->second) ++here().turns[row.number];
            if (const int turn = here().turns[row.number]; turn > 0)
                turns += '(' + std::to_string(row.number) + ' ' + std::to_string(turn) + ')';
        }
        return turns;
    }
    // Returns the number of a new person, unless the database assigns it.
    std::string numberOf(int row) {
        if (!givesNumbers_) return "";
        const int last = 1000 + static_cast<int>(numbers_.size());
        const auto number = numbers_.try_emplace({here_, row, here().turns[row]}, last).first;
        return "(1 0 '" + std::to_string(number->second) + "')";
    }
    int ask(const char16_t* action, Fate fate) {
        static constexpr const char* fates[] = {"", " lost", " twice"};
        const std::string behind = turns(), entries = changes();
        const int result = program_.request(0, action, entries, fate, behind);
        done_ += std::to_string(here_) + ' ' + toUtf8(action) + fates[static_cast<int>(fate)] + ' ' + entries + behind +
                 ": " + std::to_string(result) + '\n';
        return result;
    }
    void goOn() {
        history_.push_back({program_.pageOf(0), {}, {}});
        here_ = history_.size() - 1;
    }

    Names stored() const {
        Names names;
        const std::string all = program_.stored();
        static const std::regex line("([0-9]+)\t([^\t]*)\t[^\r]*");
        for (std::sregex_iterator each(all.begin(), all.end(), line), end; each != end; ++each)
            names["0 '" + (*each)[1].str() + "'"] = "0 '" + (*each)[2].str() + "'";
        return names;
    }

    void save() {
        const auto fate = static_cast<Fate>(below(3));
        const int result = ask(u"Update", fate);
        const Names before = std::exchange(stored_, stored());
        if (result == 1) {
            expectWhatSheAskedFor(before);
        } else {
            EXPECT_EQ(stored_, before) << done_;
        }
        if (fate == Fate::lost) return;
        const std::size_t saved = here_;
        goOn();
        if (below(2)) return;
        goBack(saved);
        if (below(3)) type(), save();  // enters another person in the same row
    }
    void expectWhatSheAskedFor(const Names& before) {
        // A page sends its own changes and the unsaved ones of the pages before it, even of rows that it does not show.
        // If the program keeps the report from one request to the next, the report also contains changes from later
        // pages, from which the user has gone back.
        const bool isKept = keeps_ == Keeps::reports;
        std::multiset<std::string> wanted;
        std::multiset<std::string> added;
        std::map<std::string, std::set<std::string>> mayBe;
        const std::string& context = here().page.context;
        static const std::regex waiting(R"((InsertRow|ModifyRow) (\d+) \(\(1 ([^)]*)\)\)? ?\(+2 ([^)]*)\))");
        for (std::sregex_iterator each(context.begin(), context.end(), waiting), end; each != end; ++each) {
            if ((*each)[1] == "ModifyRow")
                mayBe[(*each)[3]].insert((*each)[4]);
            else if (const bool isTyped = here().typed.contains(std::stoi((*each)[2]));
                     !isTyped && !isKept && !here().wasSaved && (*each)[4] != "1 ")
                wanted.insert((*each)[4]);
        }
        for (const auto& [number, name] : here().typed) {
            const Page::Row& row = *std::ranges::find(here().page.rows, number, &Page::Row::number);
            if (row.isNew) {
                if (here().stored.emplace(number, here().turns[number]).second) wanted.insert(name);
                continue;
            }
            EXPECT_EQ(stored_[row.values[0]], name) << row.values[0] << '\n' << done_;
            mayBe[row.values[0]].insert(name);
        }
        for (const auto& [id, name] : before) {
            EXPECT_TRUE(stored_.contains(id)) << id << " is gone\n" << done_;
            const bool mayHaveChanged = isKept || mayBe[id].contains(stored_[id]);
            EXPECT_TRUE(mayHaveChanged || stored_[id] == name) << id << " has changed\n" << done_;
        }
        for (const auto& [id, name] : stored_)
            if (!before.contains(id)) added.insert(name);
        EXPECT_TRUE(std::ranges::includes(added, wanted)) << done_;
        EXPECT_TRUE(isKept || added.size() == wanted.size()) << done_;
        here().wasSaved = true;
    }

    const Keeps keeps_;
    Program program_;
    std::mt19937 random_;
    const bool givesNumbers_;
    // The numbers that new people get. They are found by the page, the row, and how often the name in this row has
    // changed.
    std::map<std::tuple<std::size_t, int, int>, int> numbers_;
    std::vector<Visited> history_;
    std::size_t here_ = 0;
    Names stored_;
    std::string done_;
};

// The user goes back to earlier pages in the browser, and saves from there again.
TEST(GoingBack, andSavingAgainAddsEachNewRowOnce) {
    const unsigned seed = givenNumber("ORVEX_SEED", 1), stories = givenNumber("ORVEX_STORIES", 20);
    for (const Keeps keeps : {Keeps::itself, Keeps::reports})
        for (unsigned number = 0; number < stories && !HasFailure(); ++number) {
            Story story(keeps, seed + number);
            story.ask(u"AppendRow");
            for (int step = 0; step < 18 && !HasFailure(); ++step) story.next();
        }
}

}  // namespace
