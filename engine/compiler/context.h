// The state of a compilation, and the functions that read statements and their values. vxModify() uses them, too.
//
// A reading function that fails returns std::nullopt, null or false. If a statement of a definition cannot be read, the
// definition is refused, and the error message has the position that the scanner has reached.
#pragma once

#include "engine/compiler/attributes/schema.h"
#include "engine/compiler/host_variables.h"
#include "engine/expr/compile.h"
#include "engine/model/instance.h"
#include "platform/text/scanner.h"

#include <memory>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

struct VX_GOB_COLUMN;
struct VX_GOB_COMPUTE;

struct CompileContext {
    CompileContext(VX_INSTANCE& of, std::u16string_view text) : instance(of), scanner(text) {}

    VX_INSTANCE& instance;
    Scanner scanner;
    // True while the statements of a definition are read. False for changes of a live report.
    bool whileWhole = true;

    // Identifies a value in `values`. Attributes can share one value if their texts and types are equal. For example,
    // there is only one value for all fonts named "Arial".
    struct Key {
        Text source;
        Root root;
        Units units;
        ColumnType type;
        friend bool operator==(const Key&, const Key&) = default;
    };
    struct KeyHash {
        std::size_t operator()(const Key& key) const {
            return std::hash<Text>()(key.source) * 31 + std::size_t(key.root) * 4 + std::size_t(key.units);
        }
    };
    std::unordered_map<Key, Attr, KeyHash> values;
    std::vector<Attr> pending;  // values that could not be compiled yet

    std::vector<VX_GOB_COMPUTE*> computes;   // fields whose types are known only after their expressions were compiled
    void addCompute(VX_GOB_COMPUTE& field);  // also gives it a number, if there is one left
    bool crosstabIsDynamic = false;
    Text oleClientClass, oleClientName;
    Text filter;  // compiled when the table is complete
    // The number in parentheses after the name of the attribute that is being read. 0 if there is none.
    int index = 0;
    bool computedColumnsDone = false;
};

// Plain values
std::optional<std::int32_t> readLong(Scanner& scanner);
std::optional<Text> readQuoted(Scanner& scanner);
std::optional<Text> readName(Scanner& scanner);  // converted to lower case
std::optional<bool> readBoolean(Scanner& scanner);

// Values that may be expressions
Attr compileValue(CompileContext& context, std::u16string_view text, Root root, Written written,
                  Units units = Units::none);
// Returns an equal format that is already in use, or this one. Set `format->valueType` first, because formats for
// values of different types are not shared.
Attr shareFormat(CompileContext& context, Attr format);
Attr readValue(CompileContext& context, Root root, Written written, Units units = Units::none);
std::u16string_view defaultFormatText(ColumnType type);
Attr defaultFormat(CompileContext& context, ColumnType type);
std::optional<std::vector<Attr>> readValueList(CompileContext& context);
std::optional<VX_HTML_LINK> readLinkArguments(CompileContext& context);

// Names
VX_BAND* readBand(CompileContext& context);
VX_BAND* headerOfLevel(VX_INSTANCE& instance, int level);  // level from 1; null if there is none
VX_BAND& backgroundBand(VX_INSTANCE& instance);
VX_BAND& foregroundBand(VX_INSTANCE& instance);

// readAttribute() reads the value of one attribute. readGiven() reads all attributes of a statement, and returns which
// ones there were, or std::nullopt after a mistake. readAttributes() reads them, too, and returns false after a mistake
// or if a required attribute is missing.
using GivenAttributes = std::vector<bool>;  // by AttributeEntry::index
bool readAttribute(CompileContext& context, Subject subject, const AttributeEntry& entry);
std::optional<GivenAttributes> readGiven(CompileContext& context, Subject subject);
bool readAttributes(CompileContext& context, Subject subject);

