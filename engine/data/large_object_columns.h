// Columns of large objects in the database. Their values do not come with the row: each is read and written by itself,
// where the table and the key clause of the object that shows it say. Where an update compares more than keys, an
// object that somebody else changed since it was read fails it like any other value.
//
// What is needed of the definitions is taken once for each operation: the host may change them in an event. All reports
// that show the rows say what they need of them; where two show one column, the owner of the rows comes first.
#pragma once

#include "engine/data/database/statement.h"
#include "engine/model/attr.h"
#include "engine/model/instance.h"
#include "engine/model/life.h"
#include "engine/rows/rows.h"

#include <vector>

struct KeyCondition;
enum class KeyValues;

class LargeObjectColumns {
public:
    LargeObjectColumns(VX_INSTANCE& owner, Database& database);

    // Into a row. Those that the database does not have are none.
    void fetch(RowId row) const;
    void fetchUnread(RowId row) const;  // those that nobody asked for so far

    // Whether a row that is deleted and inserted again can have its object back.
    bool canRestore(const RowSet& rows, RowId row, int column) const;
    void mustBeAsRead(const RowSet& rows, RowId row) const;  // before that; throws when somebody else changed one

    // From a row that the database holds by now. Tells whether there was something to send; `statement` then tells
    // people what.
    enum Which { changed, all };
    bool send(const RowSet& rows, RowId row, Which which, std::u16string& statement) const;

private:
    struct Column {
        InstanceHandle report;  // that shows it
        int number;
        std::u16string name;
        Text table, keyClause;
        Attr background;  // names the column with the picture below a drawing
    };

    void addColumnsOf(VX_INSTANCE& shows);
    bool isOfUpdateTable(const Column& column) const;
    const Column* find(int column) const;
    void fetch(const Column& column, RowId row) const;
    KeyCondition conditionFor(const Column& column, const RowSet& rows, RowId row, KeyValues values) const;
    LargeBytes read(const Column& column, std::u16string_view name, RowId row) const;
    LargeBytes read(const Column& column, std::u16string_view name, const KeyCondition& key) const;
    bool holds(const Column& column, const KeyCondition& key, const LargeBytes& content) const;  // the database, now
    void write(const Column& column, const LargeBytes& content, const KeyCondition& key) const;
    bool store(const Column& column, const LargeBytes& content, const KeyCondition& key) const;  // false: no such row
    bool takeAway(const Column& column, const KeyCondition& key) const;

    VX_INSTANCE& owner_;
    Database& database_;
    const bool mustBeAsRead_;  // what an update replaces
    const std::vector<int> keys_;
    const std::u16string updateTable_;
    std::vector<Column> columns_;
};
