// Rows that are retrieved from a database. The program is notified and can intervene.
#include "engine/data/delegates.h"
#include "engine/props/describe.h"
#include "engine/props/modify.h"
#include "tests/data/stored_report.h"

#include "engine/data/database/result.h"
#include "engine/data/database/select.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// The three people as StoredReport shows them: a space between values, a bar between rows. Bob and
// Cid have nulls, which many conditions below depend on.
constexpr char all[] = "1 Ann 1990-05-17 60.5|2 Bob null 80|3 Cid null null";

}  // namespace

using Retrieve = StoredRows;
ON_ALL_DATABASES(Retrieve);

// An event is recorded as its number and then its arguments. The statement is told before a row
// arrives, then each row with its number, and the end with the count of rows.
TEST_P(Retrieve, getsRowsAndNotifiesTheProgram) {
    StoredReport report(database);
    EXPECT_EQ(vxRetrieveRows(report.instance()), 3);
    EXPECT_EQ(report.shown(), all);
    EXPECT_THAT(report.events,
                ElementsAre("768", "2319 1 1 'select id, name, born, weight from people order by id' 0 0", "770 1",
                            "770 2", "770 3", "769 3"));
    report.events.clear();
    // Of the six events above, the three for rows fall away. The start, the statement and the end
    // are still told.
    EXPECT_EQ(vxRetrieveRows(report.instance(), {.isWatched = false}), 3);
    EXPECT_EQ(report.events.size(), 3u) << "no rows are told";
    EXPECT_EQ(report.row(1), 1u) << "ids start again";
}

TEST_P(Retrieve, canBeChangedOrStoppedInItsEvents) {
    StoredReport report(database);
    // The handler reads this variable by reference, so a new value changes its answer without
    // registering it again.
    int answer = 0;
    report.on(VX_EVENT_RETRIEVE_START, [&](auto) { return answer; });
    vxRetrieveRows(report.instance());
    answer = 1;
    EXPECT_EQ(vxRetrieveRows(report.instance()), Status::cancelled);
    // The cancelled retrieve left the three rows of the first one in place, and this answer keeps
    // them too, so the result counts 3 old and 3 new rows.
    answer = 2;
    EXPECT_EQ(vxRetrieveRows(report.instance()), 6) << "new rows behind the old ones";
    answer = 0;
    // The first argument is the number of the row. Row 2 itself is kept, and the end is told as
    // usual.
    report.on(VX_EVENT_RETRIEVE_ROW, [&](const intptr_t* arguments) { return arguments[0] == 2; });
    EXPECT_EQ(vxRetrieveRows(report.instance()), 2) << "enough";
    EXPECT_EQ(report.events.back(), "769 2");
    // Within a retrieve the cancel succeeds, so true - 1 makes the answer 0. The handler thus asks
    // to go on, and it is the cancel alone that stops the retrieve after one row.
    report.on(VX_EVENT_RETRIEVE_ROW, [&](auto) { return vxCancelDBRequest(report.instance()) - 1; });
    EXPECT_EQ(vxRetrieveRows(report.instance()), 1) << "cancelled";
    EXPECT_FALSE(vxCancelDBRequest(report.instance()));

    // The statement is read from the state again after the event, so the program can replace it.
    // The null is cast to a date because the column has to suit the one in the report.
    report.on(VX_EVENT_SQL_PREVIEW, [&](auto) {
        report.state().statement = u"select 9, 'Zoe', cast(null as date), 1 from people where id = 1";
        return 0;
    });
    EXPECT_EQ(vxRetrieveRows(report.instance()), 1);
    EXPECT_EQ(report.shown(), "9 Zoe null 1");
    report.on(VX_EVENT_SQL_PREVIEW, [](auto) { return 7; });
    EXPECT_EQ(vxRetrieveRows(report.instance()), 0) << "not sent, and no failure";
}

// Windows still react while the database searches for the first row, so the user can stop the retrieve.
TEST_P(Retrieve, canBeStoppedBeforeTheFirstRow) {
    struct Window : DataWindowDelegate {
        bool dispatchMessages(VX_INSTANCE& instance) override {
            ++turns;
            // Once the instance is destroyed, the return below must not use it. With closes set,
            // the || ends before vxCancelDBRequest is reached.
            if (closes) destroyInstance(instance);
            return closes || vxCancelDBRequest(instance);
        }
        int turns = 0;
        bool closes = false;
    } window;
    StoredReport report(database);
    // The window is declared before the report, so it outlives the report that points to it.
    report.state().window = &window;
    // A sum over endless rows never gives a first row, so no row event can end this retrieve. It
    // comes back only if the window is asked while the database is still working.
    report.select({Text(endless(u"sum(i), '', cast(null as date), 1"))});
    EXPECT_EQ(vxRetrieveRows(report.instance()), 0);
    EXPECT_EQ(window.turns, 1);
    EXPECT_EQ(report.events.back(), "769 0");
    window.closes = true;
    // A cancel gives 0 rows and an end event, but a destroyed report gives a failure, because
    // there is no longer an instance to hold rows.
    EXPECT_EQ(vxRetrieveRows(report.instance()), Status::failed);
    EXPECT_EQ(findInstance(report.handle), nullptr);
}

