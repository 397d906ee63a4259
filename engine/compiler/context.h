// The state of one compilation, and the readers of values that all statements share.
//
// A reader that fails answers nothing or false; the statement then fails, and with it the text, with the place that the
// scanner reached.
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
    bool whileWhole = true;  // the whole text is read; else Modify creates an object in a live report

    // Equal values are one record, so that a report of a thousand texts has one font.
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
    std::vector<Attr> pending;  // texts that name what is not known yet

    std::vector<VX_GOB_COMPUTE*> computes;   // whose type is known at the end
    void addCompute(VX_GOB_COMPUTE& field);  // and gives it a number
    bool crosstabIsDynamic = false;
    Text oleClientClass, oleClientName;
    Text filter;    // compiled when the table is whole
    int index = 0;  // in parentheses behind the name of the attribute that is read
    bool computedColumnsDone = false;
};

// Plain values
std::optional<std::int32_t> readLong(Scanner& scanner);
std::optional<Text> readQuoted(Scanner& scanner);
std::optional<Text> readName(Scanner& scanner);  // a word, lower case
std::optional<bool> readBoolean(Scanner& scanner);

// Values that may be expressions
Attr compileValue(CompileContext& context, std::u16string_view text, Root root, Written written,
                  Units units = Units::none);
Attr shareFormat(CompileContext& context, Attr format);  // once its type is known
Attr readValue(CompileContext& context, Root root, Written written, Units units = Units::none);
std::u16string_view defaultFormatText(ColumnType type);
Attr defaultFormat(CompileContext& context, ColumnType type);
std::optional<std::vector<Attr>> readValueList(CompileContext& context);
std::optional<VX_HTML_LINK> readLinkArguments(CompileContext& context);

// Names
VX_BAND* readBand(CompileContext& context);
VX_BAND* headerOfLevel(VX_INSTANCE& instance, int level);  // from 1; null for none
VX_BAND& backgroundBand(VX_INSTANCE& instance);
VX_BAND& foregroundBand(VX_INSTANCE& instance);

// One value of an attribute in its form, and all attributes of a statement up to its ")". The second tells which were
// given, or nothing after a mistake; the last also fails when one is missing that the statement needs.
using GivenAttributes = std::vector<bool>;  // by the index of their entry
bool readAttribute(CompileContext& context, Subject subject, const AttributeEntry& entry);
std::optional<GivenAttributes> readGiven(CompileContext& context, Subject subject);
bool readAttributes(CompileContext& context, Subject subject);

// Statements: what stands between "(" and ")".
bool vxParseTable(CompileContext& context);
bool vxParseTableColumn(CompileContext& context, VX_COLUMN_DESC& column);  // with its parentheses
void compileColumnRules(CompileContext& context, VX_COLUMN_DESC& column);  // once it is in the table
bool vxParseDataStmt(CompileContext& context);
bool vxParseSparseStmt(CompileContext& context);
bool vxParseOrvexStmt(CompileContext& context);
bool vxParseHeaderStmt(CompileContext& context, int level);
bool parseBandStmt(CompileContext& context, VX_BAND& band);
bool vxParseGroupStmt(CompileContext& context);
bool parseWebStmt(CompileContext& context, std::string_view statement);
bool vxParseExportSection(CompileContext& context, std::string_view statement);
VX_GOB* parseObjectStmt(CompileContext& context, std::string_view statement);  // null when it fails
bool isObjectStatement(std::string_view statement);

int rightEdgeOf(const VX_INSTANCE& instance, const VX_GOB& object);  // with its border, units of the report
void noteObjectKinds(VX_INSTANCE& instance, const VX_GOB& object);   // that the report has such an object
void vxRegisterObject(CompileContext& context, VX_BAND& band, std::unique_ptr<VX_GOB> object);
void compileComputedColumns(CompileContext& context);

// Computed columns leave the table. Each is shown by a computed field, in the place of the object that showed the
// column. Filters, sorts and other fields may name one that nothing shows: it goes on as a field without a place (null
// where none is needed).
std::unique_ptr<VX_GOB> computedFieldFor(CompileContext& context, const VX_GOB_COLUMN& column, const Attr& expression);
VX_GOB* keepHiddenColumn(CompileContext& context, const VX_COLUMN_DESC& column);

void settleEditStyle(VX_GOB_COLUMN& column, const VX_COLUMN_DESC& described);  // once all of it was read
bool bindColumn(VX_GOB_COLUMN& column, VX_COLUMN_DESC& described);             // false when the style lacks something
bool isBlobColumn(const VX_TABLE& table, int column);
bool bindToNewTable(CompileContext& context);  // what was read before the table; false when a column is missing
void compilePending(CompileContext& context);
void vxParseFinish(CompileContext& context);

// A live report gets other parts. New names: what waited for them is known now. Others that changed: what reads them
// waits until it is compiled again. Another table: all expressions wait while the report has none, and vxParseFinish
// compiles them with the new columns.
struct ChangedNames {
    std::unordered_set<int> columns;  // that are gone: any other one may get their numbers
    std::unordered_set<Text> fields;  // that are gone, or yield values of another type
    bool empty() const { return columns.empty() && fields.empty(); }
};
void finishNewObjects(CompileContext& context);
bool deferDependents(CompileContext& context, ChangedNames changed);  // false when there are none
void deferExpressions(CompileContext& context);
bool hasExpression(const Attr& value);
Attr deferAgain(CompileContext& context, const Attr& value, std::u16string_view source);  // a copy, compiled later
void typeFormat(CompileContext& context, Attr& format, ColumnType type);  // a display format for other values

std::optional<std::vector<MethodArgument>> readMethodArguments(CompileContext& context);
void vxResolveMethodArgColumns(const VX_TABLE& table, std::vector<MethodArgument>& arguments);  // finds the columns
