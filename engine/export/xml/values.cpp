// The values in XML documents. Numbers and dates don't depend on the regional settings.
#include "engine/export/xml/items.h"
#include "engine/expr/aggregates.h"
#include "engine/expr/compile.h"
#include "engine/expr/eval.h"
#include "engine/items/item_text.h"
#include "engine/markup/object_text.h"
#include "engine/model/column_object.h"
#include "engine/model/column_types.h"
#include "engine/model/embedded.h"
#include "engine/model/evaluation_row.h"
#include "engine/rows/rows.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <cstdio>

namespace {

// Builds the text piece by piece: add() prints behind what is already there, and `size` keeps the
// position. A moment with both parts gives 2024-01-05 09:30:00, one with only a date or only a
// time leaves out the other part and the separator.
Text momentText(const VX_DATETIME& value, char separator) {
    char text[64];
    int size = 0;
    const auto add = [&](const char* form, auto... numbers) {
        size += std::snprintf(text + size, sizeof text - static_cast<std::size_t>(size), form, numbers...);
    };
    // The year counts from 1900 and the month from 0, so year 124, month 0 and day 5 give
    // 2024-01-05.
    if (hasDate(value)) add("%04d-%02d-%02d", value.year + 1900, value.month + 1, int{value.day});
    if (hasDate(value) && hasTime(value)) add("%c", separator);
    if (hasTime(value)) add("%02d:%02d:%02d", int{value.hour}, int{value.minute}, int{value.second});
    // The six digits need their leading zeros: 5000 microseconds are .005000, not .5.
    if (hasTime(value) && value.microsecond != 0) add(".%06u", value.microsecond);
    return fromUtf8(text);
}

// A value that is none of these types gives an empty text.
Text textOf(const VX_XML_RENDER_CONTEXT& context, const Value& value) {
    if (const Text* text = std::get_if<Text>(&value)) return *text;
    if (const double* number = std::get_if<double>(&value)) return plainText(*number);
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value)) return plainText(*decimal);
    if (const bool* truth = std::get_if<bool>(&value)) return *truth ? u"true" : u"false";
    // The date and time type of XML Schema demands a T between date and time. Without a schema a
    // blank is written.
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value))
        return momentText(*moment, context.metadata == MetadataType::schema ? 'T' : ' ');
    return u"";
}

// Returns the result of an expression as text. It has no fixed number of decimal places: 1.50 becomes 1.5.
Text evaluatedText(const VX_XML_RENDER_CONTEXT& context, const Value& value) {
    const Text text = textOf(context, value);
    // Without a decimal point the zeros at the end count, so 100 must not be shortened to 1.
    if (!std::holds_alternative<VX_DECIMAL>(value) || text.view().find(u'.') == text.view().npos) return text;
    const std::u16string_view digits = text.view().substr(0, text.view().find_last_not_of(u'0') + 1);
    // If only zeros followed the point, the point is now the last character and goes too: 2.00
    // becomes 2. and then 2.
    return Text(digits.substr(0, digits.size() - digits.ends_with(u'.')));
}

// `row` counts from 0 here, while XmlValue::of() counts from 1.
Text valueOfColumn(VX_XML_RENDER_CONTEXT& context, int column, int row) {
    VX_INSTANCE& instance = context.instance;
    if (!instance.table->hasColumn(column)) return u"";
    const ColumnType type = instance.table->column(column).type;
    const Value value = itemValue(instance, row, column);
    // A null in a text column stays a text that is not given, so a caller can tell it from an
    // empty one. For other types it becomes an empty text.
    if (isNull(value)) return holdsTexts(type) ? Text() : Text(u"");
    if (const double* number = std::get_if<double>(&value); number && type == ColumnType::real)
        return plainText(static_cast<float>(*number));
    return textOf(context, value);
}

// Returns the content of a large object, with two hexadecimal digits for each byte. If no object shows the column, its
// content may not have been read from the database.
Text contentOf(const VX_INSTANCE& instance, int column, int row) {
    constexpr std::u16string_view digits = u"0123456789ABCDEF";
    const RowSet& rows = *instance.rows.set;
    // A row outside the set has no object, and the result then has no digits.
    const LargeObject* object = row < 0 || row >= rows.count() ? nullptr : rows.largeObject(rows.rows()[row], column);
    std::u16string text;
    for (const std::byte each : object ? object->content.read() : std::vector<std::byte>()) {
        // The high half of the byte comes first: 0x3F becomes 3F.
        text += digits[std::to_integer<std::size_t>(each >> 4)];
        text += digits[std::to_integer<std::size_t>(each & std::byte{15})];
    }
    return Text(text);
}

