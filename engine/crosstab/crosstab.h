// Crosstabs: the rows of a source as a matrix. The values of some expressions become columns, those of others rows, and
// each cell holds what further expressions yield over the rows that meet there.
//
// The source is a report of its own that nobody sees. Retrieving fills it; then the crosstab gets its columns and rows
// from it. The objects of a dynamic crosstab are made anew for the columns found, each from the one that the definition
// has for it; the definition stays as it was written.
#pragma once

#include "engine/crosstab/page_order.h"
#include "engine/model/instance.h"
#include "engine/model/life.h"

#include <unordered_map>
#include <vector>

// What a column of the table shows.
struct CrosstabColumn {
    int value = 0;                      // which value expression, from 1; 0 for the columns on the left
    std::vector<Text> keys, shownKeys;  // of each column expression, as definitions keep them and as people see them
};

// Of a source: one with the texts of another column as dates, or its dates as texts.
struct OtherColumn {
    int number = 0;     // 0: its texts are no dates
    int rowCount = -1;  // so many were there: more may have come since
};

struct CrosstabState {
    InstanceHandle source = 0, definition = 0;
    PageOrder order;                 // of the definition's page
    bool definitionIsOther = false;  // than the one that the objects were made from
    std::vector<int> guessedTexts;   // columns of the source that may hold dates: the database has no type for them
    bool isSource = false;           // of another report
    std::unordered_map<int, OtherColumn> otherColumns;
    bool isStatic = false;  // what is changed are the objects, until they are made anew
    std::vector<CrosstabColumn> columns;
    std::unordered_map<const VX_GOB*, std::vector<Text>>
        copies;  // names of the objects made from one of the definition

    void forgetSource();
    void close();  // destroys both
};
CrosstabState& crosstabState(VX_INSTANCE& instance);

// The report whose rows the crosstab is made from. Before the first retrieve the database is asked for its columns;
// null when it cannot tell them.
VX_INSTANCE* vxDescribeRetrieveResult(VX_INSTANCE& instance);

void startCrosstab(VX_INSTANCE& instance);  // joins the rooms that retrieve, evaluate and describe
// Makes columns and rows from the source. False when its rows do not suit the crosstab; the message text tells of that,
// and of columns that were left out.
bool vxCrosstabCalcData(VX_INSTANCE& instance);

VX_INSTANCE* crosstabSource(VX_INSTANCE& instance);  // null as long as nothing was retrieved
VX_INSTANCE& makeCrosstabSource(VX_INSTANCE& instance, std::unique_ptr<VX_TABLE> table);  // another one, without rows

// Makes the crosstab in a window again from other lists, and dynamic from then on. False when they cannot be used: then
// it stays as it was.
bool vxCrosstabRebuild(VX_INSTANCE& instance, const struct CrosstabLists& lists);
