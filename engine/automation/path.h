// What scripts mean by report.price.width, report.data.filter[2, 3] or report.orders[4].object.data: a path that is
// taken step by step.
//
// Each step leads from one place to the next, or gives the value there. Attributes are read and changed by Describe and
// Modify, rows by rows.cpp. A place keeps names and numbers and no pointers: what it names may go, and then the next
// step fails.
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

enum class PathType : std::uint8_t {  // the codes that scripts know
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

// What a place means besides its name. The words of a path set them, in the orders that make sense.
enum PathMark : unsigned {
    primaryRows = 1,
    currentValues = 2,
    selectedRows = 4,
    originalValues = 8,
    filteredRows = 16,
    deletedRows = 32,
    aField = 64,  // a computed one
    aColumn = 128,
    data = 256,
};
bool vxPathParseQualifier(unsigned& marks, std::u16string_view word);  // false: the word is none, or none here

struct PathPlace {
    struct Within {
        Text object;  // that shows a report
        int row;      // of the report around it, from 0
    };

    InstanceHandle report = 0;
    std::vector<Within> within;  // from the report to the one that is meant, outermost first
    Text attribute;              // the path so far: "orvex", "title.font"
    Text object;                 // that the path names
    int column = 0;
    int parentRow = -1;  // of a nested report that was named with a row
    unsigned marks = 0;
    Text inDocument;  // given: in the document of the OLE object, and how it goes on there: "", "Sheet.Cells[2,3]"

    bool isRoot() const { return !attribute.given() && marks == 0 && parentRow < 0; }
};

using PathIndexes = std::span<const std::uint32_t>;  // from 1

struct PathStep {
    std::u16string_view word;
    std::optional<PathIndexes> indexes;
    bool wantsValue = true;
};

// All fail with a PathMistake. The instance is the one that the place starts from.
std::variant<PathPlace, PathValue> takeStep(VX_INSTANCE& instance, const PathPlace& from, const PathStep& step);
void assignStep(VX_INSTANCE& instance, const PathPlace& from, const PathStep& step, const PathValue& value);

// The document of an OLE object, as the program answers for it
PathValue callMethod(VX_INSTANCE& instance, const PathPlace& from, std::u16string_view method,
                     std::span<const VX_PATH_VALUE> arguments);

// rows.cpp. Without indexes all rows are meant.
PathValue readRows(VX_INSTANCE& instance, const PathPlace& place, PathIndexes indexes);
void writeRows(VX_INSTANCE& instance, const PathPlace& place, PathIndexes indexes, const PathValue& value);
