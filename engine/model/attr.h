// Attribute values: a literal, an expression, or both. If the expression of a number or text returns null, the literal
// is used.
//
// The tree of an expression never changes, so many values can share it. A VX_ATTR_EXPR contains a literal and a pointer
// to such a tree. Attributes with equal values can share one VX_ATTR_EXPR. Objects of different instances only share it
// if it has no expression. If an attribute of an object is changed, this object gets a VX_ATTR_EXPR of its own, and the
// shared one stays the same for the others.
//
// A value is pending while the text of its expression cannot be compiled, for example because it uses names that do not
// exist yet. When the text is compiled later, the result is stored in the shared VX_ATTR_EXPR, so that all objects that
// share it get the expression.
#pragma once

#include "engine/model/shared.h"
#include "engine/model/value.h"
#include "platform/text/text.h"

#include <cstdint>
#include <memory>
#include <vector>

struct VX_EXPR_NODE;      // engine/expr
struct AggregateEntry;    // engine/expr
class DisplayFormat;      // platform/values
struct RegionalSettings;  // platform/settings

using ExprTree = std::shared_ptr<const VX_EXPR_NODE>;

// The type of an attribute's value. Expressions must fit it: for example, `whole` needs one that returns a number, and
// `format` one that returns a text. Stored definitions contain these numbers.
enum class Root : std::uint8_t {
    boolean = 34,
    number = 35,
    whole = 36,
    text = 37,
    format = 38,  // a display format; VX_ATTR_EXPR::valueType is the type of the values that it shows
    date = 39,
    time = 40,
    datetime = 41,
    picture = 42,
    pointer = 43,  // a mouse pointer
    any = 175,     // any type; replaced by the type of the expression
    list = 182,
    plainText = 247,
};

// Whether a whole number is converted from units of the report to pixels, and if so, whether it is a horizontal or a
// vertical length.
enum class Units : std::uint8_t { none, across, down };

struct VX_ATTR_EXPR {
    mutable UseCount uses;

    Root root = Root::text;
    Units units = Units::none;
    ColumnType valueType = ColumnType::unknown;  // for a display format: the type of the values that it shows
    bool pending = false;                        // the text could not be compiled yet
    // Whether the text can begin with a literal, which a TAB separates from an expression. Otherwise the text is only
    // an expression.
    bool readAsText = true;
    // Whether the value has to be evaluated again before `cached` is used. Stays true for expressions, because their
    // results can differ from row to row. Not used for booleans and pictures.
    bool needsEvaluation = false;

    Text source;  // as in the definition; also used to write definitions
    // Null if there is an expression but no literal. While the expression is not compiled yet (`pending`), most types
    // have a substitute here, such as 0 or an empty text.
    Value literal;
    ExprTree tree;  // null if there is no expression, if it is not compiled yet, or if the value is a list
    Value cached;
    // For a display format: what vxPrepareDisplayFormat() has made of the text in `cached`.
    std::shared_ptr<const DisplayFormat> preparedFormat;
    const RegionalSettings* preparedFor = nullptr;  // the region whose separators preparedFormat uses
    // The registered aggregates of the tree, indexed by VX_EXPR_NODE::place.
    std::vector<std::shared_ptr<AggregateEntry>> aggregates;
    std::vector<Shared<VX_ATTR_EXPR>> items;  // the expressions of an attribute whose value is a list (Root::list)
};

// An attribute of an object. Empty if it is not set.
using Attr = Shared<VX_ATTR_EXPR>;
