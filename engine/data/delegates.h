// Interfaces by which the code for rows and databases calls higher subsystems. Each instance points to the objects that
// implement them. Until a subsystem has registered its own, the defaults below apply. Rows count from 0.
#pragma once

#include "engine/data/data.h"
#include "engine/data/database/retrieve.h"

struct ResultColumn;  // database/result.h

// The code that works with rows needs the current item, the edit, and the rows that can be seen. It gets them from data
// entry and from the window through this interface.
struct DataEditDelegate {
    virtual ~DataEditDelegate() = default;

    // Call these functions before something happens to the rows. They store the text that is being typed, and return
    // false if it was refused. But while the user is typing, acceptEdit() leaves a refused text in the edit and returns
    // true. acceptBeforeFilter() ignores a refused text if the window is hidden.
    virtual bool acceptEdit(VX_INSTANCE&) { return true; }
    virtual bool acceptBeforeNewRows(VX_INSTANCE&) { return true; }  // before other rows are shown
    virtual bool acceptBeforeFilter(VX_INSTANCE&) { return true; }   // before a filter, which may hide the row

    // Whether the user is in the current item or edits a document in place.
    virtual bool isItemInUse(VX_INSTANCE&) { return false; }
    virtual bool leaveItem(VX_INSTANCE&) { return true; }  // no item is current afterwards
    virtual void chooseItem(VX_INSTANCE&) {}  // Makes the first item current after leaveItem(). May send events.

    // Whether the user may be looking at the report. If so, its groups are sorted as soon as a value changes.
    virtual bool isSeen(VX_INSTANCE&) { return true; }
    // The rows in the window or on the current page. Aggregates for the page are usually computed from them.
    virtual RowRange rowsShown(VX_INSTANCE&) { return {}; }
    // Whether a page, or a column of a page, begins with this row.
    virtual bool beginsPart(VX_INSTANCE&, int /*row*/) { return false; }

    // Called before rows of the primary buffer are deleted or discarded, and usually before a program moves them, so
    // that another row can become current. Must not send events.
    virtual void rowsWillBeRemoved(VX_INSTANCE&, RowRange, ReplacementRow) {}
    virtual void rowsChanged(VX_INSTANCE&) {}  // Rows, their order or many values have changed.
    // vxRetrieveRows() has retrieved rows, or has tried to. More rows may be pending. May send events.
    virtual void rowsReloaded(VX_INSTANCE&) {}
    // The status of rows may have changed, but not their values.
    virtual void statusChanged(VX_INSTANCE&) {}
    virtual void rowsSaved(VX_INSTANCE&) {}                 // An update has succeeded.
    virtual void rowInserted(VX_INSTANCE&, int /*row*/) {}  // Called after rowsChanged(). May send events.
    virtual void rowDeleted(VX_INSTANCE&) {}                // Called after rowsChanged(). May send events.

    // Where the new value of an item comes from.
    enum class From : std::uint8_t {
        edit,       // the edit of this report, which shows the new value already
        elsewhere,  // anything else; a new value usually replaces the text that is being typed
        unknown,    // not known; the value may even be the same as before
    };
    // An item may have changed, and with it everything that is computed from it.
    virtual void itemChanged(VX_INSTANCE&, int /*row*/, int /*column*/, From) {}
};

// Through this interface, database code uses the window that shows the report, for example to show a message. A report
// without a window has the functions as they are defined here.
struct DataWindowDelegate {
    virtual ~DataWindowDelegate() = default;
    virtual void showMessage(VX_INSTANCE&, const Text& /*caption*/, const Text& /*message*/) {}
    virtual void showWaiting(VX_INSTANCE&, bool /*isWaiting*/) {}
    virtual bool dispatchMessages(VX_INSTANCE&) { return true; }  // false if the program is to quit
    virtual std::optional<GivenArguments> askArguments(VX_INSTANCE&) { return {}; }
    // Lets the user enter criteria for the retrieve, and stores them in the QueryState. Returns false if cancelled.
    virtual bool askCriteria(VX_INSTANCE&) { return true; }
    virtual int rowsThatFit(VX_INSTANCE&) { return 0; }  // 0 if there is no window to fill
    // Called if the rows that are still to be fetched keep other programs from changing the database. From then on,
    // readPendingAhead() has to be called whenever there is time, until it returns false.
    virtual void scheduleReadAhead(VX_INSTANCE&) {}
    virtual void showFirstRow(VX_INSTANCE&) {}  // scrolls to the top, after rows were retrieved or loaded
};

// The reports that drop-down columns use as lists.
struct DataListsDelegate {
    virtual ~DataListsDelegate() = default;
    virtual VX_INSTANCE* ownerOf(VX_INSTANCE& /*list*/) { return nullptr; }  // the report whose column uses the list
    // Retrieves those lists that are retrieved automatically. See retrieveLists().
    virtual void retrieve(VX_INSTANCE& /*owner*/, ListsToRead) {}
};

// Documents that belong to rows. The user has opened them in other applications.
struct DataDocumentsDelegate {
    virtual ~DataDocumentsDelegate() = default;
    // Stores the changed documents in the rows. Called before the rows are saved in the database, and after they were
    // retrieved again.
    virtual void bringBack(VX_INSTANCE&) {}
    // All rows are about to be discarded. The same ones may be retrieved again.
    virtual void rowsWillBeRemoved(VX_INSTANCE&) {}
};

// The source of a crosstab: a hidden report that gets the rows of the database. The rows of the crosstab are computed
// from them.
struct DataCrosstabDelegate {
    virtual ~DataCrosstabDelegate() = default;
    // Makes a source that has these columns. Returns null if the report is not a crosstab.
    virtual VX_INSTANCE* sourceFor(VX_INSTANCE&, const std::vector<ResultColumn>&) { return nullptr; }
    virtual bool makeCells(VX_INSTANCE&) { return true; }  // false if the rows of the source do not suit the crosstab
};

// The objects through which the database code uses higher subsystems. Never null.
struct DatabaseDelegates {
    DataWindowDelegate* window;
    DataListsDelegate* lists;
    DataCrosstabDelegate* crosstab;
    DataDocumentsDelegate* documents;
};
DatabaseDelegates& databaseDelegates(VX_INSTANCE& instance);
