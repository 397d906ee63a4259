/*
 * Turns the attributes of a report into numbers, texts, dates, formats, pointers and display
 * texts. Most functions make a context, evaluate the constant or the expression in it and store
 * the result with remember(); lengths are converted to pixels only after that. The record of the
 * attribute is the shared state: it keeps the last value, whether that must be computed again, and
 * the prepared format. Functions for display use shownRow() and take their value from
 * evalExactValue() without touching the cached value of the expression. A row must have been set
 * before an attribute with an expression is evaluated through an instance.
 */
#include "engine/expr/attr_value.h"

#include "engine/expr/default_formats.h"
#include "engine/expr/display_text.h"
#include "engine/expr/node.h"
#include "engine/expr/operands.h"
#include "engine/model/column_object.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/units.h"
#include "platform/settings/regional.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/number_text.h"

#include <algorithm>

namespace {

// Converts a length to pixels. `Report` is a ScaledReport or an instance. The scale of an instance is only determined
// if there is a length to convert.
template <class Report>
std::int32_t inPixels(const Report& report, Units units, std::int32_t length) {
    switch (units) {
        case Units::across:
            return vxUnitsToPixelsX(report, length);
        case Units::down:
            return vxUnitsToPixelsY(report, length);
        default:
            return length;
    }
}

// Stores a value in the cache. The cached value of a constant stays valid. An expression is evaluated at every use,
// because it can depend on the row.
template <class Result>
Result remember(VX_ATTR_EXPR& record, Result result) {
    record.cached = Value(result);
    record.needsEvaluation = record.tree != nullptr;
    return result;
}

// Reads the constant alone. A boolean counts as 1 or 0, and null counts as 0, so the marker for
// null never reaches lowInt32().
std::int32_t literalNumber(const VX_ATTR_EXPR& record) {
    if (const bool* yes = std::get_if<bool>(&record.literal)) return *yes;
    const double literal = numberIn(record.literal);
    return literal == nullNumber ? 0 : lowInt32(literal);
}

// Only an expression demands an evaluation row. Constants can therefore be read when no row has
// been set.
VX_EVAL_CONTEXT contextFor(VX_INSTANCE& instance, const Attr& value) {
    if (value && value->tree) EvaluationRow::mustBeThere(instance);
    return VX_EVAL_CONTEXT(instance);
}

// Makes a context for the evaluation row, or for the last row if the evaluation row is after it.
VX_EVAL_CONTEXT shownRow(VX_INSTANCE& instance, const Attr& value) {
    VX_EVAL_CONTEXT context = contextFor(instance, value);
    // With 5 rows, row 7 becomes row 4. Without any rows, max() turns -1 into row 0, so the row
    // never gets negative here.
    if (const int count = primaryRowCount(context); context.row >= count) context.row = std::max(0, count - 1);
    return context;
}

// Evaluates an attribute as a number in the units of the definition, not in pixels.
std::int32_t evaluatedNumber(VX_INSTANCE& instance, const Attr& value) {
    // evalBooleanAttr() sends attributes of other types back to vxEvalNumberAttr(). The two tests
    // of the root must stay opposite, or the functions would call each other endlessly.
    if (value->root == Root::boolean) return evalBooleanAttr(instance, value);
    // The cache can hold another type, for example after vxEvalStringAttr() was used on the same
    // record. Then the number is evaluated anew.
    if (const double* cached = std::get_if<double>(&value->cached); cached && !value->needsEvaluation)
        return lowInt32(*cached);
    VX_EVAL_CONTEXT context = contextFor(instance, value);
    const double evaluated = vxEvalNumber(value, context);
    // Null is replaced by 0 before it is stored. The cache gets the double before its conversion
    // to pixels, so one record can serve reports with different scales.
    return lowInt32(remember(*value, evaluated == nullNumber ? 0 : evaluated));
}

// Whether a value is a date without a time. The default format of datetimes would show a time for it, too. So if a
// computed field has this format, such a value is shown in the default format of dates instead.
bool isDayAlone(const Value& value) {
    const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value);
    return moment && hasDate(*moment) && !hasTime(*moment);
}
bool isUsualFormat(const Attr& format) { return format && isWord(format->source, "[shortdate] [time]"); }

}  // namespace

