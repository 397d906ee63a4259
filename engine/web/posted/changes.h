// Applies the changes of a page to the rows. Of the changes of the user, it keeps all or none.
//
// Another user may have stored other values in the meantime. So the page sends the values that the database had when
// the page was made. Even if the server has retrieved other values since, an update compares the database with the
// values from the page. It then finds no such row, and the user is warned as in a report that was open all the time.
//
// If the response to a save gets lost, the page keeps its changes and sends all of them again. The rows may then
// already contain the requested values, which must not be taken for the change of another user.
//
// A page identifies a row by the values of its key in the database, and by its position. The position only helps if the
// row has no key or a new one, or if several rows have the same key.
#pragma once

#include "engine/data/query/query_mode.h"
#include "engine/model/life.h"
#include "engine/model/status.h"
#include "engine/model/web_settings.h"
#include "engine/rows/remembered_row.h"
#include "engine/rows/rows.h"
#include "engine/web/posted/answered_pages.h"
#include "engine/web/posted/context.h"
#include "engine/web/posted/keyless_rows.h"
#include "engine/web/posted/refused_values.h"

#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

class PostedChanges {
public:
    // Both lists contain rows that may not be found by the keys in the page. `keyless` has the rows that were new or
    // had a changed key when the page was made, and new rows that the page has sent since. `stored` has the rows that
    // were stored with a new key from this page. The page has no key for them, or only the old one.
    PostedChanges(VX_INSTANCE& instance, std::vector<KeylessRow> keyless, std::vector<StoredRow> stored);
    ~PostedChanges();  // undoes the changes that were not kept, if areRowsThere()
    PostedChanges(const PostedChanges&) = delete;
    PostedChanges& operator=(const PostedChanges&) = delete;

    // `engine` stands for changes that the engine itself wrote into the page. They are applied without checks, because
    // the user can't have altered them: they have a valid seal, or this report knows them itself. `people` stands for
    // changes that may come from anybody. Only values that could have been entered on the page are accepted from them.
    enum class MadeBy { engine, people };
    // Call this before all other functions. Forgets a new row that was stored from the page, if the page may contain
    // another new row in the same position by now.
    void meetAgain(const std::vector<VX_HTML_CHANGE>& fromPage);
    bool knows(int pageRow) const;           // whether `keyless` or `stored` contain this row
    bool isStoredAsSent(int pageRow) const;  // whether this new row was sent before, and must not be entered again

    // Notes all new values that the page requests for existing rows, before any of them is entered. The database may no
    // longer have the value that the page has shown. If it has the requested value instead, the engine assumes that
    // this page has stored it, and does not warn the user of a change by another user.
    void hear(const std::vector<VX_HTML_CHANGE>& changes, MadeBy madeBy);
    Status carryOut(const std::vector<VX_HTML_CHANGE>& changes, MadeBy madeBy);

    // Applies changes that the engine knew of when it made the page, but that the report no longer has, for example
    // because it has retrieved its rows again. Keeps all changes that are possible. The status says whether some
    // failed.
    //
    // Pass `ofPage` if the rows of the report have just been sorted as on the page. They were sorted by their old
    // values, so this function then moves changed rows to their positions on the page.
    enum class PlacesOfRows { ofReport, ofPage };
    Status bringBack(const std::vector<VX_HTML_CHANGE>& known, PlacesOfRows places);

    // Returns the position of a row, counted from 0. Returns -1 if the report no longer shows the row, or if several
    // rows could be meant. In these cases, don't use `pageRow` as the position, because another row may be there now.
    // If the table has no key columns, the result can be the position of another row.
    int positionOf(int pageRow, const std::vector<VX_HTML_VALUE>& key) const;
    // Sets the values that the database must still have when the row is stored.
    void expect(int position, const std::vector<VX_HTML_VALUE>& before);

