// Attributes of objects that show a column, and of computed fields.
#include "engine/compiler/attributes/place.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/context.h"
#include "engine/compiler/write.h"

using enum Form;
using enum Then;

namespace {

// Accepts only a number that the table of the report has. Without a table, each number is refused.
bool readColumnNumber(CompileContext& context, Subject subject, const AttributeEntry&) {
    const auto number = readLong(context.scanner);
    const VX_TABLE* const table = context.instance.table.get();
    if (!number || !table || !table->hasColumn(*number)) return false;
    const VX_COLUMN_DESC& column = table->column(*number);
    // A computed column that Modify has created is marked as destroyed, but objects can still show it.
    if (column.isDestroyed && !column.compute) return false;
    // The owner was a VX_GOB pointer when it became void, so it has to be cast back to that type
    // before the cast to the derived one.
    static_cast<VX_GOB_COLUMN*>(static_cast<VX_GOB*>(subject.owner))->column = *number;
    return true;
}
void writeColumnNumber(std::u16string& out, Subject subject, const AttributeEntry&) {
    const auto* column = as<VX_GOB_COLUMN>(static_cast<VX_GOB*>(subject.owner));
    out += u"id=";
    // The number in a definition comes from writtenColumnNumber and need not be the one stored in
    // the object.
    appendNumber(out, writtenColumnNumber(*subject.instance.table, column->column));
    out += u' ';
}
void writeRowInDetail(std::u16string& out, Subject subject, const AttributeEntry& entry) {
    const VX_INSTANCE& instance = subject.instance;
    // With a single row per detail there is nothing to tell apart, so the attribute is left out.
    if (instance.rowsPerDetail == 1 || instance.processing == Processing::label) return;  // labels have one row each
    const int row = *entry.look<int>(subject.owner);
    out += u"row_in_detail=";
    // A stored 0 means that no row was given, and it is written as the first row.
    appendNumber(out, row == 0 ? 1 : row);
    out += u' ';
}
// Reads the position of the column in the tab order. If it is 0, the user cannot edit the column.
bool readTabSequence(CompileContext& context, Subject subject, const AttributeEntry&) {
    const auto place = readLong(context.scanner);
    if (!place) return false;
    auto* const column = as<VX_GOB_COLUMN>(static_cast<VX_GOB*>(subject.owner));
    // 0 in a definition is stored as noTabStop, and writeTabSequence turns it back into 0. Other
    // numbers are stored as they are. Code that reads the member has to compare it with noTabStop,
    // not with 0.
    column->tabSequence = *place == 0 ? VX_GOB_COLUMN::noTabStop : *place;
    // Set even for 0, so a column that was given no tab stop differs from one for which nothing
    // was said.
    column->hasTabSequence = true;
    return true;
}
void writeTabSequence(std::u16string& out, Subject subject, const AttributeEntry& entry) {
    // The value is a member of the object itself, not of an optional part, so the pointer is not
    // checked for null.
    const int place = *entry.look<int>(subject.owner);
    out += u"tabsequence=";
    appendNumber(out, place == VX_GOB_COLUMN::noTabStop ? 0 : place);
    out += u' ';
}

// These rows take precedence over rows with the same name in the groups below, which is how x and
// width get effects and requirements of their own here. "accent" shares the member of "border" and
// names it in sameAs, so loops with forEachEntry visit the value once. "visible" has two defaults
// for Describe: "1" if the object has no value, but "0" if no object shows the column. The names
// with "html." in this table have their values in the object and not in its link, so they can be
// reached even if the object has no link.
constexpr Attribute columnRows[] = {
    {"id",
     at<&VX_GOB_COLUMN::column>,
     number,
     nothing,
     {.refuse = By::modify, .required = true, .compile = readColumnNumber, .write = writeColumnNumber}},
    {"x", at<&VX_GOB::x>, across, widenReport | orderGrid | relayoutIfAutosized, {.required = true}},
    {"width", at<&VX_GOB::width>, across, widenReport | layoutGrid | relayoutIfAutosized, {.required = true}},
    {"row_in_detail",
     at<&VX_GOB_COLUMN::rowInDetail>,
     number,
     nothing,
     {.refuse = By::describe | By::modify, .write = writeRowInDetail}},
    {"visible", at<&VX_GOB::visible>, whole, checkGrid | relayoutIfAutosized, {.absent = "1", .noObject = "0"}},
    {"color", at<&VX_GOB_COLUMN::color>, whole, carry},
    {"border", at<&VX_GOB::border>, whole, carry | widenReport},
    {"accent", at<&VX_GOB::border>, whole, carry | widenReport, {.listed = false, .sameAs = "border"}},
    {"alignment", at<&VX_GOB_COLUMN::alignment>, whole, newEditor | carry | relayoutIfAutosized},
    {"format", at<&VX_GOB_COLUMN::format>, format, carry | relayoutIfAutosized},
    {"protect", at<&VX_GOB_COLUMN::protect>, whole, quiet, {.absent = "0"}},
    {"tabsequence",
     at<&VX_GOB_COLUMN::tabSequence>,
     number,
     relayoutIfAutosized,
     {.lenient = true, .styles = Styles::notCrosstab, .compile = readTabSequence, .write = writeTabSequence}},
    {"bitmapname", at<&VX_GOB_COLUMN::showAsPicture>, yesNo},
    {"edit.style", itself, own, nothing, {.refuse = By::compile | By::modify}},
    {"criteria.required", at<&VX_GOB_COLUMN::criteriaRequired>, yesNo},
    {"criteria.override_edit", at<&VX_GOB_COLUMN::criteriaOverridesEdit>, yesNo},
    {"crosstab.repeat",
     at<&VX_GOB_COLUMN::crosstabRepeat>,
     yesNo,
     nothing,
     {.refuse = By::describe | By::modify, .listed = false}},
    {"lineremove", at<&VX_GOB_COLUMN::lineRemove>, yesNo, nothing, {.styles = Styles::richText}},
    {"multiline", at<&VX_GOB_COLUMN::multiLine>, yesNo, nothing, {.styles = Styles::richText}},
    {"righttoleft", at<&VX_GOB::rightToLeft>, zeroOne, newEditor},
    {"height.autosize", at<&VX_GOB::heightAutosize>, yesNo, relayoutRows},
    {"width.autosize", at<&VX_GOB::widthAutosize>, yesNoAsNumber, relayoutRows, {.styles = Styles::richText}},
    {"html.valueishtml", at<&VX_GOB_COLUMN::valueIsHtml>, boolean, quiet},
    {"html.appendedhtml", at<&VX_GOB_COLUMN::appendedHtml>, text, quiet},
    {"useinternalleading", at<&VX_GOB_COLUMN::internalLeading>, yesNo, relayoutIfAutosized, {.refuse = By::compile}},
};
// The order matters, because the first group that has a name keeps it. The table column comes
// last, so its attributes fill in only names that nothing before them has. They are borrowed, and
// the compiler refuses them. The background and the font are listed apart, each in a part of its
// own, and their flags are added to those of each of their rows: any change to the background also
// needs a new editor.
constexpr AttributeGroup columnGroups[] = {
    {"", itself, carriedPointerTable},
    {"", itself, commonTable},
    {"", itself, positionTable},
    {"accessible", in<&VX_GOB::accessible>, accessibleTable},
    {"html.", in<&VX_GOB_COLUMN::link>, linkTable},
    {"", itself, editStyleTable},
    {"background.", in<&VX_GOB_COLUMN::background>, backgroundTable, By::nobody, newEditor | carry, true},
    {"font.", in<&VX_GOB_COLUMN::font>, fontTable, By::nobody, carry | relayoutIfAutosized, true},
    {"", elsewhere, tableColumnTable, By::compile, nothing, false, true},
};
// "common." and "style." are no prefixes. They find groups without a prefix by the statement of
// their table. Names such as "y" and "accelerator" are not among the rows above and come from the
// groups. The two criteria and "crosstab.repeat" are written even if they are "no". "id" and
// "tabsequence" are written by their own functions, which write the name as well.
constexpr WrittenItem columnOrder[] = {
    "common.",
    "id",
    "row_in_detail",
    "x",
    "y",
    "height",
    "width",
    "color",
    "border",
    "alignment",
    "format",
    "html.appendedhtml",
    "protect",
    "bitmapname",
    "accelerator",
    "html.",
    "style.",
    {"criteria.required", When::always},
    {"criteria.override_edit", When::always},
    {"crosstab.repeat", When::always},
    "background.",
    "font.",
    "tabsequence",
    "lineremove",
    "multiline",
    "width.autosize",
    "html.valueishtml",
    "accessible.",
};

// Much of this repeats the rows for columns, but the members belong to VX_GOB_COMPUTE, so the two
// tables cannot share them. Rows for members of VX_GOB, such as x or border, use the same member
// in both. "expression" takes the place of "id" as the required source of the value. A change to
// it also recalculates aggregates. "coltype" has no stored value and can only be asked for with
// Describe.
constexpr Attribute computeRows[] = {
    {"expression",
     at<&VX_GOB_COMPUTE::expression>,
     expression,
     recalcAggregates | relayoutIfAutosized,
     {.required = true}},
    {"x", at<&VX_GOB::x>, across, widenReport | orderGrid | relayoutIfAutosized, {.required = true}},
    {"width", at<&VX_GOB::width>, across, widenReport | layoutGrid | relayoutIfAutosized, {.required = true}},
    {"color", at<&VX_GOB_COMPUTE::color>, whole, carry},
    {"format", at<&VX_GOB_COMPUTE::format>, format, carry | relayoutIfAutosized},
    {"alignment", at<&VX_GOB_COMPUTE::alignment>, whole, carry | relayoutIfAutosized},
    {"border", at<&VX_GOB::border>, whole, carry | widenReport},
    {"accent", at<&VX_GOB::border>, whole, carry | widenReport, {.listed = false, .sameAs = "border"}},
    {"height.autosize", at<&VX_GOB::heightAutosize>, yesNo, relayoutRows},
    {"width.autosize", at<&VX_GOB::widthAutosize>, yesNoAsNumber, relayoutRows, {.styles = Styles::richText}},
    {"crosstab.repeat",
     at<&VX_GOB_COMPUTE::crosstabRepeat>,
     yesNo,
     nothing,
     {.refuse = By::describe | By::modify, .listed = false}},
    {"lineremove", at<&VX_GOB_COMPUTE::lineRemove>, yesNo, nothing, {.styles = Styles::richText}},
    {"multiline", at<&VX_GOB_COMPUTE::multiLine>, yesNo, nothing, {.styles = Styles::richText}},
    {"html.valueishtml", at<&VX_GOB_COMPUTE::valueIsHtml>, boolean, quiet},
    {"html.appendedhtml", at<&VX_GOB_COMPUTE::appendedHtml>, text, quiet},
    {"coltype", itself, own, nothing, {.refuse = By::compile | By::modify}},
};
// Unlike a column, a computed field has no edit style and borrows nothing from a table column. For
// the same reason, a change to its background needs no new editor.
constexpr AttributeGroup computeGroups[] = {
    {"", itself, carriedPointerTable},
    {"", itself, commonTable},
    {"", itself, positionTable},
    {"accessible", in<&VX_GOB::accessible>, accessibleTable},
    {"html.", in<&VX_GOB_COMPUTE::link>, linkTable},
    {"background.", in<&VX_GOB_COMPUTE::background>, backgroundTable, By::nobody, carry, true},
    {"font.", in<&VX_GOB_COMPUTE::font>, fontTable, By::nobody, carry | relayoutIfAutosized, true},
};
// The position is written as a whole group here, while columns name its attributes one by one. If
// the order of that group names x or width, the lookup finds the rows declared above, as a schema
// has only one entry for each name. To change the order within the group, change the shared table,
// which affects other objects too.
constexpr WrittenItem computeOrder[] = {
    "common.",
    "font.",
    "background.",
    "color",
    "position.",
    "format",
    "expression",
    "alignment",
    "border",
    "html.",
    {"crosstab.repeat", When::always},
    "lineremove",
    "multiline",
    "width.autosize",
    "html.valueishtml",
    "html.appendedhtml",
    "accessible.",
};

}  // namespace

// The statement comes first, then the rows, the groups and the order. An attribute that is added
// to the rows is written into definitions only if an order names it, either this one or that of a
// group it includes.
const AttributeTable columnTable{"column", columnRows, columnGroups, columnOrder};
const AttributeTable computeTable{"compute", computeRows, computeGroups, computeOrder};
