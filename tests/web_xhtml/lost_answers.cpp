// Users with a bad connection. The answer to a request is lost, and they go on with the old page. Or they load a page
// again, and the browser repeats the request. Each change must be saved once, and the program must not report a
// conflict between users if there is none.
#include "tests/given_number.h"
#include "tests/web_xhtml/people.h"

#include <map>
#include <random>
#include <set>

namespace {

using Fate = Program::Fate;

// A bad connection, on which the answers to requests can get lost. Two users work with it, each with their own rows in
// the same table.
class BadLine {
public:
    BadLine(Keeps keeps, const char16_t* kindOfPage, unsigned seed)
        : keeps_(keeps), program_(keeps, kindOfPage, seed), random_(seed) {
        done_ = "program " + std::to_string(static_cast<int>(keeps)) + '\n';
        for (int id = 1; id <= 10; ++id)
            expected_[id * 10] = {"", "'Person'", "'" + std::to_string(id * 10) + "'", "'secret'"};
    }

    void next() {
        const int who = below(2);
        if (below(3)) type(who);
        static constexpr const char16_t* actions[] = {u"PageNext",  u"PagePrior", u"PageFirst",
                                                      u"AppendRow", u"Update",    u"Update"};
        switch (below(9)) {
            case 0:
                return send(who, u"Sort", below(2) ? "(SortString 'id D')" : "(SortString 'name A, id A')");
            case 1:
                return removeRow(who);
            case 2:
                return insertRow(who);
            default:
                return send(who, actions[below(static_cast<int>(std::size(actions)))]);
        }
    }
    void finish() {
        for (const int who : {0, 1}) save(who, Fate::answered);
        std::string expected;
        for (const auto& [id, values] : expected_) {
            expected += (expected.empty() ? "" : "\r\n") + std::to_string(id);
            for (const int column : {2, 3, 4}) {
                const std::string& value = values[column - 1];
                expected += '\t' + (value == "null" ? "" : value.substr(1, value.size() - 2));
            }
        }
        EXPECT_EQ(program_.stored(), expected) << done_;
    }

private:
    using Values = std::array<std::string, 4>;  // the values of a row as they are sent, or "null"
    struct Person {
        std::map<int, std::map<int, std::string>> typed;  // what the user has typed on this page, by row and column
        // `open` has the items that are not saved. `unsure` has those that may have been saved: the user has asked to
        // save them, but the answer to this request was lost.
        std::set<std::pair<int, int>> open, unsure;
        bool hasNewKeys = false;
    };

    int below(int end) { return static_cast<int>(random_() % static_cast<unsigned>(end)); }

    // Returns the id in a row of the page, as the user `who` sees it or has typed it. Returns 0 if the row has no id
    // yet.
    int idOf(int who, const Page::Row& row) const {
        const Person& person = people_.at(who);
        const auto typed = person.typed.find(row.number);
        const bool hasTyped = typed != person.typed.end() && typed->second.contains(1);
        const std::string& id = hasTyped ? typed->second.at(1) : row.values.at(0);
        const std::size_t digits = id.find_first_of("0123456789", hasTyped ? 0 : 2);
        return digits == id.npos ? 0 : std::stoi(id.substr(digits));
    }
    bool isOwn(int who, int id) const { return (id / 10 + id % 10) % 2 == who; }

    const Page::Row* anyOwnRow(int who) {
        std::vector<const Page::Row*> own;
        for (const Page::Row& row : program_.pageOf(who).rows)
            if (isOwn(who, idOf(who, row)) && idOf(who, row) != 0) own.push_back(&row);
        return own.empty() ? nullptr : own.at(below(static_cast<int>(own.size())));
    }
    void enter(int who, const Page::Row& row, int column, const std::string& value) {
        const int id = idOf(who, row);
        // If the answer to a save was lost, this item may already be in the database. So the user does not change it
        // before the next answer arrives. Otherwise a new row could be added a second time, with other values.
        if (people_[who].unsure.contains({id, row.isNew ? 1 : column})) return;
        people_[who].typed[row.number][column] = value;
        people_[who].open.emplace(id, column);
        expected_[id][column - 1] = value;
    }
    void type(int who, const Page::Row* except = nullptr) {
        const Page::Row* const row = anyOwnRow(who);
        if (!row || row == except) return;
        if (below(9) == 0) return renumber(who, *row);
        const std::string number = std::to_string(below(99));
        const std::string values[] = {"'name" + number + "'", "'" + number + ".25'", "'word" + number + "'"};
        const int column = 2 + below(3);
        enter(who, *row, column, column < 4 && below(5) == 0 ? "null" : values[column - 2]);
    }
    int newId(int who, const Page::Row& row) {
        do ++lastId_;
        while (!isOwn(who, lastId_));
        people_[who].typed[row.number][1] = "'" + std::to_string(lastId_) + "'";
        people_[who].open.emplace(lastId_, 1);
        people_[who].hasNewKeys = true;
        return lastId_;
    }
    void renumber(int who, const Page::Row& row) {
        Person& person = people_[who];
        const int id = idOf(who, row);
        const auto isOfRow = [&](const std::pair<int, int>& item) { return item.first == id; };
        if (std::ranges::any_of(person.unsure, isOfRow)) return;
        auto values = expected_.extract(id);
        values.key() = newId(who, row);
        for (const int column : {2, 3, 4})
            if (person.open.erase({id, column}) > 0) person.open.emplace(lastId_, column);
        expected_.insert(std::move(values));
    }
    // Gives numbers to new rows as soon as a user sees them.
    void numberNewRows(int who) {
        for (const Page::Row& row : program_.pageOf(who).rows) {
            if (idOf(who, row) != 0) continue;
            expected_[newId(who, row)] = {"", "null", "'3'", "null"};
        }
    }

