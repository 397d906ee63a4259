// A table of people, a web page on which users edit it, and programs that answer the requests of this page.
#pragma once

#include "orvex/database.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/transaction.h"
#include "orvex/web.h"
#include "platform/db/db.h"
#include "tests/command.h"
#include "tests/web_xhtml/published.h"

#include <array>
#include <fstream>
#include <regex>
#include <vector>

// Simulates two users who edit the same ten database rows through web pages, and hands tests both
// what each user sees and what is stored. A `Program` fills the table and gets a first page for
// each person. `request` then joins the context of that person's page with the new entries,
// `answer` passes it to a report in this process or in a newly started one, and the returned
// script is parsed into the `Page` that supplies the next context. The connection is shared while
// pages are separate, so one person's page can be older than the table.
inline constexpr const char16_t* people =
    u"release 10; orvex(units=1 htmlvx=yes) header(height=0) detail(height=20) summary(height=0) footer(height=0)"
    uR"(table(column=(type=long key=yes update=yes name=id dbname="id"))"
    uR"( column=(type=char(20) update=yes name=name dbname="name"))"
    uR"( column=(type=decimal(2) update=yes name=credit dbname="credit" initial="3"))"
    uR"( column=(type=char(9) update=yes name=word dbname="word"))"
    uR"( retrieve="select id, name, credit, word from people order by id" update="people" updatewhere=1))"
    uR"(column(name=id band=detail id=1 x="0" y="0" width="50" height="18" tabsequence=10))"
    uR"(column(name=name band=detail id=2 x="60" y="0" width="90" height="18" tabsequence=20))"
    uR"(column(name=credit band=detail id=3 x="160" y="0" width="50" height="18" tabsequence=30))"
    uR"(column(name=word band=detail id=4 x="220" y="0" width="50" height="18" tabsequence=40 edit.password=yes))"
    uR"(htmlgen(pagesize="4"))";

// The part of a page that a browser sends back.
struct Page {
    struct Row {
        int number = 0;
        std::string key;
        bool isNew = false;
        // The values from column 1 on, in the form in which requests contain them. `seen` has the retrieved values, and
        // `values` also has the changes that are not saved yet.
        std::vector<std::string> values, seen;

        // Builds the list of retrieved values for the columns named in `compared`, whose numbers
        // count from 1. With `1,3` and a row retrieved as 10, Person, 10 the result is ` ((1 0
        // '10')(3 0 '10'))`. A new row has no retrieved values, so it gives an empty text, as does
        // a list without numbers.
        std::string before(const std::string& compared) const {
            std::string items;
            static const std::regex column("[0-9]+");
            for (std::sregex_iterator each(compared.begin(), compared.end(), column), end; each != end && !isNew;
                 ++each)
                items += '(' + each->str() + ' ' + seen.at(std::stoul(each->str()) - 1) + ')';
            return items.empty() ? "" : " (" + items + ")";
        }
    };
    std::string context, compared;
    std::vector<Row> rows;

