// Query mode: the user types conditions into the cells of a report, and a retrieve returns only the rows that match
// them.
//
// In this mode, the report shows other rows, in which every column contains texts. These texts are the conditions. They
// are parsed when they are needed (criterion.h). The data is set aside until the report leaves this mode. With query
// sort, the first row says for each column how to sort by it.
//
// Code that works with the data creates a DataRows first.
#pragma once

#include "engine/data/data.h"
#include "engine/data/query/criterion.h"
#include "engine/model/life.h"

#include "engine/model/column_object.h"

#include <string>
#include <string_view>

using Criteria = std::shared_ptr<RowSet>;

struct QueryState {
    // The data or the criteria: those rows that are not in VX_INSTANCE::rows now.
    ShownRows aside;
    bool sorts = false, sortsByName = false;
    Criteria asked;  // the criteria in the dialog before a retrieve, kept for the next time
    Criteria added;  // more criteria for the select, from the dialog or from a report object
    // The names that criteria can use after a colon, as in "= :customer". If this is std::nullopt, a nested report can
    // use the names of the columns of its parent, and other reports can use none.
    std::optional<std::vector<Text>> references;

    int dataInUse = 0;  // not 0 while a DataRows (see below) gives the report its data in place of the criteria
    DataEditDelegate* edit = nullptr;
};
QueryState& queryState(VX_INSTANCE& instance);

// Whether the report is in query mode, so that its window shows criteria. While a DataRows (see below) exists, the
// report has its data again, but the window still shows the criteria. So the result is true then, too.
bool showsCriteria(const VX_INSTANCE& instance);

// Whether conditions can be added to the select of the report
bool takesCriteria(VX_INSTANCE& instance);
// Whether the report can show criteria in place of its rows. Labels, charts and reports with rows side by side cannot.
bool canShowCriteria(const VX_INSTANCE& instance);

// These functions change query mode or its criteria. They return false if that is refused.
bool vxToggleQueryMode(VX_INSTANCE& instance);
bool vxToggleQuerySort(VX_INSTANCE& instance);  // enters query mode first if necessary
bool vxQueryClear(VX_INSTANCE& instance);

// In query mode, a report has criteria in place of its data. While a DataRows exists, it has its data again. Its window
// still shows the criteria during this time, and is not notified of changes.
class DataRows {
public:
    explicit DataRows(VX_INSTANCE& instance);
    // Use this constructor to work with the rows that `shows` gets from `owner`. If these are two reports, `owner` has
    // its data while the DataRows exists, because `shows` displays this data even if `owner` is in query mode. If both
    // are the same report, the DataRows has no effect. So in query mode, the report still has its criteria.
    DataRows(VX_INSTANCE& owner, const VX_INSTANCE& shows);
    ~DataRows();
    DataRows(const DataRows&) = delete;
    DataRows& operator=(const DataRows&) = delete;

private:
    DataRows(VX_INSTANCE& instance, bool changes);

    Operation operation_;
    VX_INSTANCE* instance_;  // the report whose criteria were replaced by its data; null if nothing was replaced
};

// Cells. Rows count from 0. In query mode, cells can have another edit style than their column.
const AnyEditStyle& editOf(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row);
bool isSortRow(VX_INSTANCE& instance, int row);
std::vector<Text> sortChoices();  // the last one means "not sorted"
// Reads the condition that a text contains for a column (see readCriterion()). If the edit of the column has a date
// format, this format determines the order of day and month.
std::optional<Criterion> criterionFor(VX_INSTANCE& instance, int column, const Text& text, bool knowsReferences);
// Returns what is stored if the user types this text into a cell. Returns std::nullopt if the cell does not accept it.
std::optional<Text> vxQueryParseCriteriaCell(VX_INSTANCE& instance, Text text, int column, int row);
// Finds the next column, beginning with this one, whose required criteria are missing or do not limit the rows enough.
RequiredItem vxQueryFindRequiredCriteria(VX_INSTANCE& instance, int column);

Criteria emptyCriteria(const VX_INSTANCE& instance);  // has no rows
// Criteria as text, with tabs between columns and line breaks between rows
Criteria criteriaFromText(VX_INSTANCE& instance, std::u16string_view text);
// The criteria in the cells of a report in query mode. Null if there are none. showCriteria() can show them in another
// report that has the same columns.
Criteria criteriaShown(const VX_INSTANCE& instance);
void showCriteria(VX_INSTANCE& instance, const RowSet& criteria);
Text criteriaAsText(const VX_INSTANCE& instance, const RowSet& criteria);  // null if there are none

// Call these functions after the columns of a report have changed. They give its criteria the same columns. They expect
// the criteria in QueryState::aside, where the criteria are while the report has its data. So create a DataRows first.
void criteriaGetColumn(VX_INSTANCE& instance, int column);
// `newNumbers[n]` is the new number of the column that had the number n, or 0 if this column is gone.
void criteriaFollowColumns(VX_INSTANCE& instance, const std::vector<int>& newNumbers);

// The clauses that a retrieve adds to `select`. They are written like `select`, either in SQL or in the notation of
// definitions. Typed values are never part of the text. They are appended to `values`, and marks stand for them
// (valueMark() in engine/data/database/select.h).
std::u16string vxQueryCriteriaToWhere(VX_INSTANCE& instance, const RowSet& criteria, std::u16string_view select,
                                      const Database& database, std::vector<DatabaseParameter>& values);
std::u16string vxQuerySortToOrder(VX_INSTANCE& instance, std::u16string_view select, const Database& database);
