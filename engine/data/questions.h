// What rows and database work ask of higher rooms, and what they tell them. An instance points to who answers;
// until a room joins, the answers are "nothing there". Rows count from 0.
#pragma once

#include "engine/data/data.h"
#include "engine/data/database/retrieve.h"

struct ResultColumn;  // database/result.h

// What the rows ask of the window that shows them, and what they tell it. Without a window nothing stands in the way.
struct DataAsksEdit {
    virtual ~DataAsksEdit() = default;
    virtual bool acceptEdit(VX_INSTANCE&) { return true; }     // the text in the edit, into its row; false: refused
    virtual bool acceptToLeave(VX_INSTANCE&) { return true; }  // all of it: other rows will be shown
    virtual bool acceptToHide(VX_INSTANCE&) { return true; }   // the same before a filter, which may hide its row
    virtual bool isHers(VX_INSTANCE&) { return false; }        // somebody works in the current item
    virtual bool leaveItem(VX_INSTANCE&) { return true; }      // no item is current then; false: it cannot be left
    virtual void chooseItem(VX_INSTANCE&) {}                   // the first one, after it was left; the time for events
    virtual bool isSeen(VX_INSTANCE&) { return true; }         // so rows have to stand where they belong
    virtual RowRange rowsShown(VX_INSTANCE&) { return {}; }    // on the page that page aggregates are about
    virtual bool beginsPart(VX_INSTANCE&, int /*row*/) { return false; }  // another page, or column of a page
    // Rows are about to go from the primary buffer, so another one may have to be current. Not the time for events.
    virtual void rowsGo(VX_INSTANCE&, RowRange, RowAfterwards) {}
    virtual void rowsChanged(VX_INSTANCE&) {}               // others, or in another order
    virtual void rowsWereRead(VX_INSTANCE&) {}              // all of them again; not the time for events
    virtual void statusChanged(VX_INSTANCE&) {}             // of rows that stay as they are
    virtual void rowsWereSent(VX_INSTANCE&) {}              // by a good update
    virtual void rowInserted(VX_INSTANCE&, int /*row*/) {}  // besides; the time for events
    virtual void rowDeleted(VX_INSTANCE&) {}                // the same
    // And with it what is computed from it
    enum class From : std::uint8_t {
        edit,       // of this window, which shows it already
        elsewhere,  // so it takes the place of what is being typed
        unknown,    // it may be the same as before
    };
    virtual void itemChanged(VX_INSTANCE&, int /*row*/, int /*column*/, From) {}
};

// What database work asks of the window that shows the report. Without one nobody answers.
struct DataAsksWindow {
    virtual ~DataAsksWindow() = default;
    virtual void showMessage(VX_INSTANCE&, const Text& /*caption*/, const Text& /*message*/) {}
    virtual void showWaiting(VX_INSTANCE&, bool /*isWaiting*/) {}
    virtual bool dispatchMessages(VX_INSTANCE&) { return true; }  // false: the program is to end
    virtual std::optional<GivenArguments> askArguments(VX_INSTANCE&) { return {}; }
    virtual bool askCriteria(VX_INSTANCE&) { return true; }  // into the QueryState; false: the person cancelled
    virtual int rowsThatFit(VX_INSTANCE&) { return 0; }      // 0: there is no window to fill
    virtual void rowsLockOut(VX_INSTANCE&) {}                // readPendingAhead() is to be called when there is time
    virtual void showFirstRow(VX_INSTANCE&) {}               // other rows are there
};

// Lists of columns are reports of their own.
struct DataAsksLists {
    virtual ~DataAsksLists() = default;
    virtual VX_INSTANCE* ownerOf(VX_INSTANCE& /*list*/) { return nullptr; }
    virtual void retrieve(VX_INSTANCE& /*owner*/, ListsToRead) {}  // those that do so by themselves
};

// What people have open in other programs comes back before the rows are sent, and after they were read again.
struct DataAsksDocuments {
    virtual ~DataAsksDocuments() = default;
    virtual void bringBack(VX_INSTANCE&) {}
    virtual void rowsGo(VX_INSTANCE&) {}  // all of them; the same ones may come again
};

// A crosstab gets its rows from those of a source, which are retrieved in their place.
struct DataAsksCrosstab {
    virtual ~DataAsksCrosstab() = default;
    virtual VX_INSTANCE* sourceFor(VX_INSTANCE&, const std::vector<ResultColumn>&) { return nullptr; }
    virtual bool makeCells(VX_INSTANCE&) { return true; }  // false: they do not suit it
};

// Who answers database work of an instance; never null
struct DatabaseAnswers {
    DataAsksWindow* window;
    DataAsksLists* lists;
    DataAsksCrosstab* crosstab;
    DataAsksDocuments* documents;
};
DatabaseAnswers& databaseAnswers(VX_INSTANCE& instance);