TEST_P(Retrieve, argumentsNeverBecomeSql) {
    StoredReport report(database);
    // The month counts from 0 and the year from 1900, so 90, 4, 17 is the 1990-05-17 on which Ann
    // was born.
    const VX_DATETIME may17 = {0, 90, 4, 17, ORVEX_NO_TIME, 0, 0, 0};
    const Text sly(u"O'Brien'; drop table people; --");
    // This text becomes the name of row 4. A case that finds 4 shows that the quote and the
    // semicolon arrived as part of a value, and the later cases show that the table still exists.
    run(u"insert into people (id, name) values (4, ?)", {{DatabaseType::text, sly}});
    // A single value is sent as a question mark, while nulls and lists are written into the
    // statement. A null after = turns into IS NULL and finds Bob, but after <> it stays NULL,
    // which is true for no row. An empty list becomes (NULL) for the same result, as empty
    // brackets would not be valid in every database. Quotes within a listed text are doubled.
    const struct {
        RetrievalArgument argument;
        std::vector<Value> given;
        std::u16string condition;  // @ stands for the argument
        std::string sent, ids;
    } cases[] = {
        {{u"a", ColumnType::text}, {sly}, u"name = @", "name = ?", "4"},
        {{u"a", ColumnType::number}, {2.0}, u"id >= @ order by id", "id >= ? order by id", "2 3 4"},
        {{u"a", ColumnType::date}, {may17}, u"born = @", "born = ?", "1"},
        {{u"a", ColumnType::date}, {Value()}, u"born = @ and id < 3", "born IS NULL and id < 3", "2"},
        {{u"a", ColumnType::text}, {Value()}, u"name <> @", "name <> NULL", ""},
        {{u"a", ColumnType::number, true},
         {3.0, 1.0, Value()},
         u"id in (@) order by id",
         "id in (3,1,NULL) order by id",
         "1 3"},
        {{u"a", ColumnType::text, true}, {sly}, u"name in (@)", "name in ('O''Brien''; drop table people; --')", "4"},
        {{u"a", ColumnType::text, true}, {}, u"name in (@)", "name in (NULL)", ""},
    };
    // Taken as copies, because the expected statement is changed for PostgreSQL. The first value
    // is read only if there is a question mark, so the case with an empty list never gets there.
    for (auto [argument, given, condition, sent, ids] : cases) {
        // PostgreSQL gets literals, because it needs the types of the values.
        if (const std::size_t mark = sent.find('?'); isPostgres() && mark != sent.npos)
            sent.replace(mark, 1, toUtf8(database->literal(databaseValue(argument.type, given.front()))));
        report.table().arguments = {argument};
        // The select is handed over in pieces with the argument as a piece of its own, so the
        // condition is cut at the @ and :a is put between the halves.
        const std::size_t place = condition.find(u'@');
        report.select({u"select id, name, born, weight from people where ", Text(condition.substr(0, place)), u":a",
                       Text(condition.substr(place + 1))});
        report.events.clear();
        const GivenArguments arguments = {{argument.type, given, argument.isList}};
        // True means that the retrieve did not fail. Two of the cases find no row and must pass
        // here as well.
        EXPECT_TRUE(vxRetrieveRows(report.instance(), {.arguments = &arguments, .isWatched = false})) << sent;
        EXPECT_EQ(report.events.at(1), "2319 1 1 'select id, name, born, weight from people where " + sent + "' 0 0");
        std::string came;
        for (const RowId row : report.rows().rows())
            came += (came.empty() ? "" : " ") + numberText(report.rows().number(row, 1));
        EXPECT_EQ(came, ids) << sent;
    }
}

