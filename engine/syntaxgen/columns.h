// The columns of a definition that is to be generated. They come from a select or from the caller.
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

// The edit style of a column, if a catalog or another report defines it
struct GeneratedEdit {
    AnyEditStyle style = EditField::assumed();
    Text name, accelerator;
    Block<InkSettings> ink;
};

struct GeneratedColumn {
    VX_COLUMN_DESC stored;  // is copied into the VX_TABLE of the generated report, unless the column is computed
    Text expression;        // of a computed field, which is not in the table

    std::u16string heading, label;  // above the column, and beside it; can have several lines
    // In a crosstab: the function for the totals of this column. Empty if it has no totals. If it is null,
    // completeColumns() takes a function from Presentation::Crosstab::computations, if there is one for this column.
    Text total;
    Text format;                // null for the default
    int characters = 0;         // length of the texts that should fit
    int digits = 0;             // before the decimal point; 0 for a default
    bool isWhole = false;       // the numbers are whole, although their type allows decimal places
    int width = 0, height = 0;  // 0 to fit the values
    int minWidth = 0;           // used even if the values need less
    bool isIdentifier = false;  // belongs to the primary key, so its numbers are not added up
    bool isStop = false;        // if false, the user cannot edit the column

    // From the catalog of the database
    Text validation, validationMessage, tag;
    LetterCase letterCase = LetterCase::any;
    std::optional<int> alignment, headingAlignment;
    bool hasLabelAfter = false, showsPicture = false;

    std::optional<GeneratedEdit> editedAs;
    std::optional<GeneratedLook> look;  // taken from another report

    struct Above {  // a text in a header band above the band with the column headings
        std::u16string text;
        int columns = 1;  // the number of columns that the text covers
    };
    std::vector<Above> above;  // outermost first

    bool isComputed() const { return !expression.empty(); }
    bool isNumeric() const;
};

struct GeneratedTable {
    std::vector<GeneratedColumn> columns;
    // A select (in SQL, or in the notation that definitions of reports use instead), or the call of a procedure.
    Text source;
    bool isProcedure = false;
    std::vector<RetrievalArgument> arguments;
    Text updateTable;                                   // empty if changed rows cannot be saved
    std::vector<Text> crosstabData;                     // see VX_TABLE
    std::optional<GeneratedFont> columnFont, textFont;  // from the catalog
};

// Thrown if no definition can be generated. The reason is a text for the user.
class CannotWrite : public std::exception {
public:
    explicit CannotWrite(Text reason) : reason_(std::move(reason)) {}
    const Text& reason() const { return reason_; }

private:
    Text reason_;
};

// Gets the columns of a select from the database. Without a select there are no columns.
GeneratedTable describeSource(const std::shared_ptr<Database>& database, const Text& source,
                              const std::vector<RetrievalArgument>& arguments, const Presentation& wanted);

// Completes columns that a caller has made: adds missing headings, formats and other details, and replaces names that
// expressions could not use.
void completeColumns(GeneratedTable& table, const Presentation& wanted);

void refuseTooMany(std::size_t columns);

// Returns the default display format of a column, or null if it needs none. If a decimal column has a known number of
// decimal places, all values are shown with this number, so that their decimal points are below each other. Other
// numbers are shown without zeros at the end of their decimal places.
Text formatFor(const GeneratedColumn& column);

// The longest text that is expected for a number in the column, if it has `furtherDigits` more digits than usual.
std::u16string widestNumber(const GeneratedColumn& column, int furtherDigits);

// Makes a heading of a column's name: order_id becomes "Order Id".
std::u16string headingOf(std::u16string_view name);
