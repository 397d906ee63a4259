// Attributes of objects: a constant or an expression for the instance's evaluation row, with a constant to fall back
// on.
//
// A reader looks at the record first: without `needsEvaluation` the cached value holds. A constant is computed once, an
// expression at every use. Records are shared by objects, so take the value where it is needed and do not rely on the
// cache across another object's evaluation.
#pragma once

#include "engine/expr/eval.h"
#include "engine/model/scale.h"

#include <memory>
#include <optional>

struct VX_GOB_COLUMN;

// All take an absent attribute: 0, false, null.
std::int32_t vxEvalNumberAttr(VX_INSTANCE& instance, const Attr& value);  // sizes and positions in pixels
std::int32_t vxEvalNumberAttr(const ScaledReport& report, const Attr& value);
std::int32_t vxAttrLiteralValue(VX_INSTANCE& instance, const Attr& value);
double vxEvalDoubleAttr(VX_INSTANCE& instance, const Attr& value);
bool evalBooleanAttr(VX_INSTANCE& instance, const Attr& value);
Text vxEvalStringAttr(VX_INSTANCE& instance, const Attr& value);
VX_DATETIME vxEvalDateTimeAttr(VX_INSTANCE& instance, const Attr& value);  // an expression that is null stays null

// The number of an attribute that is read at every paint: nothing but a test when the cached value holds. Lengths are
// converted at every use, because the same report is laid out for the screen and for printers.
inline std::int32_t numberOf(VX_INSTANCE& instance, const Attr& value) {
    if (value && !value->needsEvaluation && value->units == Units::none)
        if (const double* cached = std::get_if<double>(&value->cached)) return static_cast<std::int32_t>(*cached);
    return vxEvalNumberAttr(instance, value);
}
inline std::int32_t numberOf(const ScaledReport& report, const Attr& value) {
    return value && value->units != Units::none ? vxEvalNumberAttr(report, value) : numberOf(report.instance, value);
}

// The prepared format; null for none, and the default one of the type for a text that is no format.
std::shared_ptr<const DisplayFormat> vxEvalFormatAttr(VX_INSTANCE& instance, const Attr& value);
// That of the texts which people type into a column. A list shows there what it does not have.
std::shared_ptr<const DisplayFormat> formatTypedIn(VX_INSTANCE& instance, const VX_GOB_COLUMN& column);

// The stock pointers by their codes; 99 stands for a file.
struct PointerShape {
    int stockCode = 0;  // 0 for no name
    Text file;
};
PointerShape vxEvalPointerAttr(VX_INSTANCE& instance, const Attr& value);

// What a value or a computed field shows for the evaluation row (or the last one).
Value evalExpr(VX_INSTANCE& instance, const Attr& value);  // an expression of any type
Text vxEvalExprText(VX_INSTANCE& instance, const Attr& value);
Text vxEvalExprText(const Attr& value, VX_EVAL_CONTEXT& context);  // for any row

struct DisplayText {
    Text text;
    std::optional<std::uint32_t> color;  // that the format picks
};
DisplayText vxComputeDisplayText(VX_INSTANCE& instance, const VX_GOB& computedField);
DisplayText vxComputeDisplayText(const VX_GOB& computedField, VX_EVAL_CONTEXT& context);  // for any row
DisplayText formattedValue(const Value& value, const DisplayFormat& format);