// Conditions that only apply if an argument is not null, and calculations with dates
TEST_P(Retrieve, argumentsCanBeUsedInExpressions) {
    StoredReport report(database);
    const VX_DATETIME may20 = {0, 90, 4, 20, ORVEX_NO_TIME, 0, 0, 0};
    // A null makes the first condition true for all 3 rows, while Ann finds one. With dates, May
    // 20 less 5 days is May 15, before the birth on May 17, and 30 days more is in June, after it.
    // The two people without a date match neither. The last case compares a text with the numeric
    // id.
    const struct {
        ColumnType type;
        Value given;
        std::vector<Text> where;
        int rows;
    } cases[] = {
        {ColumnType::text, Text(u"Ann"), {u":a", u" is null or name = ", u":a"}, 1},
        {ColumnType::text, Value(), {u":a", u" is null or name = ", u":a"}, 3},
        {ColumnType::date, may20, {u"born > ", u":a", isPostgres() ? u" - interval '5 days'" : u" - 5"}, 1},
        {ColumnType::date, may20, {u"born < ", u":a", u" + 30"}, 1},
        {ColumnType::text, Text(u"2"), {u"id = ", u":a"}, 1},
    };
    for (const auto& [type, given, where, rows] : cases) {
        // Only PostgreSQL calculates with dates by "+" and "-". The other databases have functions for it.
        if (type == ColumnType::date && !isPostgres()) continue;
        report.table().arguments = {{u"a", type}};
        std::vector<Text> pieces = {u"select id, name, born, weight from people where "};
        pieces.insert(pieces.end(), where.begin(), where.end());
        report.select(pieces);
        const GivenArguments arguments = {{type, {given}, false}};
        // If the count is wrong, the message shows the last event but one, where an error stands
        // if there was one, since the end is told after it.
        EXPECT_EQ(vxRetrieveRows(report.instance(), {.arguments = &arguments, .isWatched = false}), rows)
            << toUtf8(where.back()) << report.events.at(report.events.size() - 2);
    }
}

// Some drivers miscount characters, or change dates that they cannot represent. The report must get the whole text, and
// null for such a date. Usually it selects dates as texts for this. That is not possible with FOR UPDATE, so the report
// may then get the changed date.
TEST_P(Retrieve, getsWholeTextsAndNullForDatesOutOfRange) {
    if (isSqlite()) return;
    // Bytes and characters differ in all of these: in UTF-8 the Latin and Hebrew letters take two
    // bytes and the Chinese ones three. The last text fills all 700 characters of the column but
    // needs 1400 bytes, so a buffer measured in characters would cut it.
    const std::u16string names[] = {u"\u00D8rsted", u"\u00DAbeda", u"\u05D9\u05D8\u05D9", u"\u56DB\u5DDD\u7701",
                                    std::u16string(700, u'\u00D8')};
    run(u"delete from people");
    create(u"odd", u"name varchar(700), day date, moment " + std::u16string(isPostgres() ? u"timestamp" : u"datetime"));
    for (const std::u16string& name : names)
        run(u"insert into odd (name) values (?)", {{DatabaseType::text, Text(name)}});
    StoredReport report(database);
    report.select({u"select 1, name, day, 2 from odd"});
    ASSERT_EQ(vxRetrieveRows(report.instance()), 5);
    for (int row = 1; row <= 5; ++row) EXPECT_EQ(report.rows().text(report.row(row), 2), names[row - 1]) << row;

    // Dates that a database can store but a report cannot. The years BC are the tricky ones: a
    // driver that drops the era turns 2020-03-15 BC into a date that looks quite ordinary.
    const std::vector<const char16_t*> moments =
        isMariadb() ? std::vector{u"0000-00-00"}
                    : std::vector{u"infinity", u"-infinity", u"0044-03-15 BC", u"2020-03-15 BC", u"12345-01-02"};
    // The fourth column is a number until now. Its type has to change before a select brings a
    // moment for it, and startRows then sets up the rows for the new type.
    report.table().column(4).type = ColumnType::datetime;
    startRows(report.instance());
    for (const char16_t* moment : moments) {
        run(u"delete from odd");
        run(u"insert into odd values ('x', '" + std::u16string(moment) + u"', '" + moment + u"')");
        // Whatever the report does to the select in order to get dates as texts must also work
        // with a semicolon and a comment at its end.
        for (const char16_t* ending : {u"", u" order by 1; -- all", u" for update"}) {
            report.select({Text(u"select 1, name, day, moment from odd" + std::u16string(ending))});
            ASSERT_EQ(vxRetrieveRows(report.instance()), 1) << toUtf8(moment) << toUtf8(ending);
            // Only the ending for update may miss the nulls. For the other two a changed date is
            // an error.
            const bool isRead = report.shown() == "1 x null null";
            EXPECT_TRUE(isRead || std::u16string_view(ending) == u" for update") << report.shown() << toUtf8(moment);
        }
    }
    // FOR UPDATE holds its locks until the transaction ends, so it is ended here.
    database->rollBack();
}

