// What a server remembers of the pages that it has answered, for all reports of the program and all of its threads.
//
// A page may come back as it was: its answer got lost, or somebody presses a button twice, loads it again, or goes back
// to it. The request behind which the same one comes is not carried out again. And a new row that comes once more as it
// was is the one that was stored, whatever became of that. With other values, or in another turn, it is another one,
// since people go back to an empty row to enter the next one there.
#pragma once

#include "engine/model/value.h"
#include "engine/web/posted/context.h"

#include <optional>
#include <string>
#include <utility>
#include <vector>

// Of a row that a page brought into the database, and goes on calling by a key that it had before, or had not
struct StoredRow {
    using Key = std::vector<std::pair<int, Value>>;  // by column

    int pageRow = -1;
    Key key;              // of a new row with the values that were entered: the database may have given it a number
    std::u16string sent;  // the sign of its values; empty for one that only got another key
};
std::u16string fingerprintOfValues(const std::vector<VX_HTML_CHANGE>& fromPage, int pageRow);  // that came for a row

// By the name of the page. Nothing: no update has stored what it knew.
std::optional<std::vector<StoredRow>> rowsStoredFrom(const std::u16string& page);
void noteStoredRows(const std::u16string& page, std::vector<StoredRow> rows);

struct Answer {
    std::u16string request;  // a sign of all that was sent
    int result = 0;
    bool isStored = false;  // the database has what the page knew
};
std::optional<Answer> lastAnswerTo(const std::u16string& visitor);
void noteAnswer(const std::u16string& visitor, Answer answer);
