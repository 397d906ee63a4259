// Attributes of texts, group boxes, shapes, pictures and buttons.
#include "engine/compiler/attributes/place.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/model/shapes.h"

using enum Form;
using enum Then;

namespace {

// Each row ties a name to a member, the form of its value and the consequences of a change.
// `border` and `accent` reach the same member, so they can't hold different values. `accent` is
// unlisted and has no item in `textOrder`; `border` stands there for both. Keep form and
// consequences of the two rows equal, or the effect of a change would depend on the name that was
// used.
constexpr Attribute textRows[] = {
    {"text", at<&VX_GOB_TEXT::text>, text, relayoutIfAutosized},
    {"color", at<&VX_GOB_TEXT::color>, whole, carry},
    {"alignment", at<&VX_GOB_TEXT::alignment>, whole, carry | relayoutIfAutosized},
    {"border", at<&VX_GOB::border>, whole, carry | widenReport},
    {"accent", at<&VX_GOB::border>, whole, carry | widenReport, {.listed = false, .sameAs = "border"}},
    {"height.autosize", at<&VX_GOB::heightAutosize>, yesNo, relayoutRows},
    {"html.valueishtml", at<&VX_GOB_TEXT::valueIsHtml>, boolean, quiet},
    {"html.appendedhtml", at<&VX_GOB_TEXT::appendedHtml>, text, quiet},
};
// A group lends the rows of a shared table to the text, and its second field tells which part of
// the object they work on. The groups are `constexpr` although the tables are merely `const`
// objects, some of them defined elsewhere. That works because a constant expression may refer to
// such an object but not read it. A font affects how much room a text needs, so its group asks for
// a new layout with autosize; the background's doesn't.
constexpr AttributeGroup textGroups[] = {
    {"", itself, carriedPointerTable},
    {"", itself, commonTable},
    {"", itself, positionTable},
    {"accessible", in<&VX_GOB::accessible>, accessibleTable},
    {"html.", in<&VX_GOB_TEXT::link>, linkTable},
    {"background.", in<&VX_GOB_TEXT::background>, backgroundTable, By::nobody, carry, true},
    {"font.", in<&VX_GOB_TEXT::font>, fontTable, By::nobody, carry | relayoutIfAutosized, true},
};
// An item that ends in a dot stands for a whole group. `html.` covers the attributes of the link,
// while `html.valueishtml` and `html.appendedhtml` are rows of `textRows` and need items of their
// own.
constexpr WrittenItem textOrder[] = {"common.",
                                     "font.",
                                     "background.",
                                     "color",
                                     "alignment",
                                     "border",
                                     "position.",
                                     "text",
                                     "html.",
                                     "html.valueishtml",
                                     "html.appendedhtml",
                                     "accessible."};

// `righttoleft` is refused to describe only, so compile and modify can still set it. It has no
// item in `groupBoxOrder`.
constexpr Attribute groupBoxRows[] = {
    {"text", at<&VX_GOB_GROUPBOX::text>, text},
    {"color", at<&VX_GOB_GROUPBOX::color>, whole, carry},
    {"border", at<&VX_GOB::border>, whole, carry | widenReport},
    {"righttoleft", at<&VX_GOB::rightToLeft>, zeroOne, nothing, {.refuse = By::describe}},
};
constexpr AttributeGroup groupBoxGroups[] = {
    {"", itself, carriedPointerTable},
    {"", itself, commonTable},
    {"", itself, positionTable},
    {"accessible", in<&VX_GOB::accessible>, accessibleTable},
    {"background.", in<&VX_GOB_GROUPBOX::background>, backgroundTable, By::nobody, carry, true},
    {"font.", in<&VX_GOB_GROUPBOX::font>, fontTable, By::nobody, carry | relayoutIfAutosized, true},
};
constexpr WrittenItem groupBoxOrder[] = {"common.", "font.",     "background.", "color",
                                         "border",  "position.", "text",        "accessible."};

// Serves both the rectangle and the ellipse, which have no rows of their own. An item for a single
// attribute of one of them would need separate orders, as the round rectangle has.
constexpr WrittenItem shapeOrder[] = {"common.", "shape.", "position."};
constexpr AttributeGroup rectangleGroups[] = {
    {"", itself, carriedPointerTable},
    {"", itself, commonTable},
    {"", itself, positionTable},
    {"", in<&VX_GOB_RECTANGLE::shape>, shapeTable},
};
constexpr AttributeGroup ellipseGroups[] = {
    {"", itself, carriedPointerTable},
    {"", itself, commonTable},
    {"", itself, positionTable},
    {"", in<&VX_GOB_ELLIPSE::shape>, shapeTable},
};
constexpr AttributeGroup roundRectangleGroups[] = {
    {"", itself, carriedPointerTable},
    {"", itself, commonTable},
    {"", itself, positionTable},
    {"", in<&VX_GOB_ROUNDRECTANGLE::shape>, shapeTable},
};
constexpr Attribute roundRectangleRows[] = {
    {"ellipseheight", at<&VX_GOB_ROUNDRECTANGLE::ellipseHeight>, down},
    {"ellipsewidth", at<&VX_GOB_ROUNDRECTANGLE::ellipseWidth>, across},
};
constexpr WrittenItem roundRectangleOrder[] = {"common.", "shape.", "position.", "ellipseheight", "ellipsewidth"};

// The four coordinates take the place of `positionTable`, which the line's groups don't include,
// and a line can't do without any of them. Only `x1` and `x2` ask for `widenReport`, because
// moving an end up or down leaves the width alone.
constexpr Attribute lineRows[] = {
    {"x1", at<&VX_GOB_LINE::x1>, across, widenReport | relayoutIfAutosized, {.required = true}},
    {"y1", at<&VX_GOB_LINE::y1>, down, relayoutIfAutosized, {.required = true}},
    {"x2", at<&VX_GOB_LINE::x2>, across, widenReport | relayoutIfAutosized, {.required = true}},
    {"y2", at<&VX_GOB_LINE::y2>, down, relayoutIfAutosized, {.required = true}},
};
constexpr AttributeGroup lineGroups[] = {
    {"", itself, carriedPointerTable},
    {"", itself, commonTable},
    {"background.", in<&VX_GOB_LINE::background>, backgroundTable, By::nobody, carry, true},
    {"pen.", in<&VX_GOB_LINE::pen>, penTable, By::nobody, carry, true},
};
constexpr WrittenItem lineOrder[] = {"common.", "background.", "pen.", "x1", "y1", "x2", "y2"};

// `dropPicture` goes with the attributes that affect which picture is loaded or how it is fitted,
// such as file name, size and page. `border` and `invert` do without it. `stretch` is refused to
// describe and unlisted, yet `bitmapOrder` has an item for it, so refusing describe doesn't by
// itself keep an attribute out of the written definition.
constexpr Attribute bitmapRows[] = {
    {"width", at<&VX_GOB::width>, across, widenReport | relayoutIfAutosized | dropPicture, {.required = true}},
    {"height", at<&VX_GOB::height>, down, relayoutIfAutosized | dropPicture, {.required = true}},
    {"filename", at<&VX_GOB_BITMAP::fileName>, text, dropPicture},
    {"border", at<&VX_GOB::border>, whole, widenReport},
    {"invert", at<&VX_GOB_BITMAP::invert>, whole},
    {"stretch", at<&VX_GOB_BITMAP::stretch>, whole, dropPicture, {.refuse = By::describe, .listed = false}},
    {"rotation", at<&VX_GOB_BITMAP::rotation>, whole, dropPicture},
    {"page", at<&VX_GOB_BITMAP::page>, whole, dropPicture},
    {"transparentcolor", at<&VX_GOB_BITMAP::transparentColor>, whole, dropPicture},
    {"html.appendedhtml", at<&VX_GOB_BITMAP::appendedHtml>, text, quiet},
};
constexpr AttributeGroup bitmapGroups[] = {
    {"", itself, commonTable},
    {"", itself, positionTable},
    {"accessible", in<&VX_GOB::accessible>, accessibleTable},
    {"html.", in<&VX_GOB_BITMAP::link>, linkTable},
};
constexpr WrittenItem bitmapOrder[] = {
    "common.",  "filename", "position.",        "stretch",           "border",     "html.", "invert",
    "rotation", "page",     "transparentcolor", "html.appendedhtml", "accessible."};

// `border` can come only from a definition, since describe and modify are both refused, but it has
// an item in `buttonOrder`. The flags have the form `yesNoAsDigit` instead of the `yesNo` used for
// `height.autosize` of a text, so don't exchange the two forms when copying rows.
constexpr Attribute buttonRows[] = {
    {"width", at<&VX_GOB::width>, across, widenReport | relayoutIfAutosized | dropPicture, {.required = true}},
    {"height", at<&VX_GOB::height>, down, relayoutIfAutosized | dropPicture, {.required = true}},
    {"text", at<&VX_GOB_BUTTON::text>, text},
    {"action", at<&VX_GOB_BUTTON::action>, whole},
    {"color", at<&VX_GOB_BUTTON::color>, whole, dropPicture},
    {"border", at<&VX_GOB::border>, whole, nothing, {.refuse = By::describe | By::modify}},
    {"filename", at<&VX_GOB_BUTTON::fileName>, text, dropPicture},
    {"defaultpicture", at<&VX_GOB_BUTTON::defaultPicture>, yesNoAsDigit},
    {"enabled", at<&VX_GOB_BUTTON::enabled>, yesNoAsDigit},
    {"htextalign", at<&VX_GOB_BUTTON::horizontalAlignment>, whole},
    {"vtextalign", at<&VX_GOB_BUTTON::verticalAlignment>, whole},
    {"page", at<&VX_GOB_BUTTON::page>, whole, dropPicture},
    {"rotation", at<&VX_GOB_BUTTON::rotation>, whole, dropPicture},
    {"transparentcolor", at<&VX_GOB_BUTTON::transparentColor>, whole, dropPicture},
    {"suppresseventprocessing", at<&VX_GOB_BUTTON::suppressEvents>, yesNoAsDigit},
};
constexpr AttributeGroup buttonGroups[] = {
    {"", itself, commonTable},
    {"", itself, positionTable},
    {"accessible", in<&VX_GOB::accessible>, accessibleTable},
    {"background.", in<&VX_GOB_BUTTON::background>, backgroundTable, By::nobody, carry, true},
    {"font.", in<&VX_GOB_BUTTON::font>, fontTable, By::nobody, carry | relayoutIfAutosized, true},
};
// The item for `defaultpicture` is a piece of output with `@` in the place of the value, so its
// blanks belong to the text that is written. The other items are bare names.
constexpr WrittenItem buttonOrder[] = {
    "common.",
    "font.",
    "background.",
    "filename",
    "action",
    "vtextalign",
    "htextalign",
    "position.",
    "color",
    "text",
    {" defaultpicture=@ ", When::always},
    {"suppresseventprocessing", When::always},
    {"enabled", When::always},
    "border",
    "page",
    "rotation",
    "transparentcolor",
    "accessible.",
};

}  // namespace

// The tables are the only names here with external linkage. Rows, groups and orders sit in the
// unnamed namespace but live as long as the program, so a table may keep referring to them.
const AttributeTable textTable{"text", textRows, textGroups, textOrder};
const AttributeTable groupBoxTable{"groupbox", groupBoxRows, groupBoxGroups, groupBoxOrder};
// The empty braces mean that there are no rows: what a rectangle knows comes from its groups,
// three on the object itself and one on its `shape`.
const AttributeTable rectangleTable{"rectangle", {}, rectangleGroups, shapeOrder};
const AttributeTable ellipseTable{"ellipse", {}, ellipseGroups, shapeOrder};
const AttributeTable roundRectangleTable{"roundrectangle", roundRectangleRows, roundRectangleGroups,
                                         roundRectangleOrder};
const AttributeTable lineTable{"line", lineRows, lineGroups, lineOrder};
const AttributeTable bitmapTable{"bitmap", bitmapRows, bitmapGroups, bitmapOrder};
const AttributeTable buttonTable{"button", buttonRows, buttonGroups, buttonOrder};
