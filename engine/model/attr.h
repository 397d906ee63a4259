// Attribute values: a literal, an expression, or both (the literal then serves where the expression gives nothing).
//
// The tree of an expression never changes and may be shared widely. VX_ATTR_EXPR is the part that changes; it belongs
// to one instance, whose objects share equal values by count. Changing one object's attribute gives that object another
// record. Only a pending value, whose text could not be compiled where it stood, is completed in place, so that
// everyone who holds it sees the expression.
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

// What a value is compiled for. The codes stand in stored definitions.
enum class Root : std::uint8_t {
    boolean = 34,
    number = 35,
    whole = 36,
    text = 37,
    format = 38,  // a display format; valueType says for what
    date = 39,
    time = 40,
    datetime = 41,
    picture = 42,
    pointer = 43,  // a mouse pointer
    any = 175,     // takes the root of whatever the expression yields
    list = 182,
    plainText = 247,
};

// Which way a whole number is converted from the report's units to pixels.
enum class Units : std::uint8_t { none, across, down };

struct VX_ATTR_EXPR {
    mutable UseCount uses;

    Root root = Root::text;
    Units units = Units::none;
    ColumnType valueType = ColumnType::unknown;  // of a display format
    bool pending = false;                        // the text waits for names that are not known yet
    bool readAsText = true;                      // the text is: literal, TAB, expression; else an expression alone
    bool needsEvaluation = false;                // the cached value may be old

    Text source;    // as written, and written back
    Value literal;  // null when only an expression was given
    ExprTree tree;  // none for a constant
    Value cached;
    std::shared_ptr<const DisplayFormat> preparedFormat;      // of a display format, with its text as cached value
    const RegionalSettings* preparedFor = nullptr;            // whose signs it has
    std::vector<std::shared_ptr<AggregateEntry>> aggregates;  // for each aggregate of the tree, its registered result
    std::vector<Shared<VX_ATTR_EXPR>> items;                  // of a list: each value with its own text
};

// An attribute as objects hold it; empty when it was not given.
using Attr = Shared<VX_ATTR_EXPR>;
