// Query mode: a person types conditions into the cells of a report, and the next retrieve brings the rows that meet
// them.
//
// Meanwhile the report shows other rows, with a text in every column: what was typed is what is kept, and a condition
// (criterion.h) is read from it when somebody needs one. The data waits aside and comes back as it was. With query sort
// on, the first row tells for each column how to sort by it.
//
// Whatever works with the data itself makes a DataRows first.
#pragma once

#include "engine/data/data.h"
#include "engine/data/query/criterion.h"
#include "engine/model/life.h"

#include "engine/model/column_object.h"

#include <string>
#include <string_view>

using Criteria = std::shared_ptr<RowSet>;

struct QueryState {
    ShownRows aside;  // what does not show now: the criteria, or in query mode the data
    bool sorts = false, sortsByName = false;
    Criteria asked;  // those typed last in the dialog before a retrieve, which begins with them again
    Criteria added;  // those that the next retrieve uses besides
    std::optional<std::vector<Text>> references;  // what may stand behind a colon, where no row around the report tells

    int dataInUse = 0;  // by how many DataRows
    DataEditDelegate* edit = nullptr;
};
QueryState& queryState(VX_INSTANCE& instance);

bool showsCriteria(const VX_INSTANCE& instance);  // also while somebody works with the data

// Whether conditions can be added to the select of a report
bool takesCriteria(VX_INSTANCE& instance);

// Switch. False when it was refused; then nothing has changed.
bool vxToggleQueryMode(VX_INSTANCE& instance);
bool vxToggleQuerySort(VX_INSTANCE& instance);  // also enters query mode
bool vxQueryClear(VX_INSTANCE& instance);

// The data, for as long as this lives, also in query mode. The window hears of nothing that happens to it.
class DataRows {
public:
    explicit DataRows(VX_INSTANCE& instance);
    // For one that shows the rows of this owner. The owner itself goes on with what it shows, also with its conditions.
    DataRows(VX_INSTANCE& owner, const VX_INSTANCE& shows);
    ~DataRows();
    DataRows(const DataRows&) = delete;
    DataRows& operator=(const DataRows&) = delete;

private:
    DataRows(VX_INSTANCE& instance, bool changes);

    Operation operation_;
    VX_INSTANCE* instance_;  // null outside query mode
};

// Cells; rows count from 0. In query mode they are not always edited as their column says.
const AnyEditStyle& editOf(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row);
bool isSortRow(VX_INSTANCE& instance, int row);
std::vector<Text> sortChoices();  // the last one is for not at all
// What a text means for a column, whose field may show dates in another order than the region.
std::optional<Criterion> criterionFor(VX_INSTANCE& instance, int column, const Text& text, bool knowsReferences);
// What is kept of a text typed there; nothing when it is no condition, or breaks the rule of its column.
std::optional<Text> vxQueryParseCriteriaCell(VX_INSTANCE& instance, Text text, int column, int row);
// The next column, from this one on, that has to have equalities and lacks them.
RequiredItem vxQueryFindRequiredCriteria(VX_INSTANCE& instance, int column);

Criteria emptyCriteria(const VX_INSTANCE& instance);  // without rows
// Criteria as texts: columns with tabs between them, rows with line breaks
Criteria criteriaFromText(VX_INSTANCE& instance, std::u16string_view text);
// What stands in the cells of a report in query mode; null: nothing. Another one shows it where it has the columns.
Criteria criteriaShown(const VX_INSTANCE& instance);
void showCriteria(VX_INSTANCE& instance, const RowSet& criteria);
Text criteriaAsText(const VX_INSTANCE& instance, const RowSet& criteria);  // not given when there are none

// The columns of a report changed, while the data is there: its criteria follow them.
void criteriaGetColumn(VX_INSTANCE& instance, int column);
void criteriaFollowColumns(VX_INSTANCE& instance, const std::vector<int>& newNumbers);  // by the old one; 0: gone

// What a retrieve adds to its select, in the notation or in SQL as the select is. A typed value never stands in the
// text: it is the next one of `values`, with a mark in its place (engine/data/database/select.h).
std::u16string vxQueryCriteriaToWhere(VX_INSTANCE& instance, const RowSet& criteria, std::u16string_view select,
                                      const Database& database, std::vector<DatabaseParameter>& values);
std::u16string vxQuerySortToOrder(VX_INSTANCE& instance, std::u16string_view select, const Database& database);