    std::string changes(int who) const {
        const Page& page = program_.pageOf(who);
        std::string entries;
        for (const Page::Row& row : page.rows) {
            const auto typed = people_.at(who).typed.find(row.number);
            if (typed == people_.at(who).typed.end()) continue;
            std::string values;
            for (const auto& [column, value] : typed->second)
                values += '(' + std::to_string(column) + (value == "null" ? " 1 )" : " 0 " + value + ')');
            entries += "(ModifyRow " + std::to_string(row.number) + ' ' + row.key + " (" + values + ')' +
                       row.before(page.compared) + ')';
        }
        return entries;
    }

    Fate anyFate() { return static_cast<Fate>(below(3)); }
    void send(int who, const char16_t* action, const std::string& more = {}) {
        action == std::u16string_view(u"Update") ? save(who, anyFate()) : ask(who, action, more, anyFate());
    }
    void ask(int who, const char16_t* action, const std::string& more, Fate fate) {
        static constexpr const char* fates[] = {"", " lost", " twice"};
        const std::string entries = changes(who) + more;
        done_ += std::to_string(who) + ' ' + toUtf8(action) + fates[static_cast<int>(fate)] + ' ' + entries + '\n';
        ASSERT_GE(program_.request(who, action, entries, fate), 0) << done_;
        if (fate == Fate::lost) return;
        people_[who].typed.clear();
        people_[who].unsure.clear();
        numberNewRows(who);
    }
    void save(int who, Fate fate) {
        Person& person = people_[who];
        // If the answer is lost, the page still refers to rows by their old keys. A program that starts again for each
        // request does not remember the new keys, and could not find these rows. So the test does not lose the answer
        // in this case.
        if (keeps_ == Keeps::nothing && person.hasNewKeys) fate = Fate::answered;
        ask(who, u"Update", "", fate);
        if (fate == Fate::lost) {
            person.unsure.insert(person.open.begin(), person.open.end());
            return;
        }
        person.open.clear();
        person.hasNewKeys = !person.typed.empty();
    }
    static std::string asActionRow(const Page::Row& row, const std::string& before = {}) {
        return "(Row " + std::to_string(row.number) + " (" + row.key + ')' + before + ')';
    }
    void insertRow(int who) {
        if (const Page::Row* const row = anyOwnRow(who)) ask(who, u"InsertRow", asActionRow(*row), anyFate());
    }
    void removeRow(int who) {
        const Page::Row* const row = anyOwnRow(who);
        if (!row) return;
        const int id = idOf(who, *row);
        const std::string asked = asActionRow(*row, row->before(program_.pageOf(who).compared));
        if (below(3) == 0) {
            ask(who, u"DeleteRow", asked, Fate::lost);
            // No answer has arrived. The user types into another row before pressing the button again.
            type(who, row);
        }
        expected_.erase(id);
        ask(who, u"DeleteRow", asked, below(2) ? Fate::answered : Fate::twice);
    }

    const Keeps keeps_;
    Program program_;
    std::minstd_rand random_;
    std::array<Person, 2> people_;
    std::map<int, Values> expected_;
    int lastId_ = 1000;
    std::string done_;
};

// The program has answered a request of the browser, but the answer is lost, or the browser sends the request again.
TEST(LostAnswers, leaveEachChangeSavedOnce) {
    const unsigned seed = givenNumber("ORVEX_SEED", 1);
    const struct {
        Keeps keeps;
        const char16_t* kindOfPage;
        unsigned runs;
    } programs[] = {{Keeps::reports, u"orvex.data.html", 10},
                    {Keeps::itself, u"orvex.data.html", 10},
                    {Keeps::itself, u"orvex.data.xmlweb", 1},
                    {Keeps::nothing, u"orvex.data.html", 1}};
    for (const auto& [keeps, kindOfPage, runs] : programs)
        for (unsigned run = 0; run < runs && !HasFailure(); ++run) {
            BadLine line(keeps, kindOfPage, seed + run);
            for (int step = 0; step < 60 && !HasFailure(); ++step) line.next();
            if (!HasFailure()) line.finish();
        }
}

}  // namespace