// Returns numbers and dates in a neutral form, and all other values as the user sees them.
Text valueOfField(VX_XML_RENDER_CONTEXT& context, const VX_GOB_COMPUTE& field, int row) {
    VX_EVAL_CONTEXT evaluated(context.instance, row);
    const Value value = evalExactValue(field.expression, evaluated);
    // The type of the result decides, not the format of the field. So a formatted number is
    // exported without its format, but a text goes through vxComputeDisplayText().
    const bool isPlain = std::holds_alternative<double>(value) || std::holds_alternative<VX_DECIMAL>(value) ||
                         std::holds_alternative<VX_DATETIME>(value);
    const Text text = isPlain ? evaluatedText(context, value) : vxComputeDisplayText(field, evaluated).text;
    return text.given() ? text : Text(u"");
}

}  // namespace

// `row` counts from 1. The kinds of value are tried in a fixed order: literal, expression, column,
// and last the control.
Text XmlValue::of(VX_XML_RENDER_CONTEXT& context, int row) const {
    VX_INSTANCE& instance = context.instance;
    if (isLiteral()) return source.given() ? source : Text(u"");
    // Clamps to an existing row, counted from 0: with 3 rows, row 5 gives 2 and row 0 gives 0. An
    // empty set gives 0 as well.
    const int shown = std::max(0, std::min(row, instance.rows.set->count()) - 1);
    const EvaluationRow scope(instance, shown);
    if (expression) {
        // This context gets no row of its own, so `scope` has to exist before the expression is
        // evaluated.
        VX_EVAL_CONTEXT evaluated(instance);
        return evaluatedText(context, evalExactValue(expression, evaluated));
    }
    // Has to come before the next line, which would treat the large object as an ordinary item.
    if (column != 0 && isLargeObject(instance.table->column(column).type)) return contentOf(instance, column, shown);
    if (column != 0) return valueOfColumn(context, column, row - 1);
    if (const auto* column = as<VX_GOB_COLUMN>(control)) return valueOfColumn(context, column->column, row - 1);
    if (const auto* field = as<VX_GOB_COMPUTE>(control)) return valueOfField(context, *field, shown);
    if (const BlobSource* source = blobSourceOf(control)) return contentOf(instance, source->column, shown);
    const Text text = exportedText(instance, *control, shown).text;
    // Only a nested report may return a text that is not given. For other objects it becomes an
    // empty text.
    return text.given() || control->kind == ObjectKind::report ? text : Text(u"");
}

namespace {

XmlValue valueOfExpression(VX_INSTANCE& instance, const Text& text) {
    const CompiledExpr compiled = vxCompileExpr(symbolsOf(instance), text, Root::any, Written::expression);
    // A text that does not compile can still be the name of a column. The source text is kept in
    // both cases.
    if (!compiled.value) return {text, nullptr, {}, findXmlColumn(*instance.table, text)};
    vxExprRegisterAggregates(instance, compiled.value);
    return {text, nullptr, compiled.value};
}

}  // namespace

// The name of a control wins over an expression or a column with the same text.
XmlValue valueOfText(VX_INSTANCE& instance, const Text& text) {
    VX_GOB* const control = vxXMLFindControl(instance, text);
    return control ? XmlValue{text, control, {}} : valueOfExpression(instance, text);
}

// Unlike in valueOfText(), a text that names no control is a literal unless it contains the marker
// of an expression.
XmlValue valueOfAttribute(VX_INSTANCE& instance, const Text& text) {
    VX_GOB* const control = vxXMLFindControl(instance, text);
    return control ? XmlValue{text, control, {}} : valueOfCData(instance, text);
}

// Looks for no control. What stands before the marker is dropped, and the rest is compiled as an
// expression.
XmlValue valueOfCData(VX_INSTANCE& instance, const Text& text) {
    const std::size_t mark = text.view().find(expressionMarker);
    return mark == std::u16string_view::npos
               ? XmlValue{text, nullptr, {}}
               : valueOfExpression(instance, Text(text.view().substr(mark + expressionMarker.size())));
}
