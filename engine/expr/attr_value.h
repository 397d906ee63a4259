// Values of attributes. An attribute has a constant, an expression, or both. An expression is evaluated for the row
// that the caller has set with EvaluationRow (engine/model/evaluation_row.h). If an expression for a number or a text
// returns null, the constant is used instead.
//
// Most of these functions store the value that they have computed last in the record of the attribute, as `cached`. For
// a constant, it stays valid. An expression is evaluated again at every use, because its value can depend on the row.
// So do not read `cached` yourself: it may belong to another row.
#pragma once

#include "engine/expr/eval.h"
#include "engine/model/scale.h"

#include <memory>
#include <optional>

struct VX_GOB_COLUMN;

// If there is no attribute, these functions return 0, false or null.
std::int32_t vxEvalNumberAttr(VX_INSTANCE& instance, const Attr& value);  // converts values with Units to pixels
std::int32_t vxEvalNumberAttr(const ScaledReport& report, const Attr& value);
std::int32_t vxAttrLiteralValue(VX_INSTANCE& instance, const Attr& value);
double vxEvalDoubleAttr(VX_INSTANCE& instance, const Attr& value);
bool evalBooleanAttr(VX_INSTANCE& instance, const Attr& value);
Text vxEvalStringAttr(VX_INSTANCE& instance, const Attr& value);
// Returns null if the attribute has an expression that returns null. The constant of the attribute is only used if
// there is no expression.
VX_DATETIME vxEvalDateTimeAttr(VX_INSTANCE& instance, const Attr& value);

// Returns the value of an attribute as a whole number. Use it for attributes that are read at every paint, because it
// is very fast if the cached value is valid. Lengths are converted at every use, because the same report is laid out
// for the screen and for printers.
inline std::int32_t numberOf(VX_INSTANCE& instance, const Attr& value) {
    if (value && !value->needsEvaluation && value->units == Units::none)
        if (const double* cached = std::get_if<double>(&value->cached)) return static_cast<std::int32_t>(*cached);
    return vxEvalNumberAttr(instance, value);
}
inline std::int32_t numberOf(const ScaledReport& report, const Attr& value) {
    return value && value->units != Units::none ? vxEvalNumberAttr(report, value) : numberOf(report.instance, value);
}

// Returns the display format that is the value of an attribute, or null if there is no attribute. If the value is not a
// valid format, returns the format that vxPrepareDisplayFormat() (default_formats.h) chooses instead, or null if it
// chooses none.
std::shared_ptr<const DisplayFormat> vxEvalFormatAttr(VX_INSTANCE& instance, const Attr& value);
// Returns the format in which the edit of a column shows values, or null if it has none. An edit mask is not such a
// format. A drop-down list uses the display format of the column, for values that are not in the list.
std::shared_ptr<const DisplayFormat> formatTypedIn(VX_INSTANCE& instance, const VX_GOB_COLUMN& column);

// A mouse pointer: one of the stock pointers, or a file.
struct PointerShape {
    int stockCode = 0;  // 0 if no pointer is set, 99 for a file
    Text file;
};
PointerShape vxEvalPointerAttr(VX_INSTANCE& instance, const Attr& value);

// Evaluate an expression for the row that was set with EvaluationRow (engine/model/evaluation_row.h). If this row is
// after the last row of the report, they use the last row.
Value evalExpr(VX_INSTANCE& instance, const Attr& value);  // returns whatever type the expression has
Text vxEvalExprText(VX_INSTANCE& instance, const Attr& value);
Text vxEvalExprText(const Attr& value, VX_EVAL_CONTEXT& context);  // uses the row of the context

struct DisplayText {
    Text text;
    std::optional<std::uint32_t> color;  // set if the format has a colour for the value
};
DisplayText vxComputeDisplayText(VX_INSTANCE& instance, const VX_GOB& computedField);
DisplayText vxComputeDisplayText(const VX_GOB& computedField, VX_EVAL_CONTEXT& context);  // uses the row of the context
DisplayText formattedValue(const Value& value, const DisplayFormat& format);
