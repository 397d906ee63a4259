// Crosstabs show the rows of a source as a matrix. The values of some expressions become columns, those of others
// become rows. These values are called keys. Each cell contains the results of further expressions for the rows of the
// source that belong to it.
//
// The source is a hidden report. A retrieve fills it, and then the cells of the crosstab are computed from it. If the
// source has rows, the columns of a dynamic crosstab are also made again for the keys in these rows, and so are the
// objects that the user sees. The objects are copied from the definition of the crosstab. This definition is kept as
// another hidden report.
#pragma once

#include "engine/crosstab/page_order.h"
#include "engine/model/instance.h"
#include "engine/model/life.h"

#include <unordered_map>
#include <vector>

// What a column of the crosstab shows.
struct CrosstabColumn {
    int value = 0;  // the number of the value expression, from 1; 0 if the column has row keys
    // For a column with values, the texts of its keys, as in CrosstabCells. If the crosstab is not dynamic, both lists
    // have the keys from its definition.
    std::vector<Text> keys, shownKeys;
};

// A hidden column of the source. It has the texts of another column as dates, or the dates of another column as texts.
struct OtherColumn {
    int number = 0;     // 0 if the values cannot be converted
    int rowCount = -1;  // number of rows when the column was made; there may be more now
};

struct CrosstabState {
    InstanceHandle source = 0, definition = 0;
    PageOrder order;                 // positions of the objects in the definition
    bool definitionIsOther = false;  // the objects were made from an earlier definition
    // Columns of the source that may contain dates, because the database reports no type for them.
    std::vector<int> guessedTexts;
    bool isSource = false;  // this report is the source of a crosstab
    std::unordered_map<int, OtherColumn> otherColumns;
    // If true, vxModify changes the objects of the crosstab and not the definition. These changes are lost when the
    // objects are made again.
    bool isStatic = false;
    std::vector<CrosstabColumn> columns;
    std::unordered_map<const VX_GOB*, std::vector<Text>>
        copies;  // for each object of the definition, the names of its copies

    void forgetSource();
    void close();  // destroys the source and the definition
};
CrosstabState& crosstabState(VX_INSTANCE& instance);

// Returns the source of a crosstab. If there is none, it is made with the columns that the database reports for the
// select statement. Returns null if that is not possible, for example without a connection.
VX_INSTANCE* vxDescribeRetrieveResult(VX_INSTANCE& instance);

// Connects the crosstab with the code for retrieving, expressions and properties. If the crosstab is dynamic, also
// stores a copy of its definition.
void startCrosstab(VX_INSTANCE& instance);
// Computes the crosstab from the rows of its source, if there are any. Returns false if the rows do not suit the
// crosstab. In that case, or if a dynamic crosstab would get too many columns, the message text of the report explains
// it.
bool vxCrosstabCalcData(VX_INSTANCE& instance);

VX_INSTANCE* crosstabSource(VX_INSTANCE& instance);  // null if there is none
// Replaces the source by an empty one.
VX_INSTANCE& makeCrosstabSource(VX_INSTANCE& instance, std::unique_ptr<VX_TABLE> table);

// Gives a live crosstab other lists of expressions, and makes it dynamic. Returns false if the lists cannot be used;
// then nothing has changed.
bool vxCrosstabRebuild(VX_INSTANCE& instance, const struct CrosstabLists& lists);
