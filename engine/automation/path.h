// Paths in scripts, such as report.price.width, report.data.filter[2, 3] or report.orders[4].object.data. They are
// evaluated step by step.
//
// Each step leads from one position in the path (PathPlace) to the next, or to a value. Attributes are read and changed
// as by vxDescribe() and vxModify(), and values of rows by rows.cpp. A position contains names and numbers, but no
// pointers, because objects may be removed between two steps.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/life.h"
#include "orvex/automation.h"

#include <cstdint>
#include <exception>
#include <optional>
#include <span>
#include <string_view>
#include <variant>
#include <vector>

enum class PathType : std::uint8_t {  // the codes that scripts use
    integer = 1,
    wholeNumber = 2,
    real = 3,
    number = 4,
    decimal = 5,
    text = 6,
    boolean = 7,
    any = 8,
    unsignedNumber = 10,
    date = 12,
    time = 13,
    datetime = 14,
};

struct PathValue {
    PathType type = PathType::any;
    Value value;
    bool isArray = false;
    std::vector<PathValue> items;
};

// Why a step fails
struct PathMistake : std::exception {
    enum Reason { unknownName, wrongCount, wrongType, failed, badColumn, badRow, unreadable };
    explicit PathMistake(Reason of, Text ofModify = {}) : reason(of), message(std::move(ofModify)) {}
    Reason reason;
    Text message;
};

// Flags for what the words of a path refer to. For example, "data" and "filter" in report.data.filter set two of these
// flags. Names of columns and computed fields also set one.
enum PathMark : unsigned {
    primaryRows = 1,
    currentValues = 2,
    selectedRows = 4,
    originalValues = 8,
    filteredRows = 16,
    deletedRows = 32,
    aField = 64,  // a computed field
    aColumn = 128,
    data = 256,
};
// Sets the flag for a word such as "data" or "filter". Returns false for any other word. Also returns false if the word
// can't follow the words whose flags are already set.
bool vxPathParseQualifier(unsigned& marks, std::u16string_view word);

struct PathPlace {
    struct Within {
        Text object;  // the object that shows the nested report
        int row;      // the row of the enclosing report, counted from 0
    };

    InstanceHandle report = 0;
    std::vector<Within> within;  // the nested reports that the path has entered, outermost first
    Text attribute;              // the path of an attribute so far: "orvex", "title.font"
    Text object;                 // the object that the path names
    int column = 0;
    // The row, counted from 0, if the path ends with a nested report for one row, such as orders[4]. Otherwise -1.
    int parentRow = -1;
    unsigned marks = 0;
    // The path within the document of an OLE object, such as "Sheet.Cells[2,3]". It is "" for the document itself, and
    // not given() if the path does not lead into a document.
    Text inDocument;

    bool isRoot() const { return !attribute.given() && marks == 0 && parentRow < 0; }
};

using PathIndexes = std::span<const std::uint32_t>;  // the numbers in the brackets of a step, counted from 1

struct PathStep {
    std::u16string_view word;
    std::optional<PathIndexes> indexes;
    bool wantsValue = true;
};

// These functions can throw PathMistake, and also other exceptions, such as RowsBusy. `instance` is the report
// `from.report`. The caller does not have to enter the nested reports in `from.within` (see EnteredChild in
// engine/data/nest.h), because the functions do that.
std::variant<PathPlace, PathValue> takeStep(VX_INSTANCE& instance, const PathPlace& from, const PathStep& step);
void assignStep(VX_INSTANCE& instance, const PathPlace& from, const PathStep& step, const PathValue& value);

// Calls a method of the document in an OLE object, through the functions that the program has set for documents.
PathValue callMethod(VX_INSTANCE& instance, const PathPlace& from, std::u16string_view method,
                     std::span<const VX_PATH_VALUE> arguments);

// Read and change the values of rows (rows.cpp). The path refers to these rows with words such as "data", or with the
// name of a column. `place` is the position after these words. Without indexes, readRows() reads all of the rows, and
// writeRows() replaces them. But if the path refers to a single column or to the selected rows, writeRows() keeps the
// rows and changes their values, beginning with the first row.
PathValue readRows(VX_INSTANCE& instance, const PathPlace& place, PathIndexes indexes);
void writeRows(VX_INSTANCE& instance, const PathPlace& place, PathIndexes indexes, const PathValue& value);
