// The result set of a report: its columns, where its rows come from, and how changes are saved. The rows themselves are
// in engine/rows.
#pragma once

#include "engine/model/attr.h"
#include "engine/model/band.h"

#include <memory>
#include <vector>

// SQL with host variables. The variables are separate pieces, so that their values can be bound instead of becoming
// part of the SQL.
struct SqlText {
    struct Piece {
        Text text;          // SQL, or the host variable as written, with its colon
        int argument = -1;  // index of the retrieval argument to which the host variable refers
        bool isReference = false;
    };
    std::vector<Piece> pieces;
};

struct RetrievalArgument {
    Text name;
    ColumnType type = ColumnType::text;
    bool isList = false;
};

struct MethodArgument {
    enum class Source : std::uint8_t { unused = 6, column = 1, compute = 2, expression = 3 };
    enum class Direction : std::uint8_t { in = 1, out = 2, inOut = 3 };

    Text name;
    Source source = Source::unused;
    Direction direction = Direction::in;
    Text sourceName;
    int column = 0;
    bool originalValue = false;
    Attr expression;
};

struct UpdateMethod {
    enum class Type : std::int8_t { other = -1, sql = 0, storedProcedure = 1 };

    Type type = Type::sql;
    Text text;
    std::vector<MethodArgument> arguments;
};

struct VX_COLUMN_DESC {
    Text name;  // lower case
    Text databaseName;
    ColumnType type = ColumnType::unknown;
    int length = 0;  // for texts: the greatest number of characters
    int decimalPlaces = 0;
    int displayLength = 0;
    int id = 0;
    Attr compute;  // the expression, if the column is computed and not fetched
    Text initial, values;
    Attr validation, validationMessage;
    bool isKey = false, isUpdatable = false, isIdentity = false, isInWhereClause = true, hasCriteriaDialog = false;
    // For example removed, or replaced by a computed field; the other columns keep their numbers.
    bool isDestroyed = false;
    // Decimals without decimal places can hold whole numbers that are too long for the other types.
    bool holdsWholeNumbers() const {
        return type == ColumnType::wholeNumber || type == ColumnType::unsignedNumber ||
               (type == ColumnType::decimal && decimalPlaces == 0);
    }

    VX_GOB* shownBy = nullptr;  // a VX_GOB_COLUMN that shows the column
};

struct VX_TABLE {
    enum class DataSource : std::uint8_t { none = 1, select = 2, procedure = 3, unbound = 4 };
    enum class WhereClause : std::uint8_t { keys, keysAndUpdatable, keysAndModified };

    std::vector<VX_COLUMN_DESC> columns;  // use column(), which counts from 1
    std::vector<int> keyColumns;

    DataSource dataSource = DataSource::none;
    SqlText sql;
    std::vector<RetrievalArgument> arguments;
    bool retrieveAsNeeded = false;

    Text updateTable;
    WhereClause updateWhere = WhereClause::keys;
    bool updateKeyInPlace = false;
    std::unique_ptr<UpdateMethod> insertMethod, updateMethod, deleteMethod;

    VX_SORT_KEYS sort;
    Attr filter;
    Text sortSequence, language, oleClientClass, oleClientName;
    std::vector<Text> crosstabData;
    bool keepsRowsOnDisk = false;

    std::vector<std::vector<Value>> storedRows;  // part of the definition; they become rows when the instance starts

    int columnCount() const { return static_cast<int>(columns.size()); }
    bool hasColumn(int number) const { return number >= 1 && number <= columnCount(); }
    VX_COLUMN_DESC& column(int number) { return columns[number - 1]; }
    const VX_COLUMN_DESC& column(int number) const { return columns[number - 1]; }
};
