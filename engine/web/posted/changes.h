// Changes that people made on a page, carried out in the rows: all of them or none.
//
// The page names a row by the values of its key that the database knows, and by where it stood. The key decides; the
// place only helps where there is none, or several rows have it.
#pragma once

#include "engine/data/query/query_mode.h"
#include "engine/model/life.h"
#include "engine/model/status.h"
#include "engine/rows/rows.h"
#include "engine/web/posted/context.h"

#include <vector>

class PostedChanges {
public:
    explicit PostedChanges(VX_INSTANCE& instance);
    ~PostedChanges();  // takes back what was not kept
    PostedChanges(const PostedChanges&) = delete;
    PostedChanges& operator=(const PostedChanges&) = delete;

    // Those of the engine itself come back from a page as they were. Those of people may be anybody's: only what could
    // be entered on the page is taken.
    enum class MadeBy { engine, people };
    Status carryOut(std::vector<VX_HTML_CHANGE>& changes, MadeBy madeBy);

    // From 0; -1 for a row that is gone. The one in its place belongs to somebody else.
    int positionOf(int pageRow, const std::vector<VX_HTML_VALUE>& key) const;

    void keep();  // and tells the windows

private:
    struct Step {  // to be taken back
        enum Kind { edited, marked, inserted, deleted } kind;
        RowId row;
        int place = 0;  // of the row, or the column
        Value value;
        std::optional<Value> original;
        RowMarks marks;
    };
    Status carryOut(VX_HTML_CHANGE& change, MadeBy madeBy);
    Status setValues(RowId row, const VX_HTML_CHANGE& change, MadeBy madeBy);
    bool hasKey(RowId row, const std::vector<VX_HTML_VALUE>& key) const;
    void edit(RowId row, int column, const Value& value);
    bool areRowsThere() const;  // the program may have replaced them
    void takeBack(const Step& step);

    VX_INSTANCE& instance_;
    VX_INSTANCE& owner_;
    const DataRows data_;
    const std::shared_ptr<RowSet> rows_;
    const std::uint32_t generation_;
    std::vector<Step> steps_;
    std::vector<std::pair<int, RowId>> insertedAt_;  // rows of the page that the engine had added
};

// In query mode a page brings conditions, each for a cell: all of them or none.
Status enterCriteria(VX_INSTANCE& instance, const std::vector<VX_HTML_CHANGE>& typed);