TEST_P(Retrieve, argumentsMustSuitTheDefinition) {
    StoredReport report(database);
    report.table().arguments = {{u"a", ColumnType::number}};
    report.select({u"select id, name, born, weight from people where id = ", u":a"});
    // The events are cleared before each call, so an empty list afterwards shows that not even the
    // start was told.
    const auto retrieve = [&](const GivenArguments& given) {
        report.events.clear();
        return vxRetrieveRows(report.instance(), {.arguments = &given, .isWatched = false});
    };
    // Refused in turn: no value for the argument, a value of another type, and a list where the
    // definition wants a single value.
    EXPECT_EQ(retrieve({}), Status::failed);
    EXPECT_EQ(retrieve({{ColumnType::text, {Text(u"1")}}}), Status::failed);
    EXPECT_EQ(retrieve({{ColumnType::number, {1.0}, true}}), Status::failed);
    EXPECT_TRUE(report.events.empty()) << "refused before anything is done";
    // A surplus argument does no harm, since the definition asks for the first one alone. An
    // argument without type and value counts as null, and no id is null, so it finds nothing
    // instead of failing.
    EXPECT_EQ(retrieve({{ColumnType::number, {1.0}}, {ColumnType::text, {Text(u"too many")}}}), 1);
    EXPECT_EQ(retrieve({{}}), 0) << "null";
    EXPECT_EQ(vxRetrieveRows(report.instance()), Status::failed) << "nobody answers the question for a value";
}

// SQLite has no type for dates, so a column of the database with dates can have the type text. With other databases,
// the report refuses a text in a column for dates.
TEST_P(Retrieve, textsBecomeDatesOnlyInSqlite) {
    create(u"days", u"day text");
    run(u"insert into days values ('2024-02-29')");
    StoredReport report(database);
    report.select({u"select 1, 'Ann', day, 60.5 from days"});
    if (!isSqlite()) {
        EXPECT_EQ(vxRetrieveRows(report.instance()), Status::failed);
        return;
    }
    EXPECT_EQ(vxRetrieveRows(report.instance()), 1);
    EXPECT_EQ(report.shown(), "1 Ann 2024-02-29 60.5");
    // Each text is checked as it is read, so one that is no date makes the whole retrieve fail.
    // The error names the text and comes just before the end event, hence the last event but one.
    run(u"update days set day = 'soon'");
    EXPECT_EQ(vxRetrieveRows(report.instance()), Status::failed);
    EXPECT_THAT(report.events.at(report.events.size() - 2), testing::HasSubstr("\"soon\", which is not a date"));
}

TEST_P(Retrieve, reportsFailures) {
    StoredReport report(database);
    // Gives the texts of all error events of one failed retrieve. The error must also be left in
    // the state, for a program that does not handle the event.
    const auto failure = [&](std::u16string_view select) {
        report.select({Text(select)});
        report.events.clear();
        EXPECT_EQ(vxRetrieveRows(report.instance()), Status::failed);
        std::string errors;
        for (const std::string& event : report.events)
            if (event.starts_with("1536")) errors += event;
        EXPECT_NE(report.state().error.text, u"");
        return errors;
    };
    EXPECT_THAT(failure(u"select id, name, born, weight from nobody"),
                testing::AllOf(testing::HasSubstr("Select Error: "), testing::Not(testing::HasSubstr("that handle"))));
    // Here the number of columns is right, but a date comes where the report has a text and the
    // reverse. The next select has too few columns, and both get the same message.
    EXPECT_THAT(failure(u"select id, born, name, weight from people"),
                testing::HasSubstr("'Select Error: Column lists do not match.' 'select id, born"));
    EXPECT_THAT(failure(u"select id, name from people"), testing::HasSubstr("Column lists do not match."));
    // 3000000000 is above 2147483647, the largest signed number of 32 bits. It must be refused,
    // not cut to another id.
    EXPECT_THAT(failure(u"select 3000000000, name, born, weight from people where id = 1"),
                testing::HasSubstr("32 bits"));
    EXPECT_EQ(report.events.back(), "769 0");
    report.select({u"select id, name, born, weight from people"});
    EXPECT_EQ(vxRetrieveRows(report.instance()), 3) << "a failure does not outlast its retrieve";
}

