// Attributes of a column of the result set. Describe and Modify also find them by the name of an object that shows the
// column.
#include "engine/compiler/attributes/place.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/context.h"
#include "engine/compiler/write.h"
#include "engine/model/table.h"
#include "platform/text/unicode.h"
#include "platform/values/decimal.h"

#include <algorithm>

using enum Form;
using enum Then;

namespace {

// As the refuse set of a row, this leaves the attribute to definitions: type, name and id are read
// while compiling, but are not available to Describe or Modify.
constexpr By live = By::describe | By::modify;
// The largest length that char(n) accepts. readType() refuses a larger one instead of lowering it.
constexpr int longestDeclaredText = 0x3FFFFFFF;

// One row serves both directions: readType() searches by name, columnTypeText() by type.
struct TypeName {
    std::string_view name;
    ColumnType type;
    int maxInParentheses = 0;  // the largest number that can be in parentheses; 0 if the type has no parentheses
};
// Searches take the first match, so the order matters where two names share a type: a column
// declared as unsignedlong is written back as ulong.
constexpr TypeName typeNames[] = {
    {"char", ColumnType::text, longestDeclaredText},
    {"number", ColumnType::number},
    {"datetime", ColumnType::datetime},
    {"date", ColumnType::date},
    {"time", ColumnType::time},
    {"timestamp", ColumnType::timestamp},
    {"blob", ColumnType::blob},
    {"decimal", ColumnType::decimal, INT32_MAX},
    {"real", ColumnType::real},
    {"long", ColumnType::wholeNumber},
    {"ulong", ColumnType::unsignedNumber},
    {"unsignedlong", ColumnType::unsignedNumber},
};

// The cast is unchecked, so the rows below may only be used with a subject whose owner is a
// VX_COLUMN_DESC.
VX_COLUMN_DESC& columnOf(Subject subject) { return *static_cast<VX_COLUMN_DESC*>(subject.owner); }

// Looks the word up in typeNames and sets the type and the length, then reads the number in
// parentheses if the type has one. For example, char(20) gives a text column of length 20, and
// decimal(2) gives a decimal column with 2 places.
bool readType(CompileContext& context, Subject subject, const AttributeEntry&) {
    Scanner& scanner = context.scanner;
    const auto word = scanner.take(TokenKind::word);
    if (!word) return false;
    const auto type = std::ranges::find_if(typeNames, [&](const auto& row) { return isWord(word->content, row.name); });
    if (type == std::end(typeNames)) return false;
    VX_COLUMN_DESC& column = columnOf(subject);
    column.type = type->type;
    // This length is final for all types but text, whose declared length replaces it below.
    column.length = sizeOfValues(type->type);
    // Nothing after the name is read here, so a "(" after "long" is left to the caller.
    if (type->maxInParentheses == 0) return true;

    // For char and decimal the parentheses are required; the name alone is refused.
    if (!scanner.accept(TokenKind::open)) return false;
    const auto size = readLong(scanner);
    // Zero is accepted. For decimal the upper limit excludes nothing, because a 32-bit number
    // cannot exceed INT32_MAX.
    if (!size || *size < 0 || *size > type->maxInParentheses || !scanner.accept(TokenKind::close)) return false;
    // Too many decimal places are no mistake: they are lowered to maxDecimalScale.
    if (column.type == ColumnType::text)
        column.length = *size;
    else
        column.decimalPlaces = std::min(*size, maxDecimalScale);
    return true;
}
void writeType(std::u16string& out, Subject subject, const AttributeEntry&) {
    // A computed column has no declared type to write, because compileComputedColumns() takes its
    // type from the expression.
    if (!columnOf(subject).compute) out += u"type=" + columnTypeText(columnOf(subject)) + u" ";
}

// Keeps the text of an expression. The expression can use columns that come later, so it is compiled when all columns
// are known.
template <Attr VX_COLUMN_DESC::*place, Root root>
bool keepText(CompileContext& context, Subject subject, const AttributeEntry&) {
    const auto text = readQuoted(context.scanner);
    if (!text) return false;
    Attr& value = columnOf(subject).*place;
    // Drops an earlier value first, so that an empty message leaves the attribute without one.
    value = Attr();
    if (root == Root::text && text->empty()) return true;  // an empty text means that there is no message
    // Only records the text and the kind of result it must have. compileComputedColumns() compiles
    // compute later, and compileColumnRules() the validation rule and its message.
    value = vxNewAttrRecord(*text, root, Written::expression).value;
    return true;
}

void writeValues(std::u16string& out, Subject subject, const AttributeEntry&) {
    if (const Text& values = columnOf(subject).values; !values.empty())
        out += u"\r\n values=" + quotedText(values) + u" ";
}

// Rows with their own compile or write function replace the usual handling of the value. The type
// has no single member to point to, since its one text sets the type and also the length or the
// decimal places.
constexpr Attribute columnRows[] = {
    {"type", itself, own, nothing, {.refuse = live, .compile = readType, .write = writeType}},
    {"coltype", itself, own, nothing, {.refuse = By::compile | By::modify}},
    {"name", at<&VX_COLUMN_DESC::name>, word, nothing, {.refuse = live}},
    {"id", at<&VX_COLUMN_DESC::id>, number, nothing, {.refuse = live, .written = false}},
    {"dbname", at<&VX_COLUMN_DESC::databaseName>, quoted},
    {"compute",
     at<&VX_COLUMN_DESC::compute>,
     expression,
     nothing,
     {.refuse = By::modify, .compile = keepText<&VX_COLUMN_DESC::compute, Root::any>}},
    {"initial", at<&VX_COLUMN_DESC::initial>, quoted, nothing, {.absent = "null"}},
    {"key", at<&VX_COLUMN_DESC::isKey>, yesNo},
    {"identity", at<&VX_COLUMN_DESC::isIdentity>, yesNo},
    {"update", at<&VX_COLUMN_DESC::isUpdatable>, yesNo},
    {"updatewhereclause", at<&VX_COLUMN_DESC::isInWhereClause>, yesNo},
    {"criteria.dialog", at<&VX_COLUMN_DESC::hasCriteriaDialog>, yesNo},
    {"validation",
     at<&VX_COLUMN_DESC::validation>,
     expression,
     nothing,
     {.compile = keepText<&VX_COLUMN_DESC::validation, Root::boolean>}},
    {"validationmsg",
     at<&VX_COLUMN_DESC::validationMessage>,
     text,
     nothing,
     {.compile = keepText<&VX_COLUMN_DESC::validationMessage, Root::text>}},
    {"values", at<&VX_COLUMN_DESC::values>, quoted, nothing, {.write = writeValues}},
};
// The order of writing, which is independent of the order of the rows above. Both compute and type
// are listed, but writeType() writes nothing for a computed column.
constexpr WrittenItem columnOrder[] = {
    "compute",         "type",       "key",           "identity", "update", {"updatewhereclause", When::always},
    "criteria.dialog", "validation", "validationmsg", "initial",  "name",   "dbname",
    "values",
};

}  // namespace

const AttributeTable tableColumnTable{"column", columnRows, {}, columnOrder};

// The reverse of readType(): a text column of length 20 gives "char(20)". A type without a row
// gives an empty text.
std::u16string columnTypeText(const VX_COLUMN_DESC& column) {
    const auto type = std::ranges::find(typeNames, column.type, &TypeName::type);
    if (type == std::end(typeNames)) return {};
    std::u16string text(type->name.begin(), type->name.end());
    if (type->maxInParentheses == 0) return text;
    text += u'(';
    // Must choose the same member as readType(), or a written definition would not read back the
    // same.
    appendNumber(text, column.type == ColumnType::text ? column.length : column.decimalPlaces);
    return text + u")";
}