    void keep();  // makes all changes final, so that they are not undone, and notifies the windows
    // A row for which the page has no key, or only the old one. After the next update, the row can't be found by the
    // key in the page.
    struct RowWithNewKey {
        int pageRow;
        RememberedRow row;
        bool wasNew;
    };
    std::vector<RowWithNewKey> rowsWithNewKeys() const;
    // Undoes all changes if possible. Returns the values of the user that had already been accepted, so that the next
    // page can show them again. Values for rows that another user has changed are left out: the next page shows what
    // that user stored, and must not overwrite it without notice.
    RefusedValues giveUp();

private:
    struct Step {  // a change that can be undone
        enum Kind { edited, marked, inserted, deleted, expected } kind;
        RowId row;
        int place = 0;  // position of the row, or number of the column
        Value value;
        std::optional<Value> original;
        RowMarks marks;
    };
    struct Entry {  // a value that the user has entered
        RowId row;
        int column;
        Value value;
    };
    Status carryOut(const VX_HTML_CHANGE& change, MadeBy madeBy);
    Status setValues(RowId row, const VX_HTML_CHANGE& change, MadeBy madeBy);
    Status enter(std::vector<Entry> entries);
    std::optional<Value> valueOf(const VX_HTML_VALUE& given, MadeBy madeBy) const;
    void expect(RowId row, const std::vector<VX_HTML_VALUE>& before);
    void putAt(std::vector<std::pair<int, RowId>> places);

    // Returns whether the database already has a value that the page has sent to be stored in this item.
    bool isWished(RowId row, int column) const;
    bool isThere(const Entry& entry) const;

    using Key = StoredRow::Key;
    // Reads the values of a key from a page. Returns std::nullopt if no row can have this key.
    std::optional<Key> keyIn(const std::vector<VX_HTML_VALUE>& posted) const;
    bool hasKey(RowId row, const Key& key) const;
    std::vector<RowId> rowsLike(const Key& key) const;  // all rows with this key, and perhaps others
    std::vector<RowId> rowsWith(const Key& key) const;
    const StoredRow* storedFrom(int pageRow) const;  // null if `stored_` does not contain the row

    void edit(RowId row, int column, const Value& value);
    void noteEdited(RowId row, int column);  // call this before a change, so that it can be undone
    // Whether the changes can be undone. False if the program has replaced the rows, or while no row may be removed
    // (RowSet::isWalked()).
    bool areRowsThere() const;
    void takeBackTo(std::size_t done);  // undoes the last steps, until only the first `done` steps are left
    void takeBack(const Step& step);

    VX_INSTANCE& instance_;
    VX_INSTANCE& owner_;
    const DataRows data_;
    const std::shared_ptr<RowSet> rows_;
    const std::uint32_t generation_;
    std::vector<Step> steps_;
    std::vector<Entry> entries_;
    std::vector<KeylessRow> keyless_;
    std::vector<std::pair<int, RowId>> modified_;  // with their positions on the page
    std::vector<StoredRow> stored_;
    std::unordered_map<RowId, std::vector<std::pair<int, Value>>> wishes_;  // requested values with their columns

    // An index of the rows by the values that they have in the database, because a page may refer to thousands of rows.
    // Changes are applied to the rows in memory and not to the database. So these values stay the same, and are read
    // once for each column of a key. New rows have no values in the database, and are compared one by one.
    struct KnownKeys {
        RowId last = 0;  // rows with greater numbers are new
        std::vector<RowId> newRows;
        std::unordered_map<int, std::unordered_multimap<std::size_t, RowId>> rows;  // by column and hash of the value
    };
    mutable KnownKeys keys_;
};

// Enters the conditions of a page in query mode if all of them are valid.
Status enterCriteria(VX_INSTANCE& instance, const std::vector<VX_HTML_CHANGE>& typed);
RefusedValues criteriaAsTyped(const VX_INSTANCE& instance, const std::vector<VX_HTML_CHANGE>& typed);