TEST_P(Retrieve, sortsAndFiltersTheNewRows) {
    StoredReport report(database);
    run(u"insert into people values (4, 'Annx', null, 60.5), (5, 'Bobx', null, 80), (6, 'Cidx', null, null)");
    // The order and the filter are set before the retrieve, which applies both. The filter drops
    // the two rows with 60.5 and keeps those without a weight. Downwards, a longer name comes
    // before its own beginning: Cidx, then Cid.
    sortBy(report.instance(), u"name D");
    vxSetFilterExpr(report.instance(), u"weight > 70 or isnull(weight)");
    EXPECT_EQ(vxRetrieveRows(report.instance()), 4);
    EXPECT_EQ(report.shown(), "6 Cidx null null|3 Cid null null|5 Bobx null 80|2 Bob null 80");
    // The end event counts the 6 rows that came from the database, while the result above counts
    // the 4 that passed the filter.
    EXPECT_EQ(report.events.back(), "769 6");
}

// The program destroys the report in each event of a retrieve.
TEST_P(Retrieve, endsIfTheProgramDestroysTheReport) {
    for (const VX_EVENT event : {VX_EVENT_RETRIEVE_START, VX_EVENT_SQL_PREVIEW, VX_EVENT_RETRIEVE_ROW,
                                 VX_EVENT_RETRIEVE_END, VX_EVENT_DATABASE_ERROR}) {
        StoredReport report(database);
        // The error event needs a select that fails. The other events come with the usual one.
        if (event == VX_EVENT_DATABASE_ERROR) report.select({u"select nothing from nowhere"});
        // The answer 0 does not ask for a stop, so the retrieve has to notice by itself, after
        // each event, that its instance is gone.
        report.on(event, [&](auto) {
            report.close();
            return 0;
        });
        EXPECT_EQ(vxRetrieveRows(report.instance()), Status::failed) << event;
        EXPECT_EQ(findInstance(report.handle), nullptr);
    }
}

TEST_P(Retrieve, refusesOtherRequestsWhileItRuns) {
    StoredReport report(database);
    std::vector<Status> within;
    report.on(VX_EVENT_RETRIEVE_ROW, [&](auto) {
        // If the inner retrieve were allowed, it would raise this event again and never come to an
        // end. The list is replaced at each row, so the check below sees the answers at the last
        // one.
        within = {vxRetrieveRows(report.instance()).status(), vxUpdateData(report.instance()),
                  vxReselectRowImpl(report.instance(), 0).status()};
        return 0;
    });
    EXPECT_EQ(vxRetrieveRows(report.instance()), 3);
    EXPECT_THAT(within, testing::Each(Status::failed));
}

TEST_P(Retrieve, givesTheReasonForARefusal) {
    StoredReport report(database);
    report.table().arguments = {{.name = u"least", .type = ColumnType::number}};
    const GivenArguments none, wrong = {{.type = ColumnType::text, .values = {Text(u"5")}}};
    for (const GivenArguments* given : {&none, &wrong}) {
        EXPECT_EQ(vxRetrieveRows(report.instance(), {.arguments = given}), Status::failed);
        // Taking the text out leaves the state empty, so the second round cannot pass with the
        // reason of the first.
        EXPECT_TRUE(std::exchange(report.state().error.text, Text()).given());
    }
    report.table().updateTable = {};
    EXPECT_EQ(vxUpdateData(report.instance()), Status::failed);
    EXPECT_EQ(report.state().error.text, u"Orvex does not have UPDATE capability.");
}