    // Returns a string literal of a script without the backslashes of its escapes.
    static std::string textIn(std::string literal) {
        static const std::regex escape("\\\\(.)");
        return std::regex_replace(literal, escape, "$1");
    }
    // Turns a script literal into the form of a request: `null` becomes `1 ` with nothing after
    // it, while `"10"` and a bare `10` both become `0 '10'`. An empty string stays distinct from
    // null, as `0 ''`. The literal must have at least one character, which the patterns of the
    // constructor ensure.
    static std::string state(const std::string& literal) {
        if (literal == "null") return "1 ";
        return "0 '" + (literal.front() == '"' ? literal.substr(1, literal.size() - 2) : literal) + "'";
    }
    explicit Page(const std::string& scripts) {
        // If the library is in the same text, parsing starts at the last `.rowCount = `, so its
        // own code is not searched. The context, the compared columns and the rows must therefore
        // come after that assignment.
        const bool hasLibrary = scripts.find("HTVX_OrvexClass.prototype") != scripts.npos;
        const std::string script = scripts.substr(hasLibrary ? scripts.rfind(".rowCount = ") : 0);
        std::smatch found;
        if (std::regex_search(script, found, std::regex(R"re(\.context = "((?:[^"\\]|\\.)*)")re")))
            context = textIn(found[1]);
        if (std::regex_search(script, found, std::regex(R"(comparedColumns = \[([^\]]*)\])"))) compared = found[1];
        // The values run up to the last `);` before a carriage return. Rows must be separated by
        // carriage returns, because with bare line feeds one match would swallow the rows after
        // it.
        static const std::regex made(
            R"re(\.rows\[(\d+)\] = new HTVX_RowClass\( "((?:[^"\\]|\\.)*)",(\d),([^\r]*)\);)re");
        // The quoted alternative comes first so that a comma inside quotes does not split a value:
        // `"a,b",null` gives two items, not three.
        static const std::regex value(R"re("[^"]*"|[^,]+)re");
        for (std::sregex_iterator row(script.begin(), script.end(), made), end; row != end; ++row) {
            Row& each = rows.emplace_back(Row{std::stoi((*row)[1]), textIn((*row)[2]), (*row)[3] == "2", {}, {}});
            const std::string values = (*row)[4];
            for (std::sregex_iterator item(values.begin(), values.end(), value); item != end; ++item)
                each.values.push_back(state(item->str()));
            // Only changed columns have an `original` entry in the script, so the retrieved values
            // start as a copy of the current ones and the loop below corrects them.
            each.seen = each.values;
        }
        static const std::regex original(R"re(\.rows\[(\d+)\]\[0\]\.original\[(\d+)\] = ("[^"]*"|[^;]+);)re");
        // For example, `.rows[2][0].original[3] = "5";` sets `seen[2]` of the row with number 2 to
        // `0 '5'` and leaves `values` with the unsaved change. The rows must be complete before
        // this, since they are looked up by number and not by position.
        for (std::sregex_iterator item(script.begin(), script.end(), original), end; item != end; ++item)
            for (Row& row : rows)
                if (row.number == std::stoi((*item)[1])) row.seen.at(std::stoul((*item)[2]) - 1) = state((*item)[3]);
    }
    // The id must be in the form of requests, such as `0 '10'` and not `10`. The pointer leads
    // into this page, so it ends with the page, for example when the person's next answer replaces
    // it.
    const Row* find(const std::string& id) const {
        const auto found = std::ranges::find_if(rows, [&](const Row& row) { return row.values.at(0) == id; });
        return found == rows.end() ? nullptr : &*found;
    }
    // Gives one line for each row, such as `0 '10' 0 'Person' 0 '10'`. The word in column 4 is
    // left out.
    std::string shown() const {
        std::string text;
        for (const Row& row : rows) text += row.values.at(0) + ' ' + row.values.at(1) + ' ' + row.values.at(2) + '\n';
        return text;
    }
};

inline VX_HANDLE connected(const std::string& database) {
    return vxTransConnect(u"SQLite", u"", u"", u"", fromUtf8(database).c_str(), u"", u"", u"");
}

// The connection has to be set before the rows are retrieved. The caller owns the report and must
// free it before disconnecting.
inline VX_HANDLE started(VX_HANDLE database) {
    const VX_HANDLE report = vxCompile(people, nullptr, nullptr, nullptr);
    vxInstanceInit(report);
    vxSetTrans(report, database);
    vxOpRetrieve(report, 0, nullptr);
    return report;
}

// What remains between two requests: the program with its reports, the program without them, or nothing, because the
// program starts again.
enum class Keeps { reports, itself, nothing };

class Program {
public:
    // The folder name consists of `keeps` and `seed`, and `Published` empties that folder first,
    // so two programs that exist at the same time need different pairs. With `Keeps::nothing` the
    // table is in a file, because another process cannot reach a database in memory.
    Program(Keeps keeps, const char16_t* kindOfPage, unsigned seed)
        : keeps_(keeps),
          kindOfPage_(kindOfPage),
          files_("kept" + std::to_string(static_cast<int>(keeps)) + "_" + std::to_string(seed)),
          database_(connected(keeps == Keeps::nothing ? files_.folder() / "people.db" : ":memory:")) {
        run(u"create table people (id integer primary key, name text, credit numeric, word text)");
        // The ids are 10, 20 and so on up to 100, and the credit starts equal to the id.
        for (int id = 1; id <= 10; ++id) {
            const Text number = fromUtf8(std::to_string(id * 10));
            run(u"insert into people values (" + std::u16string(number) + u", 'Person', " + std::u16string(number) +
                u", 'secret')");
        }
        // Without an action, the answer is just the first page. This must follow the inserts,
        // because the report retrieves its rows when it starts.
        for (Person& person : people_) person.page = std::make_unique<Page>(answer(person, nullptr, "").second);
    }
    // The reports use the connection, so they are freed before it is closed. The folder with the
    // database file goes last, when `files_` is destroyed after this body.
    ~Program() {
        for (const Person& person : people_) vxFree(person.report);
        vxTransDisconnect(database_);
    }
    Program(const Program&) = delete;
    Program& operator=(const Program&) = delete;

    // The reference is valid until `show` or an answered request replaces the page of this person.
    // Copy the page to show it again later.
    const Page& pageOf(int person) const { return *people_.at(person).page; }
    // Shows an earlier page again.
    void show(int person, const Page& page) { people_.at(person).page = std::make_unique<Page>(page); }

    // The answer to a request can be lost. If the user loads a page again, the browser sends the request twice.
    enum class Fate { answered, lost, twice };
    // Sends the changes on the page, and an action.
    int request(int who, const char16_t* action, const std::string& entries, Fate fate = Fate::answered,
                const std::string& turns = "") {
        Person& person = people_.at(who);
        // With person 1 and no entries, this adds ` ((ptab1))` to the context of the page.
        const std::string context =
            person.page->context + " (" + entries + "(ptab" + std::to_string(who) + "))" + turns;
        // The second sending repeats the context of the old page, although the first answer
        // already brought a newer one. The result and the page of the second answer count.
        std::pair<int, std::string> answered = answer(person, action, context);
        if (fate == Fate::twice) answered = answer(person, action, context);
        // When the answer is lost, the action has still been carried out, but the person keeps the
        // old page and sends its context again next time.
        if (fate != Fate::lost) person.page = std::make_unique<Page>(answered.second);
        return answered.first;
    }
    // Retrieves the rows with a report of its own, so changes that exist only in a person's report
    // do not appear.
    std::string stored() const {
        const VX_HANDLE report = started(database_);
        std::string all = describe(report, u"orvex.data");
        vxFree(report);
        return all;
    }

private:
    struct Person {
        // Stays 0 when each request starts the program anew, since the report then exists only in
        // the other process.
        VX_HANDLE report = 0;
        std::unique_ptr<Page> page;
    };
    void run(const std::u16string& sql) const {
        const std::shared_ptr<Database> database = findDatabase(database_);
        DatabaseRequest request(*database);
        request.prepare(sql);
        request.execute();
        // Without the commit, the process started for a request would not see these rows through
        // its own connection.
        database->commit();
    }
    // Starts the program for a single request, without any stored settings, as if it had just been installed.
    std::pair<int, std::string> startAndAnswer(const char16_t* action, const std::string& context) const {
        const std::string folder = files_.folder();
        // The temporary stream is closed at the end of this statement, so the request is complete
        // on disk before the program starts. The action takes the first line, which is empty if
        // there is none, and the context follows.
        std::ofstream(folder + "/request") << toUtf8(action ? action : u"") << '\n' << context;
        const std::string program = std::filesystem::read_symlink("/proc/self/exe");
        // Runs this same executable again, limited by the filter to the test that answers one
        // request.
        const std::string said =
            everythingFrom("XDG_CONFIG_HOME='" + folder + "' ORVEX_REQUEST='" + folder + "' '" + program +
                           "' --gtest_also_run_disabled_tests --gtest_filter='*answersOneRequest'");
        std::ifstream answered(folder + "/answer");
        int result = 0;
        // The answer begins with the result, and everything after that number is the page. If
        // there is no answer, the test fails with the output of the program, and the result is 0
        // with an empty page.
        EXPECT_TRUE(answered >> result) << said;
        std::string page{std::istreambuf_iterator<char>(answered), {}};
        // Otherwise a later request that writes no answer would seem to succeed with this one.
        std::filesystem::remove(folder + "/answer");
        return {result, std::move(page)};
    }
    std::pair<int, std::string> answer(Person& person, const char16_t* action, const std::string& context) const {
        if (keeps_ == Keeps::nothing) return startAndAnswer(action, context);
        // With `Keeps::reports` a report is made once for each person. With `Keeps::itself` it is
        // replaced for every request, so unsaved changes survive only through the context that the
        // browser sends.
        if (keeps_ != Keeps::reports || !person.report) {
            vxFree(person.report);
            person.report = started(database_);
            files_.steer(person.report);
        }
        const int result = action ? vxSetHTMLAction(person.report, action, fromUtf8(context).c_str()) : 0;
        std::string script = describe(person.report, kindOfPage_);
        std::smatch file;  // the script that contains the rows
        // If the page refers to a published file such as `/files/x_rows.js`, the rows are in
        // `x_rows.js` in the folder, and its content replaces the page text. Otherwise the page
        // text itself is parsed.
        if (std::regex_search(script, file, std::regex(R"(/files/([^"]*_rows[^"]*))")))
            script = CompiledFromText::contentOf(files_.folder() / file[1].str());
        return {result, script};
    }

    const Keeps keeps_;
    const char16_t* const kindOfPage_;
    // Must stay before `database_`, whose initializer needs the folder to exist.
    const Published files_;
    const VX_HANDLE database_;
    mutable std::array<Person, 2> people_;
};
