// Columns of large objects in the database. Their values are not fetched with the row. Each value is read and written
// separately, with the table and the key clause of the report object that shows it. If another user has changed a large
// object since it was read, writing it fails, unless updates find rows only by their keys.
//
// The columns are copied from the definitions at the beginning of an operation, because the program may change the
// definitions in an event. All reports that show the rows contribute their columns. If several of them show the same
// column, the first one decides how it is read, beginning with the report that owns the rows.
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

    // Reads the large objects of a row. They are null if the database has none.
    void fetch(RowId row) const;
    void fetchUnread(RowId row) const;  // only those that were not read or assigned before

    // Whether the object can be written again if the update deletes its row and inserts it anew.
    bool canRestore(const RowSet& rows, RowId row, int column) const;
    // Call it before a row is deleted and inserted again. Throws if another user has changed an object of the row since
    // it was read, unless updates compare only keys.
    void mustBeAsRead(const RowSet& rows, RowId row) const;

    // Sends the large objects of a row that is already in the database. Returns whether there was anything to send.
    // `statement` becomes the text that the user is shown if sending fails.
    enum Which { changed, all };
    bool send(const RowSet& rows, RowId row, Which which, std::u16string& statement) const;

private:
    struct Column {
        InstanceHandle report;  // the report that shows the column
        int number;
        std::u16string name;
        Text table, keyClause;
        Attr background;  // names the column with the picture behind a drawing
    };

    void addColumnsOf(VX_INSTANCE& shows);
    bool isOfUpdateTable(const Column& column) const;
    const Column* find(int column) const;
    void fetch(const Column& column, RowId row) const;
    KeyCondition conditionFor(const Column& column, const RowSet& rows, RowId row, KeyValues values) const;
    LargeBytes read(const Column& column, std::u16string_view name, RowId row) const;
    LargeBytes read(const Column& column, std::u16string_view name, const KeyCondition& key) const;
    // Whether the database still has this content.
    bool holds(const Column& column, const KeyCondition& key, const LargeBytes& content) const;
    void write(const Column& column, const LargeBytes& content, const KeyCondition& key) const;
    // False if there is no such row.
    bool store(const Column& column, const LargeBytes& content, const KeyCondition& key) const;
    bool takeAway(const Column& column, const KeyCondition& key) const;

    VX_INSTANCE& owner_;
    Database& database_;
    const bool mustBeAsRead_;  // true if updates also compare old values, and not only keys
    const std::vector<int> keys_;
    const std::u16string updateTable_;
    std::vector<Column> columns_;
};