TEST_P(Retrieve, canReadRowsAsNeeded) {
    // Two rows fit, so a retrieve as needed stops after Bob. Each change of the waiting sign is
    // written down as a bracket, which shows whether it was ended as often as begun.
    struct : DataWindowDelegate {
        int rowsThatFit(VX_INSTANCE&) override { return 2; }
        void showWaiting(VX_INSTANCE&, bool isWaiting) override { waits += isWaiting ? "(" : ")"; }
        std::string waits;
    } window;
    StoredReport report(database);
    report.state().window = &window;
    report.table().retrieveAsNeeded = true;
    EXPECT_EQ(vxRetrieveRows(report.instance()), 2);
    EXPECT_EQ(report.events.back(), "770 2") << "it is not over";
    // Bob has been read already, so he keeps his 80 in the report. The commit must not close the
    // result from which the third row is still to come.
    run(u"update people set weight = 81 where id = 2");
    database->commit();  // as if another program changed a row before the rest is retrieved
    EXPECT_TRUE(vxRetrieveMore(report.instance(), MoreRows::thatWindowShows));
    EXPECT_EQ(report.shown(), all);
    EXPECT_EQ(report.events.back(), "769 3");
    EXPECT_FALSE(vxRetrieveMore(report.instance(), MoreRows::all));

    vxRetrieveRows(report.instance());
    report.events.clear();
    // Giving up a retrieve halfway still tells its end, with the 2 rows that came. After that
    // nothing is left to fetch.
    vxResetRows(report.instance());
    EXPECT_THAT(report.events, ElementsAre("769 2"));
    EXPECT_FALSE(vxRetrieveMore(report.instance(), MoreRows::all));

    // Each of these steps needs all rows, so it first retrieves the missing ones.
    const std::function<void()> looks[] = {
        [&] { EXPECT_EQ(vxFindRow(report.instance(), u"name = 'Cid'", 0, 9), 2); },
        [&] { EXPECT_EQ(vxDescribeInstance(report.instance(), u"evaluate('sum(id for all)', 1)"), u"6"); },
        [&] { EXPECT_EQ(vxApplyFilter(report.instance(), PendingEdit::accept), 0); },
        [&] { EXPECT_TRUE(vxSortRowsCommand(report.instance())); },
        [&] {
            EXPECT_EQ(vxModifyInstance(report.instance(),
                                       u"create compute(name=total band=detail x='0' y='0' "
                                       u"width='9' height='9' expression='sum(id for all)')"),
                      u"");
        },
    };
    StoredReport view(database);
    const auto share = [&] { EXPECT_EQ(vxShareDataStart(report.instance(), view.instance()), Status::ok); };
    for (const auto& look : looks) {
        EXPECT_EQ(vxRetrieveRows(report.instance()), 2);
        window.waits.clear();
        look();
        // A single pair of brackets: the sign appears once for the whole step, not once for each
        // row or part.
        EXPECT_EQ(window.waits, "()") << "a person sees it until all is done";
        EXPECT_FALSE(report.state().isPending);
        EXPECT_EQ(report.events.back().substr(0, 3), "769");
    }
    // Without this, the sum would still need all rows, and the next retrieve would leave nothing
    // pending for the checks of sharing.
    EXPECT_EQ(vxModifyInstance(report.instance(), u"destroy total"), u"");
    vxRetrieveRows(report.instance());
    // Sharing alone does not fetch the rest. Below, the view has got a sum over all rows, and then
    // the same call has to complete the rows of the report that owns them.
    share();
    EXPECT_TRUE(report.state().isPending);
    vxShareDataStop(view.instance());
    vxModifyInstance(view.instance(),
                     u"create compute(name=total band=detail x='0' y='0' width='9' height='9' "
                     u"expression='sum(id for all)')");
    share();
    EXPECT_FALSE(report.state().isPending);
    vxShareDataStop(view.instance());

    sortBy(report.instance(), u"name D");
    EXPECT_EQ(vxRetrieveRows(report.instance()), 3) << "an order needs all rows";
    // Without an order the retrieve stops early again, which leaves an open result for the close
    // below.
    sortBy(report.instance(), u"");
    vxRetrieveRows(report.instance());
    report.close();  // some rows have not been retrieved yet
}

TEST_P(Retrieve, opensAConnectionIfTheReportHasNoTransaction) {
    StoredReport report(database);
    report.state().transaction = nullptr;
    EXPECT_EQ(vxRetrieveRows(report.instance()), Status::failed);
    EXPECT_THAT(report.events,
                ElementsAre("768", "2341", testing::StartsWith("1536 -1 'Database transaction information"), "769 0"));

    // The program is asked for a transaction after the start, and the retrieve goes on with the
    // one that it sets here.
    report.on(VX_EVENT_TRANSACTION_NEEDED, [&](auto) {
        report.state().transaction = database;
        return 0;
    });
    EXPECT_EQ(vxRetrieveRows(report.instance()), 3);

    report.state().transaction = nullptr;
    // With parameters the report connects by itself. The wrong ones below fail although the
    // handler above could still supply a transaction, so the parameters come first and the earlier
    // connection is not used again.
    report.state().parameters = completed(parameters);
    EXPECT_EQ(vxRetrieveRows(report.instance()), 3);
    // Server and path are both made wrong, so the connection fails whichever of them a database
    // goes by.
    report.state().parameters.server = u"DSN=nowhere;PWD=secret";
    report.state().parameters.database = u"/no/such/place";
    EXPECT_EQ(vxRetrieveRows(report.instance()), Status::failed);
    EXPECT_THAT(report.events.at(report.events.size() - 2), testing::HasSubstr("Cannot connect!"));
    // The user sees this message, so the password from the connection string must not be in it.
    EXPECT_THAT(report.events.at(report.events.size() - 2), testing::Not(testing::HasSubstr("secret")));
}

