// Modify: changes a live report.
//
// A text is a list of statements with blanks between them:
//
//     price.color="255" orvex.zoom=150 create text(band=header ...) destroy column price
//
// They take effect one by one; the first that is wrong ends the text, and those before it stay. Whatever has to follow
// (layout, edit windows, aggregates) follows once, behind the last.
#pragma once

#include "engine/model/instance.h"
#include "platform/text/text.h"

#include <string_view>

// Not given when everything succeeded; else where the text is wrong.
Text vxModifyInstance(VX_INSTANCE& instance, std::u16string_view text);

// Gives one attribute, "#3.format" or "orvex.zoom", a number or text, with all that follows. Whatever a text holds, it
// never becomes another statement. False when the attribute does not take the value.
bool assignAttribute(VX_INSTANCE& instance, std::u16string_view attribute, const Value& value);

// Moves an object to a band, in front of what stands there or behind. Without such a band it stays in its own. False
// when nothing is called so.
bool vxPositionObject(VX_INSTANCE& instance, std::u16string_view name, std::u16string_view band, bool toFront);
// Gives an attribute what people set while they use a report: its definition does not count as modified.
void assignQuietly(VX_INSTANCE& instance, std::u16string_view attribute, const Value& value);