std::int32_t vxEvalNumberAttr(VX_INSTANCE& instance, const Attr& value) {
    return value ? inPixels(instance, value->units, evaluatedNumber(instance, value)) : 0;
}
std::int32_t vxEvalNumberAttr(const ScaledReport& report, const Attr& value) {
    return value ? inPixels(report, value->units, evaluatedNumber(report.instance, value)) : 0;
}

// Ignores the expression and the cache, even if there is an expression. So it needs no evaluation
// row.
std::int32_t vxAttrLiteralValue(VX_INSTANCE& instance, const Attr& value) {
    return value ? inPixels(instance, value->units, literalNumber(*value)) : 0;
}

// Unlike evaluatedNumber(), this keeps fractions, does not convert units, and passes on
// nullNumber. Callers must be ready for that value.
double vxEvalDoubleAttr(VX_INSTANCE& instance, const Attr& value) {
    if (!value) return 0;
    VX_EVAL_CONTEXT context = contextFor(instance, value);
    return remember(*value, vxEvalNumber(value, context));
}

bool evalBooleanAttr(VX_INSTANCE& instance, const Attr& value) {
    if (!value) return false;
    // Numbers are tested after their conversion to a whole number, and to pixels if they have
    // units.
    if (value->root != Root::boolean) return vxEvalNumberAttr(instance, value) != 0;
    if (!value->tree) return literalNumber(*value) != 0;
    VX_EVAL_CONTEXT context = contextFor(instance, value);
    // Any result other than Truth::yes counts as false. This path does not write the cache.
    return vxEvalBoolean(value, context) == Truth::yes;
}

Text vxEvalStringAttr(VX_INSTANCE& instance, const Attr& value) {
    if (!value) return {};
    VX_EVAL_CONTEXT context = contextFor(instance, value);
    return remember(*value, vxEvalString(value, context));
}

VX_DATETIME vxEvalDateTimeAttr(VX_INSTANCE& instance, const Attr& value) {
    if (!value) return nullDateTime;
    const VX_DATETIME literal = dateTimeIn(value->literal);
    if (!value->tree) return remember(*value, literal);
    VX_EVAL_CONTEXT context = contextFor(instance, value);
    const VX_DATETIME evaluated = vxEvalDateTime(value, context);
    // A time without a date is not null, nor is a date without a time. If both are absent, the
    // cache gets the constant, but the caller still gets the null.
    const bool isNull = !hasDate(evaluated) && !hasTime(evaluated);
    remember(*value, isNull ? literal : evaluated);
    return evaluated;
}

std::shared_ptr<const DisplayFormat> vxEvalFormatAttr(VX_INSTANCE& instance, const Attr& value) {
    if (!value) return {};
    const RegionalSettings* const region = &regionalSettings();
    // A prepared format is tied to the regional settings it was made for, which are recognized by
    // their address. A format from an expression is prepared at each call. So is one for which
    // nothing could be prepared, because a null preparedFormat fails this test.
    if (value->preparedFormat && value->preparedFor == region && !value->needsEvaluation) return value->preparedFormat;
    // For a constant, this call also clears needsEvaluation through remember(). The shortcut above
    // depends on that at the next call.
    const Text format = vxEvalStringAttr(instance, value);
    const auto prepared = vxPrepareDisplayFormat(format, value->valueType);
    // The format is shared, not owned by the record alone. A caller can go on using its format
    // after the record has been given another one.
    value->preparedFormat = prepared ? std::make_shared<const DisplayFormat>(*prepared) : nullptr;
    value->preparedFor = region;
    return value->preparedFormat;
}

std::shared_ptr<const DisplayFormat> formatTypedIn(VX_INSTANCE& instance, const VX_GOB_COLUMN& column) {
    if (as<DropDownList>(column.edit)) return vxEvalFormatAttr(instance, column.format);
    const auto* field = as<EditField>(column.edit);
    return field ? vxEvalFormatAttr(instance, field->format) : nullptr;
}

