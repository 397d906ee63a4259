// Attribute values: a literal, an expression, or both. If the expression has no value, the literal is used.
//
// The tree of an expression never changes, so it can be shared widely. VX_ATTR_EXPR is the part that changes. It
// belongs to one instance, whose objects share it if they have equal values. If an attribute of one object is changed,
// that object gets another record. Only a pending value is completed in place, so that all objects that share it get
// the expression. Its text could not be compiled earlier, because it uses names that did not exist yet.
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

// The kind of value that an attribute has. Expressions are compiled to give it. Stored definitions contain these
// numbers.
enum class Root : std::uint8_t {
    boolean = 34,
    number = 35,
    whole = 36,
    text = 37,
    format = 38,  // a display format for values of valueType
    date = 39,
    time = 40,
    datetime = 41,
    picture = 42,
    pointer = 43,  // a mouse pointer
    any = 175,     // any type; replaced by the kind that the expression has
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
    ColumnType valueType = ColumnType::unknown;  // for a display format: the type of the values
    bool pending = false;                        // the text uses names that do not exist yet
    // The text is a literal, which can be followed by a TAB and an expression. Otherwise it is only an expression.
    bool readAsText = true;
    bool needsEvaluation = false;  // the cached value may be outdated

    Text source;    // as in the definition; also used to write definitions
    Value literal;  // null if there is only an expression
    ExprTree tree;  // null for a constant
    Value cached;
    // The parsed format, if it is a display format; its text is in `cached`.
    std::shared_ptr<const DisplayFormat> preparedFormat;
    const RegionalSettings* preparedFor = nullptr;  // the region whose separators preparedFormat uses
    // The registered aggregates of the tree, by VX_EXPR_NODE::place.
    std::vector<std::shared_ptr<AggregateEntry>> aggregates;
    std::vector<Shared<VX_ATTR_EXPR>> items;  // the values, if it is a list
};

// An attribute of an object. Empty if the definition does not set it.
using Attr = Shared<VX_ATTR_EXPR>;