using Reselect = StoredRows;
// The alias names the same fixture a second time, which makes these tests a suite of their own
// that has to be instantiated too.
ON_ALL_DATABASES(Reselect);

TEST_P(Reselect, readsOneRowAgain) {
    StoredReport report(database);
    vxRetrieveRows(report.instance());
    run(u"update people set name = 'Anna' where id = 1");
    // The key itself is overwritten in the report. The row is still found, because the condition
    // uses the original id 1 and not the 7.
    report.set(1, 1, 7.0);
    report.set(1, 2, Text(u"typed"));
    report.events.clear();
    EXPECT_EQ(vxReselectRowImpl(report.instance(), 0), 0);
    EXPECT_EQ(report.shown(), "1 Anna 1990-05-17 60.5|2 Bob null 80|3 Cid null null");
    // After the reselect the row equals the database again, so neither a mark nor an original
    // value may remain to cause an update.
    EXPECT_FALSE(report.rows().marks(report.row(1)).modified || report.rows().hasOriginals(report.row(1)));
    ASSERT_EQ(report.events.size(), 1u);
    // Databases quote names with different characters, so the quotes are removed before the
    // comparison.
    std::erase_if(report.events.front(), [](char c) { return c == '"' || c == '`'; });
    EXPECT_EQ(report.events.front(), "2319 2 1 'SELECT id, name, born, weight FROM people WHERE id = ?' 0 1");

    run(u"delete from people where id = 1");
    // The row is gone from the database, so there is nothing to read. The failure must leave the
    // typed text and its mark alone.
    report.set(1, 2, Text(u"typed"));
    EXPECT_EQ(vxReselectRowImpl(report.instance(), 0), Status::failed);
    EXPECT_THAT(report.events.back(),
                testing::StartsWith("1536 -3 'Select Error: Row changed between retrieve and reselect.'"));
    EXPECT_TRUE(report.rows().marks(report.row(1)).modified);
    // The rows are 0 to 2, so these are the nearest ones outside on both sides.
    for (const int row : {-1, 3}) EXPECT_EQ(vxReselectRowImpl(report.instance(), row), Status::failed);
    report.table().keyColumns.clear();
    EXPECT_EQ(vxReselectRowImpl(report.instance(), 1), Status::failed) << "no statement without a condition";
}

// In query mode, the conditions and the sort order of the user are added to the select.

