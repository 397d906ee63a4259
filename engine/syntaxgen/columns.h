// The columns of a report that is yet to be written, learnt from a select or told by the caller.
#pragma once

#include "engine/model/column_object.h"
#include "engine/model/table.h"
#include "engine/syntaxgen/presentation.h"

#include <exception>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class Database;  // platform/db

// How people edit a column, where a catalog or another report says so
struct GeneratedEdit {
    AnyEditStyle style = EditField::assumed();
    Text name, accelerator;
    Block<InkSettings> ink;
};

struct GeneratedColumn {
    VX_COLUMN_DESC stored;  // as the table has it
    Text expression;        // of a field that the report computes; it takes no place in the table

    std::u16string heading, label;  // above it, beside it; "\r\n" is between the lines
    Text total;                     // of a crosstab: the function for groups of rows; none for no total
    Text format;                    // none: as the value is
    int characters = 0;             // that its texts usually have
    int digits = 0;                 // of a number before its point; 0: as many as its type has
    bool isWhole = false;           // a number without any behind it
    int width = 0, height = 0;      // 0: from the values
    int minWidth = 0;               // whatever these need
    bool isIdentifier = false;      // a number that nobody adds up
    bool isStop = false;            // the Tab key leads there

    // What the catalog of the database gives
    Text validation, validationMessage, tag;
    LetterCase letterCase = LetterCase::any;
    std::optional<int> alignment, headingAlignment;
    bool hasLabelAfter = false, showsPicture = false;

    std::optional<GeneratedEdit> editedAs;
    std::optional<GeneratedLook> look;  // that another report gives

    struct Above {  // in a header over the one with the headings
        std::u16string text;
        int columns = 1;  // that it reaches over
    };
    std::vector<Above> above;  // outermost first

    bool isComputed() const { return !expression.empty(); }
    bool isNumeric() const;
};

struct GeneratedTable {
    std::vector<GeneratedColumn> columns;
    Text source;  // a select, the notation for one, or the call of a procedure
    bool isProcedure = false;
    std::vector<RetrievalArgument> arguments;
    Text updateTable;                                   // none: the rows are only read
    std::vector<Text> crosstabData;                     // see VX_TABLE
    std::optional<GeneratedFont> columnFont, textFont;  // that the catalog wants
};

// Why there is no definition, in words for people.
class CannotWrite : public std::exception {
public:
    explicit CannotWrite(Text reason) : reason_(std::move(reason)) {}
    const Text& reason() const { return reason_; }

private:
    Text reason_;
};

// What the database says of a select. Without one there are no columns.
GeneratedTable describeSource(const std::shared_ptr<Database>& database, const Text& source,
                              const std::vector<RetrievalArgument>& arguments, const Presentation& wanted);

// Columns as a caller knows them: what is missing is completed.
void completeColumns(GeneratedTable& table, const Presentation& wanted);

void refuseTooMany(std::size_t columns);

// Amounts of one column have their points below each other. A number that may have any places shows few of them.
Text formatFor(const GeneratedColumn& column);

// The longest text that a number of the column may be, with so many more digits.
std::u16string widestNumber(const GeneratedColumn& column, int furtherDigits);

// A column's name as people read it: order_id is "Order Id".
std::u16string headingOf(std::u16string_view name);
