// Changes that people made on a page, carried out in the rows: all of them or none.
//
// Somebody else may have stored other values meanwhile. The page brings what the database held when it was made, and
// where that differs the row remembers it: an update that looks for it finds nothing, as for a report that was kept.
//
// The answer to a save may get lost, and the page goes on as it was. It sends all of its changes again then, so what it
// asks for may be in the rows already: that is nobody else's change.
//
// The page names a row by the values of its key that the database knows, and by where it stood. The key decides; the
// place only helps where there is none, or several rows have it.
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
    // The rows of the page that its key does not find: by their places there
    PostedChanges(VX_INSTANCE& instance, std::vector<KeylessRow> keyless, std::vector<StoredRow> stored);
    ~PostedChanges();  // takes back what was not kept
    PostedChanges(const PostedChanges&) = delete;
    PostedChanges& operator=(const PostedChanges&) = delete;

    // Those of the engine itself come back from a page as they were. Those of people may be anybody's: only what could
    // be entered on the page is taken.
    enum class MadeBy { engine, people };
    // Of the new rows that were stored from the page, only those are meant that it sends again as they were stored.
    void meetAgain(const std::vector<VX_HTML_CHANGE>& fromPage);
    bool knows(int pageRow) const;           // a row that had no key when the page was made
    bool isStoredAsSent(int pageRow) const;  // it was new

    // All that the page asks for, before any of it is carried out; also what is in the rows already.
    void hear(const std::vector<VX_HTML_CHANGE>& changes, MadeBy madeBy);
    Status carryOut(const std::vector<VX_HTML_CHANGE>& changes, MadeBy madeBy);

    // What the engine knew of the rows when it made the page, for a report that has just read them. All of it that can
    // be done stays; the answer tells of the rest. Where rows were sorted, those that changed come to their places.
    enum class PlacesOfRows { ofReport, ofPage };
    Status bringBack(const std::vector<VX_HTML_CHANGE>& known, PlacesOfRows places);

    // From 0; -1 for a row that is gone. The one in its place belongs to somebody else.
    int positionOf(int pageRow, const std::vector<VX_HTML_VALUE>& key) const;
    void expect(int position, const std::vector<VX_HTML_VALUE>& before);  // in the database, when the row is stored

    void keep();  // and tells the windows
    // Those that the next update gives a key, or another one, by their places there
    struct RowWithNewKey {
        int pageRow;
        RememberedRow row;
        bool wasNew;
    };
    std::vector<RowWithNewKey> rowsWithNewKeys() const;
    // Takes all back, and answers what people could have entered there. Not for a row that others changed: its new page
    // shows what they stored, and would not tell that it is about to be overwritten.
    RefusedValues giveUp();

private:
    struct Step {  // to be taken back
        enum Kind { edited, marked, inserted, deleted, expected } kind;
        RowId row;
        int place = 0;  // of the row, or the column
        Value value;
        std::optional<Value> original;
        RowMarks marks;
    };
    struct Entry {  // of a person, and not accepted yet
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

    bool isWished(RowId row, int column) const;  // what the database holds there
    bool isThere(const Entry& entry) const;

    using Key = StoredRow::Key;
    std::optional<Key> keyIn(const std::vector<VX_HTML_VALUE>& posted) const;  // nothing: no row can have it
    bool hasKey(RowId row, const Key& key) const;
    std::vector<RowId> rowsLike(const Key& key) const;  // all that have it, and some others
    std::vector<RowId> rowsWith(const Key& key) const;
    const StoredRow* storedFrom(int pageRow) const;  // null: it was not

    void edit(RowId row, int column, const Value& value);
    bool areRowsThere() const;          // the program may have replaced them
    void takeBackTo(std::size_t done);  // steps
    void takeBack(const Step& step);

    VX_INSTANCE& instance_;
    VX_INSTANCE& owner_;
    const DataRows data_;
    const std::shared_ptr<RowSet> rows_;
    const std::uint32_t generation_;
    std::vector<Step> steps_;
    std::vector<Entry> entries_;
    std::vector<KeylessRow> keyless_;
    std::vector<std::pair<int, RowId>> modified_;  // by their places on the page
    std::vector<StoredRow> stored_;
    std::unordered_map<RowId, std::vector<std::pair<int, Value>>> wishes_;  // by column

    // A page may name thousands of rows. What the database holds of a row stays while changes are carried out, so it is
    // read once for each column of a key. New rows have no such values, and are looked through.
    struct KnownKeys {
        RowId last = 0;  // later ones are new
        std::vector<RowId> newRows;
        std::unordered_map<int, std::unordered_multimap<std::size_t, RowId>> rows;  // by column and sign of the value
    };
    mutable KnownKeys keys_;
};

// In query mode a page brings conditions, each for a cell: all of them or none.
Status enterCriteria(VX_INSTANCE& instance, const std::vector<VX_HTML_CHANGE>& typed);
RefusedValues criteriaAsTyped(const VX_INSTANCE& instance, const std::vector<VX_HTML_CHANGE>& typed);