TEST(SelectClauses, areAddedWhereTheyBelong) {
    // New criteria go before an order and are joined to an existing condition by and. Since and
    // binds tighter than or, "c = 2 or d = 3" must be put in brackets first, unless it has them
    // already. In the KRSELECT form the brackets go into the first EXP1 and the last EXP2, and the
    // last old WHERE gets the LOGIC. An ORDER inside a nested select must not be taken for the
    // outer one.
    const struct {
        const char16_t *select, *criteria, *whole;
    } cases[] = {
        {u"select a from t", u"(b = 1)", u"select a from t where (b = 1)"},
        {u"select a from t order by a", u"(b = 1)", u"select a from t  where (b = 1) order by a"},
        {u"select a from t where c = 2 order by a", u"(b = 1)", u"select a from t where c = 2  and (b = 1) order by a"},
        {u"select a from t where c = 2 or d = 3", u"(b = 1)", u"select a from t where ( c = 2 or d = 3) and (b = 1)"},
        {u"select a from t where (c = 2 or d = 3)", u"(b = 1)", u"select a from t where (c = 2 or d = 3) and (b = 1)"},
        {uR"(KRSELECT(TABLE(NAME="t") COLUMN(NAME="a")))", u"WHERE(X)",
         uR"(KRSELECT(TABLE(NAME="t") COLUMN(NAME="a") WHERE(X) ))"},
        {uR"(KRSELECT(COLUMN(NAME="a") GROUP(NAME="a")))", u"WHERE(X)",
         uR"(KRSELECT(COLUMN(NAME="a")  WHERE(X) GROUP(NAME="a")))"},
        {uR"(KRSELECT(COLUMN(NAME="a") WHERE(EXP1="b" OP="=" EXP2="1")))", u"WHERE(X)",
         uR"(KRSELECT(COLUMN(NAME="a") WHERE(EXP1="b" OP="=" EXP2="1" LOGIC = "and") WHERE(X)))"},
        {uR"(KRSELECT(WHERE(EXP1="b" OP="=" EXP2="1" LOGIC="or") WHERE(EXP1="c" OP="=" EXP2="2")) )"
         uR"(ORDER(NAME="a" ASC=no))",
         u"WHERE(X)",
         uR"_(KRSELECT(WHERE(EXP1="(b" OP="=" EXP2="1" LOGIC="or") WHERE(EXP1="c" OP="=" EXP2="2)" LOGIC = )_"
         u"\"and\") WHERE(X)) ORDER(NAME=\"a\" ASC=no)"},
        {uR"(KRSELECT(WHERE(EXP1="b" OP="in" NEST=(KRSELECT() ORDER(NAME="n")))))", u"WHERE(X)",
         uR"(KRSELECT(WHERE(EXP1="b" OP="in" NEST=(KRSELECT() ORDER(NAME="n")) LOGIC = "and") WHERE(X)))"},
    };
    for (const auto& [select, criteria, whole] : cases)
        EXPECT_EQ(toUtf8(selectAddCriteria(select, criteria)), toUtf8(whole));
    EXPECT_EQ(selectAddCriteria(u"select 1", u""), u"select 1");

    // An existing order is replaced as a whole, even if it has several columns or ORDER parts. A
    // new one goes before a limit, where SQL wants it, and before a closing comment, which would
    // otherwise swallow it.
    EXPECT_EQ(selectAddSort(u"select a from t", u" 1 asc "), u"select a from t order by  1 asc ");
    EXPECT_EQ(selectAddSort(u"select a from t ORDER BY b, c", u"a desc"), u"select a from t ORDER BY a desc");
    EXPECT_EQ(selectAddSort(u"select a from t limit 5", u"a"), u"select a from t order by a limit 5");
    EXPECT_EQ(selectAddSort(u"select a from t order by b limit 5; -- best", u"a"),
              u"select a from t order by a limit 5; -- best");
    EXPECT_EQ(selectAddSort(u"select a from t -- all", u"a"), u"select a from t order by a -- all");
    EXPECT_EQ(selectAddSort(u"KRSELECT(X) ORDER(A) ORDER(B)", u"ORDER(C)"), u"KRSELECT(X) ORDER(C)");
    EXPECT_EQ(selectAddSort(u"KRSELECT(X)", u"ORDER(C)"), u"KRSELECT(X) ORDER(C)");
}

// A select can spell the name of a table with other capitals than the database. The report then takes the spelling from
// the result set, which says for each column from which table it comes.
TEST(ResultTables, areSpelledAsInTheDatabase) {
    // The spelling is taken from the result only if the names differ in nothing but capitals, so
    // Cars stays as it is beside car. A written schema is kept and respelled too, and quotes
    // remain. If the result names no table, the written name stands.
    const struct {
        const char16_t *written, *schema, *table, *name;
    } cases[] = {
        {u"Car", u"public", u"car", u"car"},         {u"Shop.car", u"shop", u"car", u"shop.car"},
        {u"Shop.car", u"Shop", u"car", u"Shop.car"}, {u"\"Car\"", u"public", u"Car", u"\"Car\""},
        {u"Cars", u"public", u"car", u"Cars"},       {u"Car", u"", u"", u"Car"},
    };
    for (const auto& [written, schema, table, name] : cases)
        EXPECT_EQ(nameOfTable(written, {{.name = u"sum"}, {.name = u"id", .table = table, .schema = schema}}), name);
}

TEST(ResultTables, takeTheNamesOfTheirColumnsFromTheResult) {
    VX_TABLE current;
    const std::vector<ResultColumn> described = {{.name = u"emp.1st name", .type = DatabaseType::longText},
                                                 {.name = u"Total", .type = DatabaseType::decimal, .scale = 2},
                                                 {.name = u"total", .type = DatabaseType::wholeNumber},
                                                 {.name = u"total", .type = DatabaseType::date},
                                                 {.name = u"", .type = DatabaseType::unknown}};
    std::string names;
    // One name for five columns does not fit, so it is ignored and the names come from the result:
    // without the table before the dot, in small letters, and with _1 and _2 for repeats. A column
    // without a name is called after its position, 5, and one of unknown type becomes a text.
    const auto table = vxBuildTableFromResult(current, described, {u"wrong count"});
    for (const VX_COLUMN_DESC& column : table->columns)
        names += toUtf8(column.name) + " " + std::to_string(static_cast<int>(column.type)) + " ";
    EXPECT_EQ(names, "cst_name 1 total 10 total_1 12 total_2 4 column_0005 1 ");
    // Here one name meets one column, so the given name wins over the one in the result.
    EXPECT_EQ(vxBuildTableFromResult(current, {described[1]}, {u"mine"})->column(1).name, u"mine");
}