PointerShape vxEvalPointerAttr(VX_INSTANCE& instance, const Attr& value) {
    static constexpr struct {
        std::string_view name;
        int code;
    } shapes[] = {
        {"appstarting!", 11}, {"arrow!", 1},    {"beam!", 3},   {"cross!", 2},   {"help!", 12}, {"hourglass!", 9},
        {"hyperlink!", 14},   {"ibeam!", 3},    {"icon!", 1},   {"no!", 10},     {"size!", 13}, {"sizenesw!", 4},
        {"sizens!", 5},       {"sizenwse!", 6}, {"sizewe!", 7}, {"uparrow!", 8},
    };
    constexpr int ownFile = 99;
    const Text name = vxEvalStringAttr(instance, value);
    if (name.empty()) return {};
    // Several names can have one code: "beam!" and "ibeam!" both give 3. A name that is not in the
    // table is taken as a file name and returned with code 99.
    for (const auto& shape : shapes)
        if (isWord(name, shape.name)) return {shape.code, {}};
    return {ownFile, name};
}

Value evalExpr(VX_INSTANCE& instance, const Attr& value) {
    VX_EVAL_CONTEXT context = shownRow(instance, value);
    return evalExactValue(value, context);
}

Text vxEvalExprText(VX_INSTANCE& instance, const Attr& value) {
    VX_EVAL_CONTEXT context = shownRow(instance, value);
    return vxEvalExprText(value, context);
}

// Booleans become "true" or "false", and texts are returned unchanged. What remains after the
// dates is a number, which gets the default number format. A null is written by that format only
// if the expression has a numeric type; otherwise the text stays empty.
Text vxEvalExprText(const Attr& value, VX_EVAL_CONTEXT& context) {
    const Value result = evalExactValue(value, context);
    std::u16string text;
    if (const bool* truth = std::get_if<bool>(&result)) return Text(*truth ? u"true" : u"false");
    if (const Text* characters = std::get_if<Text>(&result)) return *characters;
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&result)) {
        appendWithFraction(*moment, text);
    } else if (!isNull(result)) {
        return formattedValue(result, defaultFormats().number).text;
    } else if (vxExprResultType(value.get()) == ResultType::number) {
        defaultFormats().number.formatNull(text);
    }
    return Text(text);
}

DisplayText vxComputeDisplayText(VX_INSTANCE& instance, const VX_GOB& object) {
    const auto* field = as<VX_GOB_COMPUTE>(&object);
    // An object that is not a computed field gets an empty attribute here, so no evaluation row is
    // demanded for it. The call below then returns an empty display text.
    VX_EVAL_CONTEXT context = shownRow(instance, field ? field->expression : Attr());
    return vxComputeDisplayText(object, context);
}

DisplayText vxComputeDisplayText(const VX_GOB& object, VX_EVAL_CONTEXT& context) {
    const auto* field = as<VX_GOB_COMPUTE>(&object);
    if (!field || !field->expression) return {};
    // A mark other than 0 stands in for the value, so the expression is neither evaluated nor
    // formatted here. The colour is set to 0, which differs from leaving it unset.
    if (const char16_t mark = pageMark(field->expression->tree.get(), context))
        return {Text(std::u16string_view(&mark, 1)), 0};
    const Value value = evalExactValue(field->expression, context);
    if (isDayAlone(value) && isUsualFormat(field->format)) return formattedValue(value, defaultFormats().date);
    const auto format = vxEvalFormatAttr(context.instance, field->format);
    // Without a format, a default DisplayFormat is used, so formattedValue() always has one to
    // work with.
    return formattedValue(value, format ? *format : DisplayFormat());
}

DisplayText formattedValue(const Value& value, const DisplayFormat& format) {
    // Such a text bypasses the format entirely, so it gets no colour either.
    if (const Text* characters = std::get_if<Text>(&value); characters && format.keepsTexts()) return {*characters, {}};
    std::u16string text;
    FormatColour colour;
    // Null is tested before the types, so that formatNull() handles it whatever type the value
    // holds. The last branch takes what is left, the doubles.
    if (isNull(value))
        colour = format.formatNull(text);
    else if (const bool* truth = std::get_if<bool>(&value))
        colour = format.formatText(*truth ? u"true" : u"false", text);
    else if (const Text* characters = std::get_if<Text>(&value))
        colour = format.formatText(*characters, text);
    else if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value))
        colour = format.formatDateTime(*moment, text);
    else if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value))  // a double would lose digits
        colour = format.formatDecimal(*decimal, text);
    else
        colour = format.formatNumber(numberIn(value), text);
    return {Text(text), colour};
}