// Statements. A function that reads one begins after its opening parenthesis, and leaves the closing one.
bool vxParseTable(CompileContext& context);
bool vxParseTableColumn(CompileContext& context, VX_COLUMN_DESC& column);  // reads both parentheses, too
// Compiles the validation rule of a column, and its message. Call it after the column was added to the table.
void compileColumnRules(CompileContext& context, VX_COLUMN_DESC& column);
bool vxParseDataStmt(CompileContext& context);
bool vxParseSparseStmt(CompileContext& context);
bool vxParseOrvexStmt(CompileContext& context);
bool vxParseHeaderStmt(CompileContext& context, int level);
bool parseBandStmt(CompileContext& context, VX_BAND& band);
bool vxParseGroupStmt(CompileContext& context);
bool parseWebStmt(CompileContext& context, std::string_view statement);
bool vxParseExportSection(CompileContext& context, std::string_view statement);
VX_GOB* parseObjectStmt(CompileContext& context, std::string_view statement);  // null if it fails
bool isObjectStatement(std::string_view statement);

// Returns the right edge of the object with its border, in units of the report. Uses the literals of attributes, not
// their expressions. Returns 0 for a crosstab.
int rightEdgeOf(const VX_INSTANCE& instance, const VX_GOB& object);
void noteObjectKinds(VX_INSTANCE& instance, const VX_GOB& object);  // sets hasGraphs and similar flags of the instance
void vxRegisterObject(CompileContext& context, VX_BAND& band, std::unique_ptr<VX_GOB> object);
void compileComputedColumns(CompileContext& context);

// Computed fields replace computed columns. computedFieldFor() makes the field that replaces an object. If no object
// shows the column, keepHiddenColumn() adds an invisible field, because filters, sort keys and other fields may still
// use the column. It returns null if it adds none, for example in a crosstab.
std::unique_ptr<VX_GOB> computedFieldFor(CompileContext& context, const VX_GOB_COLUMN& column, const Attr& expression);
VX_GOB* keepHiddenColumn(CompileContext& context, const VX_COLUMN_DESC& column);

// Gives an object its edit style. Call it when all its attributes were read.
void settleEditStyle(VX_GOB_COLUMN& column, const VX_COLUMN_DESC& described);
// Connects an object with its column. Returns false if the edit style of the object lacks a necessary setting.
bool bindColumn(VX_GOB_COLUMN& column, VX_COLUMN_DESC& described);
bool isBlobColumn(const VX_TABLE& table, int column);
// Call it after a table has replaced the previous one. Connects the existing objects with the columns of the new table.
// Returns false if that fails, for example because a column is missing.
bool bindToNewTable(CompileContext& context);
void compilePending(CompileContext& context);
void vxParseFinish(CompileContext& context);

// After a change of a live report, these functions compile expressions again:
//
// - After names were added, finishNewObjects() compiles the expressions in CompileContext::pending, which may use them.
// - After columns or fields were removed or changed, call deferDependents() first. It makes the expressions that use
// them pending, so that they are compiled again.
// - When the table is replaced, deferExpressions() makes the expressions of the report pending, and vxParseFinish()
// compiles them with the new columns.
//
// deferDependents() and deferExpressions() leave out the settings for exports.
struct ChangedNames {
    std::unordered_set<int> columns;  // removed columns; new ones may get their numbers
    // Names of fields that were removed or got another type. A name is also in this set if a new column has it, because
    // a column takes precedence over a field of the same name.
    std::unordered_set<Text> fields;
    bool empty() const { return columns.empty() && fields.empty(); }
};
void finishNewObjects(CompileContext& context);
bool deferDependents(CompileContext& context, ChangedNames changed);  // false if no expression uses them
void deferExpressions(CompileContext& context);
bool hasExpression(const Attr& value);
// Returns a copy of a value. The copy gets the text `source`, and is compiled later.
Attr deferAgain(CompileContext& context, const Attr& value, std::u16string_view source);
// Sets the type of the values that a display format is for. A default format becomes that of the new type.
void typeFormat(CompileContext& context, Attr& format, ColumnType type);

std::optional<std::vector<MethodArgument>> readMethodArguments(CompileContext& context);
void vxResolveMethodArgColumns(const VX_TABLE& table, std::vector<MethodArgument>& arguments);
