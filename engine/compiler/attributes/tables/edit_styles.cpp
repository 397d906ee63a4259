// How the user edits a column: the attributes of each edit style.
#include "engine/compiler/attributes/forms.h"
#include "engine/compiler/attributes/place.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/context.h"

#include <algorithm>
#include <type_traits>

using enum Form;
using enum Then;

namespace {

// Both readers below use this bound, but they treat a larger number differently: `readLimit` cuts
// it down, `readLines` replaces it.
constexpr int longestText = 32000;
// Refuses a name to all three users of the tables. In `inkEditRows` it goes with `itself` and
// `own`, because no member stands behind those names.
constexpr By all = By::compile | By::describe | By::modify;

// Each word is paired with the number that the member holds, so `upper` is stored as 1.
constexpr Word letterCases[] = {{"any", 0}, {"upper", 1}, {"lower", 2}};
// The digits are marked `By::compile`: a definition may say `1` instead of `upper`, and both are
// stored as 1. Without the mark, each number would have two equally valid spellings outside
// definitions, too.
constexpr Word letterCasesOrNumbers[] = {
    {"any", 0}, {"upper", 1}, {"lower", 2}, {"0", 0, By::compile}, {"1", 1, By::compile}, {"2", 2, By::compile}};

// Consequences of options that need a new edit control. The copies that a crosstab has made of an object get these
// options, too.
constexpr Then option = newEditor | carry | relayoutIfAutosized;
// Consequences of options that need a new edit control if the column had another edit style before.
constexpr Then laterOption = newEditorOnSwitch | carry | relayoutIfAutosized;

// Reads how many characters the user can type. A larger number than `longestText` is reduced to it.
bool readLimit(CompileContext& context, Subject subject, const AttributeEntry& entry) {
    // Without a number the function returns before it touches the member, which keeps its earlier
    // value. Otherwise 50 stays 50 and 40000 becomes 32000; there is no lower bound. `reach` gives
    // an untyped address, so this reader may only be used in rows whose member is an `int`.
    const auto limit = readLong(context.scanner);
    if (!limit) return false;
    *static_cast<int*>(entry.reach(subject.owner, Purpose::compile)) = std::min(*limit, longestText);
    return true;
}
// Reads how many rows an open list shows. If the number is too large, it becomes 0, which means the usual height.
bool readLines(CompileContext& context, Subject subject, const AttributeEntry& entry) {
    // The comparison is strict: 32000 is kept, 32001 becomes 0. As in `readLimit`, a failed read
    // leaves the member alone, and the member has to be an `int`.
    const auto lines = readLong(context.scanner);
    if (!lines) return false;
    *static_cast<int*>(entry.reach(subject.owner, Purpose::compile)) = *lines > longestText ? 0 : *lines;
    return true;
}
// Leaves out the factor 1. A factor of 2 gives `inkedit.zoomfactor=2` and a blank that separates
// it from the next attribute. The full name is spelled out here instead of being taken from
// `entry`, so renaming the row or its group means changing this text as well.
void writeZoom(std::u16string& out, Subject subject, const AttributeEntry& entry) {
    const int* factor = entry.look<int>(subject.owner);
    // `look` may give a null pointer, so that test has to come before the factor is read.
    if (!factor || *factor == 1) return;
    out += u"inkedit.zoomfactor=";
    appendNumber(out, *factor);
    out += u' ';
}
// Replaces only the reading. Writing still follows the form of the row, `number`.
constexpr AttributeOptions limits{.compile = readLimit};
// A row of the form `choice` needs a list of words. This one has no digits, so the two drop-down
// styles accept just `any`, `upper` and `lower`.
constexpr AttributeOptions caseWords{.switchFirst = true, .words = letterCases};
constexpr AttributeOptions caseWordsOrNumbers{.switchFirst = true, .words = letterCasesOrNumbers};
// For rows that need `switchFirst` and nothing else. Not every row of an edit mask has it:
// `imemode` and `useformat` go without, so look at the single row before relying on it.
constexpr AttributeOptions switches{.switchFirst = true};

// The attribute `columns` is kept in the member `limit`. `3d` is a second name for `threed` and
// reaches the same member; since only `threed` is in `radioOrder`, a definition that was read with
// `3d` is written with `threed`.
constexpr Attribute radioRows[] = {
    {"columns", at<&RadioButtons::limit>, number, option},
    {"lefttext", at<&RadioButtons::leftText>, yesNo, option},
    {"scale", at<&RadioButtons::scale>, yesNo, option},
    {"threed", at<&RadioButtons::threeD>, yesNo, option},
    {"3d", at<&RadioButtons::threeD>, yesNo, option, {.sameAs = "threed"}},
};
constexpr WrittenItem radioOrder[] = {
    {"columns", When::always}, {"lefttext", When::always}, {"scale", When::always}, {"threed", When::always}};

// Every row has `option`, so there is no setting of this style that an existing edit control could
// simply take over. `limit` is read by `readLimit`, the other numbers by the usual way of their
// form.
constexpr Attribute ddlbRows[] = {
    {"allowedit", at<&DropDownList::allowEdit>, yesNo, option},
    {"autohscroll", at<&DropDownList::autoHScroll>, yesNo, option},
    {"case", at<&DropDownList::letterCase>, choice, option, caseWords},
    {"imemode", at<&DropDownList::imeMode>, number, option},
    {"limit", at<&DropDownList::limit>, number, option, limits},
    {"nilisnull", at<&DropDownList::nilIsNull>, yesNo, option},
    {"required", at<&DropDownList::required>, yesNo, option},
    {"showlist", at<&DropDownList::showList>, yesNo, option},
    {"sorted", at<&DropDownList::sorted>, yesNo, option},
    {"useasborder", at<&DropDownList::useAsBorder>, yesNo, option},
    {"vscrollbar", at<&DropDownList::vScrollBar>, yesNo, option},
};
// `case` is the only item that isn't marked `When::always`.
constexpr WrittenItem ddlbOrder[] = {
    {"allowedit", When::always},   {"autohscroll", When::always}, {"imemode", When::always},
    {"limit", When::always},       {"showlist", When::always},    {"sorted", When::always},
    {"useasborder", When::always}, {"vscrollbar", When::always},  "case",
    {"nilisnull", When::always},   {"required", When::always}};

// The texts have `laterOption`, the switches `option`. A column that is already a check box can
// therefore take a new text or value without a new edit control, whereas moving the text to the
// left or changing the look needs one.
constexpr Attribute checkBoxRows[] = {
    {"text", at<&CheckBox::text>, quoted, laterOption, {.absent = ""}},
    {"on", at<&CheckBox::on>, quoted, laterOption, {.absent = ""}},
    {"off", at<&CheckBox::off>, quoted, laterOption, {.absent = ""}},
    {"other", at<&CheckBox::other>, quoted, laterOption, {.absent = ""}},
    {"lefttext", at<&CheckBox::leftText>, yesNo, option},
    {"scale", at<&CheckBox::scale>, yesNo, option},
    {"threed", at<&CheckBox::threeD>, yesNo, option},
    {"3d", at<&CheckBox::threeD>, yesNo, option, {.sameAs = "threed"}},
};
constexpr WrittenItem checkBoxOrder[] = {{"lefttext", When::always},
                                         {"scale", When::always},
                                         {"threed", When::always},
                                         {"text", When::always},
                                         {"on", When::always},
                                         {"off", When::always},
                                         "other"};

// `name` has the form `wordAsWritten`, the two column names have `word`; keep the difference when
// adding names. `lines` and `limit` are both numbers but have different readers, so 40000 becomes
// 0 for the first and 32000 for the second.
constexpr Attribute ddvxRows[] = {
    {"name", at<&DropDownOrvex::name>, wordAsWritten, option, {.absent = ""}},
    {"datacolumn", at<&DropDownOrvex::dataColumn>, word, option, {.absent = ""}},
    {"displaycolumn", at<&DropDownOrvex::displayColumn>, word, option, {.absent = ""}},
    {"allowedit", at<&DropDownOrvex::allowEdit>, yesNo, option},
    {"autohscroll", at<&DropDownOrvex::autoHScroll>, yesNo, option},
    {"autoretrieve", at<&DropDownOrvex::autoRetrieve>, yesNo, option},
    {"case", at<&DropDownOrvex::letterCase>, choice, option, caseWords},
    {"hscrollbar", at<&DropDownOrvex::hScrollBar>, yesNo, option},
    {"hsplitscroll", at<&DropDownOrvex::hSplitScroll>, yesNo, option},
    {"imemode", at<&DropDownOrvex::imeMode>, number, option},
    {"limit", at<&DropDownOrvex::limit>, number, option, limits},
    {"lines", at<&DropDownOrvex::lines>, number, option, {.compile = readLines}},
    {"nilisnull", at<&DropDownOrvex::nilIsNull>, yesNo, option},
    {"percentwidth", at<&DropDownOrvex::percentWidth>, number, option},
    {"required", at<&DropDownOrvex::required>, yesNo, option},
    {"showlist", at<&DropDownOrvex::showList>, yesNo, option},
    {"useasborder", at<&DropDownOrvex::useAsBorder>, yesNo, option},
    {"vscrollbar", at<&DropDownOrvex::vScrollBar>, yesNo, option},
};
// `case` and `lines` are the two items without `When::always`.
constexpr WrittenItem ddvxOrder[] = {{"allowedit", When::always},
                                     {"autohscroll", When::always},
                                     {"autoretrieve", When::always},
                                     {"useasborder", When::always},
                                     "case",
                                     {"datacolumn", When::always},
                                     {"displaycolumn", When::always},
                                     {"hscrollbar", When::always},
                                     {"hsplitscroll", When::always},
                                     {"imemode", When::always},
                                     {"limit", When::always},
                                     {"name", When::always},
                                     {"nilisnull", When::always},
                                     {"percentwidth", When::always},
                                     "lines",
                                     {"required", When::always},
                                     {"showlist", When::always},
                                     {"vscrollbar", When::always}};

// The spin settings are written only if `spin` is on.
bool spins(Subject subject) {
    // The owner is the drawn object that has the edit style, not the style itself, hence the way
    // through `column->edit`. Both uses of `as` may give null: for an object that isn't a column
    // and for a column with another edit style. Either way the answer is no.
    const auto* column = as<VX_GOB_COLUMN>(static_cast<VX_GOB*>(subject.owner));
    const auto* mask = column ? as<EditMask>(column->edit) : nullptr;
    return mask && mask->spin;
}
// Shared by `spinincr` and `spinrange`, which differ in one point: the range has the form
// `escaped` and is left out if it wasn't given, while the increment is a plain number and is
// written whenever `spin` is on. With `spin` on, an increment of 5 and no range, only the
// increment appears.
void writeWithSpin(std::u16string& out, Subject subject, const AttributeEntry& entry) {
    // `spins` is asked first, so with `spin` off neither setting is written, whatever its member
    // still holds.
    if (!spins(subject) || (entry.attribute->form == escaped && !isGiven(subject, entry))) return;
    // Appending through iterators converts the name character by character to UTF-16 units. That
    // is right for the names in these tables, which are plain ASCII.
    out.append(entry.name.begin(), entry.name.end());
    out += u'=';
    appendValue(out, subject, entry);
    out += u' ';
}

// Some members have other names than their attributes: `readonly` is kept in `displayOnly`,
// `ddcalendar` in `calendar`. A new `mask` can go into an existing edit control, and
// `focusrectangle` never asks for a new one. `useformat` does, but without `carry`, so this change
// isn't passed on to the copies in a crosstab.
constexpr Attribute editMaskRows[] = {
    {"mask", at<&EditMask::mask>, text, laterOption, switches},
    {"autoskip", at<&EditMask::autoSkip>, yesNo, option, switches},
    {"codetable", at<&EditMask::codeTable>, yesNo, option, switches},
    {"ddcalendar", at<&EditMask::calendar>, yesNo, option, switches},
    {"focusrectangle", at<&EditMask::focusRectangle>, yesNo, carry, switches},
    {"imemode", at<&EditMask::imeMode>, number, option},
    {"readonly", at<&EditMask::displayOnly>, yesNo, option, switches},
    {"required", at<&EditMask::required>, yesNo, option, switches},
    {"spin", at<&EditMask::spin>, yesNo, option, switches},
    {"spinincr",
     at<&EditMask::spinIncrement>,
     number,
     option,
     {.switchFirst = true, .lenient = true, .write = writeWithSpin}},
    {"spinrange", at<&EditMask::spinRange>, escaped, option, {.switchFirst = true, .write = writeWithSpin}},
    {"useformat", at<&EditMask::useFormat>, yesNo, newEditor},
};
// `spinincr` and `spinrange` are left to `writeWithSpin`, which decides by the value of `spin`
// whether they appear.
constexpr WrittenItem editMaskOrder[] = {{"focusrectangle", When::always},
                                         {"autoskip", When::always},
                                         {"required", When::always},
                                         {"readonly", When::always},
                                         {"codetable", When::always},
                                         {"ddcalendar", When::always},
                                         {"spin", When::always},
                                         {"useformat", When::always},
                                         "spinincr",
                                         "spinrange",
                                         "mask",
                                         {"imemode", When::always}};

// `codetable`, `format`, `password` and `validatecode` are options of the plain edit style that
// have no member in `InkEdit`. Their rows make the names known here and refuse them at the same
// time. `imemode` is refused to modify only, so its value comes from the definition. `status` has
// no consequences and answers `0` if the part or the object doesn't exist.
constexpr Attribute inkEditRows[] = {
    {"autohscroll", at<&InkEdit::autoHScroll>, yesNo, option},
    {"autoselect", at<&InkEdit::autoSelect>, yesNo, option},
    {"autovscroll", at<&InkEdit::autoVScroll>, yesNo, option},
    {"case", at<&InkEdit::letterCase>, choice, option, caseWordsOrNumbers},
    {"codetable", itself, own, nothing, {.refuse = all}},
    {"displayonly", at<&InkEdit::displayOnly>, yesNo, option},
    {"editbar", at<&InkEdit::editBar>, yesNo, option},
    {"factoid",
     at<&InkEdit::factoid>,
     quotedOrWord,
     carry,
     {.switchFirst = true, .absent = "DEFAULT", .noPart = "DEFAULT"}},
    {"focusrectangle", at<&InkEdit::focusRectangle>, yesNo, laterOption, switches},
    {"format", itself, own, nothing, {.refuse = all}},
    {"hscrollbar", at<&InkEdit::hScrollBar>, yesNo, option},
    {"imemode", at<&InkEdit::imeMode>, number, nothing, {.refuse = By::modify}},
    {"inkmode", at<&InkEdit::inkMode>, number, newEditor},
    {"insertastext", at<&InkEdit::insertAsText>, yesNo, option},
    {"limit", at<&InkEdit::limit>, number, option, limits},
    {"nilisnull", at<&InkEdit::nilIsNull>, yesNo, option},
    {"password", itself, own, nothing, {.refuse = all}},
    {"recognitiontimer", at<&InkEdit::recognitionTimer>, number, newEditor},
    {"required", at<&InkEdit::required>, yesNo, option},
    {"status", at<&InkEdit::status>, number, nothing, {.noPart = "0", .noObject = "0"}},
    {"usemouseforinput", at<&InkEdit::useMouse>, yesNo, option},
    {"validatecode", itself, own, nothing, {.refuse = all}},
    {"vscrollbar", at<&InkEdit::vScrollBar>, yesNo, option},
    {"zoomfactor", at<&InkEdit::zoomFactor>, number, newEditor, {.write = writeZoom}},
};
// `focusrectangle` has `When::no` here and in `editOrder`, whereas `editMaskOrder` marks it
// `When::always`. The item `Factoid` has a capital that its row lacks, which matters when
// searching for the name.
constexpr WrittenItem inkEditOrder[] = {{"focusrectangle", When::no},
                                        {"autoselect", When::always},
                                        {"displayonly", When::always},
                                        {"hscrollbar", When::always},
                                        {"imemode", When::always},
                                        {"limit", When::always},
                                        {"vscrollbar", When::always},
                                        {"nilisnull", When::always},
                                        {"required", When::always},
                                        "Factoid",
                                        {"usemouseforinput", When::always},
                                        {"insertastext", When::always},
                                        {"recognitiontimer", When::always},
                                        {"inkmode", When::always},
                                        "case",
                                        "editbar",
                                        "autohscroll",
                                        "autovscroll",
                                        "zoomfactor",
                                        "status"};

// `format` and `focusrectangle` can change in an existing edit control; the other options need a
// new one. `case` takes words and, in definitions, digits, just as for the ink edit style.
constexpr Attribute editRows[] = {
    {"autohscroll", at<&EditField::autoHScroll>, yesNo, option},
    {"autoselect", at<&EditField::autoSelect>, yesNo, option},
    {"autovscroll", at<&EditField::autoVScroll>, yesNo, option},
    {"case", at<&EditField::letterCase>, choice, option, caseWordsOrNumbers},
    {"codetable", at<&EditField::codeTable>, yesNo, option},
    {"displayonly", at<&EditField::displayOnly>, yesNo, option},
    {"focusrectangle", at<&EditField::focusRectangle>, yesNo, laterOption, switches},
    {"format", at<&EditField::format>, format, laterOption, switches},
    {"hscrollbar", at<&EditField::hScrollBar>, yesNo, option},
    {"imemode", at<&EditField::imeMode>, number, option},
    {"limit", at<&EditField::limit>, number, option, limits},
    {"nilisnull", at<&EditField::nilIsNull>, yesNo, option},
    {"password", at<&EditField::password>, yesNo, option},
    {"required", at<&EditField::required>, yesNo, option},
    {"validatecode", at<&EditField::validateCode>, yesNo, option},
    {"vscrollbar", at<&EditField::vScrollBar>, yesNo, option},
};
// `case` is marked `When::always` only in this order, so `any` is written out here as well.
constexpr WrittenItem editOrder[] = {"format",
                                     {"focusrectangle", When::no},
                                     {"autohscroll", When::always},
                                     {"autoselect", When::always},
                                     {"autovscroll", When::always},
                                     {"case", When::always},
                                     {"codetable", When::always},
                                     {"displayonly", When::always},
                                     {"hscrollbar", When::always},
                                     {"imemode", When::always},
                                     {"limit", When::always},
                                     {"password", When::always},
                                     {"vscrollbar", When::always},
                                     {"validatecode", When::always},
                                     {"nilisnull", When::always},
                                     {"required", When::always}};

// The tables of the single styles stay in the unnamed namespace because nothing but
// `editStyleGroups` refers to them. Each has the same name there as a prefix, including the dot.
const AttributeTable radioTable{"radiobuttons.", radioRows, {}, radioOrder};
const AttributeTable ddlbTable{"ddlb.", ddlbRows, {}, ddlbOrder};
const AttributeTable checkBoxTable{"checkbox.", checkBoxRows, {}, checkBoxOrder};
const AttributeTable ddvxTable{"ddvx.", ddvxRows, {}, ddvxOrder};
const AttributeTable editMaskTable{"editmask.", editMaskRows, {}, editMaskOrder};
const AttributeTable inkEditTable{"inkedit.", inkEditRows, {}, inkEditOrder};
const AttributeTable editTable{"edit.", editRows, {}, editOrder};

// Settings for every edit style
constexpr Attribute editStyleRows[] = {
    {"accelerator", at<&VX_GOB_COLUMN::accelerator>, character},
    {"edit.name", at<&VX_GOB_COLUMN::editName>, quoted, carry},
};
// `inStyle` goes through the edit style that the column has at the moment, so these options exist
// only while that style is set. `ink.` is a member of the column and doesn't depend on the style.
// `edit.name` begins like the group `edit.` but belongs to the column: it is a row of
// `editStyleRows`, and `editRows` has no `name`.
constexpr AttributeGroup editStyleGroups[] = {
    {"radiobuttons.", inStyle<RadioButtons>, radioTable},
    {"ddlb.", inStyle<DropDownList>, ddlbTable},
    {"checkbox.", inStyle<CheckBox>, checkBoxTable},
    {"ddvx.", inStyle<DropDownOrvex>, ddvxTable},
    {"editmask.", inStyle<EditMask>, editMaskTable},
    {"inkedit.", inStyle<InkEdit>, inkEditTable},
    {"edit.", inStyle<EditField>, editTable},
    {"ink.", in<&VX_GOB_COLUMN::ink>, inkTable},
};
// A column has one edit style, so of the style items at most one has something to write. The ink
// settings are listed one by one because each is marked `When::always`, which a single `ink.` item
// wouldn't express attribute by attribute.
constexpr WrittenItem editStyleOrder[] = {
    "edit.name",
    "edit.",
    "inkedit.",
    "ddlb.",
    "checkbox.",
    "radiobuttons.",
    "ddvx.",
    "editmask.",
    {"ink.ignorepressure", When::always},
    {"ink.fittocurve", When::always},
    {"ink.antialiased", When::always},
    {"ink.color", When::always},
    {"ink.width", When::always},
    {"ink.height", When::always},
    {"ink.pentip", When::always},
    {"ink.transparency", When::always},
    {"ink.rasteroperation", When::always},
};

// Looks for the style's word in the groups and in the order. A style with a group but no item
// could be read and would then be lost on writing, so both must be there.
template <class Style>
consteval bool isKnown() {
    // The final dot is what marks a whole group. Without this condition, `edit.name` would pass
    // for the item `edit.`. The projections below hand over the prefix or the item as a string, so
    // one lambda serves both kinds of entries.
    const auto names = [](std::string_view name) { return name.starts_with(Style::word) && name.ends_with('.'); };
    return std::ranges::any_of(editStyleGroups, names, &AttributeGroup::prefix) &&
           std::ranges::any_of(editStyleOrder, names, &WrittenItem::item);
}
// The parameter exists only so that the alternatives can be deduced from the variant type; no edit
// style is created for the check.
template <class... Styles>
consteval bool areKnown(std::type_identity<std::variant<Styles...>>) {
    return (isKnown<Styles>() && ...);
}
// A style that is added to `AnyEditStyle` stops the build here until `editStyleGroups` and
// `editStyleOrder` know it, too.
static_assert(areKnown(std::type_identity<AnyEditStyle>()), "each edit style has a group and is written");

}  // namespace

const AttributeTable editStyleTable{"style.", editStyleRows, editStyleGroups, editStyleOrder};
