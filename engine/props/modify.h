// Modify: changes a live report.
//
// A text is a list of statements, separated by spaces:
//
//     price.color="255" orvex.zoom=150 create text(band=header ...) destroy column price
//
// They take effect one after the other. If a statement is not valid, Modify stops there and skips the rest of the text.
// The statements before it stay in effect. Most consequences (layout, edit controls, aggregates) are dealt with once,
// after the last statement.
#pragma once

#include "engine/model/instance.h"
#include "platform/text/text.h"

#include <string_view>

// Runs the Modify statements in `text`. If Modify stops at a mistake, returns a message that says where the mistake is.
// Otherwise the result is not given(). Does nothing if the report is nested and one of its parents has no rows.
Text vxModifyInstance(VX_INSTANCE& instance, std::u16string_view text);

// Sets one attribute, such as "#3.format" or "orvex.zoom", to a number or text, with all consequences. Whatever the
// text contains, it never becomes another statement. Returns false if Modify reports a mistake.
bool assignAttribute(VX_INSTANCE& instance, std::u16string_view attribute, const Value& value);

// Moves an object to a band, in front of the objects there or behind them. If there is no such band, the object stays
// in its own. Returns false if no band contains an object with this name.
bool vxPositionObject(VX_INSTANCE& instance, std::u16string_view name, std::u16string_view band, bool toFront);
// Sets an attribute that the user changes while using the report. The definition does not count as modified.
void assignQuietly(VX_INSTANCE& instance, std::u16string_view attribute, const Value& value);
